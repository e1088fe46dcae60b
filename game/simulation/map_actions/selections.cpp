// Actions that pick out units and things for other actions, and the one that ends the game.

#include "simulation/combat/projectiles.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_data.h"
#include "simulation/match/statistics.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"

namespace vask {

namespace {

// The geometry filter.

struct thing {
    uint16_t identifier;
    world_point2d location;
    bool is_inside;
};
using thing_list = value_list<thing, maximum_listed_things>;

thing make_thing(const monster &it, bool is_inside) { return {it.identifier, get_position(it), is_inside}; }

void gather_markers(int16_t action, thing_list &things)
{
    const bool wants_uncreated = has_parameter(action, "uncr"_tag);
    for (uint16_t identifier : read_identifiers(action, "subj"_tag, parameter_monster))
        if (const marker_data *marker = find_marker(marker_unit, identifier))
            if (!wants_uncreated || (marker->instance == NONE && marker->minimum_difficulty <= game_data->difficulty))
                things.add({identifier, without_height(marker->location), false});
}

void gather_units(int16_t action, thing_list &things)
{
    const std::optional<tag> held = read_field_name(action, "hold"_tag), not_held = read_field_name(action, "noho"_tag);
    const std::optional<fixed> below = read_fixed(action, "hef<"_tag), above = read_fixed(action, "hef>"_tag);
    for (int16_t unit : read_units_in_play(action)) {
        if ((held || not_held) && carries_projectile(unit, held ? *held : *not_held) == not_held.has_value())
            continue;
        const fixed health = get_health(unit);
        if ((!below || health < *below) && (!above || health > *above))
            things.add(make_thing(monsters[unit], false));
    }
    trace_map_action(action, "found %d monsters", things.count);
}

template <class test> void gather_objects(thing_list &things, test &&is_wanted)
{
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        if (const object *it = objects.get(index); it && !(it->flags & object_is_hidden) && is_wanted(*it))
            things.add({it->identifier, without_height(it->location), false});
}

bool is_projectile_of_type(const object &it, tag type)
{
    const projectile *flying = it.owner_kind == owner_projectile ? projectiles.get(it.owner) : nullptr;
    return flying ? get_definition_subgroup(projectile_definitions, flying->definition) == type
                  : is_resting_projectile(it, type);
}

// The type of their identifiers; NONE: the action asks for several kinds at once.
int16_t gather_things(int16_t action, thing_list &things)
{
    const bool has_units = count_values(action, "subj"_tag, parameter_monster);
    const std::optional<tag> type = read_field_name(action, "type"_tag);
    const identifier_list listed = read_identifiers(action, "obje"_tag, parameter_object);
    if (has_units + type.has_value() + !listed.is_empty() > 1)
        return NONE;
    if (type) {
        gather_objects(things, [&](const object &it) { return is_projectile_of_type(it, *type); });
        trace_map_action(action, "found %d objects of type %s", things.count, tag_to_string(*type));
        return parameter_object;
    }
    if (!listed.is_empty()) {
        gather_objects(things, [&](const object &it) { return listed.contains(it.identifier); });
        trace_map_action(action, "found %d object identifiers", things.count);
        return parameter_object;
    }
    if (has_units)
        has_parameter(action, "mark"_tag) ? gather_markers(action, things) : gather_units(action, things);
    return parameter_monster;
}

// Each test says whether the action asks for it.

bool test_polygon(int16_t action, thing_list &things, const char *kind)
{
    const std::span<const world_point2d> corners = peek_values<world_point2d>(action, "poly"_tag, parameter_point2d);
    if (corners.empty())
        return false;
    const bool is_closed = has_parameter(action, "clpo"_tag);
    const auto count = static_cast<int16_t>(corners.size());
    trace_map_action(action, "testing %s against a %s polygon with %d points", kind, is_closed ? "closed" : "open", count);
    for (thing &it : things)
        it.is_inside = is_in_polygon(it.location, corners, is_closed);
    return true;
}

bool test_circle(int16_t action, thing_list &things, const char *kind)
{
    std::optional<world_point2d> centre = read_point(action, "cent"_tag);
    if (const int16_t unit = centre ? int16_t{NONE} : read_unit(action, "cemo"_tag); unit != NONE)
        centre = get_position(monsters[unit]);
    if (!centre)
        return false;
    const std::optional<world_distance> radius = read_distance(action, "radi"_tag);
    if (!radius)
        return give_up(action, "found a centerpoint but no radius!");
    trace_map_action(action, "testing %s against a circle at (%d, %d) w/radius %d", kind, centre->x, centre->y, *radius);
    for (thing &it : things)
        it.is_inside = is_within(it.location, *centre, *radius);
    return true;
}

bool test_whole_map(int16_t action, thing_list &things, const char *kind)
{
    if (!has_parameter(action, "_map"_tag))
        return false;
    trace_map_action(action, "testing %s against entire map", kind);
    for (thing &it : things)
        it.is_inside = true;
    return true;
}

bool add_berserk_units(int16_t action, thing_list &things, const char *)
{
    if (!has_parameter(action, "bmon"_tag))
        return false;
    trace_map_action(action, "testing all monsters to see if they are berserk");
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && it->status_flags & monster_is_berserk)
            things.add(make_thing(*it, true));
    return true;
}

bool add_team(int16_t action, thing_list &things, const char *kind)
{
    const std::optional<int32_t> team = read_integer(action, "team"_tag);
    if (!team)
        return false;
    trace_map_action(action, "testing %s against team index %d", kind, *team);
    identifier_list taken_out; // one walk over the markers, of which a wood has thousands
    for (const marker_data &marker : get_marker_list())
        if (marker.type == marker_unit && marker.flags & unit_marker_is_taken_out && marker.instance != NONE)
            taken_out.add(marker.identifier);
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && it->team == *team)
            if (!(it->status_flags & monster_is_not_autotargeted) && !taken_out.contains(it->identifier))
                things.add(make_thing(*it, true));
    return true;
}

