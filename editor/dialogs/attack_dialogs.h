// The dialogs of attacks and effect modifiers, which several tags hold, and of artifacts and units.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/combat/artifacts.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/objects.h"
#include "simulation/world/unit_definitions.h"

namespace vask::editor {

struct CAttackDlg : item_dialog<monster_attack> {
    using item_dialog::item_dialog;
    form describe(monster_attack &it) override;
};

using effect_modifiers = int16_t[number_of_effect_modifiers];

struct CEffectModifiersDlg : item_dialog<effect_modifiers> {
    using item_dialog::item_dialog;
    form describe(effect_modifiers &it) override;
};

struct CArtifactDlg : definition_dialog<artifact_definition> {
    using definition_dialog::definition_dialog;
    form describe(artifact_definition &it) override;
    tag GetCollectionTag() override;
};

struct CUnitDlg : definition_dialog<unit_definition> {
    using definition_dialog::definition_dialog;
    form describe(unit_definition &it) override;

private:
    tag monster_collection = no_tag; // only its references are offered
};

// To be called when the monster or the collection reference was stored: the game wants both to have one collection.
void warn_of_mismatched_units(tag monster_or_reference);

} // namespace vask::editor
