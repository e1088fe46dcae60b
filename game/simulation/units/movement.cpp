#include "simulation/units/movement.h"

#include "simulation/combat/attacks.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/match/alliances.h"
#include "simulation/match/flags.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/media.h"
#include "simulation/world/media_coverage.h"
#include "simulation/world/mesh.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"
#include "simulation/world/scenery.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int32_t map_margin = 992; // a unit that gets here leaves play
constexpr int16_t re_aim_interval = 15;
constexpr int16_t collisions_until_pause = 30, pause_ticks = 30, ticks_behind_friend = 10, ticks_before_fire = 15;
constexpr int16_t contrail_ticks = 60;

// A unit that gets nowhere, because its place is taken or the way there is, looks for the way anew, and in
// the end stays where it is. Otherwise it would never rest.
constexpr int32_t pacing_distance = 1024;
constexpr int32_t pacing_steps = 128; // for the slow ones, who take long for that distance
constexpr int32_t ticks_until_giving_up = 900;
constexpr int32_t ticks_of_evading = 100;      // who still gets nowhere stands in a crowd, and would walk round it for ever
constexpr int32_t queue_reach = 8;             // cells
constexpr int32_t patience_lost_in_queue = 30; // ticks; else two who are stuck would wait for each other for ever

enum neighbourhood_bits : uint8_t {
    first_half_is_blocked = 1 << 0,
    second_half_is_blocked = 1 << 1,
    lower_y_is_blocked = 1 << 4,
    lower_x_is_blocked = 1 << 5,
    higher_y_is_blocked = 1 << 6,
    higher_x_is_blocked = 1 << 7,
    own_halves_mask = 0x03,
    neighbours_mask = 0xF0,
};

bool is_odd_cell(int32_t world_x, int32_t world_y) { return (world_x ^ world_y) & world_one; }

template <class visitor> void for_each_monster_around(int32_t cell_x, int32_t cell_y, int32_t reach, visitor visit)
{
    for_each_cell(get_cells_around(cell_x, cell_y, reach), [&](const mesh_cell &cell, int32_t, int32_t) {
        for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object)
            if (monster *it = get_monster_of(objects[index]))
                visit(*it);
    });
}

int32_t get_terrain_speed(const monster &it)
{
    return get_definition_of(it)->terrain_speeds[get_terrain_type(get_body(it).location)];
}

int32_t get_ground_speed(const monster &it) { return (get_terrain_speed(it) + 1) * it.base_speed / 256; } // a tick, walking

world_vector3d get_velocity_along(angle facing, int32_t speed)
{
    return {static_cast<int16_t>(wrap_multiply(speed, cosine_of(facing)) >> 14),
        static_cast<int16_t>(wrap_multiply(speed, sine_of(facing)) >> 14), 0};
}

// Ground that is closed to a unit often has no speed for it either. Still it can stand there: on the
// diagonal of a cell that is half closed, or when the ground changed. It has to get off again, so the
// cell's other half counts, or else the best ground that it knows.
int32_t get_speed_off_closed_ground(const monster &it)
{
    const uint8_t *speeds = get_definition_of(it)->terrain_speeds;
    const world_point3d &location = get_body(it).location;
    const int32_t type = get_terrain_type(location);
    if (!(it.impassable_mask >> type & 1))
        return speeds[type];
    const mesh_cell &cell = *get_cell_at_point(location.x, location.y);
    const int32_t first = get_first_terrain_type(cell), other = first == type ? get_second_terrain_type(cell) : first;
    return speeds[other] ? speeds[other] : *std::max_element(speeds, speeds + number_of_terrain_types);
}

void play_sequence(const monster &it, monster_sequence sequence)
{
    const int16_t *sequences = get_definition_of(it)->sequences;
    const int16_t shown = sequences[sequence] != NONE ? sequences[sequence] : sequences[sequence_primary_idle];
    if (shown != NONE)
        set_object_sequence(it.object, shown, 256);
}

void pause_for_obstacle(monster &it, int16_t ticks)
{
    play_sequence(it, sequence_pausing);
    get_body(it).flags |= object_is_pausing;
    it.action_timer = ticks;
}

