#include "editor/dialogs/effect_dialogs.h"

#include "editor/dialogs/projectile_dialogs.h"
#include "editor/fields.h"

namespace vask::editor {

namespace {

field describe_scale_change(flag_box box, uint32_t &flags, scale_change &it)
{
    return headed_row({
        DDX_FlagCheck(box.label, flags, box.mask),
        DDX_ShortFixed("Scale:", it.from),
        DDX_ShortFixed("to", it.to),
    });
}

field describe_startup(local_projectile_group_definition &it)
{
    return group("Startup Transition",
        {
            DDX_ShortSecondsRange("Time:", it.startup_ticks.lower, it.startup_ticks.delta),
            DDX_FlagCheck("Affects Transparency", it.flags, startup_changes_opacity),
            DDX_FlagCheck("Affects Target Number", it.flags, startup_changes_number),
            describe_scale_change({"Affects Horizontal Scale", startup_changes_width}, it.flags, it.startup_scales.width),
            describe_scale_change({"Affects Vertical Scale", startup_changes_height}, it.flags, it.startup_scales.height),
        });
}

field describe_ending(local_projectile_group_definition &it)
{
    return group("Ending Transition",
        {
            DDX_ShortSecondsRange("Time:", it.ending_ticks.lower, it.ending_ticks.delta),
            DDX_FlagCheck("Affects Transparency", it.flags, ending_changes_opacity),
            DDX_FlagCheck("Affects Target Number", it.flags, ending_changes_number),
            DDX_FlagCheck("Stop Creating Particles", it.flags, ending_makes_no_projectiles),
            describe_scale_change({"Affects Horizontal Scale", ending_changes_width}, it.flags, it.ending_scales.width),
            describe_scale_change({"Affects Vertical Scale", ending_changes_height}, it.flags, it.ending_scales.height),
        });
}

form describe_projectile_flags(uint32_t &flags)
{
    return flag_checks(flags,
        {
            {"Never get recreated", projectiles_are_not_replaced},
            {"Affected by wind", projectiles_drift_with_wind},
            {"Deleted when they hit the ground", projectiles_end_on_ground},
            {"Deleted after time expires", projectiles_end_in_time},
            {"Deleted after animation completes", projectiles_end_after_animation},
            {"Do not animate", projectiles_stand_still},
            {"Always update physics", group_always_moves},
            {"Stay relative to the center", projectiles_stay_with_center},
            {"Delete after particles are gone", group_ends_when_empty},
            {"Created symmetrically", projectiles_start_evenly},
            {"Don't respect height above ground", projectiles_ignore_ground},
            {"Always start at first frame", projectiles_start_at_first_frame},
            {"Casts reflections", projectiles_are_reflected},
            {"Is media surface effect", projectiles_lie_on_media},
            {"Update per tick", group_moves_tick_by_tick},
            {"Uses Owner Color Table", projectiles_take_owner_colors},
        });
}

field describe_weather_state(const char *title, particle_system_state_definition &it)
{
    return group(title,
        {
            DDX_ShortSecondsRange("Duration:", it.duration.lower, it.duration.delta),
            DDX_FractionRange("Intensity:", it.intensity.lower, it.intensity.delta),
            DDX_ShortSecondsRange("Transition Duration:", it.transition.lower, it.transition.delta),
        });
}

} // namespace

form CLocalProjGroupDlg::describe(local_projectile_group_definition &it)
{
    const form projectiles = {
        DDX_CachedTagCombo("Collection:", it.collection_reference_tag, "core"_tag).required(),
        DDX_CachedTagCombo("Physics:", it.physics_tag, "phys"_tag),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo("Flight:", it.flight_sequence, &it.collection_reference_tag),
                DDX_LinkedCoreSequenceCombo("Stain:", it.stain_sequence, &it.collection_reference_tag),
            }),
        DDX_ShortFixedRange("Scale Fraction:", it.scale.lower, it.scale.delta),
        DDX_ShortFixedRange("Animation Rate:", it.animation_rate.lower, it.animation_rate.delta),
        DDX_ShortRange("Target Number:", it.target_number.lower, it.target_number.delta),
        DDX_LongWorldDistanceRange("Radius:", it.radius.lower, it.radius.delta),
        DDX_SecondsRange("Proj. Expiration Time:", it.expiration.lower, it.expiration.delta),
        DDX_ComboIndexOffset("Transfer Mode:", it.transfer, 0,
            {"Normal", "Fade In Over Time", "Fade In Over Animation", "Fade Out Over Time", "Fade Out Over Animation"}),
        DDX_WorldDistance("Height Offset:", it.height_offset),
    };
    const form life = {
        DDX_FlagCheck("Has Startup Transition", it.flags, group_has_startup),
        describe_startup(it).enabled_by({&it.flags, group_has_startup}),
        DDX_FlagCheck("Has Finite Duration", it.flags, group_has_finite_duration),
        group("Duration", {DDX_SecondsRange("Time:", it.duration.lower, it.duration.delta)})
            .enabled_by({&it.flags, group_has_finite_duration}),
        DDX_FlagCheck("Has Ending Transition", it.flags, group_has_ending),
        describe_ending(it).enabled_by({&it.flags, group_has_ending}),
    };
    return {tabs({
        tab("Projectiles", {columns({projectiles, {group("Flags", describe_projectile_flags(it.flags))}})}),
        tab("Startup, Duration and Ending", life),
    })};
}

