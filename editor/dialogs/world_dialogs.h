// The dialogs of the groups that place things in the world.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/units/formations.h"
#include "simulation/world/connectors.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

namespace vask::editor {

struct CSceneryDlg : definition_dialog<scenery_definition> {
    using definition_dialog::definition_dialog;
    form describe(scenery_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;
    tag GetCollectionTag() override; // here a collection reference

private:
    int16_t shown_flag_number = 0; // counted from 1
};

struct CObjectDlg : definition_dialog<object_definition> {
    using definition_dialog::definition_dialog;
    form describe(object_definition &it) override;
};

struct CConnectorDlg : definition_dialog<connector_definition> {
    using definition_dialog::definition_dialog;
    form describe(connector_definition &it) override;
};

struct CModelAnimationDlg : definition_dialog<model_animation_definition> {
    using definition_dialog::definition_dialog;
    form describe(model_animation_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;

private:
    int16_t stored_frame_count = 0;
};

struct CFormationDlg : definition_dialog<formation_definition> {
    using definition_dialog::definition_dialog;
    form describe(formation_definition &it) override;
};

} // namespace vask::editor