// Whether the unit now fights what it ran into.
bool fight_obstacle(int16_t index, int16_t other_index, uint32_t result)
{
    monster &it = monsters[index];
    const bool is_cornered =
        result & move_hit_second_object && angle_difference(get_body(it).facing, it.facing_goal) < quarter_circle / 2;
    if (!monsters_are_allied(it, monsters[other_index]))
        for (int16_t unit : {index, other_index})
            if (monsters[unit].status_flags & monster_is_invisible)
                set_monster_invisibility(unit, false);
    const uint16_t priority = is_cornered ? target_prefers_facing | target_overrides_orders : target_prefers_facing;
    if (!set_monster_target(index, other_index, priority))
        return false;
    it.sub_action = 0;
    if (get_definition_of(it)->monster_class != class_missile)
        set_monster_action(index, action_holding, 0);
    return true;
}

enum class collision { resolved, unresolved, blocked };

collision handle_collision(int16_t index, uint32_t result)
{
    monster &it = monsters[index];
    const int16_t other_object = static_cast<int16_t>(result >> 16);
    const object &other = objects[other_object];
    switch (other.owner_kind) {
    case owner_monster: {
        const monster &unit = monsters[other.owner];
        if (monsters_are_allied(it, unit) && !(it.flags & monster_attacks_target))
            return unit.action == action_moving && !(other.flags & object_is_pausing) ? collision::blocked
                                                                                      : collision::unresolved;
        return fight_obstacle(index, other.owner, result) ? collision::resolved : collision::unresolved;
    }
    case owner_projectile: return collision::resolved;
    case owner_flag:
        return push_movable_flag(index, other_object, 2 * it.base_speed) ? collision::resolved : collision::unresolved;
    default: return collision::unresolved;
    }
}

// Whether it walks round what it ran into. Who is on his way himself will make room.
bool can_evade(const monster &it, const object &obstacle)
{
    const monster *unit = get_monster_of(obstacle);
    return it.waypoint_count && !(it.flags & monster_has_attack_order) && it.pacing_ticks < ticks_of_evading &&
        !(unit && unit->action == action_moving);
}

void update_obstruction(int16_t index, uint32_t result)
{
    monster &it = monsters[index];
    bool is_blocked = false;
    if (result & move_hit_object) {
        const int16_t obstacle = static_cast<int16_t>(result >> 16);
        const collision outcome = handle_collision(index, result);
        is_blocked = outcome == collision::blocked;
        if (outcome == collision::unresolved && ++it.counter == collisions_until_pause &&
            !(it.flags & monster_attacks_target)) {
            it.counter = 0;
            if (can_evade(it, objects[obstacle])) {
                sidestep_monster(index, obstacle);
            } else {
                pause_for_obstacle(it, pause_ticks);
                is_blocked = true;
            }
        }
    } else {
        it.counter = 0;
        // A corner of closed ground, into which it has drifted, holds it until it looks for the way from there. Where
        // none leads on, each re-aim is often enough for that.
        const bool is_held = result & move_was_cut && !(it.status_flags & monster_moved);
        if (is_held && !(it.flags & monster_attacks_target) && it.re_aim_countdown == re_aim_interval)
            it.flags |= monster_plans_movement;
    }

    object &body = get_body(it);
    const bool is_pausing = body.flags & object_is_pausing;
    if (is_blocked && !is_pausing) {
        pause_for_obstacle(it, ticks_behind_friend);
    } else if (!is_blocked && is_pausing && it.action_timer < 0) {
        play_sequence(it, sequence_moving);
        body.flags &= ~object_is_pausing;
    }
}

