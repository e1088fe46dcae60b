#include "editor/dialogs/world_dialogs.h"

#include "editor/dialogs/attack_dialogs.h"
#include "editor/list_editors.h"
#include "images/collection_format.h"

#include <algorithm>

namespace vask::editor {

namespace {

constexpr int32_t highest_flag_number = 8;

struct CScenerySequencesDlg : item_dialog<scenery_definition> {
    using item_dialog::item_dialog;
    form describe(scenery_definition &it) override
    {
        return {
            DDX_CoreSequenceCombo("Undamaged:", it.undamaged_sequence, GetCollectionTag()),
            DDX_CoreSequenceCombo("Ruined:", it.ruined_sequence, GetCollectionTag()),
        };
    }
};

struct CSceneryProjectileGroupsDlg : item_dialog<scenery_definition> {
    using item_dialog::item_dialog;
    form describe(scenery_definition &it) override
    {
        return {
            DDX_CachedTagCombo("Impact:", it.damaged_group_tag, "prgr"_tag),
            DDX_CachedTagCombo("Detonation:", it.destroyed_group_tag, "prgr"_tag),
        };
    }
};

struct CAnimationFrameDlg : item_dialog<model_animation_frame> {
    using item_dialog::item_dialog;
    form describe(model_animation_frame &it) override
    {
        return {
            DDX_CachedTagCombo("Model:", it.model_tag, "mode"_tag).required(),
            DDX_Short("Permutation Index:", it.permutation),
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
        DDX_TagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag,
            core_collection_has_bits(collection_holds_scenery))
            .required()
            .on_change(clear_sequences),
        DDX_CachedTagCombo("Object Tag:", it.object_tag, "obje"_tag).required(),
        DDX_CachedTagCombo("Projectile:", it.projectile_tag, "proj"_tag),
        DDX_Short("Model Permutation Delta:", it.model_permutation_delta),
        group("Netgame",
            {
                DDX_FlagCheck("Is Netgame Flag", it.flags, scenery_is_netgame_flag),
                DDX_ComboIndexOffset("Scoring Type:", it.scoring_type, 1,
                    {"NONE", "Body Count", "Steal the Bacon", "Last Man on the Hill", "Scavenger Hunt", "Flag Rally",
                        "Capture the Flag", "Balls on Parade", "Territories", "Captures", "King of the Hill", "Rugby",
                        "Assassination", "Hunting", "None"})
                    .enabled_by({&it.flags, scenery_is_netgame_flag}),
                DDX_Short("Flag Number:", shown_flag_number).enabled_by({&it.flags, scenery_is_netgame_flag}),
            }),
        row({
            item_button<CScenerySequencesDlg>("Edit Sequences...", it, "Scenery Sequences")
                .enabled_by(&it.collection_reference_tag),
            item_button<CSceneryProjectileGroupsDlg>("Edit Projectile Groups...", it, "Scenery Projectile Groups"),
        }),
    };
    const form flags = flag_checks(it.flags,
        {
            {"Is Solid", scenery_is_solid},
            {"Has Random Facing", scenery_has_random_facing},
            {"Is Large Object", scenery_is_large},
            {"Respects Monster Visibility", scenery_respects_visibility},
            {"Adjusts Model Permutation", scenery_adjusts_model_permutation},
            {"Animates", scenery_animates},
            {"Marks Terrain Impassable", scenery_marks_terrain_impassable},
            {"Affects Model Animation Frame", scenery_affects_model_animation_frame},
            {"Destruction Starts Model Animation", scenery_destruction_starts_model_animation},
        });
    return {columns({values, {group("Flags", flags)}})};
}

void CSceneryDlg::encode(std::vector<uint8_t> &data)
{
    if (shown_flag_number != get_shown_flag_number(definition))
        definition.flag_number = static_cast<int16_t>(std::clamp<int32_t>(shown_flag_number - 1, NONE, highest_flag_number));
    definition_dialog::encode(data);
}

tag CSceneryDlg::GetCollectionTag() { return get_chosen_tag(&definition.collection_reference_tag); }

form CObjectDlg::describe(object_definition &it)
{
    return {
        DDX_WorldDistance("Gravity (WU/ticks^2):", it.gravity),
        DDX_ShortFixed("Elastic Coefficient:", it.elasticity),
        DDX_WorldDistance("Terminal Velocity:", it.terminal_velocity),
        DDX_ShortFixedRange("Max. Vitality:", it.vitality, it.vitality_range),
        DDX_ShortFixedRange("Scale Fraction:", it.scale, it.scale_range),
        DDX_ShortFixed("Minimum Damage:", it.minimum_damage),
        group("Flags",
            flag_checks(it.flags,
                {
                    {"Draw Selection Box", object_draws_selection_box},
                    {"Draw Vitality Box", object_draws_vitality_box},
                    {"Maintains Constant Height Above Mesh", object_keeps_height},
                    {"Ignore Model and Object Collisions", object_ignores_collisions},
                })),
        item_button<CEffectModifiersDlg>("Edit Effect Modifiers...", it.effect_modifiers, "Effect Modifiers"),
    };
}

form CConnectorDlg::describe(connector_definition &it)
{
    return {
        DDX_CachedTagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo("Normal:", it.normal_sequence, &it.collection_reference_tag),
                DDX_LinkedCoreSequenceCombo("Damaged:", it.damaged_sequence, &it.collection_reference_tag),
            }),
        DDX_ShortFixed("Origin Object Height Fraction:", it.height_fraction),
        DDX_WorldDistance("Interpolant Distance:", it.piece_length),
    };
}

