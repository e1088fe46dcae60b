#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/mesh.h"
#include "simulation/world/wind.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

struct moving_projectile {
    local_projectile &it;
    const local_projectile_group &group;
    const local_projectile_group_definition &definition;

    local_projectile_motion &motion = it.motion;
};

struct starting_place {
    int32_t index, count;
}; // among those that start together

int32_t take_part(int32_t value, int32_t part) { return static_cast<int32_t>(int64_t{value} * part >> 14); } // of 16384
int32_t take_ticks(int64_t velocity, int32_t ticks) { return static_cast<int32_t>(velocity * ticks >> 16); }
angle get_direction(const fixed_vector3d &velocity) { return arctangent(velocity.i >> 16, velocity.j >> 16); }

world_point3d get_point_on_circle(int32_t radius, int32_t azimuth)
{
    return {take_part(radius, cosine_of(azimuth)), take_part(radius, sine_of(azimuth)), 0};
}

world_point3d get_point_on_sphere(int32_t radius, int32_t azimuth, int32_t elevation)
{
    world_point3d point = get_point_on_circle(take_part(radius, cosine_of(elevation)), azimuth);
    point.z = take_part(radius, sine_of(elevation));
    return point;
}

void turn_horizontally(fixed_vector3d &vector, angle facing)
{
    const int64_t x = vector.i >> 8, y = vector.j >> 8;
    const int64_t length = long_square_root(static_cast<uint64_t>(x * x + y * y));
    const int32_t direction = arctangent(vector.i >> 8, vector.j >> 8) + facing;
    vector.i = static_cast<fixed>(cosine_of(direction) * length >> 6) & ~0xFF;
    vector.j = static_cast<fixed>(sine_of(direction) * length >> 6) & ~0xFF;
}

// A swing, from its constant: 65536 is a full one each tick.
void start_swing(local_projectile_motion &motion, fixed attraction, uint16_t phase)
{
    motion.period = attraction == 0 ? 65536 : std::max(1, std::abs(65536 / attraction));
    motion.time = attraction == 0 ? 0 : phase / attraction;
}
int32_t advance_swing(local_projectile_motion &motion, fixed attraction, int32_t ticks) // its angle
{
    motion.time = wrap_add(motion.time, ticks) % motion.period;
    return wrap_multiply(attraction & 0xFFFF, motion.time);
}

// Linear: thrown, and pulled one way.

void start_linear(moving_projectile &moving, const linear_physics_parameters &physics)
{
    auto &[it, group, definition, motion] = moving;
    const uint16_t azimuth = local_random();
    motion.velocity.i = draw_local_fixed(physics.velocity.i, physics.velocity_range.i);
    motion.velocity.j = draw_local_fixed(physics.velocity.j, physics.velocity_range.j);
    motion.velocity.k = draw_local_fixed(physics.velocity.k, physics.velocity_range.k);
    const bool is_turned = physics.flags & linear_physics_parameters::follows_group_facing;
    if (is_turned)
        turn_horizontally(motion.velocity, group.facing);
    it.facing = get_direction(motion.velocity);

    it.offset = get_point_on_circle(draw_local(definition.radius), azimuth);
    if (physics.flags & linear_physics_parameters::starts_within_target && group.target_radius != NONE) {
        const world_point3d place = get_point_on_circle(group.target_radius, azimuth);
        it.offset = {group.target_location.x - group.center.x + place.x, group.target_location.y - group.center.y + place.y,
            group.target_location.z - group.center.z + group.target_lowest +
                local_random_below(group.target_highest - group.target_lowest)};
    }
    if (is_turned) {
        const int32_t cosine = cosine_of(group.facing), sine = sine_of(group.facing);
        const world_point3d from = it.offset;
        it.offset.x = wrap_subtract(take_part(from.x, cosine), take_part(from.y, sine));
        it.offset.y = wrap_add(take_part(from.x, sine), take_part(from.y, cosine));
    }
}

fixed draw_acceleration(fixed steady, fixed random)
{
    const fixed deviation = static_cast<fixed>(int64_t{random} * 2 >> 8);
    return wrap_add(wrap_subtract(steady, random & ~0xFF), wrap_multiply(local_random_below(deviation), 256));
}

