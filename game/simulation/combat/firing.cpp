// The one way in which a unit attacks: aim, turn, and on the key frame launch.

#include "simulation/combat/artifacts.h"
#include "simulation/combat/attacks.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/monster_sounds.h"
#include "simulation/combat/projectiles.h"
#include "simulation/match/alliances.h"
#include "simulation/presentation.h"
#include "simulation/units/cell_squares.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

struct shot {
    const monster_attack *attack;
    int16_t projectile; // definition; NONE: a blow without one
    bool is_self_targeted;
    bool is_melee = false, keeps_height = false, is_guided = false, is_lightning = false;
    angle direction = 0, elevation = 0;
    int32_t flight_time = 0;
    world_point3d origin{}, target{};
};

int32_t halve_with_sign(angle elevation) { return static_cast<int16_t>(elevation) / 2; }

int16_t get_projectile(const monster &it, const monster_attack &attack)
{
    if (!(attack.flags & attack_uses_carried_projectile))
        return attack.projectile;
    const object *carried = objects.get(it.carried_object);
    return carried && carried->owner_kind == owner_resting_projectile ? carried->owner : NONE;
}

shot describe_shot(int16_t index, const monster_attack &attack)
{
    const monster &it = monsters[index];
    shot result{&attack, get_projectile(it, attack),
        attack.flags & attack_is_reflexive || (it.flags & monster_attacks_target && it.target == index)};
    if (const projectile_definition *projectile = get_projectile_definition(result.projectile)) {
        const object_definition *body = object_definitions.get(projectile->object_definition);
        result.is_melee = projectile->flags & projectile_is_melee_attack;
        result.is_guided = projectile->flags & projectile_is_guided;
        result.is_lightning = projectile->flags & projectile_is_lightning;
        result.keeps_height = body && body->flags & object_keeps_height;
    } else {
        result.is_self_targeted = true;
    }
    return result;
}

// Along the facing, without a target: wild shots, attacks on oneself, and shots that a new order overtakes.
void shoot_straight(const monster &it, shot &result, int16_t sequence)
{
    result.direction = it.facing_goal;
    get_object_key_point(it.object, sequence, NONE, result.direction, &result.origin);
    result.target = result.origin;
    translate_point2d(result.target, result.attack->maximum_range, result.direction);
    if (point_is_on_mesh(result.target.x, result.target.y))
        result.target.z = get_mesh_height(result.target, surface_top);
}

bool aim_ballistic(monster &it, shot &result)
{
    const world_point3d &own = get_body(it).location;
    const int32_t height = result.target.z - own.z, distance = distance2d(own, result.target);
    const projectile_definition &projectile = *get_projectile_definition(result.projectile);
    if (!(result.attack->flags & attack_is_fixed_pitch) || is_lob(*result.attack, height, distance))
        return solve_ballistic_shot(projectile, result.origin, &result.target, it.launch_speed, &result.flight_time,
            &result.elevation, result.attack->flags & attack_is_indirect);
    result.elevation = static_cast<angle>(arctangent(-height, distance) / 2);
    int32_t speed = it.launch_speed;
    const bool has_solution =
        solve_fixed_pitch_shot(projectile, result.origin, result.target, &speed, &result.flight_time, result.elevation);
    if (has_solution)
        it.launch_speed = static_cast<int16_t>(speed);
    return has_solution;
}

// False: the target can't be hit.
bool aim_at_target(int16_t index, shot &result, int16_t sequence, int16_t mode)
{
    monster &it = monsters[index];
    const monster *target = get_target(it);
    const monster_attack &attack = *result.attack;
    const object &body = get_body(it);
    const int32_t lead =
        attack.flags & attack_leads_target && target && target->status_flags & monster_moved ? it.flight_time : 0;
    get_monster_aim_point(index, &result.target, attack.flags & attack_aims_at_feet ? aim_at_feet : aim_at_body, lead);
    result.direction = get_direction(body.location, result.target);
    get_object_key_point(it.object, sequence, NONE, result.direction, &result.origin);
    if (mode == fire_launch)
        result.direction = get_direction(result.origin, result.target);

    if (result.is_melee) {
        const bool is_out_of_reach = body.flags & object_is_under_media && target && get_body(*target).flags & object_floats;
        return attack.flags & attack_is_reflexive ||
            (distance2d(body.location, result.target) <= attack.maximum_range && !is_out_of_reach);
    }
    if (result.keeps_height) {
        result.flight_time = distance2d(body.location, result.target) / std::max<int32_t>(attack.initial_velocity, 1);
        return true;
    }
    return aim_ballistic(it, result);
}