form CParticleSystemDlg::describe(particle_system_definition &it)
{
    const form particles = {
        DDX_CachedTagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        DDX_LinkedCoreSequenceCombo("Sequence:", it.sequence, &it.collection_reference_tag),
        DDX_CachedTagCombo("Ambient Sound:", it.ambient_sound_tag, "amso"_tag),
        DDX_CachedTagCombo("Splash Local Projectile Group:", it.splash_tag, "lpgr"_tag),
        DDX_LongWorldDistance("Minimum View Distance:", it.minimum_distance),
        DDX_LongWorldDistance("Transparency Rolloff Point:", it.fading_distance),
        DDX_LongWorldDistance("Transparency Cutoff Point:", it.greatest_distance),
        DDX_Short("Maximum # of Particles:", it.maximum_particles),
        DDX_ShortFixed("Scale:", it.scale),
        group("Boundary Conditions",
            {
                DDX_ShortFixed("Right:", it.density_at_low_x),
                DDX_ShortFixed("Left:", it.density_at_high_x),
                DDX_ShortFixed("Top:", it.density_at_low_y),
                DDX_ShortFixed("Bottom:", it.density_at_high_y),
            }),
    };
    const form weather = {
        group("Velocity Ranges",
            {
                DDX_FixedRange("I:", it.velocity.i, it.velocity_range.i, 5),
                DDX_FixedRange("J:", it.velocity.j, it.velocity_range.j, 5),
                DDX_FixedRange("K:", it.velocity.k, it.velocity_range.k, 5),
            }),
        describe_weather_state("Not Snowing State", it.states[0]),
        describe_weather_state("Snowing State", it.states[1]),
        DDX_FlagCheck("States last indefinitely", it.flags, particle_states_last),
        DDX_FlagCheck("Does not affect projectiles", it.flags, particles_spare_projectiles),
        DDX_FlagCheck("Transparency varies with distance", it.flags, particles_fade_with_distance),
    };
    return {columns({particles, weather})};
}

form CLightningDlg::describe(lightning_definition &it)
{
    const form pictures_and_flags = {
        DDX_CachedTagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag).required(),
        group("Sequences",
            {
                DDX_LinkedCoreSequenceCombo("Fork:", it.fork_sequence, &it.collection_reference_tag),
                DDX_LinkedCoreSequenceCombo("Main Bolt:", it.main_sequence, &it.collection_reference_tag),
                DDX_LinkedCoreSequenceCombo("Mesh Stain:", it.stain_sequence, &it.collection_reference_tag),
            }),
        DDX_FlagCheck("Duration Based on Length", it.flags, lightning_duration_follows_length),
        DDX_FlagCheck("Scars Ground", it.flags, lightning_scars_ground),
        DDX_FlagCheck("Moves Objects", it.flags, lightning_moves_objects),
        DDX_FlagCheck("Ignores Collisions With Models", it.flags, lightning_ignores_models),
        item_button<CDamageDlg>("Edit Damage...", it.damage, "Lightning Damage"),
    };
    const form numbers = {
        DDX_Seconds("Shock Duration:", it.shock_ticks),
        DDX_Seconds("Fade Duration:", it.fade_ticks),
        DDX_LongWorldDistance("Bolt Length:", it.tail_length),
        DDX_WorldDistance("Velocity:", it.velocity),
        DDX_ShortFixed("Scale:", it.scale),
        DDX_ShortRange("Fork Segments:", it.fork_segments.lower, it.fork_segments.delta),
        DDX_Short("Fork Overlap:", it.fork_overlap),
        DDX_Short("Main Bolt Overlap:", it.main_overlap),
        arc_edit("Fork Angle:", it.fork_angle),
        DDX_Short("Apparent # of Bolts:", it.copies),
    };
    return {columns({pictures_and_flags, numbers})};
}

form CMeshEffectDlg::describe(mesh_effect_definition &it)
{
    return {
        DDX_WorldDistance("Amplitude:", it.amplitude),
        DDX_WorldDistance("Cutoff Radius:", it.cutoff_radius),
        DDX_ShortFixed("Dissipation:", it.dissipation),
        DDX_WorldDistance("Velocity:", it.velocity),
        DDX_WorldDistance("Epicenter Offset:", it.epicentre_offset),
        DDX_ComboIndexOffset("Camera Shaking Type:", it.camera_shake, 1, {"NONE", "Earthquake", "Explosion"}),
        DDX_FlagCheck("Is Inverted", it.flags, mesh_effect_is_inverted),
        DDX_FlagCheck("Has Shockwave", it.flags, mesh_effect_has_shockwave),
        group("Shockwave",
            {
                DDX_CachedTagCombo("Collection Reference:", it.collection_reference_tag, "core"_tag).required_when([this, &it] {
                    return is_on({&it.flags, mesh_effect_has_shockwave});
                }),
                DDX_LinkedCoreSequenceCombo("Sequence:", it.sequence, &it.collection_reference_tag),
                DDX_Short("Number of Radial Points:", it.point_count),
                DDX_WorldDistance("Thickness:", it.thickness),
                DDX_WorldDistance("Height Offset:", it.height_offset),
            }),
    };
}

form CWindDlg::describe(wind_definition &it)
{
    return {
        DDX_SecondsRange("Time between adjustments:", it.adjustment_ticks, it.adjustment_ticks_range),
        DDX_Fixed("Maximum adjustment per tick:", it.maximum_adjustment, 5),
        group("Wind Velocity",
            {
                DDX_FixedRange("I:", it.velocity.i, it.velocity_range.i, 5),
                DDX_FixedRange("J:", it.velocity.j, it.velocity_range.j, 5),
                DDX_FixedRange("K:", it.velocity.k, it.velocity_range.k, 5),
            }),
    };
}

} // namespace vask::editor
