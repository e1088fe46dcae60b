// Platoons: squads that keep their places in one formation along a route, and decide together whether
// to fight or to keep away.
//
// Three kinds of action work together. The platoon runs its state at each check; the state decides,
// and lays out the squads; a squad succeeds when it has arrived. When all have, they are triggered
// again, which clears their success, and the next leg begins.

#include "simulation/map_actions/procedure_units.h"

#include <cstdlib>

namespace vask {

namespace {

constexpr tag current_state_tag = "#cst"_tag, squads_tag = "#squ"_tag, called_to_attack_tag = "#att"_tag; // of a platoon
constexpr tag platoon_of_state_tag = "#own"_tag, platoon_of_squad_tag = "#owp"_tag;

enum platoon_conduct : int32_t {
    conduct_marches,
    conduct_keeps_near_friends, // these two stay out of an enemy's reach
    conduct_keeps_near_route,
    conduct_attacks,
};

// The platoon and its squads.

identifier_list read_squads(int16_t platoon) { return read_action_list(platoon, squads_tag, search_own_only); }
monster_list read_squad_units(int16_t squad) { return read_units(squad, "subj"_tag, maximum_commanded_monsters); }

void set_up_squads(int16_t action)
{
    if (!is_of_type(action, "plat"_tag))
        return trace_map_action_error(action, "isn't a platoon action!");
    const uint16_t identifier = map_actions[action].identifier;
    set_map_action_parameter(action, squads_tag, parameter_action, 0, nullptr);
    const identifier_list initializers = read_identifiers(action, "init"_tag, parameter_action);
    if (initializers.is_empty())
        trace_map_action_error(action, "no squad initializers!");
    for (uint16_t initializer : initializers) {
        write_action(find_map_action(initializer), platoon_of_squad_tag, identifier);
        trigger_map_action(find_map_action(initializer));
    }
}

void set_platoon_state(int16_t action, int16_t state)
{
    if (!is_of_type(action, "plat"_tag))
        return trace_map_action_error(action, "isn't a platoon action!");
    if (state == NONE) {
        set_map_action_parameter(action, current_state_tag, parameter_action, 0, nullptr);
        return;
    }
    write_integer(state, "#sub"_tag, NONE);
    write_action(action, current_state_tag, map_actions[state].identifier);
    set_up_squads(action);
}

struct stance {
    world_point2d point;
    angle facing;
};

// The script draws the platoon in one stance; each squad keeps its place in that picture.
bool move_squad(int16_t squad, const stance &drawn, const stance &wanted)
{
    if (!is_of_type(squad, "squa"_tag))
        return give_up(squad, "isn't a squad action!");
    const monster_list units = read_squad_units(squad);
    std::optional<world_point2d> place = read_point(squad, "cent"_tag);
    const std::optional<angle> facing = read_angle(squad, "faci"_tag);
    const std::optional<int32_t> formation = read_integer(squad, "form"_tag);
    if (units.is_empty())
        return false;
    if (!place || !facing)
        return give_up(squad, "missing facing or centerpoint");
    if (!formation)
        return give_up(squad, "no formation index");
    rotate_point2d(*place, drawn.point, static_cast<angle>(drawn.facing - wanted.facing));
    send_units(get_issuer(squad), units, *place - drawn.point + wanted.point,
        in_formation(*formation, static_cast<angle>(*facing + wanted.facing)));
    return true;
}

void lay_out_squads(int16_t platoon, const stance &wanted)
{
    const std::optional<world_point2d> centre = read_point(platoon, "cent"_tag);
    const std::optional<angle> facing = read_angle(platoon, "faci"_tag);
    if (!centre || !facing)
        return trace_map_action_error(platoon, "no centerpoint or facing");
    for (uint16_t identifier : read_squads(platoon))
        if (const int16_t squad = find_map_action(identifier); squad != NONE && !move_squad(squad, {*centre, *facing}, wanted))
            map_action_succeeded(squad); // the others don't wait for it
}

bool all_squads_have_arrived(int16_t platoon)
{
    const identifier_list squads = read_squads(platoon);
    for (uint16_t identifier : squads)
        if (const int16_t squad = find_map_action(identifier); read_squad_units(squad).is_empty())
            map_action_succeeded(squad);
    return test_listed_map_actions_succeeded(squads, true);
}

// One run of a state.
struct platoon_run {
    int16_t state, platoon;
    monster_list units;
    world_point2d centre;
    const spatial_group *enemy = nullptr; // to keep away from

