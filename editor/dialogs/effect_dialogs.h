// The dialogs of the small effect groups.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/effects/lightning.h"

namespace vask::editor {

struct CLightningDlg : CDefinitionDlg<lightning_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(lightning_definition &it) override;
};

} // namespace vask::editor