bool test_count(int16_t action, thing_list &things, const char *)
{
    const std::optional<int32_t> count = read_integer(action, "coun"_tag);
    for (int16_t i = 0; count && i < things.count; ++i)
        things.values[i].is_inside = i < *count;
    return count.has_value();
}

// A later one overrides those before it.
constexpr bool (*geometry_tests[])(int16_t action, thing_list &things, const char *kind) = {
    test_polygon, test_circle, test_whole_map, add_berserk_units, add_team, test_count};

// How many were written.
int32_t set_map_action_result_list(int16_t action, tag name, int16_t type, const void *values, int32_t count, int32_t maximum)
{
    count = std::clamp(maximum, 0, count);
    if (set_map_action_parameter(action, name, type, count, values))
        return count;
    delete_map_action_parameters(action, name, type); // no room: what was found earlier must not stand for it
    return 0;
}

bool write_results(int16_t action, int16_t receiver, const thing_list &things, int16_t type, const char *kind)
{
    constexpr struct {
        tag name;
        bool is_inside, wants_points;
        const char *description;
    } outputs[] = {
        {"insi"_tag, true, false, "inside"},
        {"outs"_tag, false, false, "outside"},
        {"inlo"_tag, true, true, "points inside"},
        {"oulo"_tag, false, true, "points outside"},
    };
    const int32_t maximum = read_integer(action, "_max"_tag).value_or(things.count);
    int32_t written = 0;
    for (const auto &output : outputs) {
        identifier_list identifiers;
        value_list<world_point2d, maximum_listed_things> points;
        for (const thing &it : things)
            if (it.is_inside == output.is_inside) {
                identifiers.add(it.identifier);
                points.add(it.location);
            }
        const std::optional<tag> name = read_field_name(action, output.name);
        if (!name) {
            trace_map_action(action, "%d %s %s geometry ignored", points.count, kind, output.description);
            continue;
        }
        written += output.wants_points
            ? set_map_action_result_list(receiver, *name, parameter_point2d, points.values, points.count, maximum)
            : set_map_action_result_list(receiver, *name, type, identifiers.values, points.count, maximum);
        trace_map_action(
            action, "%d %s %s geometry (added to %s)", points.count, kind, output.description, tag_to_string(*name));
    }
    return written > 0;
}

// Handing units over one by one. Each has its time at its place in the list, dead or alive.

constexpr tag release_times_tag = "#del"_tag;
constexpr int32_t released = -1;

void choose_release_times(int16_t action, const identifier_list &listed, const identifier_list &living, int32_t period)
{
    const bool is_even = has_parameter(action, "dist"_tag);
    value_list<int32_t, maximum_listed_things> times;
    int32_t waiting = 0;
    for (uint16_t identifier : listed) {
        if (!living.contains(identifier))
            times.add(released);
        else if (is_even)
            times.add(game_data->game_time + std::max(period, 0) * ++waiting / living.count);
        else
            times.add(game_data->game_time + (period > 0 ? draw_scaled(period) : 0));
    }
    set_map_action_parameter(action, release_times_tag, parameter_integer, times.count, times.values);
}

