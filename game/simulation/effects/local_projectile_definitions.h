// What a cloud of local projectiles looks like ('lpgr'), and how its projectiles move ('phys').
//
// Distances are world units, times ticks, scales 8.8, speeds 16.16 world units a tick. A range is
// {lower, delta}: lower + random below delta.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "simulation/combat/projectile_definitions.h"

#include <cstddef>

namespace vask {

enum local_physics_kind : int16_t {
    linear_physics,
    cylindrical_physics,
    spherical_spring_physics,
    point_attractor_physics,
    converging_physics,
    number_of_local_physics_kinds,
};

struct linear_physics_parameters {
    enum : uint32_t { starts_within_target = 0x1, follows_group_facing = 0x2 };
    uint32_t flags;
    fixed_vector3d acceleration;
    fixed_vector3d velocity, velocity_range;
    fixed_vector3d random_acceleration; // to either side
    uint8_t unused_52[8];
};

struct cylindrical_physics_parameters {
    uint32_t flags;
    int16_t angular_acceleration;
    short_range angular_velocity;
    int16_t height_deviation;
    fixed attraction;
    fixed radial_velocity;
    fixed vertical_acceleration;
    uint8_t unused_24[36];
};

struct spherical_spring_physics_parameters {
    enum : uint32_t { starts_at_random_time = 0x1 };
    uint32_t flags;
    short_range angular_velocity;
    fixed attraction;
    uint8_t unused_12[48];
};

struct point_attractor_physics_parameters {
    enum : uint32_t { keeps_height_above_mesh = 0x1 };
    uint32_t flags;
    fixed maximum_velocity;
    fixed radial_velocity; // not used
    fixed attraction;
    int16_t height_above_mesh;
    uint8_t unused_18[42];
};

struct converging_physics_parameters {
    enum : uint32_t { diverges = 0x1 };
    uint32_t flags;
    short_range angular_velocity;
    angle elevation;
    uint16_t elevation_range;
    uint8_t unused_12[48];
};

struct local_physics_definition {
    int16_t kind; // another one: no motion
    int16_t unused_2;
    union {
        linear_physics_parameters linear;
        cylindrical_physics_parameters cylindrical;
        spherical_spring_physics_parameters spherical_spring;
        point_attractor_physics_parameters point_attractor;
        converging_physics_parameters converging;
    };
};
static_assert(sizeof(local_physics_definition) == 64 && sizeof(linear_physics_parameters) == 60 &&
    sizeof(cylindrical_physics_parameters) == 60 && sizeof(spherical_spring_physics_parameters) == 60 &&
    sizeof(point_attractor_physics_parameters) == 60 && sizeof(converging_physics_parameters) == 60);

enum local_projectile_group_definition_flags : uint32_t {
    projectiles_are_not_replaced = 0x1,
    projectiles_drift_with_wind = 0x2,
    projectiles_end_on_ground = 0x4,
    projectiles_end_in_time = 0x8,
    projectiles_end_after_animation = 0x10,
    projectiles_stand_still = 0x20, // do not animate
    group_has_startup = 0x40,
    group_has_finite_duration = 0x80,
    group_has_ending = 0x100,
    startup_changes_opacity = 0x200,
    startup_changes_number = 0x400,
    group_always_moves = 0x800, // also unseen
    projectiles_stay_with_center = 0x1000,
    ending_changes_opacity = 0x2000,
    ending_changes_number = 0x4000,
    ending_makes_no_projectiles = 0x8000,
    group_ends_when_empty = 0x10000,
    startup_changes_width = 0x20000,
    startup_changes_height = 0x40000,
    ending_changes_width = 0x80000,
    ending_changes_height = 0x100000,
    projectiles_start_evenly = 0x200000, // round the centre
    projectiles_ignore_ground = 0x400000,
    projectiles_start_at_first_frame = 0x800000,
    projectiles_are_reflected = 0x1000000,
    projectiles_lie_on_media = 0x2000000,
    group_moves_tick_by_tick = 0x4000000,
    projectiles_take_owner_colors = 0x8000000,
};

enum local_projectile_transfer : int16_t {
    transfer_normal,
    transfer_fades_in_over_time,
    transfer_fades_in_over_animation,
    transfer_fades_out_over_time,
    transfer_fades_out_over_animation,
};

struct long_range {
    int32_t lower, delta;
};
inline int32_t draw_local(const short_range &range) { return range.lower + local_random_below(range.delta); }
inline int32_t draw_local(const long_range &range) { return wrap_add(range.lower, local_random_below(range.delta)); }
inline fixed draw_local_fixed(fixed lower, fixed delta) // in steps of 1/256
{
    return wrap_add(lower & ~0xFF, wrap_multiply(local_random_below(delta >> 8), 256));
}

struct scale_change {
    int16_t from, to;
};
struct transition_scales {
    scale_change width, height;
};

struct local_projectile_group_definition {
    uint32_t flags;
    tag collection_reference_tag;
    tag physics_tag;
    int16_t flight_sequence;
    int16_t stain_sequence; // under mirror groups
    short_range scale;
    short_range animation_rate; // factor on the sequence's ticks a frame
    short_range target_number;
    long_range radius; // of the circle on which they start
    long_range expiration;
    int16_t transfer;      // local_projectile_transfer
    int16_t height_offset; // of the centre
    short_range startup_ticks, ending_ticks;
    long_range duration;
    transition_scales startup_scales, ending_scales;
    uint8_t unused_80[40];
    // Run time.
    int16_t collection_reference;
    int16_t collection;
    int16_t color_table; // not used: each projectile draws its own
    int16_t physics;
};
static_assert(sizeof(local_projectile_group_definition) == 128 && offsetof(local_projectile_group_definition, transfer) == 44 &&
    offsetof(local_projectile_group_definition, startup_scales) == 64 &&
    offsetof(local_projectile_group_definition, physics) == 126);

extern definition_group_of<local_physics_definition> local_physics_definitions;
const local_physics_definition &get_default_local_physics_definition();
extern definition_group_of<local_projectile_group_definition> local_projectile_group_definitions;
const local_projectile_group_definition &get_default_local_projectile_group_definition();

void byte_swap_local_physics_parameters(local_physics_definition &definition); // by its kind; the group's own codes leave them

} // namespace vask
