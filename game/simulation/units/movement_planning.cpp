// Where a unit goes next: orders set flags, waypoints and targets; planning turns them into a path
// and an action.

#include "simulation/combat/attacks.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/match/alliances.h"
#include "simulation/units/cell_squares.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <optional>

namespace vask {

namespace {

constexpr int32_t arrival_distance = 85;
constexpr int32_t near_enough = 4 * world_one; // for a unit that can get no nearer
constexpr int32_t farthest_intercepted = 15 * world_one, longest_lead = 20 * world_one, longest_lead_ticks = 300;
constexpr int32_t repulsion_of_friend = 256, repulsion_of_enemy = 1024;
constexpr int32_t widest_back_away_turn = full_circle / 6; // from straight away
constexpr int32_t back_away_side = 21, retreat_side = 31;  // cells: a retreat is from bowmen, too

monster_action get_turning_action(const monster &it)
{
    return get_definition_of(it)->sequences[sequence_turning] != NONE ? action_turning : action_moving;
}

// Where models or bad ground lie around a target, its way can't be foretold.
bool stands_in_the_open(const monster &target)
{
    int32_t blocked = 0, models = 0;
    const world_point2d position = get_position(target);
    for_each_cell(get_cell_square_around(position.x, position.y, 5), [&](const mesh_cell &cell, int32_t, int32_t) {
        models += cell.model != NONE;
        blocked += cell_has_terrain_of(cell, target.impassable_mask);
    });
    return models == 0 && blocked < 4;
}

// The smaller time at which a unit of this speed can meet the target, in eighths of ticks.
std::optional<int64_t> find_meeting_time(int64_t speed, const world_vector3d &velocity, int64_t dx, int64_t dy)
{
    const int64_t a = int64_t{velocity.i} * velocity.i + int64_t{velocity.j} * velocity.j - speed * speed;
    const int64_t half_b = dx * velocity.i + dy * velocity.j;
    const int64_t discriminant = half_b * half_b - a * (dx * dx + dy * dy);
    if (a == 0 || discriminant < 0)
        return {};
    const int64_t root = long_square_root(static_cast<uint64_t>(discriminant));
    int64_t first = (-half_b - root) / a, second = (-half_b + root) / a;
    if (first > second)
        std::swap(first, second);
    const int64_t time = first >= 0 ? first : second;
    return time < 1 ? std::nullopt : std::optional(time);
}

bool find_intercept_point(const monster &it, const monster &target, world_point2d &point)
{
    const world_point2d from = get_position(it), to = get_position(target);
    const int32_t dx = to.x - from.x, dy = to.y - from.y;
    if (std::abs(dx) > farthest_intercepted || std::abs(dy) > farthest_intercepted || !stands_in_the_open(target))
        return false;
    world_vector3d velocity;
    if (!get_monster_ground_velocity(target.object, &velocity))
        return false;
    const auto time = find_meeting_time(it.base_speed, velocity, dx / 8, dy / 8);
    if (!time)
        return false;
    const int32_t ticks = static_cast<int32_t>(std::min<int64_t>(8 * *time, longest_lead_ticks));
    const int32_t ahead_x = velocity.i * ticks, ahead_y = velocity.j * ticks;
    if (std::abs(ahead_x) >= longest_lead || std::abs(ahead_y) >= longest_lead)
        return false;
    point = clamp_to_mesh({to.x + ahead_x, to.y + ahead_y});
    return true;
}

struct movement_plan {
    int16_t action = 0; // 0: none
    world_point2d goal;
};

void plan_attack(int16_t index, movement_plan &plan)
{
    monster &it = monsters[index];
    const monster *target = get_target(it);
    const int32_t surplus = get_monster_attack_distance(index);
    const bool target_moves_away =
        target && target->action == action_moving && angle_difference(target->facing_goal, it.facing_goal) >= quarter_circle;
    if (it.flags & monster_attacks_location)
        plan.goal = it.attack_location;
    else if (target && !find_intercept_point(it, *target, plan.goal))
        plan.goal = get_position(*target);

    if (surplus < 0) {
        angle facing;
        find_back_away_point(index, &plan.goal, &plan.goal, &facing);
        it.flags |= monster_backs_away;
        plan.action = action_moving;
        return;
    }

    it.facing_goal = get_direction(get_position(it), plan.goal);
    plan.action = action_moving;
    if (get_definition_of(it)->monster_class == class_missile) {
        const bool can_shoot_here = surplus == 0 && (!(it.flags & monster_found_no_solution) || target_moves_away);
        const monster *attacker = monsters.get(it.last_attacker);
        const bool is_under_fire = attacker && get_target(*attacker) == &it;
        const bool goes_on = it.flags & monster_attack_is_forced || (is_under_fire && !(it.flags & monster_never_moves));
        if (surplus > 0 && !goes_on && is_on_patrol(it)) { // which goes on without who has got away
            forget_monster_target(it);
            it.flags |= monster_has_order;
            plan = {action_moving, get_current_waypoint(it)};
            return;
        }
        if (can_shoot_here || !goes_on)
            plan.action = action_holding;
    }
    if (it.flags & monster_keeps_away) {
        plan.action = get_turning_action(it);
        if (is_on_patrol(it)) // which goes on
            plan = {action_moving, get_current_waypoint(it)};
        else if (plan.action == action_moving && get_definition_of(it)->monster_class != class_ambient_life)
            plan.goal = get_position(it); // not back to whom it kept away from
        it.flags &= ~(monster_has_attack_order | monster_attacks_target | monster_attacks_location);
    }
    it.flags &= ~(monster_keeps_away | monster_backs_away);
}

void plan_next_order(int16_t index, movement_plan &plan)
{
    monster &it = monsters[index];
    if (it.flags & monster_fetches_object) {
        if (monster_may_take_object(index, it.fetch_object, it.fetch_object_identifier)) {
            plan = {action_moving, without_height(objects[it.fetch_object].location)};
            return;
        }
        it.flags &= ~monster_fetches_object;
        resume_monster(index);
    }
    if (it.flags & monster_has_attack_order) {
        plan_attack(index, plan);
    } else if (it.waypoint_count >= 1) {
        plan = {action_moving, get_current_waypoint(it)};
    } else if (it.flags & monster_takes_final_facing) {
        plan.action = action_moving; // to where it stands
    }
}

// True when the unit is already there.
bool start_path(int16_t index, const world_point2d &goal)
{
    monster &it = monsters[index];
    const world_point2d position = get_position(it);
    path_request request{0, get_definition_of(it)->impassable_terrain_mask, it.object, position, goal, 0, 0, 0, 0};
    it.goal = goal;
    it.flags &= ~monster_sidestep_is_new;
    delete_path(&it.path);
    do
        it.path = new_path(index, &request);
    while (it.path == path_try_again);
    update_path_goal(index);

    const int32_t distance = distance2d(position, it.goal);
    it.distance_to_goal = static_cast<uint16_t>(distance);
    it.facing_goal = get_direction(position, it.goal);
    return distance < arrival_distance && !(it.flags & monster_keeps_going);
}

void plan_again(monster &it) { it.flags = (it.flags & ~monster_keeps_going) | monster_plans_movement; }

bool ends_far_from_last_waypoint(const monster &it)
{
    return it.waypoint_count >= 1 && it.waypoint_index >= it.waypoint_count - 1 &&
        !(it.waypoint_count >= 2 && it.flags & monster_waypoints_loop) &&
        distance2d(get_position(it), get_current_waypoint(it)) > near_enough;
}

// The map action that gave the order fails with the last of its units that was on the way, unless one has arrived.
void fail_order(monster &it)
{
    const bool has_order = it.flags & monster_has_order;
    it.flags &= ~monster_has_order;
    const int16_t action = has_order && it.commanding_action != NONE ? find_map_action(it.commanding_action) : NONE;
    if (action == NONE || map_actions[action].flags & map_action_has_succeeded)
        return;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *other = monsters.get(index);
            other && is_in_play(*other) && other->flags & monster_has_order && other->commanding_action == it.commanding_action)
            return;
    map_action_failed(action);
}

void finish_waypoints(int16_t index)
{
    monster &it = monsters[index];
    it.waypoint_count = 0;
    if (it.flags & monster_has_order && it.commanding_action != NONE)
        map_action_succeeded(find_map_action(it.commanding_action));
    if (!(it.flags & monster_takes_final_facing)) {
        resume_monster(index);
    } else {
        it.facing_goal = it.final_facing;
        delete_path(&it.path); // it turns where it stands
        it.goal = get_position(it);
        it.distance_to_goal = 0;
        const bool is_on_guard = it.flags & monster_never_moves; // it may not even tread on the spot
        if (const monster_action action = is_on_guard ? action_turning : get_turning_action(it); it.action != action)
            set_monster_action(index, action, 0);
    }
    it.flags &= ~(monster_takes_final_facing | monster_has_order);
}

} // namespace

