// What an order does to the record of a unit. No unit moves here: the next tick's planning carries
// the order out.

#include "cseries/bit_vectors.h"
#include "cseries/text.h"
#include "simulation/presentation.h"
#include "simulation/units/formations.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"
#include "simulation/units/unit_commands.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace vask {

namespace {

// What every new order ends.
constexpr uint32_t replaced_by_order = monster_stops | monster_keeps_going | monster_fetches_object | monster_keeps_away |
    monster_backs_away | monster_stands_ground | monster_special_ability_requested | monster_idles_after_attack |
    monster_never_moves;
constexpr uint32_t attack_order =
    monster_has_attack_order | monster_attack_is_forced | monster_attacks_target | monster_attacks_location;

void start_afresh(monster &it)
{
    get_body(it).flags &= ~object_is_pausing;
    it.pacing_ticks = 0;
}

world_point2d get_cell_middle(int32_t x, int32_t y) { return {x * world_one + world_one / 2, y * world_one + world_one / 2}; }

// The cells round a point, in the order in which a walk from there comes to them.
struct cells_on_foot {
    static constexpr int32_t reach = 32, side = 2 * reach;
    int32_t left, top;
    uint8_t steps[side][side] = {}; // 0: not reached
    world_point2d cells[side * side];
    int32_t count = 0;