bool aim(int16_t index, shot &result, int16_t mode)
{
    monster &it = monsters[index];
    const int16_t attack_sequence = choose_attack_sequence(*result.attack, 0);
    int16_t sequence = get_body(it).sequence;
    if (mode == fire_prepare) {
        it.launch_speed =
            static_cast<int16_t>(result.attack->initial_velocity + game_random_below(result.attack->initial_velocity_range));
        if (attack_sequence != NONE)
            sequence = attack_sequence;
    }
    const bool has_target = it.flags & (monster_attacks_target | monster_attacks_location);
    const bool has_new_order = mode == fire_launch && it.flags & monster_has_order && it.flags & monster_target_changed;
    if (mode == fire_abort || result.is_self_targeted || !has_target || has_new_order) {
        shoot_straight(it, result, sequence);
        if (mode == fire_launch && !result.is_self_targeted)
            return false; // an order that came meanwhile: shoot as planned
    } else if (!aim_at_target(index, result, sequence, mode)) {
        it.flags |= monster_found_no_solution;
        if (!(result.attack->flags & attack_does_not_require_solution) || it.flags & monster_uses_secondary_attack)
            return false;
    }
    return mode != fire_launch || !(it.flags & monster_target_changed); // what was aimed at is gone: shoot as planned
}

// A friend or a thing in the way: complain, or step aside.
bool line_is_free(int16_t index, const shot &it)
{
    monster &unit = monsters[index];
    world_point3d start = it.origin;
    translate_point2d(start, -get_body(unit).radius, it.direction);
    const int32_t distance = unit.flags & monster_attacks_location ? 768 : 2048;
    const int16_t found = find_line_obstruction(unit.object, start, it.target, distance, it.elevation, !it.keeps_height,
        it.attack->flags & attack_does_not_shoot_over_nearby_units, it.is_guided);
    if (found == NONE)
        return true;
    const object &obstacle = objects[found];
    if (obstacle.owner_kind == owner_monster) {
        const monster &other = monsters[obstacle.owner];
        if (!monsters_are_allied(unit, other))
            return true;
        if (other.action == action_moving) {
            play_monster_sound(index, sound_attack_obstructed_by_friendly_unit);
            return false;
        }
    }
    if (obstacle.owner_kind != owner_monster && unit.flags & monster_sidestep_is_new) // a step to the side was not enough
        unit.flags |= monster_found_no_solution;
    else
        sidestep_monster(index, found);
    return false;
}

bool friends_are_safe(int16_t index, const shot &it)
{
    const monster &unit = monsters[index];
    if (!get_target(unit) || unit.flags & monster_attacks_location)
        return true;
    const bool is_forced = unit.flags & monster_attack_is_forced;
    if (!is_forced) {
        const int16_t found = find_line_obstruction(unit.object, it.target, it.origin, 2048, 0, false, false, false);
        if (found != NONE &&
            (objects[found].owner_kind != owner_monster || monsters_are_allied(unit, monsters[objects[found].owner])))
            return false;
    }
    const damage_definition &damage = get_projectile_definition(it.projectile)->damage;
    constexpr int32_t sure_distance = 4 * world_one; // from there an arrow hits whom it is meant for
    const bool is_sure = !(damage.flags & damage_has_area) && distance2d(it.origin, it.target) < sure_distance;
    if (!(it.attack->flags & attack_avoids_friendly_units) || is_sure)
        return true;
    if (friends_near_target(it.target, unit.team, damage.radius + damage.radius_range, unit.object))
        return true;
    if (is_forced)
        play_monster_sound(index, sound_attack_enemy_unit_with_friends_nearby);
    return is_forced;
}

