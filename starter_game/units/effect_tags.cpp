#include "starter_game/units/effect_tags.h"

#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/world/wind.h"
#include "starter_game/art/art.h"
#include "starter_game/sounds/sounds.h"

namespace starter_game {

using namespace vask;

namespace {

constexpr fixed one = fixed_one; // world unit a tick

bool write_physics(tag code, const char *name, local_physics_definition physics)
{
    byte_swap_local_physics_parameters(physics);
    return write_tag("phys"_tag, code, name, 1, encode_definition(local_physics_definitions, physics));
}

bool write_motions()
{
    local_physics_definition thrown{}, billows{}, rises{}, blazes{}, circles{};
    thrown.linear.velocity = {-26 * one, -26 * one, 14 * one};
    thrown.linear.velocity_range = {52 * one, 52 * one, 34 * one};
    thrown.linear.acceleration.k = -2 * one;

    billows.linear.velocity = {-12 * one, -12 * one, 2 * one};
    billows.linear.velocity_range = {24 * one, 24 * one, 7 * one};

    rises.linear.velocity = {-one, -one, 2 * one};
    rises.linear.velocity_range = {2 * one, 2 * one, 3 * one};

    blazes.linear.velocity = {-one, -one, 6 * one};
    blazes.linear.velocity_range = {3 * one, 2 * one, 4 * one};
    blazes.linear.acceleration.k = one / 5;

    circles.kind = cylindrical_physics;
    circles.cylindrical.angular_velocity = {1500, 0};
    return write_physics("thro"_tag, "thrown up", thrown) && write_physics("bill"_tag, "billows", billows) &&
        write_physics("rise"_tag, "rises", rises) && write_physics("blaz"_tag, "blazes", blazes) &&
        write_physics("circ"_tag, "circles", circles);
}

local_projectile_group_definition make_cloud(effect_sequence sequence, tag physics, int16_t count)
{
    local_projectile_group_definition it = get_default_local_projectile_group_definition();
    it.collection_reference_tag = effect_art;
    it.flight_sequence = sequence;
    it.physics_tag = physics;
    it.target_number = {count, static_cast<int16_t>(count / 2)};
    it.flags = projectiles_end_after_animation | projectiles_ignore_ground;
    return it;
}

local_projectile_group_definition make_burst(effect_sequence sequence, tag physics, int16_t count, int32_t ticks)
{
    local_projectile_group_definition it = make_cloud(sequence, physics, count);
    it.flags |= projectiles_are_not_replaced | group_has_finite_duration | projectiles_start_at_first_frame |
        group_always_moves; // else all that nobody saw would burst together when a saved game is restored
    it.duration = {ticks, 0};
    it.radius = {20, 60};
    return it;
}

bool write_cloud(tag code, const char *name, const local_projectile_group_definition &cloud)
{
    return write_tag("lpgr"_tag, code, name, 1, encode_definition(local_projectile_group_definitions, cloud));
}

bool write_clouds()
{
    // Burning grass: the game shows these two on every cell that burns.
    local_projectile_group_definition flames = make_cloud(grass_burns, no_tag, 4);
    flames.radius = {30, 230};
    flames.scale = {150, 130};
    flames.stain_sequence = burnt_grass;
    local_projectile_group_definition smoke = make_cloud(grass_smoke_rises, "rise"_tag, 1);
    smoke.flags |= projectiles_drift_with_wind;
    smoke.radius = {0, 200};
    smoke.scale = {256, 100};
    smoke.animation_rate = {256, 256};

    local_projectile_group_definition stars = make_cloud(spark_glows, "circ"_tag, 4);
    stars.flags = projectiles_stay_with_center | projectiles_start_evenly | projectiles_ignore_ground;
    stars.radius = {110, 0};
    stars.height_offset = 330;

    local_projectile_group_definition sparks = make_burst(spark_glows, "thro"_tag, 26, 34);
    sparks.flags = (sparks.flags & ~projectiles_ignore_ground) | projectiles_end_on_ground;
    sparks.height_offset = 140; // above the wave in the ground
    sparks.animation_rate = {900, 500};
    sparks.scale = {140, 150};
    local_projectile_group_definition puff = make_burst(dust_rises, "bill"_tag, 5, 50);
    puff.scale = {300, 160};
    puff.animation_rate = {380, 200};

    local_projectile_group_definition splash = make_burst(rain_ripples, no_tag, 1, 0);
    splash.flags = projectiles_end_after_animation | projectiles_start_at_first_frame | projectiles_ignore_ground;
    splash.scale = {220, 140};
    splash.animation_rate = {170, 340}; // all start in the same frame, and must not pulse together
    return write_cloud("fire"_tag, "flames", flames) && write_cloud("ffms"_tag, "smoke of burning grass", smoke) &&
        write_cloud("coef"_tag, "stars of the confused", stars) && write_cloud("nobd"_tag, "puff", puff) &&
        write_cloud(spark_burst, "sparks", sparks) && write_cloud("drop"_tag, "raindrops on water", splash);
}

bool write_fire(tag code, const char *name, int16_t height, int32_t radius, int16_t scale, int16_t count)
{
    local_projectile_group_definition it = make_cloud(flame_turns_to_smoke, "blaz"_tag, count);
    it.flags |= projectiles_start_at_first_frame | group_has_startup | startup_changes_number | group_has_ending |
        ending_makes_no_projectiles | group_ends_when_empty;
    it.target_number = {count, 0};
    it.startup_ticks = {60, 0}; // so that the flames are of all ages
    it.animation_rate = {256, 256};
    it.height_offset = height;
    it.radius = {0, radius};
    it.scale = {scale, static_cast<int16_t>(scale / 2)};
    return write_cloud(code, name, it);
}

bool write_marker_clouds()
{
    local_projectile_group_definition mist = make_cloud(mist_drifts, no_tag, 8);
    mist.flags |= projectiles_start_at_first_frame | group_has_startup | startup_changes_number;
    mist.startup_ticks = {240, 120};
    mist.animation_rate = {256, 256};
    mist.radius = {200, 1800};
    mist.scale = {400, 200};
    mist.height_offset = 40;
    return write_cloud(evening_mist, "evening mist", mist) && write_fire(camp_fire, "camp fire", 0, 90, 210, 22) &&
        write_fire(beacon_fire, "beacon fire", beacon_height, 170, 340, 28) &&
        write_fire(tower_fire, "burning tower", tower_height, 430, 520, 44);
}

bool write_explosion_wave()
{
    mesh_effect_definition wave = get_default_mesh_effect_definition();
    wave.flags = mesh_effect_has_shockwave;
    wave.amplitude = 90;
    wave.cutoff_radius = 1800;
    wave.dissipation = 128;
    wave.velocity = 90;
    wave.camera_shake = 1;
    wave.collection_reference_tag = effect_art;
    wave.sequence = ground_ring;
    wave.thickness = 260;
    wave.height_offset = 60;
    return write_tag("meef"_tag, explosion_wave, "explosion wave", 1, encode_definition(mesh_effect_definitions, wave));
}

bool write_lightning()
{
    lightning_definition bolt = get_default_lightning_definition();
    bolt.flags = lightning_scars_ground;
    bolt.collection_reference_tag = effect_art;
    bolt.main_sequence = bolt_trunk;
    bolt.fork_sequence = bolt_fork;
    bolt.stain_sequence = singed_line;
    bolt.velocity = 600;
    bolt.shock_ticks = 14;
    bolt.fade_ticks = 10;
    bolt.copies = 4;
    return write_tag("ligh"_tag, lightning_strike, "lightning", 1, encode_definition(lightning_definitions, bolt));
}

bool write_weather()
{
    particle_system_definition rain = get_default_particle_system_definition();
    rain.flags = particles_fade_with_distance;
    rain.collection_reference_tag = effect_art;
    rain.sequence = drop_falls;
    rain.maximum_particles = 250;
    rain.minimum_distance = 2200;
    rain.fading_distance = 9000;
    rain.greatest_distance = 18000;
    rain.scale = 200;
    rain.velocity = {0, 0, -130 * one};
    rain.velocity_range = {0, 0, 30 * one};
    rain.density_at_low_x = rain.density_at_high_x = rain.density_at_low_y = rain.density_at_high_y = 256;
    rain.states[0] = {{900, 900}, {0, 0}, {240, 0}}; // each state lasts as long as the other says
    rain.states[1] = {{900, 600}, {52000, 13000}, {300, 0}};
    rain.ambient_sound_tag = rain_ambience;
    rain.splash_tag = "drop"_tag;
    rain.respawn_height = 2400;
    rain.splashes_per_cell = 1;
    rain.ticks_between_splashes = 12;

    particle_system_definition storm = rain;
    storm.flags |= particle_states_last;
    storm.maximum_particles = 500;

    wind_definition wind = get_default_wind_definition();
    wind.velocity = {-6 * one, -4 * one, 0};
    wind.velocity_range = {10 * one, 8 * one, 0};
    return write_tag("part"_tag, showers, "showers", 1, encode_definition(particle_system_definitions, rain)) &&
        write_tag(
            "part"_tag, downpour, "downpour (needs a script)", 1, encode_definition(particle_system_definitions, storm)) &&
        write_tag("wind"_tag, breeze, "breeze", 1, encode_definition(wind_definitions, wind));
}

} // namespace

bool write_effect_tags()
{
    return write_motions() && write_clouds() && write_marker_clouds() && write_explosion_wave() && write_lightning() &&
        write_weather();
}

} // namespace starter_game
