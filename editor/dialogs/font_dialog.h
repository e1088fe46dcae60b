// The dialogs of a font, and of the tag that names the interface's fonts.
#pragma once

#include "editor/font_grid.h"
#include "editor/tag_dialog.h"
#include "images/fonts.h"
#include "images/interface_definition.h"

namespace vask::editor {

struct CFontDlg : definition_dialog<font_definition> {
    using definition_dialog::definition_dialog;
    form describe(font_definition &it) override;
    bool decode(const std::vector<uint8_t> &data) override;
    void encode(std::vector<uint8_t> &data) override;

private:
    font_character *get_selected(); // null when there is none
    void show_selected();

    std::vector<uint8_t> character_data;    // as it is stored
    std::vector<font_character> characters; // their pixels lie in it
    std::shared_ptr<CFontCharGrid> grid = std::make_shared<CFontCharGrid>();
};

struct CInterfaceDlg : definition_dialog<interface_definition> {
    using definition_dialog::definition_dialog;
    form describe(interface_definition &it) override;
};

} // namespace vask::editor