    cells_on_foot(const world_point2d &start, uint16_t impassable_mask, int32_t most_steps)
        : left((start.x >> world_one_bits) - reach), top((start.y >> world_one_bits) - reach)
    {
        add(left + reach, top + reach, 1);
        for (int32_t next = 0; next < count && get_steps(cells[next].x, cells[next].y) <= most_steps; ++next) {
            const world_point2d from = cells[next];
            for (uint32_t ways = cell_neighbor_mask(from.x, from.y, impassable_mask); ways; ways &= ways - 1) {
                const cell_step &way = cell_steps[std::countr_zero(ways)];
                add(from.x + way.x, from.y + way.y, get_steps(from.x, from.y) + 1);
            }
        }
    }
    bool covers(int32_t x, int32_t y) const { return x >= left && x < left + side && y >= top && y < top + side; }
    int32_t get_steps(int32_t x, int32_t y) const { return steps[y - top][x - left]; }

private:
    void add(int32_t x, int32_t y, int32_t steps_there)
    {
        if (!covers(x, y) || get_steps(x, y))
            return;
        steps[y - top][x - left] = static_cast<uint8_t>(steps_there);
        cells[count++] = {x, y};
    }
};

// Whether ground without such terrain goes on for so many cells from this one.
bool ground_goes_on(int32_t x, int32_t y, uint16_t other_terrain, int32_t length)
{
    const cells_on_foot ground(get_cell_middle(x, y), other_terrain, length);
    const world_point2d farthest = ground.cells[ground.count - 1];
    return ground.get_steps(farthest.x, farthest.y) > length;
}

// The middle of the open cell that is nearest to a point on closed ground; the point itself when it is open, or none is near.
world_point2d find_open_ground(const world_point2d &point, uint16_t impassable_mask)
{
    constexpr int32_t farthest = 16, shortest_ground = 8; // cells: less is an islet or a hollow among rocks
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    if (!cell_has_terrain_of(*get_mesh_cell(x, y), impassable_mask))
        return point;
    for (int64_t tried = 0;;) {
        world_point2d nearest = point;
        int64_t shortest = INT64_MAX;
        for_each_cell(get_cells_around(x, y, farthest), [&](const mesh_cell &cell, int32_t cell_x, int32_t cell_y) {
            const world_point2d middle = get_cell_middle(cell_x, cell_y);
            const int64_t distance = squared_distance2d(middle, point);
            if (distance <= tried || distance >= shortest || cell_has_terrain_of(cell, impassable_mask))
                return;
            shortest = distance;
            nearest = middle;
        });
        if (shortest == INT64_MAX ||
            ground_goes_on(nearest.x >> world_one_bits, nearest.y >> world_one_bits, impassable_mask, shortest_ground))
            return nearest;
        tried = shortest;
    }
}

// Of a group's places at a waypoint some can lie in a wall or on the other bank, and single men would walk far
// round, or stay behind at a bridge. Each of these places moves to the free ground that is nearest to the waypoint.
void bring_places_within_reach(const world_point2d &given, world_point2d *places, int16_t count, uint16_t impassable_mask)
{
    const world_point2d waypoint = find_open_ground(given, impassable_mask);
    auto is_closed = [=](int32_t x, int32_t y) { return cell_has_terrain_of(*get_mesh_cell(x, y), impassable_mask); };
    auto is_in_sight = [&](const world_point2d &place) { return !walk_cells_along_line(waypoint, place, is_closed); };
    if (is_closed(waypoint.x >> world_one_bits, waypoint.y >> world_one_bits) ||
        std::all_of(places, places + count, is_in_sight))
        return;

    constexpr int32_t shortest_river = 16; // cells: less is a rock, a house or a pond, and the group stands round it
    auto is_over_river = [&](const world_point2d &place) {
        int32_t row = 0; // of closed cells: a line along the bank touches single ones
        return walk_cells_along_line(waypoint, place, [&](int32_t x, int32_t y) {
            row = is_closed(x, y) ? row + 1 : 0;
            return row == 2 && ground_goes_on(x, y, static_cast<uint16_t>(~impassable_mask), shortest_river);
        });
    };
    constexpr int32_t longest_detour = 6; // cells
    const cells_on_foot ground(waypoint, impassable_mask, cells_on_foot::reach + longest_detour);
    bool is_far[maximum_commanded_monsters];
    for (int16_t i = 0; i < count; ++i) {
        const int32_t x = places[i].x >> world_one_bits, y = places[i].y >> world_one_bits;
        const int32_t straight =
            std::max(std::abs(x - (waypoint.x >> world_one_bits)), std::abs(y - (waypoint.y >> world_one_bits)));
        auto is_cut_off = [&](int32_t steps) {
            return !steps || steps > straight + longest_detour || is_over_river(places[i]);
        };
        is_far[i] = ground.covers(x, y) && is_cut_off(ground.get_steps(x, y)); // a group so wide keeps its shape
    }
    constexpr int32_t spacing = 5 * world_one / 4; // closer together, the last ones would get stuck behind the others
    int32_t next = 0;
    for (int16_t i = 0; i < count; ++i)
        for (; is_far[i] && next < ground.count; ++next) {
            const world_point2d middle = get_cell_middle(ground.cells[next].x, ground.cells[next].y);
            const bool is_taken = std::any_of(places, places + count,
                [&](const world_point2d &place) { return !is_far[&place - places] && distance2d(place, middle) < spacing; });
            if (!is_taken) {
                places[i] = middle;
                is_far[i] = false;
            }
        }
}

} // namespace

void set_monster_movement(int16_t index, int16_t waypoint_count, const world_point2d *waypoints, uint16_t options, angle facing)
{
    monster &it = monsters[index];
    const bool is_there = waypoint_count == 1 && !squared_distance2d(waypoints[0], get_position(it));
    const bool fights_on_its_own = it.flags & monster_has_attack_order && !(it.flags & monster_attack_is_forced);
    if (is_there && fights_on_its_own && !it.waypoint_count) // whom a script keeps at a post fights there
        return;
    // Without a facing of its own an order takes that of the way there, and here there is none.
    const bool turns = !is_there || (options & movement_has_facing && facing != get_body(it).facing);
    start_afresh(it);
    it.flags &= ~(replaced_by_order | monster_waypoints_loop | monster_waypoints_turn_back | monster_walks_backwards);
    if (!(options & movement_keeps_attack_order)) {
        it.status_flags &= ~monster_shoots_past_models;
        it.flags &= ~(attack_order | monster_uses_secondary_attack);
    }
    it.flags |= monster_has_order | monster_plans_movement;
    set_flags(it.flags, monster_takes_final_facing, turns);
    it.final_facing = facing;
    it.waypoint_index = 0;
    it.waypoint_count = static_cast<int8_t>(waypoint_count);
    std::copy(waypoints, waypoints + waypoint_count, it.waypoints);
    if (options & movement_loops && waypoint_count >= 2)
        it.flags |=
            options & movement_turns_back ? monster_waypoints_loop | monster_waypoints_turn_back : monster_waypoints_loop;
    set_flags(it.status_flags, monster_runs, options & movement_runs);
}