bool way_is_free(int16_t index, const shot &it)
{
    if (it.is_self_targeted || it.is_melee)
        return true;
    bool near_start = false, near_end = false;
    const bool hits_model = !(monsters[index].status_flags & monster_shoots_past_models) &&
        (models_obstruct_trajectory(it.origin, it.target, it.elevation, &near_start, &near_end) || near_start || near_end);
    if (hits_model || (!it.keeps_height && !it.is_lightning && terrain_blocks_shot(it.origin, it.target, it.elevation))) {
        monsters[index].flags |= monster_found_no_solution;
        return false;
    }
    return line_is_free(index, it) && friends_are_safe(index, it);
}

void turn_to_attack(int16_t index, int16_t attack, const shot &it)
{
    monster &unit = monsters[index];
    unit.facing_goal = it.is_self_targeted ? get_body(unit).facing : it.direction;
    unit.aim_elevation = it.elevation;
    unit.flight_time = static_cast<uint16_t>(it.flight_time);
    unit.flags &= ~(monster_attack_has_fired | monster_target_changed);
    set_monster_action(index, action_turning_to_attack, attack);
}

world_vector3d draw_launch_velocity(int16_t index, shot &it, int32_t speed, int16_t mode)
{
    if (mode == fire_abort) { // interrupted: the shot goes anywhere
        if (const int32_t half = speed / 2)
            speed = half + game_random() % half;
        it.elevation = static_cast<angle>(it.elevation + 4096 - (game_random() & 8191));
        it.direction = static_cast<angle>(it.direction + 4096 - (game_random() & 8191));
    }
    world_vector3d velocity;
    build_vector3d(velocity, speed, it.direction, it.elevation);
    const int32_t error =
        it.attack->initial_velocity_error - get_monster_experience_level(index) * it.attack->velocity_experience_delta;
    if (it.attack->initial_velocity_error && error > 0)
        for (int16_t *component : {&velocity.i, &velocity.j, &velocity.k})
            *component = static_cast<int16_t>(*component + game_random_below(2 * error + 1) - error);
    return velocity;
}

int16_t get_projectile_target(int16_t index, const shot &it, int16_t mode)
{
    const monster &unit = monsters[index];
    if (mode == fire_abort || unit.flags & monster_target_changed)
        return NONE;
    if (it.is_self_targeted)
        return index;
    return get_target(unit) ? unit.target : NONE;
}

// Gives up what the shot used. The carried object flies on in the projectile.
void pay_for_shot(int16_t index, const monster_attack &attack, int16_t projectile)
{
    monster &it = monsters[index];
    bool loses_object = attack.flags & attack_uses_carried_projectile;
    const bool is_artifact_attack = static_cast<int8_t>(it.sub_action) == artifact_attack;
    if (object *carried = objects.get(it.carried_object); carried && is_artifact_attack) {
        if (carried->charges > 0)
            --carried->charges;
        const artifact_definition *artifact = get_artifact_definition(it.carried_artifact);
        loses_object |= !carried->charges && artifact && artifact->flags & artifact_vanishes_after_last_charge;
    }
    if (object *carried = objects.get(it.carried_object); carried && loses_object) {
        const uint16_t identifier = carried->identifier;
        delete_object(it.carried_object);
        if (projectile != NONE)
            set_datum_identifier(objects, projectiles[projectile].object, identifier);
        it.carried_object = it.carried_artifact = NONE;
        if (is_artifact_attack)
            it.sub_action = static_cast<uint8_t>(NONE);
    }
    if (attack.flags & attack_uses_ammunition)
        it.ammunition = std::max<int8_t>(static_cast<int8_t>(it.ammunition - 1), 0);
    it.mana = static_cast<int16_t>(std::max(it.mana - attack.mana_cost, 0));
    refresh_unit_description(index);
}