bool is_on_patrol(const monster &it) { return it.flags & monster_waypoints_loop && it.waypoint_count >= 2; }

void plan_monster_movement(int16_t index)
{
    monster &it = monsters[index];
    movement_plan plan{0, get_position(it)};
    plan_next_order(index, plan);
    it.flags &= ~monster_plans_movement;

    int16_t sub_action = 0;
    if (plan.action == action_moving) {
        if (it.action == action_moving)
            sub_action = it.sub_action;
        else if (it.status_flags & monster_runs)
            sub_action = sub_action_running;
        if (start_path(index, plan.goal)) {
            monster_reached_goal(index);
            return;
        }
    }
    if (plan.action)
        set_monster_action(index, plan.action, sub_action);
}

void monster_reached_goal(int16_t index)
{
    monster &it = monsters[index];
    it.flags &= ~monster_sidesteps;
    if (!(it.flags & monster_fetches_object)) {
        advance_monster_waypoint(index);
        return;
    }
    it.flags &= ~monster_fetches_object;
    if (monster_may_take_object(index, it.fetch_object, it.fetch_object_identifier) &&
        object_within_reach(index, it.fetch_object))
        set_monster_action(index, action_picking_up, 0);
    else
        resume_monster(index);
}

void give_up_monster_goal(int16_t index)
{
    monster &it = monsters[index];
    it.flags &= ~monster_keeps_going;
    if (ends_far_from_last_waypoint(it))
        fail_order(it);
    monster_reached_goal(index);
}