// Whether a friend near it is on the march and has got somewhere lately, or waits for one who has. It
// then takes over most of that friend's patience, and so the news goes down a queue. In a crowd that is locked
// there is no such friend.
bool waits_in_queue(monster &it)
{
    const world_point2d position = get_position(it);
    for_each_monster_around(position.x >> world_one_bits, position.y >> world_one_bits, queue_reach, [&](const monster &other) {
        if (is_in_play(other) && other.action == action_moving && other.waypoint_count && monsters_are_allied(it, other))
            it.pacing_ticks =
                static_cast<int16_t>(std::min<int32_t>(it.pacing_ticks, other.pacing_ticks + patience_lost_in_queue));
    });
    return it.pacing_ticks < ticks_until_giving_up;
}

// Whether it has got nowhere for long enough.
bool gives_up_way(monster &it, int32_t ticks)
{
    const world_point2d position = without_height(get_body(it).location);
    if (distance2d(position, it.paces_round) > std::min(pacing_distance, pacing_steps * std::max(get_ground_speed(it), 1))) {
        it.pacing_ticks = 0;
        it.paces_round = position;
        return false;
    }
    if (it.pacing_ticks < ticks_until_new_plan && it.pacing_ticks + ticks >= ticks_until_new_plan)
        it.flags |= monster_plans_movement;
    it.pacing_ticks = static_cast<int16_t>(it.pacing_ticks + ticks);
    return it.pacing_ticks >= ticks_until_giving_up && !waits_in_queue(it);
}

void leave_play(int16_t index)
{
    monsters[index].flags |= monster_is_inactive;
    get_body(monsters[index]).flags |= object_is_hidden;
    notify_monster_removed(index, false);
}

// Turns the body towards its goal. False: the unit does not walk on this tick.
bool turn_monster(int16_t index, int32_t turn, int32_t ticks)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    if (turn || it.action != action_moving) {
        const monster_definition &definition = *get_definition_of(it);
        const int32_t rate = definition.turning_speed * ticks;
        if (std::abs(turn) <= rate) {
            body.facing = it.facing_goal;
            if (it.action == action_turning)
                resume_monster(index);
            else if (it.action == action_turning_to_attack)
                begin_monster_attack(index);
        } else {
            body.facing = static_cast<angle>(body.facing + (turn > 0 ? rate : -rate));
            if (std::abs(turn) > quarter_circle && definition.sequences[sequence_turning] != NONE)
                set_monster_action(index, action_turning, 0);
        }
    }
    return it.action == action_moving;
}

// Walks this tick's way along the facing, or the rest of it to the goal.
uint32_t step_monster(int16_t index, int32_t ticks, bool is_continuous)
{
    monster &it = monsters[index];
    object &body = get_body(it);
    const bool runs = it.sub_action == sub_action_running && get_definition_of(it)->sequences[sequence_running] != NONE;
    const int32_t own_speed = it.base_speed * (runs ? 2 : 1);
    int32_t speed = (get_terrain_speed(it) + 1) * own_speed;
    if (speed * ticks < 256)
        speed = (get_speed_off_closed_ground(it) + 1) * own_speed;
    const int32_t step = speed * ticks / 256;

    const int32_t dx = it.goal.x - body.location.x, dy = it.goal.y - body.location.y;
    const bool is_near = dx >= -32767 && dx <= 32766 && dy >= -32767 && dy <= 32766 &&
        int64_t{dx} * dx + int64_t{dy} * dy < int64_t{step} * step;
    if (is_near)
        body.velocity = {static_cast<int16_t>(dx), static_cast<int16_t>(dy), 0};
    else
        body.velocity = get_velocity_along(body.facing, step);
    const uint32_t result = move_monster_object(it.object);
    it.distance_to_goal = static_cast<uint16_t>(is_near ? 0 : it.distance_to_goal - step);
    if (!is_continuous)
        body.velocity = get_velocity_along(body.facing, speed / 256); // what others foretell its way by
    return result;
}

void leave_contrail(const monster &it)
{
    if (!(get_definition_of(it)->flags & monster_leaves_contrail) || !(get_body(it).flags & object_advanced_frame))
        return;
    new_expiring_copy(it.object, object_fades, 0, contrail_ticks);
}