void set_monster_attack_target(int16_t index, uint8_t options, int16_t target)
{
    monster &it = monsters[index];
    const uint32_t old_flags = it.flags;
    const bool has_target = old_flags & monster_attacks_target;
    if (options & attack_keeps_locked_target && has_target && old_flags & monster_is_locked_on_target)
        return;
    start_afresh(it);
    it.status_flags &= ~(monster_shoots_past_models | monster_runs);
    it.flags &= ~(replaced_by_order | monster_attacks_location | monster_uses_secondary_attack);
    if (target == NONE) {
        it.flags &= ~monster_attacks_target;
    } else {
        if (!has_target || it.target != target) {
            it.flags &= ~(monster_target_is_close | monster_found_no_solution | monster_is_locked_on_target);
            it.flags |= monster_plans_movement | monster_target_changed;
        }
        it.flags |= monster_has_attack_order | monster_has_order | monster_attack_is_forced | monster_attacks_target;
        set_flags(it.flags, monster_uses_secondary_attack, options & attack_with_secondary);
        set_flags(it.flags, monster_special_ability_requested, options & attack_with_special_ability);
    }
    it.target = target;
    it.waypoint_count = 0;
}

void set_monster_attack_location(int16_t index, const world_point3d &location, uint16_t options)
{
    monster &it = monsters[index];
    const bool has_ability = options & attack_location_with_special_ability,
               past_models = options & attack_location_past_models;
    const bool is_same = has_location_order(it) && it.attack_location.x == location.x && it.attack_location.y == location.y &&
        static_cast<bool>(it.flags & monster_special_ability_requested) == has_ability &&
        static_cast<bool>(it.status_flags & monster_shoots_past_models) == past_models;
    if (is_same)
        return;
    it.attack_location = {location.x, location.y};
    it.attack_location_height = static_cast<int16_t>(location.z);
    start_afresh(it);
    it.flags &= ~(replaced_by_order | monster_attacks_target | monster_found_no_solution | monster_uses_secondary_attack);
    it.flags |= monster_has_attack_order | monster_attacks_location | monster_has_order | monster_attack_is_forced |
        monster_plans_movement | monster_target_changed;
    set_flags(it.flags, monster_special_ability_requested, has_ability);
    it.status_flags &= ~(monster_shoots_past_models | monster_runs);
    if (past_models)
        it.status_flags |= monster_shoots_past_models;
    it.waypoint_count = 0;
}

void set_monster_fetch_object(int16_t index, int16_t object_index, uint16_t object_identifier)
{
    monster &it = monsters[index];
    start_afresh(it);
    it.status_flags &= ~(monster_shoots_past_models | monster_runs);
    it.fetch_object = object_index;
    it.fetch_object_identifier = object_identifier;
    it.flags &= ~(replaced_by_order | attack_order | monster_uses_secondary_attack);
    it.flags |= monster_has_order | monster_plans_movement | monster_fetches_object;
    it.waypoint_count = 0;
}

void set_monster_own_name(int16_t index, const char *name)
{
    copy_text(monsters[index].own_name, name);
    refresh_unit_description(index);
}

