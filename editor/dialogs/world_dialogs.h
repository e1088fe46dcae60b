// The dialogs of the groups that place things in the world.
#pragma once

#include "editor/tag_dialog.h"
#include "simulation/units/formations.h"
#include "simulation/world/connectors.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

namespace vask::editor {

struct CSceneryDlg : CDefinitionDlg<scenery_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(scenery_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;
    tag GetCollectionTag() override; // here a collection reference

private:
    int16_t shown_flag_number = 0; // counted from 1
};

struct CObjectDlg : CDefinitionDlg<object_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(object_definition &it) override;
};

struct CConnectorDlg : CDefinitionDlg<connector_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(connector_definition &it) override;
};

struct CModelAnimationDlg : CDefinitionDlg<model_animation_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(model_animation_definition &it) override;
    void encode(std::vector<uint8_t> &data) override;

private:
    int16_t stored_frame_count = 0;
};

struct CFormationDlg : CDefinitionDlg<formation_definition> {
    using CDefinitionDlg::CDefinitionDlg;
    form describe(formation_definition &it) override;
};

} // namespace vask::editor
