// The dialog of string lists, map action templates and texts: all their data is one text.
#pragma once

#include "editor/tag_dialog.h"

namespace vask::editor {

class CTextDlg : public CTagDialog {
public:
    using CTagDialog::CTagDialog;

private:
    form describe_fields() override;
    bool decode(const std::vector<uint8_t> &data) override;
    void encode(std::vector<uint8_t> &data) override;

    std::string text; // in the game's characters
};

} // namespace vask::editor
