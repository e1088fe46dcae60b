// The dialogs of the tags that describe a whole map. Of a mesh only the header is edited.
#pragma once

#include "editor/mesh_lighting.h"
#include "editor/tag_dialog.h"
#include "render/observer.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"

namespace vask::editor {

struct CMeshDlg : CDefinitionDlg<mesh_header> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(mesh_header &it) override;
};

struct CMediaDlg : CDefinitionDlg<media_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(media_definition &it) override;
};

struct CMeshLightingDlg : CDefinitionDlg<mesh_lighting_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(mesh_lighting_definition &it) override;
};

struct CObserverConstantsDlg : CDefinitionDlg<observer_constants> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(observer_constants &it) override;
};

} // namespace vask::editor