void move_linear(moving_projectile &moving, const linear_physics_parameters &physics, int32_t ticks)
{
    auto &[it, group, definition, motion] = moving;
    fixed_vector3d acceleration;
    acceleration.i = draw_acceleration(physics.acceleration.i, physics.random_acceleration.i);
    acceleration.j = draw_acceleration(physics.acceleration.j, physics.random_acceleration.j);
    acceleration.k = draw_acceleration(physics.acceleration.k, physics.random_acceleration.k);
    if (physics.flags & linear_physics_parameters::follows_group_facing)
        turn_horizontally(acceleration, group.facing);

    const fixed_vector3d *wind = definition.flags & projectiles_drift_with_wind ? get_wind_velocity() : nullptr;
    const fixed_vector3d drift = wind ? *wind : fixed_vector3d{};
    auto advance = [&](fixed &velocity, fixed change, fixed drifting, int32_t &offset) {
        velocity = wrap_add(velocity, wrap_multiply(change, ticks));
        offset = wrap_add(offset, take_ticks(int64_t{velocity} + drifting, ticks));
    };
    advance(motion.velocity.i, acceleration.i, drift.i, it.offset.x);
    advance(motion.velocity.j, acceleration.j, drift.j, it.offset.y);
    advance(motion.velocity.k, acceleration.k, drift.k, it.offset.z);
    it.facing = get_direction(motion.velocity);
}

// Cylindrical: round the centre, up and down.

void start_cylindrical(moving_projectile &moving, const cylindrical_physics_parameters &physics, const starting_place &place)
{
    auto &[it, group, definition, motion] = moving;
    motion.radius = draw_local(definition.radius);
    motion.azimuth = definition.flags & projectiles_start_evenly ? static_cast<angle>(place.index * full_circle / place.count)
                                                                 : local_random();
    motion.angular_velocity = static_cast<int16_t>(draw_local(physics.angular_velocity));
    const uint16_t phase = local_random();
    start_swing(motion, physics.attraction, phase);
    motion.amplitude = local_random_below(2 * physics.height_deviation) - physics.height_deviation;
    it.facing = static_cast<angle>(motion.azimuth + (motion.angular_velocity == 0 ? quarter_circle : -quarter_circle));
    it.offset = get_point_on_circle(motion.radius, motion.azimuth);
    it.offset.z = take_part(motion.amplitude, cosine_of(phase));
}

void move_cylindrical(moving_projectile &moving, const cylindrical_physics_parameters &physics, int32_t ticks)
{
    auto &[it, group, definition, motion] = moving;
    const int32_t swing = advance_swing(motion, physics.attraction, ticks);
    motion.angular_velocity = static_cast<int16_t>(motion.angular_velocity + physics.angular_acceleration * ticks);
    motion.azimuth = static_cast<angle>(motion.azimuth + motion.angular_velocity * ticks);
    const int32_t outward = physics.radial_velocity >= 0 ? quarter_circle : 3 * quarter_circle;
    it.facing =
        static_cast<angle>(motion.azimuth + outward + (motion.angular_velocity == 0 ? -quarter_circle : quarter_circle));

    motion.radius = wrap_add(motion.radius, take_ticks(physics.radial_velocity, ticks));
    int32_t height = take_part(motion.amplitude, cosine_of(swing));
    if (physics.vertical_acceleration) {
        motion.velocity.k = wrap_add(motion.velocity.k, physics.vertical_acceleration);
        height = wrap_add(it.offset.z, take_ticks(motion.velocity.k, ticks));
    }
    it.offset = get_point_on_circle(motion.radius, motion.azimuth);
    it.offset.z = height;
}

// Spherical spring: through the centre and back.

void start_spherical_spring(moving_projectile &moving, const spherical_spring_physics_parameters &physics)
{
    auto &[it, group, definition, motion] = moving;
    motion.radius = draw_local(definition.radius);
    const uint16_t phase =
        physics.flags & spherical_spring_physics_parameters::starts_at_random_time ? local_random() : uint16_t{0};
    motion.azimuth = local_random();
    motion.angular_velocity = static_cast<int16_t>(draw_local(physics.angular_velocity));
    motion.elevation = local_random();
    start_swing(motion, physics.attraction, phase);
    it.offset = get_point_on_sphere(take_part(motion.radius, cosine_of(phase)), motion.azimuth, motion.elevation);
}

void move_spherical_spring(moving_projectile &moving, const spherical_spring_physics_parameters &physics, int32_t ticks)
{
    auto &[it, group, definition, motion] = moving;
    const int32_t swing = advance_swing(motion, physics.attraction, ticks);
    motion.azimuth = static_cast<angle>(motion.azimuth + motion.angular_velocity * ticks);
    it.offset = get_point_on_sphere(take_part(motion.radius, cosine_of(swing)), motion.azimuth, motion.elevation);
}

// Point attractor: a spring toward the centre's vertical axis.

