// The dialog of monsters, with those of their sequences, flags, sounds and terrain.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/units/monster_definitions.h"

#include <map>
#include <tuple>

namespace vask::editor {

struct CMonsterDlg : definition_dialog<monster_definition> {
    using definition_dialog::definition_dialog;
    form describe(monster_definition &it) override;
    tag GetCollectionTag() override;

private:
    bool write_tag_data() override;
    void follow_collection();
    tag sequence_collection = no_tag; // that the sequences are of

    struct sequence_choice {
        tag collection = no_tag;
        int16_t sequence = NONE;
    };
    // By a collection, an attack's projectile, and the place among all its attacks' sequences. The monster's own are below 0.
    std::map<std::tuple<tag, tag, ptrdiff_t>, sequence_choice> choices;
};

} // namespace vask::editor
