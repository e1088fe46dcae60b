// The dialog of local physics, which opens one for the parameters of each kind.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/effects/local_projectile_definitions.h"

namespace vask::editor {

struct CLocalPhysicsDlg : definition_dialog<local_physics_definition> {
    using definition_dialog::definition_dialog;
    form describe(local_physics_definition &it) override;
};

} // namespace vask::editor