// False: the shot ended the unit itself. Its index tells: no unit comes into being meanwhile, but a
// unit that goes berserk changes its identifier.
bool launch(int16_t index, shot &it, int16_t mode)
{
    monster &unit = monsters[index];
    if (unit.flags & monster_attack_has_fired || game_random() < it.attack->miss_fraction)
        return true;
    unit.flags |= monster_attack_has_fired;

    new_projectile_request request;
    request.definition = it.projectile;
    request.target_monster = get_projectile_target(index, it, mode);
    request.velocity = draw_launch_velocity(index, it, unit.launch_speed, mode);
    const int16_t ammunition = get_definition_of(unit)->ammunition_projectile;
    if (mode == fire_abort && it.attack->flags & attack_uses_ammunition && ammunition != NONE)
        request.definition = ammunition;
    request.flags = projectile_has_target_point;
    request.origin = it.origin;
    request.owner = index;
    request.source_object = it.attack->flags & attack_uses_carried_projectile ? unit.carried_object : unit.object;
    request.target_point = it.target;
    const int16_t projectile = request.definition == NONE ? NONE : new_projectile(request);
    if (!monsters.get(index))
        return false;

    pay_for_shot(index, *it.attack, projectile);
    const bool aimed_elsewhere = unit.flags & monster_target_changed || it.attack->flags & attack_is_reflexive;
    if (has_location_order(unit) && aimed_elsewhere) // an order that came meanwhile
        return true;
    unit.status_flags &= ~monster_shoots_past_models;
    unit.flags &= ~monster_attacks_location;
    if (!(unit.flags & monster_attacks_target))
        unit.flags &= ~monster_has_attack_order;
    return true;
}

// Game and the berserk have no friends: their fights concern no team.
void end_alliance_of_victim(const monster &it, const monster_attack &attack)
{
    const monster *target = get_target(it);
    const projectile_definition *projectile = get_projectile_definition(attack.projectile);
    const bool heals = projectile && projectile->damage.type == damage_healing;
    if (target && !heals && target->team != it.team && monsters_are_allied(*target, it))
        set_team_alliance(target->team, it.team, false);
}

} // namespace

bool fire_monster_attack(int16_t index, int16_t attack_index, int16_t mode)
{
    const monster_attack *attack = get_monster_attack(index, attack_index);
    if (!attack)
        return false;
    monster &it = monsters[index];
    if (it.status_flags & monster_is_invisible)
        set_monster_invisibility(index, false);
    if (mode == fire_abort && it.flags & monster_attack_has_fired)
        return false;

    shot shot = describe_shot(index, *attack);
    if (shot.is_self_targeted)
        it.flags &= ~monster_target_changed;
    if (mode == fire_prepare && !shot.is_self_targeted && !(it.flags & (monster_attacks_target | monster_attacks_location)))
        return false;

    const bool has_solution = aim(index, shot, mode);
    if (mode == fire_prepare) {
        if (!has_solution || !way_is_free(index, shot))
            return false;
        turn_to_attack(index, attack_index, shot);
    } else {
        if (!has_solution) {
            shot.elevation = it.aim_elevation;
            shot.direction = it.facing_goal;
        }
        if (!launch(index, shot, mode))
            return has_solution;
    }

    const int32_t recovery =
        attack->recovery_time - get_monster_experience_level(index) * attack->recovery_time_experience_delta;
    it.action_timer = static_cast<int16_t>(std::clamp(it.action_timer + recovery + game_random_below(6), INT16_MIN, INT16_MAX));
    if (has_solution)
        end_alliance_of_victim(it, *attack);
    return has_solution;
}

void begin_monster_attack(int16_t index)
{
    monster &it = monsters[index];
    const int16_t attack_index = static_cast<int8_t>(it.sub_action);
    set_monster_action(index, action_attacking, attack_index);
    const monster_attack *attack = get_monster_attack(index, attack_index);
    const bool is_special = attack && attack->flags & attack_is_special_ability; // or that order came as it turned
    if (is_special && it.flags & monster_special_ability_requested)
        it.flags = (it.flags & ~monster_special_ability_requested) | monster_idles_after_attack;

    // The target may parry a blow that it sees coming.
    const projectile_definition *projectile = attack ? get_projectile_definition(attack->projectile) : nullptr;
    monster *target = get_target(it);
    if (!projectile || !(projectile->flags & projectile_is_melee_attack) || attack->flags & attack_is_reflexive || !target ||
        get_definition_of(*target)->sequences[sequence_blocking] == NONE || target->target != index ||
        !(target->flags & monster_attacks_target) || target->action != action_holding || target->action_timer >= 10)
        return;
    const int32_t duration = get_object_sequence_duration(it.object) + 4;
    if (duration < 5 || duration > 29)
        return;
    target->action_timer = static_cast<int16_t>(target->action_timer + 30);
    set_monster_action(it.target, action_blocking, static_cast<int16_t>(duration));
}