void start_point_attractor(moving_projectile &moving)
{
    auto &[it, group, definition, motion] = moving;
    const uint16_t azimuth = local_random();
    it.offset = get_point_on_circle(draw_local(definition.radius), azimuth);
    it.facing = get_direction(motion.velocity);
}

void move_point_attractor(moving_projectile &moving, const point_attractor_physics_parameters &physics, int32_t ticks)
{
    auto &[it, group, definition, motion] = moving;
    const int64_t fastest = std::max(physics.maximum_velocity, 0);
    auto advance = [&](fixed &velocity, int32_t &offset) {
        const int64_t pull = static_cast<int32_t>(wrap_multiply(physics.attraction, ticks)) * int64_t{offset};
        velocity = static_cast<fixed>(std::clamp(velocity - pull, -fastest, fastest));
        offset = wrap_add(offset, take_ticks(velocity, ticks));
    };
    advance(motion.velocity.i, it.offset.x);
    advance(motion.velocity.j, it.offset.y);
    it.facing = get_direction(motion.velocity);
    const world_point3d place = offset_point(group.center, it.offset);
    if (physics.flags & point_attractor_physics_parameters::keeps_height_above_mesh && point_is_on_mesh(place.x, place.y))
        it.offset.z = get_mesh_height(place, surface_ground) + physics.height_above_mesh - group.center.z;
}

// Converging: from a sphere into the centre, or out of it.

void start_converging(moving_projectile &moving, const converging_physics_parameters &physics)
{
    auto &[it, group, definition, motion] = moving;
    motion.radius = draw_local(definition.radius);
    motion.azimuth = local_random();
    motion.angular_velocity = static_cast<int16_t>(draw_local(physics.angular_velocity));
    motion.elevation = static_cast<angle>(physics.elevation + local_random_below(physics.elevation_range));
    motion.period = std::max(draw_local(definition.expiration), 0);
    it.offset = get_point_on_sphere(motion.radius, motion.azimuth, motion.elevation);
}

void move_converging(moving_projectile &moving, const converging_physics_parameters &physics, int32_t ticks)
{
    auto &[it, group, definition, motion] = moving;
    motion.time = std::min(motion.time + ticks, motion.period);
    const bool diverges = physics.flags & converging_physics_parameters::diverges;
    const int64_t way = diverges ? motion.time : motion.period - motion.time;
    const int64_t whole = std::max(motion.period, 1); // without a way it has arrived
    const int32_t radius = motion.period == 0 && diverges ? motion.radius : static_cast<int32_t>(motion.radius * way / whole);
    motion.azimuth = static_cast<angle>(motion.azimuth + motion.angular_velocity * ticks);
    it.offset = get_point_on_sphere(radius, motion.azimuth, motion.elevation);
    it.facing = arctangent(it.offset.x, it.offset.y);
}

} // namespace

void start_local_projectile_motion(local_projectile &it, const local_projectile_group &group,
    const local_projectile_group_definition &definition, int32_t index, int32_t count)
{
    moving_projectile moving = {it, group, definition};
    const starting_place place = {index, count};
    const local_physics_definition *physics = local_physics_definitions.get_usable(definition.physics);
    if (!physics) {
        const int32_t radius = draw_local(definition.radius);
        it.offset = get_point_on_circle(
            radius, definition.flags & projectiles_start_evenly ? index * full_circle / count : local_random());
        return;
    }
    switch (physics->kind) {
    case linear_physics: start_linear(moving, physics->linear); break;
    case cylindrical_physics: start_cylindrical(moving, physics->cylindrical, place); break;
    case spherical_spring_physics: start_spherical_spring(moving, physics->spherical_spring); break;
    case point_attractor_physics: start_point_attractor(moving); break;
    case converging_physics: start_converging(moving, physics->converging); break;
    default: break;
    }
}

void advance_local_projectile_motion(local_projectile &it, const local_projectile_group &group,
    const local_projectile_group_definition &definition, int32_t ticks)
{
    const local_physics_definition *physics = local_physics_definitions.get_usable(definition.physics);
    if (!physics)
        return;
    moving_projectile moving = {it, group, definition};
    switch (physics->kind) {
    case linear_physics: move_linear(moving, physics->linear, ticks); break;
    case cylindrical_physics: move_cylindrical(moving, physics->cylindrical, ticks); break;
    case spherical_spring_physics: move_spherical_spring(moving, physics->spherical_spring, ticks); break;
    case point_attractor_physics: move_point_attractor(moving, physics->point_attractor, ticks); break;
    case converging_physics: move_converging(moving, physics->converging, ticks); break;
    default: break;
    }
}

} // namespace vask
