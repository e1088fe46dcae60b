// The dialogs of projectiles and of the damage that they do.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/combat/damage.h"

namespace vask::editor {

struct CDamageDlg : CItemDlg<damage_definition> {
    using CItemDlg::CItemDlg;
    form describe(damage_definition &it) override;
};

} // namespace vask::editor