    int16_t team() const { return monsters[units[0]].team; }
};

// Scouts shadow whoever could reach them, and attack only with the odds on their side.
platoon_conduct decide_as_scouts(platoon_run &run, bool were_attacking)
{
    constexpr fixed least_ratio = fixed_one * 3 / 4;
    if (count_values(run.state, "radi"_tag, parameter_distance) != 2) {
        trace_map_action_error(run.state, "no scout radius");
        return conduct_marches;
    }
    const bool charges = were_attacking && has_flag(run.state, "chrg"_tag);
    const auto is_prey = [&](const spatial_group &it) {
        const monster_definition *definition = get_monster_definition(it.monster_definition);
        return charges || (definition && definition->flags & monster_is_anti_missile_target);
    };
    nearest_of<spatial_group> enemy;
    for_each_enemy_group(run.team(), [&](const spatial_group &it) {
        if (const int32_t beyond_reach = get_edge_distance(run.centre, it) - it.reach; beyond_reach < 0 || is_prey(it))
            enemy.offer(it, beyond_reach);
    });
    if (!enemy || enemy.distance + enemy->reach >= *read_distance(run.state, "radi"_tag, 1))
        return conduct_marches;

    run.enemy = enemy.found;
    const platoon_conduct caution = is_prey(*run.enemy) ? conduct_keeps_near_friends : conduct_keeps_near_route;
    const bool is_turned_away = angle_difference(enemy->facing, get_direction(enemy->centre, run.centre)) > quarter_circle;
    const fixed ratio = get_power_ratio(sum_power(run.units), is_turned_away ? enemy->power / 2 : enemy->power);
    const bool is_far = distance2d(run.centre, enemy->centre) >= enemy->reach / 2 + 2 * enemy->radius;
    if (is_far && !charges && find_spatial_group_toward_point(run.centre, *run.enemy, run.team()))
        return caution;
    if (!were_attacking && game_random() >= int64_t{ratio} - least_ratio)
        return caution;
    return caution == conduct_keeps_near_friends || ratio > least_ratio ? conduct_attacks : caution;
}

platoon_conduct decide(platoon_run &run, bool were_attacking)
{
    if (run.units.is_empty())
        return conduct_marches;
    if (is_of_type(run.state, "plsc"_tag))
        return decide_as_scouts(run, were_attacking);
    return guards_engage(run.state, run.team(), run.centre, were_attacking) ? conduct_attacks : conduct_marches;
}

// The route. Without steps the index is that of the waypoint to go to; with them, of the end of the leg.

constexpr tag waypoint_index_tag = "#wpi"_tag;

struct route {
    int16_t state;
    int32_t count;
    bool loops, has_steps;

