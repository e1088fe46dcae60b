// The dialogs of projectiles, of their groups and of the damage that they do.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"

namespace vask::editor {

struct CDamageDlg : CItemDlg<damage_definition> {
    using CItemDlg::CItemDlg;
    form describe(damage_definition &it) override;
};

struct CProjectileDlg : CDefinitionDlg<projectile_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(projectile_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;

private:
    // As their edits show them, also while their boxes are clear: after a failed write those can be ticked again.
    int16_t contrail_limit = 0;
    short_range lifespan = {};
};

struct CProjectileGroupDlg : CDefinitionDlg<projectile_group_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(projectile_group_definition &it) override;
};

} // namespace vask::editor