// Nobody on foot runs after one who flies, but all strike at one who comes near.
bool flies_away(int16_t index, const monster &target)
{
    const monster_definition &definition = *get_definition_of(monsters[index]);
    return get_definition_of(target)->flags & monster_flies && !(definition.flags & monster_flies) &&
        definition.monster_class == class_melee && get_monster_attack_distance(index) > world_one;
}

bool gives_up_target(int16_t index)
{
    monster &it = monsters[index];
    if (!(it.flags & monster_has_attack_order) || !(it.flags & monster_attacks_target))
        return false;
    const monster *target = monsters.get(it.target);
    if (target && is_in_play(*target) && !flies_away(index, *target))
        return false;
    it.flags &= ~(monster_has_attack_order | monster_attacks_target | monster_attacks_location);
    set_monster_action(index, action_idle, 0);
    return true;
}

// How far apart two objects must stay. 0: they pass through each other.
int32_t get_collision_radius(const object &it, const object &other)
{
    if (other.owner_kind == owner_scenery) {
        const scenery_definition *scenery = scenery_definitions.get(other.owner);
        if (scenery && scenery->flags & scenery_marks_terrain_impassable)
            return 0;
    }
    if (other.owner_kind == owner_monster) {
        const monster_definition &own = *get_definition_of(monsters[it.owner]),
                                 &others = *get_definition_of(monsters[other.owner]);
        if ((own.size == monster_is_small) != (others.size == monster_is_small))
            return 0;
        if (monsters_use_pathfinding_spacing(it.owner, other.owner))
            return own.pathfinding_radius + others.pathfinding_radius;
    }
    return it.radius + other.radius + unit_spacing;
}

// Most neighbours are too far away for any radius, and what the two are to each other needn't be asked.
bool is_out_of_reach(const object &it, const world_point3d &point, const object &other, int32_t own_spacing)
{
    const int32_t distance = std::max(std::abs(point.x - other.location.x), std::abs(point.y - other.location.y));
    return distance >= it.radius + other.radius + unit_spacing &&
        (other.owner_kind != owner_monster ||
            distance >= own_spacing + get_definition_of(monsters[other.owner])->pathfinding_radius);
}

bool objects_touch(const object &it, const world_point3d &point, const object &other, int32_t radius)
{
    const int32_t dx = point.x - other.location.x, dy = point.y - other.location.y, dz = other.location.z - point.z;
    return std::abs(dx) < radius && std::abs(dy) < radius && int64_t{dx} * dx + int64_t{dy} * dy < int64_t{radius} * radius &&
        dz > it.lowest - other.highest && dz < it.highest - other.lowest;
}

bool keeps_height(const object &it)
{
    const object_definition *definition = object_definitions.get(it.definition);
    return definition && definition->flags & object_keeps_height;
}

// What flies keeps the height at which it is. Over a model the ground is not known: the last height counts.
void note_height_above_surface(object &it)
{
    const int32_t surface = get_mesh_height(it.location, surface_top);
    if (surface != no_height)
        it.height_above_surface = static_cast<int16_t>(it.location.z - surface);
}

void set_height(const object &it, world_point3d &point, bool *is_in_media)
{
    compute_object_height(&point, it.flags & object_floats, keeps_height(it), it.height_above_surface, is_in_media);
}

// Slides the point round the first object in the way. False: the unit can't move at all.
bool avoid_objects(int16_t index, world_point3d &point, bool *is_in_media, uint32_t &result)
{
    const object &it = objects[index];
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    const int32_t beside_x = x + ((point.x & 511) > 255 ? 1 : -1), beside_y = y + ((point.y & 511) < 256 ? -1 : 1);
    const world_point2d cells[] = {{x, y}, {beside_x, y}, {x, beside_y}, {beside_x, beside_y}};
    const int32_t own_spacing = get_definition_of(monsters[it.owner])->pathfinding_radius;
    for (const world_point2d &cell : cells) {
        for (int16_t other_index = get_mesh_cell(cell.x, cell.y)->first_object; other_index != NONE;
             other_index = objects[other_index].next_object) {
            const object &other = objects[other_index];
            if (!(other.flags & object_is_solid) || other.flags & object_is_hidden || other_index == index ||
                other_index == it.ignored_object)
                continue;
            if (is_out_of_reach(it, point, other, own_spacing))
                continue;
            const int32_t radius = get_collision_radius(it, other);
            if (!objects_touch(it, point, other, radius))
                continue;
            if (result & move_hit_object) {
                result |= move_hit_second_object;
                return false;
            }
            result |= move_hit_object | static_cast<uint32_t>(other_index) << 16;
            if ((it.flags | other.flags) & object_is_soft)
                result |= move_hit_soft_object;
            if (other.owner_kind == owner_projectile)
                return false;
            const angle away = arctangent(point.x - other.location.x, point.y - other.location.y);
            point.x = other.location.x + (cosine_of(away) * radius >> 14);
            point.y = other.location.y + (sine_of(away) * radius >> 14);
            keep_on_mesh(point);
            set_height(it, point, is_in_media);
        }
    }
    return true;
}