int16_t choose_attack_sequence(const monster_attack &attack, int32_t elevation)
{
    auto pick = [&attack](uint16_t kind) -> int16_t {
        int16_t fitting[4];
        int32_t count = 0;
        for (const monster_attack_sequence &choice : attack.sequences)
            if (choice.flags & kind && choice.sequence != NONE)
                fitting[count++] = choice.sequence;
        return count ? fitting[game_random() % count] : NONE;
    };
    if (elevation >= 4096 && elevation < 64512) {
        const int16_t special = pick(elevation < half_circle ? attack_sequence_elevated : attack_sequence_declinated);
        if (special != NONE)
            return special;
    }
    return pick(attack_sequence_normal);
}

bool solve_ballistic_shot(const projectile_definition &definition, const world_point3d &origin, world_point3d *target,
    int32_t speed, int32_t *flight_time, angle *elevation, bool high_arc)
{
    int64_t s = definition.inertia.lower * speed / 256, dz = target->z - origin.z;
    const int64_t g = object_definitions.get(definition.object_definition)->gravity;
    const int64_t h = distance2d(origin, *target);
    *flight_time = 0;
    if (g >= 0) {
        *elevation = arctangent(static_cast<int32_t>(h), static_cast<int32_t>(dz));
        if (s > 0)
            *flight_time = static_cast<int32_t>(long_square_root(static_cast<uint64_t>(dz * dz + h * h)) / s);
        return true;
    }

    // Nothing flies faster or higher, and the discriminant holds their fourth powers.
    s = std::clamp<int64_t>(s, -INT16_MAX, INT16_MAX);
    dz = std::clamp<int64_t>(dz, -INT16_MAX, INT16_MAX);
    const int64_t b = dz * g + s * s;
    const int64_t discriminant = b * b - (dz * dz + h * h) * g * g;
    if (discriminant >= 0) {
        const int64_t root = long_square_root(static_cast<uint64_t>(discriminant));
        int64_t squared_time = 2 * (b - root) / (g * g);
        if (squared_time <= 0 || high_arc)
            squared_time = 2 * (b + root) / (g * g);
        if (squared_time >= 0) {
            const int64_t time = long_square_root(static_cast<uint64_t>(squared_time));
            *flight_time = static_cast<int32_t>(time);
            *elevation = 0;
            if (time && s)
                *elevation = arcsine(static_cast<int16_t>((dz - squared_time * g / 2) * trig_one / (time * s)));
            return true;
        }
    }

    // Out of reach: the farthest point on the way there.
    *elevation = static_cast<angle>(arctangent(static_cast<int32_t>(-dz), static_cast<int32_t>(h)) / 2);
    const int64_t range = cosine_of(*elevation) * s / trig_one * (sine_of(*elevation) * s / trig_one) * -2 / g;
    const angle direction = get_direction(origin, *target);
    const int32_t height = target->z;
    *target = origin;
    translate_point2d(*target, static_cast<int32_t>(std::min<int64_t>(range, 65536)), direction);
    target->z = height;
    return false;
}

bool solve_fixed_pitch_shot(const projectile_definition &definition, const world_point3d &origin, const world_point3d &target,
    int32_t *speed, int32_t *flight_time, angle elevation)
{
    const int64_t s = definition.inertia.lower * *speed / 256;
    const int64_t g = object_definitions.get(definition.object_definition)->gravity;
    const int64_t h = distance2d(origin, target), dz = target.z - origin.z;
    const int64_t cosine = cosine_of(elevation), sine = sine_of(elevation);
    if (g >= 0 || cosine == 0)
        return false;
    const int64_t drop = dz - sine * h / cosine;
    if (drop >= 0)
        return false;
    const int64_t time = long_square_root(static_cast<uint64_t>(2 * drop / g));
    if (!time)
        return false;
    const int64_t needed = h * trig_one / (time * cosine);
    if (needed < 25 * s / 256 || needed > s)
        return false;
    *speed = static_cast<int32_t>(needed);
    *flight_time = static_cast<int32_t>(time);
    return true;
}

