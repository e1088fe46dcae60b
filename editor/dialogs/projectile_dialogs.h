// The dialogs of projectiles, of their groups and of the damage that they do.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"

namespace vask::editor {

struct CDamageDlg : item_dialog<damage_definition> {
    using item_dialog::item_dialog;
    form describe(damage_definition &it) override;
};

struct CProjectileDlg : definition_dialog<projectile_definition> {
    using definition_dialog::definition_dialog;
    form describe(projectile_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;

private:
    // As their edits show them, also while their boxes are clear: after a failed write those can be ticked again.
    bool has_contrail_limit = false, has_lifespan = false;
    int16_t contrail_limit = 0;
    short_range lifespan = {};
};

struct CProjectileGroupDlg : definition_dialog<projectile_group_definition> {
    using definition_dialog::definition_dialog;
    form describe(projectile_group_definition &it) override;
};

} // namespace vask::editor