// Walks along a building instead of into it.
void slide_along_models(const object &it, world_point3d &point, uint32_t &result)
{
    obstacle_rectangle rectangles[4];
    const int16_t count = collect_model_obstacles(point.x >> world_one_bits, point.y >> world_one_bits, it.radius, rectangles);
    const world_point2d start = without_height(it.location);
    for (int16_t i = 0; i < count; ++i) {
        const obstacle_rectangle &area = rectangles[i];
        if (point.x <= area.x0 || point.x >= area.x1 || point.y <= area.y0 || point.y >= area.y1)
            continue;
        world_point2d crossing;
        const int16_t side =
            intersect_segment_with_rectangle(area.x0, area.x1, area.y0, area.y1, start, without_height(point), &crossing);
        if (side == NONE)
            continue;
        const int32_t length = integer_square_root(
            static_cast<uint32_t>(int64_t{it.velocity.i} * it.velocity.i + int64_t{it.velocity.j} * it.velocity.j));
        if (side == 0) {
            point.y = start.y + (point.y < start.y ? -length : length);
            point.x = start.x;
        } else {
            point.x = start.x + (point.x < start.x ? -length : length);
            point.y = start.y;
        }
        keep_on_mesh(point);
        result |= move_was_cut;
    }
}

bool cell_is_closed(uint8_t neighbourhood, bool is_odd)
{
    auto has = [neighbourhood](uint8_t bits) { return (neighbourhood & bits) == bits; };
    if (has(own_halves_mask) || has(neighbours_mask))
        return true;
    // One half is blocked, and both neighbours of the other.
    return is_odd ? has(second_half_is_blocked | lower_x_is_blocked | lower_y_is_blocked) ||
            has(first_half_is_blocked | higher_x_is_blocked | higher_y_is_blocked)
                  : has(first_half_is_blocked | higher_x_is_blocked | lower_y_is_blocked) ||
            has(second_half_is_blocked | lower_x_is_blocked | higher_y_is_blocked);
}

// Keeps the point out of ground that the unit can't enter. False: it can't move at all.
bool stay_on_passable_ground(const monster &unit, const object &it, world_point3d &point, uint32_t &result)
{
    const uint8_t neighbourhood = unit.neighbourhood;
    const int32_t old_x = it.location.x >> world_one_bits, old_y = it.location.y >> world_one_bits;
    const int32_t new_x = point.x >> world_one_bits, new_y = point.y >> world_one_bits;
    bool refuses_x =
        (new_x < old_x && neighbourhood & lower_x_is_blocked) || (new_x > old_x && neighbourhood & higher_x_is_blocked);
    bool refuses_y =
        (new_y < old_y && neighbourhood & lower_y_is_blocked) || (new_y > old_y && neighbourhood & higher_y_is_blocked);
    if (refuses_x && refuses_y && !(unit.impassable_mask >> get_terrain_type(point) & 1))
        refuses_x = refuses_y = false;
    if (refuses_x)
        point.x = it.location.x;
    if (refuses_y)
        point.y = it.location.y;
    if (refuses_x || refuses_y)
        result |= move_was_cut;

    const bool is_odd = is_odd_cell(point.x, point.y);
    if (point.x >> world_one_bits != old_x || point.y >> world_one_bits != old_y) {
        if (!cell_is_closed(get_impassable_neighbourhood(unit.impassable_mask, without_height(point)), is_odd))
            return true;
        result |= move_was_cut;
        return false;
    }
    if (neighbourhood) {
        const int32_t diagonal = is_odd ? 511 - (point.y & 511) : point.y & 511;
        const uint8_t half = (point.x & 511) < diagonal ? first_half_is_blocked : second_half_is_blocked;
        if (neighbourhood & half) {
            point.x = (point.x & ~511) + diagonal;
            result |= move_was_cut;
        }
    }
    return true;
}

