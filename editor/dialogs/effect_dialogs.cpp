#include "editor/dialogs/effect_dialogs.h"

#include "editor/dialogs/projectile_dialogs.h"
#include "editor/fields.h"

namespace vask::editor {

form CLightningDlg::describe(lightning_definition &it)
{
    const form pictures_and_flags = {
        DDX_CachedTagCombo(1029, "Collection Reference:", it.collection_reference_tag, "core"_tag),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo(1029, 1031, "Fork:", it.fork_sequence),
                DDX_LinkedCoreSequenceCombo(1029, 1030, "Main Bolt:", it.main_sequence),
                DDX_LinkedCoreSequenceCombo(1029, 1032, "Mesh Stain:", it.stain_sequence),
            }),
        DDX_FlagCheck(1154, "Duration Based on Length", it.flags, lightning_duration_follows_length),
        DDX_FlagCheck(1156, "Scars Ground", it.flags, lightning_scars_ground),
        DDX_FlagCheck(1157, "Moves Objects", it.flags, lightning_moves_objects),
        DDX_FlagCheck(1158, "Ignores Collisions With Models", it.flags, lightning_ignores_models),
        item_button<CDamageDlg>(1143, "Edit Damage...", it.damage, "Lightning Damage"),
    };
    const form numbers = {
        DDX_Seconds(1138, "Shock Duration:", it.shock_ticks),
        DDX_Seconds(1139, "Fade Duration:", it.fade_ticks),
        DDX_LongWorldDistance(1140, "Bolt Length:", it.tail_length),
        DDX_WorldDistance(1141, "Velocity:", it.velocity),
        DDX_ShortFixed(1060, "Scale:", it.scale),
        DDX_ShortRange(1144, 1155, "Fork Segments:", it.fork_segments.lower, it.fork_segments.delta),
        DDX_Short(1145, "Fork Overlap:", it.fork_overlap),
        DDX_Short(1146, "Main Bolt Overlap:", it.main_overlap),
        DDX_Angle(1147, "Fork Angle:", it.fork_angle),
        DDX_Short(1148, "Apparent # of Bolts:", it.copies),
    };
    return {columns({pictures_and_flags, numbers})};
}

} // namespace vask::editor