form CModelAnimationDlg::describe(model_animation_definition &it)
{
    stored_frame_count = it.frame_count;
    const form settings = {
        DDX_Short("Ticks per frame:", it.ticks_per_frame),
        group("Flags",
            flag_checks(it.flags,
                {
                    {"Random Initial Frame", model_animation_starts_at_random_frame},
                    {"Animation Cycles", model_animation_loops},
                    {"Animate Back and Forth", model_animation_goes_back_and_forth},
                    {"Animation Initially Running", model_animation_starts_running},
                })),
        group("Sound",
            {
                DDX_CachedTagCombo("Forward:", it.first_frame_sound_tag, "soun"_tag),
                DDX_CachedTagCombo("Backward:", it.last_frame_sound_tag, "soun"_tag),
            }),
    };
    const field frames = DDX_ListEditor<CAnimationFrameDlg>(it.frames, it.frame_count, &model_animation_frame::model_tag,
        "mode"_tag, "Frame #", get_default_model_animation_frame())
                             .required();
    return {columns({{group("Frames", {frames})}, settings})};
}

void CModelAnimationDlg::encode(std::vector<uint8_t> &data)
{
    if (definition.frame_count != stored_frame_count)
        definition.shadows_size = 0; // the game wants a shadow map for each frame, or none
    definition_dialog::encode(data);
}

form CFormationDlg::describe(formation_definition &it)
{
    return {tabs({
        tab("Short Line",
            {
                DDX_Short("Max. Units Per Short Line Row:", it.short_line_units),
                DDX_WorldDistance("Short Line Unit Separation:", it.short_line_separation),
            }),
        tab("Long Line",
            {
                DDX_Short("Max. Units Per Long Line Row:", it.long_line_units),
                DDX_WorldDistance("Long Line Unit Separation:", it.long_line_separation),
            }),
        tab("Loose Line",
            {
                DDX_Short("Max. Units Per Loose Line Row:", it.loose_line_units),
                DDX_WorldDistance("Loose Line Unit Separation:", it.loose_line_separation),
            }),
        tab("Staggered Line",
            {
                DDX_Short("Max. Units Per Staggered Line:", it.staggered_line_units),
                DDX_WorldDistance("Staggered Line Unit Separation:", it.staggered_line_separation),
            }),
        tab("Box", {DDX_WorldDistance("Box Unit Separation:", it.box_separation)}),
        tab("Mob",
            {
                DDX_WorldDistance("Minimum Mob Unit Separation:", it.mob_separation),
                DDX_ShortFixed("Mob X Bias:", it.mob_x_bias),
            }),
        tab("Encirclements",
            {
                DDX_WorldDistance("Minimum Encirclement Radius:", it.minimum_encirclement_radius),
                DDX_WorldDistance("Encirclement Unit Separation:", it.encirclement_separation),
                arc_edit("Shallow Encirclement Arc Length:", it.shallow_encirclement_arc),
                arc_edit("Deep Encirclement Arc Length:", it.deep_encirclement_arc),
            }),
        tab("Vanguard",
            {
                DDX_WorldDistance("Vanguard Front Row Separation:", it.vanguard_front_separation),
                DDX_WorldDistance("Vanguard Unit Separation:", it.vanguard_separation),
                DDX_WorldDistance("Vanguard Row Separation:", it.vanguard_row_separation),
            }),
        tab("Circle", {DDX_WorldDistance("Circle Unit Separation:", it.circle_separation)}),
    })};
}

} // namespace vask::editor
