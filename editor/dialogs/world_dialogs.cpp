#include "editor/dialogs/world_dialogs.h"

#include "editor/dialogs/attack_dialogs.h"
#include "editor/list_editors.h"
#include "images/collection_format.h"

#include <algorithm>

namespace vask::editor {

namespace {

constexpr int reference_item = 1029, netgame_flag_box = 1256;
constexpr int32_t highest_flag_number = 8;

struct CScenerySequencesDlg : CItemDlg<scenery_definition> {
    using CItemDlg::CItemDlg;
    form describe(scenery_definition &it) override
    {
        return {
            DDX_CoreSequenceCombo(1117, "Undamaged:", it.undamaged_sequence, GetCollectionTag()),
            DDX_CoreSequenceCombo(1118, "Ruined:", it.ruined_sequence, GetCollectionTag()),
        };
    }
};

struct CSceneryProjectileGroupsDlg : CItemDlg<scenery_definition> {
    using CItemDlg::CItemDlg;
    form describe(scenery_definition &it) override
    {
        return {
            DDX_CachedTagCombo(1254, "Impact:", it.damaged_group_tag, "prgr"_tag),
            DDX_CachedTagCombo(1255, "Detonation:", it.destroyed_group_tag, "prgr"_tag),
        };
    }
};

struct CAnimationFrameDlg : CItemDlg<model_animation_frame> {
    using CItemDlg::CItemDlg;
    form describe(model_animation_frame &it) override
    {
        return {
            DDX_CachedTagCombo(1047, "Model:", it.model_tag, "mode"_tag).required(),
            DDX_Short(1324, "Permutation Index:", it.permutation),
        };
    }
};

int16_t get_shown_flag_number(const scenery_definition &it) { return static_cast<int16_t>(it.flag_number + 1); }

} // namespace

form CSceneryDlg::describe(scenery_definition &it)
{
    shown_flag_number = get_shown_flag_number(it);
    const auto clear_sequences = [&it] {
        it.undamaged_sequence = it.ruined_sequence = NONE;
        std::ranges::fill(it.unused_44, int16_t{NONE});
    };
    const form values = {
        DDX_TagCombo(reference_item, "Collection Reference:", it.collection_reference_tag, "core"_tag,
            core_collection_has_bits(collection_holds_scenery))
            .required()
            .on_change(clear_sequences),
        DDX_CachedTagCombo(1030, "Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_CachedTagCombo(1026, "Projectile:", it.projectile_tag, "proj"_tag),
        DDX_Short(1255, "Model Permutation Delta:", it.model_permutation_delta),
        group("Netgame",
            {
                DDX_FlagCheck(netgame_flag_box, "Is Netgame Flag", it.flags, scenery_is_netgame_flag),
                DDX_ComboIndexOffset(1040, "Scoring Type:", it.scoring_type, 1,
                    {"NONE", "Body Count", "Steal the Bacon", "Last Man on the Hill", "Scavenger Hunt", "Flag Rally",
                        "Capture the Flag", "Balls on Parade", "Territories", "Captures", "King of the Hill", "Rugby",
                        "Assassination", "Hunting", "None"})
                    .enabled_by(netgame_flag_box),
                DDX_Short(1257, "Flag Number:", shown_flag_number).enabled_by(netgame_flag_box),
            }),
        row({
            item_button<CScenerySequencesDlg>(1075, "Edit Sequences...", it, "Scenery Sequences").enabled_by(reference_item),
            item_button<CSceneryProjectileGroupsDlg>(1076, "Edit Projectile Groups...", it, "Scenery Projectile Groups"),
        }),
    };
    const form flags = flag_checks(it.flags,
        {
            {1258, "Is Solid", scenery_is_solid},
            {1259, "Has Random Facing", scenery_has_random_facing},
            {1260, "Is Large Object", scenery_is_large},
            {1261, "Respects Monster Visibility", scenery_respects_visibility},
            {1262, "Adjusts Model Permutation", scenery_adjusts_model_permutation},
            {1263, "Animates", scenery_animates},
            {1264, "Marks Terrain Impassable", scenery_marks_terrain_impassable},
            {1265, "Affects Model Animation Frame", scenery_affects_model_animation_frame},
            {1266, "Destruction Starts Model Animation", scenery_destruction_starts_model_animation},
        });
    return {columns({values, {group("Flags", flags)}})};
}

void CSceneryDlg::encode(std::vector<uint8_t> &data)
{
    if (shown_flag_number != get_shown_flag_number(definition))
        definition.flag_number = static_cast<int16_t>(std::clamp<int32_t>(shown_flag_number - 1, NONE, highest_flag_number));
    CDefinitionDlg::encode(data);
}

tag CSceneryDlg::GetCollectionTag() { return get_chosen_tag(reference_item); }

form CObjectDlg::describe(object_definition &it)
{
    return {
        DDX_WorldDistance(1060, "Gravity (WU/ticks^2):", it.gravity),
        DDX_ShortFixed(1058, "Elastic Coefficient:", it.elasticity),
        DDX_WorldDistance(1059, "Terminal Velocity:", it.terminal_velocity),
        DDX_ShortFixedRange(1053, 1054, "Max. Vitality:", it.vitality, it.vitality_range),
        DDX_ShortFixedRange(1055, 1056, "Scale Fraction:", it.scale, it.scale_range),
        DDX_ShortFixed(1057, "Minimum Damage:", it.minimum_damage),
        group("Flags",
            flag_checks(it.flags,
                {
                    {1048, "Draw Selection Box", object_draws_selection_box},
                    {1049, "Draw Vitality Box", object_draws_vitality_box},
                    {1050, "Maintains Constant Height Above Mesh", object_keeps_height},
                    {1051, "Ignore Model and Object Collisions", object_ignores_collisions},
                })),
        item_button<CEffectModifiersDlg>(1052, "Edit Effect Modifiers...", it.effect_modifiers, "Effect Modifiers"),
    };
}

form CConnectorDlg::describe(connector_definition &it)
{
    return {
        DDX_CachedTagCombo(reference_item, "Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo(reference_item, 1292, "Normal:", it.normal_sequence),
                DDX_LinkedCoreSequenceCombo(reference_item, 1293, "Damaged:", it.damaged_sequence),
            }),
        DDX_ShortFixed(1028, "Origin Object Height Fraction:", it.height_fraction),
        DDX_WorldDistance(1030, "Interpolant Distance:", it.piece_length),
    };
}

form CModelAnimationDlg::describe(model_animation_definition &it)
{
    stored_frame_count = it.frame_count;
    const form settings = {
        DDX_Short(1045, "Ticks per frame:", it.ticks_per_frame),
        group("Flags",
            flag_checks(it.flags,
                {
                    {1040, "Random Initial Frame", model_animation_starts_at_random_frame},
                    {1041, "Animation Cycles", model_animation_loops},
                    {1042, "Animate Back and Forth", model_animation_goes_back_and_forth},
                    {1043, "Animation Initially Running", model_animation_starts_running},
                })),
        group("Sound",
            {
                DDX_CachedTagCombo(1046, "Forward:", it.first_frame_sound_tag, "soun"_tag),
                DDX_CachedTagCombo(1009, "Backward:", it.last_frame_sound_tag, "soun"_tag),
            }),
    };
    const field frames = DDX_ListEditor<CAnimationFrameDlg>(1044, it.frames, it.frame_count, &model_animation_frame::model_tag,
        "mode"_tag, "Frame #", get_default_model_animation_frame())
                             .required();
    return {columns({{group("Frames", {frames})}, settings})};
}

void CModelAnimationDlg::encode(std::vector<uint8_t> &data)
{
    if (definition.frame_count != stored_frame_count)
        definition.shadows_size = 0; // the game wants a shadow map for each frame, or none
    CDefinitionDlg::encode(data);
}

form CFormationDlg::describe(formation_definition &it)
{
    return {tabs(1313,
        {
            tab("Short Line",
                {
                    DDX_Short(1295, "Max. Units Per Short Line Row:", it.short_line_units),
                    DDX_WorldDistance(1296, "Short Line Unit Separation:", it.short_line_separation),
                }),
            tab("Long Line",
                {
                    DDX_Short(1297, "Max. Units Per Long Line Row:", it.long_line_units),
                    DDX_WorldDistance(1298, "Long Line Unit Separation:", it.long_line_separation),
                }),
            tab("Loose Line",
                {
                    DDX_Short(1299, "Max. Units Per Loose Line Row:", it.loose_line_units),
                    DDX_WorldDistance(1300, "Loose Line Unit Separation:", it.loose_line_separation),
                }),
            tab("Staggered Line",
                {
                    DDX_Short(1301, "Max. Units Per Staggered Line:", it.staggered_line_units),
                    DDX_WorldDistance(1302, "Staggered Line Unit Separation:", it.staggered_line_separation),
                }),
            tab("Box", {DDX_WorldDistance(1303, "Box Unit Separation:", it.box_separation)}),
            tab("Mob",
                {
                    DDX_WorldDistance(1304, "Minimum Mob Unit Separation:", it.mob_separation),
                    DDX_ShortFixed(1305, "Mob X Bias:", it.mob_x_bias),
                }),
            tab("Encirclements",
                {
                    DDX_WorldDistance(1306, "Minimum Encirclement Radius:", it.minimum_encirclement_radius),
                    DDX_WorldDistance(1307, "Encirclement Unit Separation:", it.encirclement_separation),
                    DDX_Arc(1308, "Shallow Encirclement Arc Length:", it.shallow_encirclement_arc),
                    DDX_Arc(1309, "Deep Encirclement Arc Length:", it.deep_encirclement_arc),
                }),
            tab("Vanguard",
                {
                    DDX_WorldDistance(1310, "Vanguard Front Row Separation:", it.vanguard_front_separation),
                    DDX_WorldDistance(1311, "Vanguard Unit Separation:", it.vanguard_separation),
                    DDX_WorldDistance(1314, "Vanguard Row Separation:", it.vanguard_row_separation),
                }),
            tab("Circle", {DDX_WorldDistance(1312, "Circle Unit Separation:", it.circle_separation)}),
        })};
}

} // namespace vask::editor