uint32_t get_ground_state(const object &it, const world_point3d &point, bool is_in_media, uint32_t &result)
{
    const int32_t surface = get_cell_at_point(point.x, point.y)->media_height;
    if (is_in_media && point.z < surface) {
        if (!(it.flags & object_is_in_media))
            result |= move_entered_media;
        const uint32_t state = object_is_at_rest | object_is_in_media;
        return point.z + it.highest < surface ? state | object_is_under_media : state;
    }
    if (it.flags & object_is_in_media)
        result |= move_left_media;
    return object_is_at_rest;
}

void place_object(int16_t index, const world_point3d &point, uint32_t ground_state, uint32_t &result)
{
    object &it = objects[index];
    monster &unit = monsters[it.owner];
    if (point.x != it.location.x || point.y != it.location.y)
        unit.status_flags |= monster_moved;
    const bool changes_cell = (point.x ^ it.location.x) >> world_one_bits || (point.y ^ it.location.y) >> world_one_bits;
    if (changes_cell)
        remove_object_from_mesh(index);
    it.location = point;
    it.height_above_ground = 0;
    it.flags = (it.flags & ~object_movement_mask) | ground_state;
    if (objects.get(it.attached_object))
        get_object_location(objects[it.attached_object]) = get_object_location(it);
    if (changes_cell) {
        add_object_to_mesh(index);
        unit.neighbourhood = get_impassable_neighbourhood(unit.impassable_mask, without_height(point));
        result |= move_changed_cell;
    }
}

} // namespace

void move_monster(int16_t index)
{
    if (gives_up_target(index))
        return;
    monster &it = monsters[index];
    object &body = get_body(it);
    // While it pauses for an obstacle its timer tells for how long, and must run down.
    const bool is_ready = (it.action == action_moving || it.action == action_holding) && !(body.flags & object_is_pausing) &&
        it.action_timer <= 0;
    if (is_ready && it.flags & (monster_has_attack_order | monster_attacks_target) && !(it.flags & monster_keeps_away) &&
        try_monster_attack(index))
        return;

    const bool is_continuous =
        it.sub_action == sub_action_gliding || get_definition_of(it)->flags & monster_translates_continuously;
    if (it.action == action_moving && static_cast<int16_t>(it.distance_to_goal) < 1)
        it.flags |= monster_plans_movement;
    const bool re_aims = it.re_aim_countdown <= 0;
    if (!re_aims)
        --it.re_aim_countdown;
    if (!is_continuous && !(body.flags & object_advanced_frame))
        return;

    if (re_aims) {
        const int32_t dx = it.goal.x - body.location.x, dy = it.goal.y - body.location.y;
        if (it.action == action_moving && dx && dy)
            it.facing_goal = arctangent(dx, dy);
        it.re_aim_countdown = re_aim_interval;
    }
    const int32_t turn = signed_angle_difference(body.facing, it.facing_goal);
    const int32_t ticks = is_continuous ? 1 : body.ticks_per_frame;
    if (!turn_monster(index, turn, ticks))
        return;

    const bool has_arrived = !(it.flags & monster_keeps_going) && static_cast<int16_t>(it.distance_to_goal) < 1;
    if (has_arrived && turn) {
        body.velocity = {};
        leave_contrail(it);
        return;
    }
    // It took its final facing without a sequence for turning, and has nothing left to do.
    if (has_arrived && !it.waypoint_count && it.sub_action != sub_action_gliding &&
        !(it.flags & (monster_has_attack_order | monster_fetches_object | monster_takes_final_facing))) {
        resume_monster(index);
        return;
    }

    if (!(it.flags & monster_attacks_target) && it.sub_action != sub_action_gliding && gives_up_way(it, ticks)) {
        give_up_monster_goal(index);
        return;
    }
    if (!(body.flags & object_is_pausing) && stops_before_fire(it)) { // it looks for a way round, or waits
        it.flags |= monster_plans_movement;
        pause_for_obstacle(it, ticks_before_fire);
    }
    const uint32_t result = step_monster(index, ticks, is_continuous);
    if (!(get_definition_of(it)->flags & (monster_floats | monster_flies)) && !(result & (move_hit_object | move_was_cut)))
        leave_terrain_marks(it.object, get_terrain_type(body.location));
    if (!monsters.get(index)) // what it stirred up in the water has killed it
        return;
    update_obstruction(index, result);
    if (result & move_reached_border)
        leave_play(index);
    leave_contrail(it);
}