std::span<int32_t> get_times(const map_action_parameter_reference &stored, const identifier_list &listed)
{
    return get_values<int32_t>(stored).first(std::min<size_t>(stored.count, listed.count));
}

// One of the unreleased is only taken out.
bool somebody_may_return(std::span<const int32_t> times, const identifier_list &listed)
{
    identifier_list waiting;
    for (int32_t i = 0; i < std::ssize(times); ++i)
        if (times[i] != released)
            waiting.add(listed[i]);
    return !find_units(waiting).is_empty();
}

} // namespace

uint32_t run_geometry_filter(int16_t action)
{
    thing_list things;
    const int16_t type = gather_things(action, things);
    if (type == NONE)
        return give_up(action, "geometry_filter action procs cannot contain both monsters, objects, and object identifiers!");
    if (things.is_empty() && !read_integer(action, "team"_tag) && !has_parameter(action, "bmon"_tag))
        return give_up(action, "nothing to test against!");

    const char *kind = type == parameter_object ? "objects" : "monsters";
    bool has_tested = false;
    for (const auto test : geometry_tests)
        has_tested |= test(action, things, kind);
    if (!has_tested)
        return give_up(action, "didn't perform any tests (no circles or geometries)!");

    const int16_t receiver = count_values(action, "resu"_tag, parameter_action) ? read_action(action, "resu"_tag) : action;
    if (receiver == NONE)
        return give_up(action, "action to add results to is NONE!");
    return succeeds_if(write_results(action, receiver, things, type, kind));
}

uint32_t run_delayed_hand_over(int16_t action)
{
    const identifier_list listed = read_identifiers(action, "subj"_tag, parameter_monster);
    identifier_list living;
    for (int16_t unit : read_units_in_play(action))
        living.add(monsters[unit].identifier);
    map_action_parameter_reference stored;
    const bool has_begun = find_map_action_parameter(stored, action, search_all_own, release_times_tag, parameter_integer);
    if (living.is_empty() && (!has_begun || listed.is_empty() || somebody_may_return(get_times(stored, listed), listed)))
        return give_up(action, "nothing to test against!");
    trace_map_action(action, "found %d monsters", living.count);
    const std::optional<int32_t> period = read_seconds_as_ticks(action, "time"_tag);
    if (!period)
        return give_up(action, "no delay time!");
    if (!has_begun) {
        choose_release_times(action, listed, living, *period);
        return 0;
    }
    if (!count_values(action, "resu"_tag, parameter_action))
        return give_up(action, "no action to add the results to!");
    const int16_t receiver = read_action(action, "resu"_tag);
    if (receiver == NONE)
        return give_up(action, "action to add results to is NONE!");

    const std::span<int32_t> times = get_times(stored, listed);
    if (std::ranges::count(times, released) == std::ssize(times))
        return result_succeeded;
    identifier_list due;
    for (int32_t i = 0; i < std::ssize(times); ++i)
        if (times[i] != released && game_data->game_time > times[i]) {
            times[i] = released;
            if (living.contains(listed[i]))
                due.add(listed[i]);
        }
    if (due.is_empty())
        return 0;

    const std::optional<tag> name = read_field_name(action, "type"_tag);
    if (!name)
        trace_map_action(action, "using default type 'subj'");
    set_map_action_result_list(receiver, name.value_or("subj"_tag), parameter_monster, due.values, due.count, due.count);
    activate_map_action(receiver);
    trace_map_action(action, "%d monsters added to %s", due.count, tag_to_string(name.value_or("subj"_tag)));
    return 0;
}

uint32_t run_end_of_game(int16_t action)
{
    constexpr int16_t light_team = 0, dark_team = 1;
    if (game_data->winning_team == light_team)
        return 0;
    const bool light_wins = has_parameter(action, "ligh"_tag);
    game_data->winning_team = light_wins ? light_team : dark_team;
    evaluate_game_end_now();
    end_game();
    if (light_wins)
        game_data->end_state = has_parameter(action, "fail"_tag) ? end_state_failure : end_state_success;
    if (has_parameter(action, "noce"_tag))
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (monster *it = monsters.get(index); it && it->team == game_data->winning_team)
                it->flags |= monster_has_celebrated;
    trace_map_action(action, "%s victory (endgame_state==#%d", light_wins ? "light" : "dark", game_data->winning_team);
    return 0;
}

} // namespace vask
