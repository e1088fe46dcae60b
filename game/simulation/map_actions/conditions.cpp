// Actions that only test, and succeed while their conditions hold.

#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_data.h"
#include "simulation/match/scoring.h"
#include "simulation/presentation.h"

#include <cstdlib>

namespace vask {

namespace {

struct unit_test_state {
    static constexpr tag name = "#glo"_tag;
    int16_t largest_count; // of units ever seen: those that are gone count as 0 in averages
    uint16_t unused;
    fixed vitality_baseline;

    bool is_sound() const { return largest_count >= 0 && largest_count <= maximum_monsters; }
};
static_assert(sizeof(unit_test_state) == 8);

monster_list read_tested_units(int16_t action)
{
    const std::optional<int32_t> team = read_integer(action, "team"_tag);
    return team ? find_all_units([&](const monster &it) { return it.team == *team; }) : read_units(action);
}

world_distance read_circle_radius(int16_t action, const world_point2d &centre)
{
    if (const std::optional<world_point2d> on_rim = read_point(action, "radi"_tag, 1))
        return static_cast<world_distance>(long_square_root(static_cast<uint64_t>(squared_distance2d(centre, *on_rim))));
    const std::optional<world_distance> radius = read_distance(action, "crad"_tag);
    if (!radius)
        trace_map_action_error(action, "expected radius about centerpoint but didn't get it");
    return radius.value_or(0);
}

void keep_units_in_place(int16_t action, monster_list &units)
{
    const bool ignores_invisible = has_flag(action, "igin"_tag), wants_inside = !has_flag(action, "repo"_tag);
    const auto is_seen = [&](int16_t unit) { return !ignores_invisible || !is_invisible(unit); };
    if (const auto corners = peek_values<world_point2d>(action, "poly"_tag, parameter_point2d); !corners.empty()) {
        const bool is_closed = has_flag(action, "clpo"_tag);
        units.keep_if([&](int16_t unit) {
            return is_seen(unit) && is_in_polygon(get_position(monsters[unit]), corners, is_closed) == wants_inside;
        });
    }
    if (const std::optional<world_point2d> centre = read_point(action, "radi"_tag)) {
        const world_distance radius = read_circle_radius(action, *centre);
        units.keep_if([&](int16_t unit) {
            return is_seen(unit) && !(get_body(monsters[unit]).flags & object_is_hidden) &&
                is_within(get_position(monsters[unit]), *centre, radius) == wants_inside;
        });
    }
    units.count = remove_inactive_monsters(units.values, units.count);
}

bool all_head_for_point(int16_t action, const monster_list &units)
{
    constexpr world_distance tolerance = 1536;
    const std::optional<world_point2d> point = read_point(action, "fwan"_tag);
    return !point || std::ranges::all_of(units, [&](int16_t unit) {
        const monster &it = monsters[unit];
        return it.waypoint_count > 0 && distance2d(it.waypoints[it.waypoint_count - 1], *point) <= tolerance;
    });
}

bool power_ratio_holds(int16_t action, const monster_list &units)
{
    const std::optional<fixed> highest = read_fixed(action, "por<"_tag), lowest = read_fixed(action, "por>"_tag);
    if (!highest && !lowest)
        return true;
    monster_list sides[2];
    for (int16_t unit : units)
        if (const int8_t team = monsters[unit].team; team == 0 || team == 1)
            sides[team].add(unit);
    const int32_t light = sum_power(sides[0]), dark = sum_power(sides[1]);
    const fixed ratio = get_power_ratio(light, dark);
    trace_map_action(
        action, "#%d/#%d ==> #%d/#%d == %3.2f", sides[0].count, sides[1].count, light, dark, ratio / double{fixed_one});
    return ratio <= highest.value_or(INT32_MAX) && ratio >= lowest.value_or(INT32_MIN);
}

bool lies_between(int16_t action, const char *what, int64_t value, tag lower_name, tag upper_name)
{
    const std::optional<fixed> lower = read_fixed(action, lower_name), upper = read_fixed(action, upper_name);
    const bool is_above = !lower || value > *lower, is_below = !upper || value < *upper;
    if (lower && is_above)
        trace_map_action(action, "%s: %d>%d", what, static_cast<int32_t>(value), *lower);
    if (upper && is_below)
        trace_map_action(action, "%s: %d<%d", what, static_cast<int32_t>(value), *upper);
    return is_above && is_below;
}

bool each_unit_passes(int16_t action, const monster_list &units)
{
    const std::optional<int32_t> ammunition = read_integer(action, "ammo"_tag);
    const std::optional<fixed> mana = read_fixed(action, "mana"_tag);
    const bool wants_selection = has_flag(action, "sele"_tag);
    const auto passes = [&](int16_t unit) {
        const monster &it = monsters[unit];
        const int32_t capacity = get_definition_of(it)->maximum_mana;
        const bool is_supplied =
            ammunition ? it.ammunition > *ammunition : !mana || capacity <= 0 || it.mana * fixed_one / capacity > *mana;
        return is_supplied && (!wants_selection || unit_is_selected(unit));
    };
    const auto taunts = [](int16_t unit) { return monsters[unit].action == action_taunting; };
    return std::ranges::all_of(units, passes) && (!has_flag(action, "taun"_tag) || std::ranges::any_of(units, taunts));
}

// Against what their kind can have at most.
fixed get_average_vitality(const monster_list &units, int32_t count)
{
    int64_t sum = 0;
    for (int16_t unit : units) {
        const object &body = get_body(monsters[unit]);
        if (const object_definition *kind = object_definitions.get(body.definition))
            sum += get_vitality_fraction(body.vitality, kind->vitality + std::max<int32_t>(kind->vitality_range, 0));
    }
    return count ? static_cast<fixed>(sum / count) : 0;
}

bool vitality_has_changed(int16_t action, unit_test_state &state, fixed vitality)
{
    const std::optional<fixed> threshold = read_fixed(action, "devi"_tag);
    if (!threshold)
        return true;
    if (map_actions[action].flags & map_action_is_not_yet_executed) {
        state.vitality_baseline = vitality;
        return false;
    }
    const bool has_changed = std::abs(int64_t{vitality} - state.vitality_baseline) > *threshold;
    if (has_changed)
        trace_map_action(action, "vitality changed more than threshold");
    return has_changed;
}

bool units_hold_object(int16_t action, const monster_list &units)
{
    const std::optional<tag> held = read_field_name(action, "hold"_tag);
    if (!held)
        return true;
    const auto carriers =
        static_cast<int32_t>(std::ranges::count_if(units, [&](int16_t unit) { return carries_projectile(unit, *held); }));
    trace_map_action(action, "%d monsters carrying %s", carriers, tag_to_string(*held));
    return carriers > 0 && (carriers == units.count || !has_flag(action, "_all"_tag));
}

bool difficulty_fits(int16_t action)
{
    const int32_t level = game_data->difficulty;
    const auto read = [&](tag name) { return read_integer(action, name).value_or(level); };
    return level >= read(">dif"_tag) && level >= read("diff"_tag) && level <= read("<dif"_tag) && level == read("=dif"_tag);
}

// For certain up to the near distance, by chance up to the far one.
bool any_unit_is_close_to_enemy(int16_t action, const monster_list &units, world_distance near)
{
    const world_distance far = read_distance(action, "clos"_tag, 1).value_or(near + 1);
    const bool are_listed = count_values(action, "enem"_tag, parameter_monster);
    monster_list enemies = are_listed
        ? read_units(action, "enem"_tag)
        : find_all_units([](const monster &it) { return is_in_play(it) && !is_of_class(it.definition, class_ambient_life); });
    if (has_flag(action, "igin"_tag))
        enemies.keep_if([](int16_t enemy) { return !is_invisible(enemy); });
    for (int16_t unit : units) {
        const world_point2d position = get_position(monsters[unit]);
        for (int16_t enemy : enemies) {
            if (!are_listed && monsters[enemy].team == monsters[unit].team)
                continue;
            const int32_t distance = distance2d(position, without_height(get_body(monsters[enemy]).location));
            if (distance < far && (distance <= near || draw_scaled(256) < (far - distance) * 256 / (far - near)))
                return true;
        }
    }
    return false;
}

bool team_stands_well(int16_t action, int32_t team)
{
    const bool allows_others = has_flag(action, "ties"_tag);
    const int32_t least_score = read_integer(action, "scor"_tag).value_or(0);
    bool has_scored = false;
    for (const team_result &result : get_team_rankings()) {
        if (const vask::team *it = teams.get(result.team); !it || it->flags & team_is_out_of_the_game)
            continue;
        if (result.team == team)
            has_scored = result.score >= least_score;
        else if (!allows_others)
            return false;
    }
    return has_scored;
}

} // namespace

uint32_t run_unit_test(int16_t action)
{
    unit_test_state state;
    if (!read_state(action, state))
        state = {};
    monster_list units = read_tested_units(action);
    state.largest_count = std::max(state.largest_count, units.count);
    keep_units_in_place(action, units);
    const fixed vitality = get_average_vitality(units, state.largest_count);
    const int64_t power = state.largest_count ? int64_t{sum_power(units)} * fixed_one / state.largest_count : 0;

    bool passes = all_head_for_point(action, units);
    passes &= power_ratio_holds(action, units);
    passes &= number_passes_tests(action, "count", units.count);
    passes &= each_unit_passes(action, units);
    passes &= lies_between(action, "vitality", vitality, ">vit"_tag, "<vit"_tag);
    passes &= vitality_has_changed(action, state, vitality);
    passes &= lies_between(action, "power", power, ">pow"_tag, "<pow"_tag);
    passes &= units_hold_object(action, units);
    // These two replace all that was found before them.
    if (has_flag(action, "user"_tag))
        passes = std::ranges::any_of(units, [](int16_t unit) { return monsters[unit].flags & monster_is_ordered_by_player; });
    passes &= difficulty_fits(action);
    if (const std::optional<world_distance> near = read_distance(action, "clos"_tag))
        passes = any_unit_is_close_to_enemy(action, units, *near);

    write_state(action, state);
    trace_map_action(action, passes ? "test action successful" : "test action failed");
    return succeeds_if(passes);
}

uint32_t run_standing_test(int16_t action)
{
    if (const std::optional<int32_t> team = read_integer(action, "team"_tag))
        return succeeds_if(team_stands_well(action, *team));
    value_list<int32_t, 10> types;
    types.count = get_map_action_parameter_values(action, "type"_tag, parameter_integer, types.values, std::size(types.values));
    return succeeds_if(types.is_empty() || types.contains(game_data->net_game_type));
}

uint32_t run_phase_test(int16_t action)
{
    const int16_t phase = game_data->phase;
    const std::optional<int32_t> seconds = read_integer(action, "time"_tag);
    return succeeds_if((phase != phase_planning || !has_flag(action, "plan"_tag)) &&
        (phase == phase_sudden_death || !has_flag(action, "deth"_tag)) &&
        (phase == phase_game_over || !has_flag(action, "over"_tag)) &&
        (!seconds || (phase != phase_no_time_limit && game_data->phase_countdown <= int64_t{*seconds} * ticks_per_second)));
}

} // namespace vask