uint32_t move_monster_object(int16_t index)
{
    object &it = objects[index];
    monster &unit = monsters[it.owner];
    unit.status_flags &= ~monster_moved;
    if (it.flags & object_is_pausing || (!it.velocity.i && !it.velocity.j))
        return 0;

    uint32_t result = 0;
    world_point3d point{it.location.x + it.velocity.i, it.location.y + it.velocity.j, it.location.z};
    const world_point3d wanted = point;
    point.x = std::clamp(point.x, map_margin, loaded_mesh.width() - map_margin - 1);
    point.y = std::clamp(point.y, map_margin, loaded_mesh.height() - map_margin - 1);
    if (point.x != wanted.x || point.y != wanted.y)
        result |= move_reached_border;
    bool is_in_media = false;
    if (keeps_height(it))
        note_height_above_surface(it);
    set_height(it, point, &is_in_media);

    if (!avoid_objects(index, point, &is_in_media, result))
        return result;
    if (!(get_definition_of(unit)->flags & monster_flies))
        slide_along_models(it, point, result);
    if (unit.impassable_mask && !stay_on_passable_ground(unit, it, point, result))
        return result;
    if (result & move_was_cut) {
        if (result & move_hit_object)
            return result;
        set_height(it, point, &is_in_media);
    }
    place_object(index, point, get_ground_state(it, point, is_in_media, result), result);
    return result;
}

void compute_object_height(world_point3d *point, bool floats, bool keeps_height, int32_t height_above_ground, bool *is_in_media)
{
    int32_t height = get_mesh_height(*point, surface_ground);
    *is_in_media = false;
    if (cell_has_media(*get_cell_at_point(point->x, point->y))) {
        *is_in_media = point_in_media_coverage(point->x >> 6, point->y >> 6);
        if (floats)
            height = get_mesh_height(*point, surface_media);
    }
    if (keeps_height) {
        const int32_t top = get_mesh_height(*point, surface_top);
        if (top == no_height)
            return;
        height = top + height_above_ground;
    }
    point->z = height;
}

uint8_t get_impassable_neighbourhood(uint16_t impassable_mask, const world_point2d &point)
{
    const int32_t x = std::clamp(point.x >> world_one_bits, 1, loaded_mesh.columns - 2);
    const int32_t y = std::clamp(point.y >> world_one_bits, 1, loaded_mesh.rows - 2);
    const bool is_odd = is_odd_cell(point.x, point.y);
    auto is_blocked = [&](int32_t cell_x, int32_t cell_y, bool is_first_half) {
        const mesh_cell &cell = *get_mesh_cell(cell_x, cell_y);
        return impassable_mask >> (is_first_half ? get_first_terrain_type(cell) : get_second_terrain_type(cell)) & 1;
    };
    return static_cast<uint8_t>((is_blocked(x, y, true) ? first_half_is_blocked : 0) |
        (is_blocked(x, y, false) ? second_half_is_blocked : 0) | (is_blocked(x, y - 1, !is_odd) ? lower_y_is_blocked : 0) |
        (is_blocked(x - 1, y, false) ? lower_x_is_blocked : 0) | (is_blocked(x, y + 1, is_odd) ? higher_y_is_blocked : 0) |
        (is_blocked(x + 1, y, true) ? higher_x_is_blocked : 0));
}

