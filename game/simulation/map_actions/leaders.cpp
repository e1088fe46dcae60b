// A leader shows a group the way: it keeps a little ahead, waits and beckons when they lag, and hides
// behind them from enemies.

#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_data.h"

namespace vask {

namespace {

constexpr int16_t maximum_route_points = 15;
using route = value_list<world_point2d, maximum_route_points>;

// The list that is activated when the task ends; no_tag: none.
using ending = std::optional<tag>;
constexpr ending goes_on = std::nullopt;

ending end_with(int16_t action, const char *reason, tag list = no_tag)
{
    trace_map_action(action, "%s", reason);
    return list;
}

void announce(int16_t action, tag list)
{
    constexpr int16_t maximum_actions = 5;
    for_each_listed_map_action(activate_map_action, read_identifiers(action, list, parameter_action, maximum_actions));
}

ending read_waypoints(int16_t action, int16_t, route &way)
{
    const std::span<const world_point2d> points = peek_values<world_point2d>(action, "wayp"_tag, parameter_point2d);
    if (points.empty())
        return end_with(action, "missing or invalid waypoint");
    if (points.size() > maximum_route_points) {
        trace_map_action_error(action, "Can't have more than %d waypoints", maximum_route_points);
        return no_tag;
    }
    for (const world_point2d &point : points)
        way.add(limit_point(point));
    return goes_on;
}

ending read_target_unit(int16_t action, int16_t, route &way)
{
    if (!count_values(action, "mons"_tag, parameter_monster))
        return end_with(action, "missing target monster parameter");
    const int16_t target = read_unit(action, "mons"_tag);
    if (target == NONE)
        return end_with(action, "target monster is dead", "gone"_tag);
    way.add(get_position(monsters[target]));
    return goes_on;
}

ending read_target_object(int16_t action, int16_t leader, route &way)
{
    const std::optional<uint16_t> identifier = read_identifier(action, "obje"_tag, parameter_object);
    if (!identifier)
        return end_with(action, "missing target object parameter");
    const int16_t target = find_object_in_use(*identifier);
    if (target == NONE)
        return end_with(action, "cannot find target object", "gone"_tag);
    const monster_list carriers = find_all_units([&](const monster &it) { return it.carried_object == target; });
    if (!carriers.is_empty() && monsters[carriers[0]].team == monsters[leader].team)
        return end_with(action, "Friendly monster picked up target object", "succ"_tag);
    way.add(carriers.is_empty() ? without_height(objects[target].location) : get_position(monsters[carriers[0]]));
    return goes_on;
}

constexpr ending (*route_readers[])(int16_t action, int16_t leader, route &way) = {
    read_waypoints, read_target_unit, read_target_object};

// The leader calls out now and then, and only so often for each time that it stops or sets out.
struct call_kind {
    tag list, pause, limit, next_time, calls_left;
};
constexpr call_kind cry_for_help = {"flee"_tag, "deby"_tag, "yect"_tag, "#tye"_tag, "#yel"_tag};
constexpr call_kind beckoning = {"beck"_tag, "debe"_tag, "bect"_tag, "#tbe"_tag, "#bec"_tag};

struct call {
    int16_t action;
    const call_kind &kind;
    int32_t next_time = read_own_integer(action, kind.next_time).value_or(0);
    int32_t calls_left = read_own_integer(action, kind.calls_left).value_or(read_limit()); // below 0: no limit

