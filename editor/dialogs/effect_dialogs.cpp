#include "editor/dialogs/effect_dialogs.h"

#include "editor/dialogs/projectile_dialogs.h"
#include "editor/fields.h"

namespace vask::editor {

namespace {

constexpr int startup_box = 1154, ending_box = 1159, duration_box = 1181, shockwave_box = 1322;

field describe_scale_change(flag_box box, uint32_t &flags, int from_id, int to_id, scale_change &it)
{
    return headed_row({
        DDX_FlagCheck(box.id, box.label, flags, box.mask),
        DDX_ShortFixed(from_id, "Scale:", it.from),
        DDX_ShortFixed(to_id, "to", it.to),
    });
}

field describe_startup(local_projectile_group_definition &it)
{
    return group("Startup Transition",
        {
            DDX_ShortSecondsRange(1066, 1067, "Time:", it.startup_ticks.lower, it.startup_ticks.delta),
            DDX_FlagCheck(1155, "Affects Transparency", it.flags, startup_changes_opacity),
            DDX_FlagCheck(1156, "Affects Target Number", it.flags, startup_changes_number),
            describe_scale_change(
                {1157, "Affects Horizontal Scale", startup_changes_width}, it.flags, 1060, 1063, it.startup_scales.width),
            describe_scale_change(
                {1158, "Affects Vertical Scale", startup_changes_height}, it.flags, 1064, 1065, it.startup_scales.height),
        });
}

field describe_ending(local_projectile_group_definition &it)
{
    return group("Ending Transition",
        {
            DDX_ShortSecondsRange(1072, 1073, "Time:", it.ending_ticks.lower, it.ending_ticks.delta),
            DDX_FlagCheck(1160, "Affects Transparency", it.flags, ending_changes_opacity),
            DDX_FlagCheck(1161, "Affects Target Number", it.flags, ending_changes_number),
            DDX_FlagCheck(1179, "Stop Creating Particles", it.flags, ending_makes_no_projectiles),
            describe_scale_change(
                {1162, "Affects Horizontal Scale", ending_changes_width}, it.flags, 1068, 1069, it.ending_scales.width),
            describe_scale_change(
                {1163, "Affects Vertical Scale", ending_changes_height}, it.flags, 1070, 1071, it.ending_scales.height),
        });
}

form describe_projectile_flags(uint32_t &flags)
{
    return flag_checks(flags,
        {
            {1169, "Never get recreated", projectiles_are_not_replaced},
            {1164, "Affected by wind", projectiles_drift_with_wind},
            {1234, "Deleted when they hit the ground", projectiles_end_on_ground},
            {1166, "Deleted after time expires", projectiles_end_in_time},
            {1167, "Deleted after animation completes", projectiles_end_after_animation},
            {1168, "Do not animate", projectiles_stand_still},
            {1174, "Always update physics", group_always_moves},
            {1170, "Stay relative to the center", projectiles_stay_with_center},
            {1175, "Delete after particles are gone", group_ends_when_empty},
            {1171, "Created symmetrically", projectiles_start_evenly},
            {1172, "Don't respect height above ground", projectiles_ignore_ground},
            {1173, "Always start at first frame", projectiles_start_at_first_frame},
            {1176, "Casts reflections", projectiles_are_reflected},
            {1165, "Is media surface effect", projectiles_lie_on_media},
            {1180, "Update per tick", group_moves_tick_by_tick},
            {1182, "Uses Owner Color Table", projectiles_take_owner_colors},
        });
}

field describe_weather_state(const char *title, int first_id, particle_system_state_definition &it)
{
    return group(title,
        {
            DDX_ShortSecondsRange(first_id, first_id + 1, "Duration:", it.duration.lower, it.duration.delta),
            DDX_FractionRange(first_id + 2, first_id + 3, "Intensity:", it.intensity.lower, it.intensity.delta),
            DDX_ShortSecondsRange(first_id + 4, first_id + 5, "Transition Duration:", it.transition.lower, it.transition.delta),
        });
}

} // namespace

form CLocalProjGroupDlg::describe(local_projectile_group_definition &it)
{
    const form projectiles = {
        DDX_CachedTagCombo(1039, "Collection:", it.collection_reference_tag, "core"_tag).required(),
        DDX_CachedTagCombo(1027, "Physics:", it.physics_tag, "phys"_tag),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo(1039, 1044, "Flight:", it.flight_sequence),
                DDX_LinkedCoreSequenceCombo(1039, 1029, "Stain:", it.stain_sequence),
            }),
        DDX_ShortFixedRange(1055, 1056, "Scale Fraction:", it.scale.lower, it.scale.delta),
        DDX_ShortFixedRange(1177, 1178, "Animation Rate:", it.animation_rate.lower, it.animation_rate.delta),
        DDX_ShortRange(1057, 1058, "Target Number:", it.target_number.lower, it.target_number.delta),
        DDX_LongWorldDistanceRange(1009, 1010, "Radius:", it.radius.lower, it.radius.delta),
        DDX_SecondsRange(1059, 1061, "Proj. Expiration Time:", it.expiration.lower, it.expiration.delta),
        DDX_ComboIndexOffset(1040, "Transfer Mode:", it.transfer, 0,
            {"Normal", "Fade In Over Time", "Fade In Over Animation", "Fade Out Over Time", "Fade Out Over Animation"}),
        DDX_WorldDistance(1062, "Height Offset:", it.height_offset),
    };
    const form life = {
        DDX_FlagCheck(startup_box, "Has Startup Transition", it.flags, group_has_startup),
        describe_startup(it).enabled_by(startup_box),
        DDX_FlagCheck(duration_box, "Has Finite Duration", it.flags, group_has_finite_duration),
        group("Duration", {DDX_SecondsRange(1006, 1007, "Time:", it.duration.lower, it.duration.delta)})
            .enabled_by(duration_box),
        DDX_FlagCheck(ending_box, "Has Ending Transition", it.flags, group_has_ending),
        describe_ending(it).enabled_by(ending_box),
    };
    return {tabs(1313,
        {
            tab("Projectiles", {columns({projectiles, {group("Flags", describe_projectile_flags(it.flags))}})}),
            tab("Startup, Duration and Ending", life),
        })};
}