void advance_monster_waypoint(int16_t index)
{
    monster &it = monsters[index];
    it.pacing_ticks = 0;
    it.status_flags &= ~monster_shoots_past_models;
    it.flags &= ~monster_attacks_location;
    if (it.flags & monster_attacks_target) {
        set_monster_action(index, action_holding, 0);
        it.flags = (it.flags | monster_has_attack_order) & ~monster_keeps_going;
        return;
    }
    it.flags &= ~monster_has_attack_order;

    if (it.waypoint_count < 2)
        it.flags &= ~(monster_waypoints_loop | monster_walks_backwards);
    if (it.flags & monster_walks_backwards) {
        if (--it.waypoint_index < 0) {
            it.waypoint_index = 1;
            it.flags &= ~monster_walks_backwards;
        }
        plan_again(it);
    } else if (++it.waypoint_index < it.waypoint_count) {
        plan_again(it);
    } else if (it.flags & monster_waypoints_loop) {
        it.waypoint_index = 0;
        if (it.flags & monster_waypoints_turn_back) {
            it.flags |= monster_walks_backwards;
            it.waypoint_index = static_cast<int8_t>(it.waypoint_count - 2);
        }
        plan_again(it);
    } else {
        finish_waypoints(index);
    }
}

void sidestep_monster(int16_t index, int16_t blocking_object)
{
    monster &it = monsters[index];
    const object &body = get_body(it), &blocker = objects[blocking_object];
    const angle direction = get_direction(body.location, blocker.location);
    const int32_t turn = signed_angle_difference(it.facing_goal, direction);
    angle facing = it.facing_goal; // past who stands beside it
    if (std::abs(turn) <= quarter_circle) {
        if (!(it.flags & (monster_sidesteps | monster_sidestep_is_new))) {
            if (turn < 1)
                it.status_flags &= ~monster_sidesteps_left;
            else
                it.status_flags |= monster_sidesteps_left;
        }
        facing = static_cast<angle>(direction + (it.status_flags & monster_sidesteps_left ? -quarter_circle : quarter_circle));
    }
    world_point2d goal = get_position(it);
    const int32_t distance = blocker.radius + body.radius + unit_spacing;
    translate_point2d(goal, distance, facing);

    step_aside(index, goal);
}

