// The dialog of monsters, with those of their sequences, flags, sounds and terrain.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/units/monster_definitions.h"

namespace vask::editor {

struct CMonsterDlg : definition_dialog<monster_definition> {
    using definition_dialog::definition_dialog;
    form describe(monster_definition &it) override;
    tag GetCollectionTag() override;

private:
    bool write_tag_data() override;
    void follow_collection();
    tag sequence_collection = no_tag; // that the sequences are of
};

} // namespace vask::editor