void set_monster_order_flags(int16_t count, const int16_t *units, bool stop, bool stand_ground, bool special_ability)
{
    for (int16_t i = 0; i < count; ++i) {
        monster &it = monsters[units[i]];
        it.flags |= monster_stops;
        set_flags(it.flags, monster_stands_ground, stop);
        if (const int16_t kind = get_definition_of(it)->monster_class; kind == class_melee || kind == class_missile)
            set_flags(it.flags, monster_never_moves, stand_ground);
        set_flags(it.flags, monster_special_ability_requested, special_ability);
    }
}

void scatter_monsters(int16_t count, const int16_t *units)
{
    world_point2d center;
    get_monsters_center(count, units, &center);
    for (int16_t i = 0; i < count; ++i) {
        const world_point2d position = get_position(monsters[units[i]]);
        const angle away = get_direction(center, position);
        const world_point2d goal = // 4 cells away
            clamp_to_mesh({position.x + (cosine_of(away) >> 3), position.y + (sine_of(away) >> 3)}, world_one);
        set_monster_movement(units[i], 1, &goal, 0, away);
    }
}

void retreat_monsters(int16_t count, const int16_t *units)
{
    for (int16_t i = 0; i < count; ++i) {
        world_point2d point;
        angle away;
        if (find_back_away_point(units[i], nullptr, &point, &away))
            set_monster_movement(units[i], 1, &point, 0, away);
    }
}

void layout_movement_targets(const movement_payload &payload, int16_t sender, const int16_t *units, int16_t count,
    const world_point2d *given_waypoints, int16_t waypoint_count, world_point2d (*points)[maximum_commanded_monsters],
    angle *facings)
{
    world_point2d center;
    get_monsters_center(count, units, &center);
    world_point2d waypoints[maximum_waypoints];
    std::copy(given_waypoints, given_waypoints + waypoint_count, waypoints);
    if (payload.options & movement_comes_back) {
        waypoint_count = std::min<int16_t>(waypoint_count + 1, maximum_waypoints);
        waypoints[waypoint_count - 1] = center;
    }
    if (waypoint_count < 1) { // they only turn
        for (int16_t i = 0; i < count; ++i)
            facings[i] = payload.options & movement_has_facing ? payload.facing : get_body(monsters[units[i]]).facing;
        return;
    }

    const int16_t last = static_cast<int16_t>(waypoint_count - 1);
    const angle group_facing = payload.options & movement_has_facing ? payload.facing : get_direction(center, waypoints[last]);
    auto get_waypoint_facing = [&](int16_t waypoint) {
        if (waypoint_count > 1 && payload.options & movement_loops)
            return waypoint ? get_direction(waypoints[waypoint - 1], waypoints[waypoint])
                            : get_direction(waypoints[0], waypoints[last]);
        return waypoint < last ? get_direction(waypoints[waypoint], waypoints[waypoint + 1]) : group_facing;
    };

    uint16_t impassable_mask = 0; // to any of them
    for (int16_t i = 0; i < count; ++i)
        impassable_mask |= monsters[units[i]].impassable_mask;

    for (int16_t waypoint = 0; waypoint < waypoint_count; ++waypoint) {
        if (payload.options & movement_takes_formation) {
            layout_formation(sender, static_cast<int16_t>(payload.formation_type), waypoints[waypoint], points[waypoint],
                facings, get_waypoint_facing(waypoint), count);
        } else { // the group keeps its shape
            for (int16_t i = 0; i < count; ++i) {
                const world_point2d position = get_position(monsters[units[i]]);
                points[waypoint][i] = {wrap_add(waypoints[waypoint].x, position.x - center.x),
                    wrap_add(waypoints[waypoint].y, position.y - center.y)};
                facings[i] = group_facing;
            }
        }
        for (int16_t i = 0; i < count; ++i)
            points[waypoint][i] = clamp_to_mesh(points[waypoint][i]);
        bring_places_within_reach(clamp_to_mesh(waypoints[waypoint]), points[waypoint], count, impassable_mask);
    }
}

} // namespace vask
