// The dialogs of the small effect groups.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/world/wind.h"

namespace vask::editor {

struct CLocalProjGroupDlg : CDefinitionDlg<local_projectile_group_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(local_projectile_group_definition &it) override;
};

struct CParticleSystemDlg : CDefinitionDlg<particle_system_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(particle_system_definition &it) override;
};

struct CLightningDlg : CDefinitionDlg<lightning_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(lightning_definition &it) override;
};

struct CMeshEffectDlg : CDefinitionDlg<mesh_effect_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(mesh_effect_definition &it) override;
};

struct CWindDlg : CDefinitionDlg<wind_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(wind_definition &it) override;
};

} // namespace vask::editor