form CParticleSystemDlg::describe(particle_system_definition &it)
{
    const form particles = {
        DDX_CachedTagCombo(1029, "Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        DDX_LinkedCoreSequenceCombo(1029, 1021, "Sequence:", it.sequence),
        DDX_CachedTagCombo(1010, "Ambient Sound:", it.ambient_sound_tag, "amso"_tag),
        DDX_CachedTagCombo(1009, "Splash Local Projectile Group:", it.splash_tag, "lpgr"_tag),
        DDX_LongWorldDistance(1056, "Minimum View Distance:", it.minimum_distance),
        DDX_LongWorldDistance(1057, "Transparency Rolloff Point:", it.fading_distance),
        DDX_LongWorldDistance(1058, "Transparency Cutoff Point:", it.greatest_distance),
        DDX_Short(1059, "Maximum # of Particles:", it.maximum_particles),
        DDX_ShortFixed(1060, "Scale:", it.scale),
        group("Boundary Conditions",
            {
                DDX_ShortFixed(1073, "Right:", it.density_at_low_x),
                DDX_ShortFixed(1072, "Left:", it.density_at_high_x),
                DDX_ShortFixed(1070, "Top:", it.density_at_low_y),
                DDX_ShortFixed(1071, "Bottom:", it.density_at_high_y),
            }),
    };
    const form weather = {
        group("Velocity Ranges",
            {
                DDX_FixedRange(1074, 1075, "I:", it.velocity.i, it.velocity_range.i, 5),
                DDX_FixedRange(1082, 1083, "J:", it.velocity.j, it.velocity_range.j, 5),
                DDX_FixedRange(1084, 1085, "K:", it.velocity.k, it.velocity_range.k, 5),
            }),
        describe_weather_state("Not Snowing State", 1064, it.states[0]),
        describe_weather_state("Snowing State", 1076, it.states[1]),
        DDX_FlagCheck(1061, "States last indefinitely", it.flags, particle_states_last),
        DDX_FlagCheck(1062, "Does not affect projectiles", it.flags, particles_spare_projectiles),
        DDX_FlagCheck(1063, "Transparency varies with distance", it.flags, particles_fade_with_distance),
    };
    return {columns({particles, weather})};
}

form CLightningDlg::describe(lightning_definition &it)
{
    const form pictures_and_flags = {
        DDX_CachedTagCombo(1029, "Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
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
        DDX_Arc(1147, "Fork Angle:", it.fork_angle),
        DDX_Short(1148, "Apparent # of Bolts:", it.copies),
    };
    return {columns({pictures_and_flags, numbers})};
}

form CMeshEffectDlg::describe(mesh_effect_definition &it)
{
    return {
        DDX_WorldDistance(1148, "Amplitude:", it.amplitude),
        DDX_WorldDistance(1150, "Cutoff Radius:", it.cutoff_radius),
        DDX_ShortFixed(1151, "Dissipation:", it.dissipation),
        DDX_WorldDistance(1141, "Velocity:", it.velocity),
        DDX_WorldDistance(1152, "Epicenter Offset:", it.epicentre_offset),
        DDX_ComboIndexOffset(1153, "Camera Shaking Type:", it.camera_shake, 1, {"NONE", "Earthquake", "Explosion"}),
        DDX_FlagCheck(1154, "Is Inverted", it.flags, mesh_effect_is_inverted),
        DDX_FlagCheck(shockwave_box, "Has Shockwave", it.flags, mesh_effect_has_shockwave),
        group("Shockwave",
            {
                DDX_CachedTagCombo(1029, "Collection Reference:", it.collection_reference_tag, "core"_tag)
                    .required_when([this] { return is_on(shockwave_box); }),
                DDX_LinkedCoreSequenceCombo(1029, 1021, "Sequence:", it.sequence),
                DDX_Short(1149, "Number of Radial Points:", it.point_count),
                DDX_WorldDistance(1142, "Thickness:", it.thickness),
                DDX_WorldDistance(1062, "Height Offset:", it.height_offset),
            }),
    };
}

form CWindDlg::describe(wind_definition &it)
{
    return {
        DDX_SecondsRange(1006, 1007, "Time between adjustments:", it.adjustment_ticks, it.adjustment_ticks_range),
        DDX_Fixed(1008, "Maximum adjustment per tick:", it.maximum_adjustment, 5),
        group("Wind Velocity",
            {
                DDX_FixedRange(1009, 1010, "I:", it.velocity.i, it.velocity_range.i, 5),
                DDX_FixedRange(1011, 1012, "J:", it.velocity.j, it.velocity_range.j, 5),
                DDX_FixedRange(1013, 1014, "K:", it.velocity.k, it.velocity_range.k, 5),
            }),
    };
}

} // namespace vask::editor
