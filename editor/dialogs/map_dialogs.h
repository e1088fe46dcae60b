// The dialogs of the tags that describe a whole map. Of a mesh only the header is edited.
#pragma once

#include "editor/mesh_lighting.h"
#include "editor/tag_dialog.h"
#include "render/observer.h"
#include "simulation/world/media.h"
#include "simulation/world/mesh_file.h"

namespace vask::editor {

struct CMeshDlg : definition_dialog<mesh_header> {
    using definition_dialog::definition_dialog;
    form describe(mesh_header &it) override;
};

struct CMediaDlg : definition_dialog<media_definition> {
    using definition_dialog::definition_dialog;
    form describe(media_definition &it) override;
};

struct CMeshLightingDlg : definition_dialog<mesh_lighting_definition> {
    using definition_dialog::definition_dialog;
    form describe(mesh_lighting_definition &it) override;
};

struct CObserverConstantsDlg : definition_dialog<observer_constants> {
    using definition_dialog::definition_dialog;
    form describe(observer_constants &it) override;
};

} // namespace vask::editor