void invalidate_monsters_near_cell(int16_t cell_x, int16_t cell_y)
{
    for_each_monster_around(cell_x, cell_y, 1, [](monster &it) {
        it.neighbourhood = get_impassable_neighbourhood(it.impassable_mask, get_position(it));
        it.flags |= monster_plans_movement;
    });
}

void add_model_obstacle(int16_t cell_x, int16_t cell_y, obstacle_rectangle *rectangles, int16_t *count, int16_t radius)
{
    const mesh_cell &cell = *get_mesh_cell(cell_x, cell_y);
    if (cell.model == NONE ||
        (get_first_terrain_type(cell) < terrain_walking_impassable &&
            get_second_terrain_type(cell) < terrain_walking_impassable))
        return;
    const int32_t next_x = std::min<int32_t>(cell_x + 1, loaded_mesh.columns - 1),
                  next_y = std::min<int32_t>(cell_y + 1, loaded_mesh.rows - 1);
    rectangles[(*count)++] = {
        cell_x * world_one - radius, cell_y * world_one - radius, next_x * world_one + radius, next_y * world_one + radius};
}

int16_t collect_model_obstacles(int32_t x, int32_t y, int16_t radius, obstacle_rectangle rectangles[4])
{
    int16_t count = 0;
    const auto look_at = [&](int32_t cell_x, int32_t cell_y) {
        if (cell_is_on_mesh(cell_x, cell_y) && get_mesh_cell(cell_x, cell_y)->model != NONE)
            add_model_obstacle(static_cast<int16_t>(cell_x), static_cast<int16_t>(cell_y), rectangles, &count, radius);
    };
    look_at(x, y - 1);
    look_at(x, y + 1);
    look_at(x - 1, y);
    look_at(x + 1, y);
    return count;
}

void leave_terrain_marks(int16_t index, int16_t terrain)
{
    const object &it = objects[index];
    world_point2d foot = without_height(it.location);
    translate_point2d(foot, it.radius / 2, static_cast<angle>(it.facing + (it.frame & 1 ? quarter_circle : -quarter_circle)));
    if (!point_is_on_mesh(foot.x, foot.y))
        return;

    if (it.flags & object_is_in_media && !(it.flags & object_is_under_media) &&
        point_in_media_coverage(foot.x >> 6, foot.y >> 6)) {
        const int16_t group = get_media_projectile_group(splash_disturbance);
        if (group == NONE)
            return;
        projectile_group_request request;
        request.flags = group_position_given;
        request.group = group;
        request.source_object = request.origin_object = index;
        request.point = {foot.x, foot.y, get_cell_at_point(foot.x, foot.y)->media_height};
        new_projectile_group(request);
    } else if ((terrain == terrain_desert || terrain == terrain_marsh || terrain == terrain_snow) &&
        !(it.flags & object_leaves_no_tracks)) {
        leave_footprint(foot);
    }
}

int32_t get_monster_ground_velocity(int16_t index, world_vector3d *velocity)
{
    *velocity = {};
    const object &body = objects[index];
    const monster *it = get_monster_of(body);
    if (!it || it->action != action_moving)
        return 0;
    const int32_t speed = get_ground_speed(*it);
    *velocity = get_velocity_along(body.facing, speed);
    return speed;
}

bool monsters_use_pathfinding_spacing(int16_t a_index, int16_t b_index)
{
    const monster &a = monsters[a_index], &b = monsters[b_index];
    auto is_fighting = [](const monster &it) { return it.action >= action_holding && it.action <= action_attacking; };
    if (!monsters_are_allied(a, b))
        return false;
    if (!is_fighting(a) && !is_fighting(b))
        return true;
    return a.flags & monster_attacks_target && a.target != b_index;
}

} // namespace vask