    explicit route(int16_t action)
        : state(action), count(count_values(action, "wayp"_tag, parameter_point2d)), loops(has_flag(action, "loop"_tag)),
          has_steps(count > 1 && has_flag(action, "ntrp"_tag))
    {
    }
    world_point2d operator[](int32_t index) const
    {
        return *read_point(state, "wayp"_tag, index == count && loops ? 0 : std::clamp(index, 0, count - 1));
    }
    int32_t count_steps(int32_t leg) const
    {
        const world_distance length = std::max(read_distance(state, "spac"_tag).value_or(world_one), 1);
        return std::max(distance2d((*this)[leg - 1], (*this)[leg]) / length, 1);
    }
    world_point2d get_step(int32_t leg, int32_t step, int32_t steps) const
    {
        const world_point2d start = (*this)[leg - 1], way = (*this)[leg] - start;
        const int64_t part = int64_t{step} * 256 / steps;
        return start + world_point2d{static_cast<int32_t>(way.x * part >> 8), static_cast<int32_t>(way.y * part >> 8)};
    }
};

struct route_progress {
    int32_t index, step, steps;
};

route_progress read_progress(const route &way)
{
    const int32_t index = read_own_integer(way.state, waypoint_index_tag).value_or(way.has_steps);
    const int32_t steps = std::clamp(read_own_integer(way.state, "#iwc"_tag).value_or(0), 1, maximum_world_distance());
    return {
        std::clamp(index, -1, way.count + 1), std::clamp(read_own_integer(way.state, "#iwi"_tag).value_or(0), 0, steps), steps};
}

void begin_route_here(const platoon_run &run)
{
    constexpr int16_t maximum_points = 32;
    map_action_parameter_reference wish;
    if (!find_map_action_parameter(wish, run.state, search_finds_empty, "cong"_tag, parameter_flag))
        return;
    delete_map_action_parameter(wish);
    const std::span<const world_point2d> old_points = peek_values<world_point2d>(run.state, "wayp"_tag, parameter_point2d);
    if (old_points.size() >= maximum_points)
        return trace_map_action_error(run.state, "Can't have more than %d waypoints... add waypoint failed.", maximum_points);
    world_point2d points[maximum_points] = {run.centre};
    std::ranges::copy(old_points, points + 1);
    set_map_action_parameter(run.state, "wayp"_tag, parameter_point2d, static_cast<int32_t>(old_points.size()) + 1, points);
}

stance get_stance_on_route(const route &way, const route_progress &at)
{
    if (!way.has_steps) {
        const int32_t leg = std::max(at.index, 1);
        return {way[at.index], way.count > 1 ? get_direction(way[leg - 1], way[leg]) : angle{0}};
    }
    const world_point2d point = way.get_step(at.index, at.step, at.steps);
    if (at.step > 0)
        return {point, get_direction(way.get_step(at.index, at.step - 1, at.steps), point)};
    if (at.index == 1)
        return {point, get_direction(point, way.get_step(1, 1, at.steps))};
    const int32_t earlier_steps = way.count_steps(at.index - 1);
    return {point, get_direction(way.get_step(at.index - 1, earlier_steps - 1, earlier_steps), point)};
}

void move_on_route(const platoon_run &run, const route &way, route_progress at)
{
    if (way.loops && at.index == way.count + way.has_steps)
        at.index = way.has_steps;
    if (at.index < way.has_steps || at.index >= way.count + way.has_steps) {
        map_action_succeeded(run.state);
        set_platoon_state(run.platoon, NONE);
    } else {
        if (way.has_steps && at.step == 0)
            at.steps = way.count_steps(at.index);
        stance wanted = get_stance_on_route(way, at);
        if (const world_distance scatter = read_distance(run.state, "wayr"_tag, at.index).value_or(0))
            wanted.point = draw_point_around(wanted.point, scatter);
        lay_out_squads(run.platoon, wanted);
    }
    write_integer(run.state, waypoint_index_tag, at.index);
    if (way.has_steps) {
        write_integer(run.state, "#iwi"_tag, at.step);
        write_integer(run.state, "#iwc"_tag, at.steps);
    }
}

void march(const platoon_run &run, bool was_marching)
{
    begin_route_here(run);
    if (!route(run.state).count)
        return trace_map_action_error(run.state, "no waypoints");
    if (was_marching) {
        if (!all_squads_have_arrived(run.platoon))
            return;
        const map_action_handle state(run.state), platoon(run.platoon);
        set_up_squads(run.platoon);
        if (!state.exists() || !platoon.exists() || !route(run.state).count)
            return;
    }
    const route way(run.state);
    route_progress at = read_progress(way);
    if (was_marching && (!way.has_steps || ++at.step >= at.steps))
        at = {at.index + 1};
    else if (!was_marching && way.has_steps)
        at.step = 0;
    else if (!was_marching)
        at.index = find_nearest_point(peek_values<world_point2d>(run.state, "wayp"_tag, parameter_point2d), run.centre);
    move_on_route(run, way, at);
}

// Keeping away.

angle get_direction_of_friends(const platoon_run &run)
{
    constexpr world_distance farthest = 12800;
    world_point2d sum{};
    for (const spatial_group *it = get_first_spatial_group(); it; it = it->next)
        if (teams_are_allied(run.team(), it->team) && distance2d(run.centre, it->centre) < farthest)
            sum = sum + get_unit_vector(run.centre, it->centre);
    return get_vector_direction(sum.x, sum.y);
}

angle get_direction_from_route(const platoon_run &run)
{
    const std::optional<world_point2d> waypoint =
        read_point(run.state, "wayp"_tag, read_own_integer(run.state, waypoint_index_tag).value_or(NONE));
    if (!waypoint)
        trace_map_action_error(run.state, "no waypoints");
    return waypoint ? get_direction(*waypoint, run.centre) : angle{0};
}

void keep_away(const platoon_run &run, angle preferred)
{
    constexpr int32_t widest_turn = 4096;
    constexpr world_distance tolerance = 256;
    constexpr tag last_destination_tag = "#lde"_tag;
    const angle toward_enemy = get_direction(run.centre, run.enemy->centre);
    const int32_t difference = toward_enemy - preferred;
    const int32_t turn =
        std::abs(difference) <= half_circle ? -difference : difference + (difference < 0 ? half_circle : -half_circle);
    const auto facing = static_cast<angle>(toward_enemy + std::clamp(turn, -widest_turn, widest_turn));
    const world_point2d point = run.enemy->centre - get_point_at({}, run.enemy->reach + run.enemy->radius, facing);

    const auto last = peek_values<world_point2d>(run.state, last_destination_tag, parameter_point2d, search_own_only);
    if (!last.empty() && distance2d(last[0], point) < tolerance)
        return;
    lay_out_squads(run.platoon, {point, facing});
    set_map_action_parameter(run.state, last_destination_tag, parameter_point2d, 1, &point);
}

void attack(const platoon_run &run)
{
    for_each_map_action_in_parameter(
        [](int16_t ally) { set_map_action_parameter(ally, called_to_attack_tag, parameter_flag, 0, nullptr); }, run.state,
        "alli"_tag);
    request_attack_in_area_of(run.state, run.units, run.centre);
}

monster_list read_platoon_units(int16_t platoon)
{
    identifier_list identifiers;
    for (uint16_t squad : read_squads(platoon))
        for (uint16_t unit : read_identifiers(find_map_action(squad), "subj"_tag, parameter_monster))
            identifiers.add(unit);
    return find_units(identifiers);
}

bool take_call_to_attack(int16_t platoon)
{
    map_action_parameter_reference call;
    const bool is_called = find_map_action_parameter(call, platoon, search_all_own, called_to_attack_tag, parameter_flag);
    if (is_called)
        delete_map_action_parameter(call);
    return is_called;
}

} // namespace

uint32_t run_platoon(int16_t action)
{
    const map_action_handle self(action);
    if (map_action_parameter_reference candidates;
        find_map_action_parameter(candidates, action, 0, "stat"_tag, parameter_action)) {
        const int16_t state = find_map_action(get_values<uint16_t>(candidates)[draw_modulo(candidates.count)]);
        delete_map_action_parameter(candidates);
        trace_map_action(action, "platoon state set to: %s", get_map_action_name(state).c_str());
        set_platoon_state(action, state);
    }
    const int16_t state = self.exists() ? read_own_action(action, current_state_tag) : int16_t{NONE};
    if (state == NONE)
        return give_up(action, "no state (deactivating)", result_deactivates);
    write_action(state, platoon_of_state_tag, self.identifier);
    trigger_map_action(state);
    return 0;
}

uint32_t run_platoon_state(int16_t action)
{
    const map_action_handle self(action);
    const int16_t platoon = read_own_action(action, platoon_of_state_tag);
    if (platoon == NONE || !has_parameter(platoon, squads_tag, parameter_action))
        return give_up(action, platoon == NONE ? "no owner platoon" : "no squads");
    platoon_run run{action, platoon, read_platoon_units(platoon)};
    run.centre = get_centre(run.units);

    const int32_t previous = read_own_integer(action, "#sub"_tag).value_or(NONE);
    const platoon_conduct conduct = decide(run, take_call_to_attack(platoon) || previous == conduct_attacks);
    switch (conduct) {
    case conduct_marches: march(run, previous == conduct_marches); break;
    case conduct_keeps_near_friends: keep_away(run, get_direction_of_friends(run)); break;
    case conduct_keeps_near_route: keep_away(run, get_direction_from_route(run)); break;
    case conduct_attacks: attack(run); break;
    }
    if (conduct != previous && self.exists())
        write_integer(action, "#sub"_tag, conduct);
    return 0;
}

uint32_t run_squad(int16_t action)
{
    const int16_t platoon = read_own_action(action, platoon_of_squad_tag);
    map_action_parameter_reference squads;
    if (!find_map_action_parameter(squads, platoon, search_all_own, squads_tag, parameter_action))
        return give_up(action, platoon == NONE ? "no owner" : "owner platoon has no squads parameter");
    append_map_action_parameter_values(squads, 1, &map_actions[action].identifier);
    return 0;
}

} // namespace vask
