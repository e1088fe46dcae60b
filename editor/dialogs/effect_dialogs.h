// The dialogs of the small effect groups.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/world/wind.h"

namespace vask::editor {

struct CLocalProjGroupDlg : definition_dialog<local_projectile_group_definition> {
    using definition_dialog::definition_dialog;
    form describe(local_projectile_group_definition &it) override;
};

struct CParticleSystemDlg : definition_dialog<particle_system_definition> {
    using definition_dialog::definition_dialog;
    form describe(particle_system_definition &it) override;
};

struct CLightningDlg : definition_dialog<lightning_definition> {
    using definition_dialog::definition_dialog;
    form describe(lightning_definition &it) override;
};

struct CMeshEffectDlg : definition_dialog<mesh_effect_definition> {
    using definition_dialog::definition_dialog;
    form describe(mesh_effect_definition &it) override;
};

struct CWindDlg : definition_dialog<wind_definition> {
    using definition_dialog::definition_dialog;
    form describe(wind_definition &it) override;
};

} // namespace vask::editor