void step_aside(int16_t index, const world_point2d &goal)
{
    monster &it = monsters[index];
    const world_point2d position = get_position(it);
    it.flags = (it.flags | monster_sidesteps | monster_sidestep_is_new) & ~monster_keeps_going;
    it.facing_goal = get_direction(position, goal);
    it.distance_to_goal = static_cast<uint16_t>(distance2d(position, goal));
    it.goal = goal;
    set_monster_action(index, action_moving, it.action == action_moving ? it.sub_action : 0);
}

bool find_back_away_point(int16_t index, const world_point2d *flee_from, world_point2d *point, angle *facing)
{
    const monster &it = monsters[index];
    const world_point2d position = get_position(it);
    int64_t sum_x = 0, sum_y = 0, enemies_x = 0, enemies_y = 0;
    bool is_repelled = false;
    auto repel = [&](const world_point2d &from, bool is_friend) {
        const int64_t dx = position.x - from.x, dy = position.y - from.y;
        const int64_t distance = long_square_root(static_cast<uint64_t>(dx * dx + dy * dy));
        if (!distance)
            return;
        const int32_t strength = is_friend ? repulsion_of_friend : repulsion_of_enemy;
        const int64_t x = dx * strength / distance, y = dy * strength / distance;
        sum_x += x;
        sum_y += y;
        if (!is_friend) {
            enemies_x += x;
            enemies_y += y;
        }
        is_repelled = true;
    };

    for_each_cell(get_cell_square_around(position.x, position.y, flee_from ? back_away_side : retreat_side),
        [&](const mesh_cell &cell, int32_t, int32_t) {
            for (int16_t other = cell.first_object; other != NONE; other = objects[other].next_object) {
                const object &body = objects[other];
                if (other == it.object || !(body.flags & object_is_solid) || body.flags & object_is_hidden)
                    continue;
                if (const monster *neighbor = get_monster_of(body))
                    repel(get_position(*neighbor), monsters_are_allied(it, *neighbor));
            }
        });
    if (flee_from)
        repel(*flee_from, false);

    auto get_direction_of = [](int64_t x, int64_t y) {
        return x || y ? arctangent(static_cast<int32_t>(x), static_cast<int32_t>(y)) : angle{0};
    };
    angle direction = get_direction_of(sum_x, sum_y);
    if (flee_from || enemies_x || enemies_y) { // however many friends stand behind it
        const angle away = flee_from ? get_direction(*flee_from, position) : get_direction_of(enemies_x, enemies_y);
        const int32_t difference = static_cast<int16_t>(direction - away);
        direction = static_cast<angle>(away + std::clamp(difference, -widest_back_away_turn, widest_back_away_turn));
    }
    *facing = direction;
    *point = clamp_to_mesh({position.x + (cosine_of(direction) >> 2), position.y + (sine_of(direction) >> 2)}, world_one);
    return is_repelled;
}

} // namespace vask