    int32_t read_limit() const { return read_integer(action, kind.limit).value_or(NONE); }
    void make()
    {
        constexpr int32_t usual_pause = 120;
        if (game_data->game_time <= next_time || !calls_left)
            return;
        announce(action, kind.list);
        next_time = wrap_add(game_data->game_time, read_integer(action, kind.pause, 0).value_or(usual_pause));
        next_time = wrap_add(next_time, draw_scaled(read_integer(action, kind.pause, 1).value_or(0)));
        calls_left -= calls_left > 0;
    }
    void write() const
    {
        write_integer(action, kind.next_time, next_time);
        write_integer(action, kind.calls_left, calls_left);
    }
};

struct leading_task {
    int16_t action, leader;
    monster_list group;
    world_distance nearest, desired, farthest; // between the leader and the group
    route way;
};

struct leading_progress {
    bool closes_up; // else it waits
    int32_t point;
    call cries, beckons;
};

ending read_task(leading_task &task)
{
    const int16_t action = task.action;
    task.group = read_units(action);
    if (task.group.is_empty())
        return end_with(action, "group to be led appears to be dead");
    if (!count_values(action, "lead"_tag, parameter_monster))
        return end_with(action, "missing or invalid leader monster identifier");
    const struct {
        tag name;
        world_distance &value;
        const char *complaint;
    } ranges[] = {{"mira"_tag, task.nearest, "missing or invalid minimum range"},
        {"dera"_tag, task.desired, "missing or invalid desired range"},
        {"mara"_tag, task.farthest, "missing or invalid maximum range"}};
    for (const auto &range : ranges) {
        const std::optional<world_distance> value = read_distance(action, range.name);
        if (!value)
            return end_with(action, range.complaint);
        range.value = *value;
    }
    if (task.nearest > task.desired || task.desired > task.farthest)
        return end_with(action, "min range must be <= desired range <= max range");
    const int32_t type = read_integer(action, "type"_tag).value_or(NONE);
    if (type < 0 || type >= std::ssize(route_readers))
        return end_with(action, "missing target type");
    task.leader = read_unit(action, "lead"_tag);
    if (task.leader == NONE)
        return end_with(action, "leader monster appears to be dead", "died"_tag);
    return route_readers[type](action, task.leader, task.way);
}

// How near he must come to a point.
world_distance get_reach(int16_t action) { return read_distance(action, "rata"_tag).value_or(1024); }

// With each step of the foremost man the goal moves: sent anew each time, he would walk to and fro.
bool is_on_the_way(const leading_task &task, const world_point2d &goal)
{
    const monster &leader = monsters[task.leader];
    return leader.waypoint_index < leader.waypoint_count &&
        distance2d(leader.waypoints[leader.waypoint_index], goal) < get_reach(task.action);
}

bool flee_from_danger_at(const leading_task &task, const world_point2d &point)
{
    const int8_t team = monsters[task.leader].team;
    const int16_t enemy = find_nearest_unit(
        find_all_units([&](const monster &it) { return is_in_play(it) && it.team != team && it.team != NONE; }), point);
    if (enemy == NONE ||
        distance2d(point, get_position(monsters[enemy])) >= read_distance(task.action, "mrbf"_tag).value_or(3072))
        return false;
    const world_point2d centre = get_centre(task.group);
    const world_distance depth = read_distance(task.action, "flra"_tag).value_or(1024);
    send_unit(get_issuer(task.action), task.leader,
        get_point_at(centre, depth, get_direction(get_position(monsters[enemy]), centre)));
    return true;
}

void lead_on(const leading_task &task, leading_progress &progress)
{
    const world_point2d position = get_position(monsters[task.leader]);
    const world_point2d foremost = get_position(monsters[find_nearest_unit(task.group, position)]);
    bool closes_up = progress.closes_up && !(map_actions[task.action].flags & map_action_has_succeeded); // it has arrived
    if (const world_distance gap = distance2d(position, foremost); gap < task.nearest || gap > task.farthest) {
        closes_up = true;
        progress.point += find_nearest_point({task.way.begin() + progress.point, task.way.end()}, position);
    }
    if (closes_up != progress.closes_up)
        for (call *it : {&progress.cries, &progress.beckons})
            it->calls_left = it->read_limit();
    progress.closes_up = closes_up;

    const world_point2d goal =
        closes_up ? get_point_at(foremost, task.desired, get_direction(foremost, task.way[progress.point])) : position;
    if (flee_from_danger_at(task, goal))
        progress.cries.make();
    else if (!closes_up)
        progress.beckons.make();
    else if (!is_on_the_way(task, goal))
        send_unit(get_issuer(task.action), task.leader, goal);
}

ending lead(const leading_task &task)
{
    constexpr tag state_tag = "#stt"_tag, point_tag = "#way"_tag;
    const int16_t action = task.action;
    leading_progress progress{read_own_integer(action, state_tag).value_or(1) != 0,
        std::clamp(read_own_integer(action, point_tag).value_or(0), 0, task.way.count - 1), {action, cry_for_help},
        {action, beckoning}};
    if (distance2d(get_position(monsters[task.leader]), task.way[progress.point]) < get_reach(action))
        ++progress.point;
    else
        lead_on(task, progress);
    write_integer(action, state_tag, progress.closes_up);
    progress.cries.write();
    progress.beckons.write();
    write_integer(action, point_tag, progress.point);
    return progress.point < task.way.count ? goes_on : end_with(action, "leader is close enough to target", "succ"_tag);
}

} // namespace

uint32_t run_leader(int16_t action)
{
    leading_task task{action};
    ending end = read_task(task);
    if (!end)
        end = lead(task);
    if (end && *end != no_tag)
        announce(action, *end);
    return end ? uint32_t{result_deactivates} : 0;
}

} // namespace vask