int16_t find_line_obstruction(int16_t own_object, const world_point3d &from, const world_point3d &to, int32_t maximum_distance,
    angle elevation, bool check_height, bool any_monster_height, bool wide)
{
    const int32_t length = std::min(maximum_distance, distance3d(from, to));
    const world_point2d start = without_height(from);
    world_point2d end = start;
    translate_point2d(end, length, get_direction(from, to));
    const int32_t first_x = std::max((std::min(start.x, end.x) >> world_one_bits) - 1, 0);
    const int32_t first_y = std::max((std::min(start.y, end.y) >> world_one_bits) - 1, 0);
    const int32_t last_x = std::min((std::max(start.x, end.x) >> world_one_bits) + 1, loaded_mesh.columns - 1);
    const int32_t last_y = std::min((std::max(start.y, end.y) >> world_one_bits) + 1, loaded_mesh.rows - 1);
    const int32_t rise = sine_of(static_cast<int16_t>(elevation) / 4);

    int16_t nearest = NONE;
    int32_t shortest = length;
    for (int32_t y = first_y; y <= last_y; ++y)
        for (int32_t x = first_x; x <= last_x; ++x)
            for (int16_t index = get_mesh_cell(x, y)->first_object; index != NONE; index = objects[index].next_object) {
                const object &it = objects[index];
                if (index == own_object || !(it.flags & object_is_solid) || it.flags & object_is_hidden)
                    continue;
                const world_point2d position = without_height(it.location);
                const int32_t distance = distance2d(start, position);
                if (distance >= shortest)
                    continue;
                world_point2d foot;
                nearest_point_on_segment2d(position, start, end, &foot);
                if (distance2d(foot, position) > it.radius + (wide ? 512 : 256))
                    continue;
                if (check_height && !(any_monster_height && it.owner_kind == owner_monster)) {
                    const int32_t height = from.z + rise * distance / trig_one;
                    if (height < it.location.z + it.lowest || height > it.location.z + it.highest)
                        continue;
                }
                nearest = index;
                shortest = distance;
            }
    return nearest;
}

bool terrain_blocks_shot(const world_point3d &from, const world_point3d &to, angle elevation)
{
    const mesh_header *header = get_mesh_header();
    if (header && header->flags & map_has_ceiling)
        return walk_cells_along_line(without_height(from), without_height(to),
            [](int16_t x, int16_t y) { return cell_has_terrain_of(*get_mesh_cell(x, y), 1 << terrain_flying_impassable); });

    constexpr int32_t steps = 15;
    const int32_t whole = std::max(distance3d(from, to), 1), length = std::min(whole, 2560);
    const int32_t half_elevation = halve_with_sign(elevation), cosine = std::max(cosine_of(half_elevation), 1);
    const int64_t gain = int64_t{distance2d(from, to)} * sine_of(half_elevation) / cosine;
    for (int32_t step = 0; step < steps; ++step) {
        auto part = [&](int64_t total) { return static_cast<int32_t>(total * length * step / (int64_t{steps} * whole)); };
        const world_point3d point{from.x + part(to.x - from.x), from.y + part(to.y - from.y), from.z + part(gain)};
        if (point_is_on_mesh(point.x, point.y) && point.z < get_mesh_height(point, surface_ground))
            return true;
    }
    return false;
}

bool friends_near_target(const world_point3d &point, int16_t team, int32_t radius, int16_t shooter)
{
    int32_t friends = 0, enemies = 0;
    for_each_cell(
        get_cell_square_around(point.x, point.y, 2 * ((radius + 512) / 512) + 1), [&](const mesh_cell &cell, int32_t, int32_t) {
            for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object) {
                const object &it = objects[index];
                const monster *unit = it.flags & object_is_hidden ? nullptr : get_monster_of(it);
                const bool is_safe = index == shooter && distance2d(it.location, point) > radius;
                if (unit && !is_safe)
                    (teams_are_allied(team, unit->team) ? friends : enemies) += it.vitality;
            }
        });
    return friends * 3 <= enemies;
}

} // namespace vask
