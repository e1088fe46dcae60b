// Units that roam between places, and units that march on the enemy as one.

#include "simulation/map_actions/procedure_units.h"

namespace vask {

namespace {

struct roamer {
    int16_t unit;
    uint16_t identifier;
    int16_t countdown; // runs until it picks another place
};

struct meander_state {
    static constexpr tag name = "#glo"_tag;
    int16_t action;
    value_list<roamer, 64> units;
    uint16_t point_count;
    uint16_t unused;
    world_point2d points[32];
    world_distance scatter;
    int32_t watched_cells;

    bool is_sound() const
    {
        return units.is_sound() && point_count <= std::size(points) && std::ranges::all_of(points, is_script_point) &&
            is_script_distance(scatter) && is_script_distance(watched_cells);
    }
};
static_assert(sizeof(meander_state) == 656);

bool create_meander(int16_t action, meander_state &state)
{
    state = {.action = action, .watched_cells = limit_distance(read_integer(action, "tscw"_tag).value_or(3))};
    for (int16_t unit : read_units(action, "subj"_tag, std::size(state.units.values)))
        state.units.add({unit, monsters[unit].identifier, static_cast<int16_t>(draw_modulo(12))});
    const std::span<const world_point2d> points = peek_values<world_point2d>(action, "wayp"_tag, parameter_point2d);
    if (points.size() > std::size(state.points))
        return give_up(action, "too many waypoints in search group!");
    std::ranges::transform(points, state.points, limit_point);
    state.point_count = static_cast<uint16_t>(points.size());
    state.scatter = points.empty() ? 0 : 2560;
    trace_map_action(action, "#%d meandering monsters active", state.units.count);
    return write_state(action, state);
}

bool run_from_enemy(const meander_state &state, int16_t unit)
{
    constexpr world_distance flight = 4096;
    const world_point2d position = get_position(monsters[unit]);
    const int16_t enemy =
        find_unit_near(position, state.watched_cells, [&](const monster &it) { return it.team != monsters[unit].team; });
    if (enemy != NONE)
        send_unit(
            issued_by_no_action, unit, get_point_at(position, flight, get_direction(get_position(monsters[enemy]), position)));
    return enemy != NONE;
}

// It changes its mind somewhere in the second half of the way.
void roam(int16_t action, const meander_state &state, roamer &it)
{
    const world_point2d destination = draw_point_in_square(state.points[draw_modulo(state.point_count)], state.scatter);
    send_unit(get_issuer(action), it.unit, destination);
    const int32_t half = (get_travel_ticks(it.unit, destination) / ticks_between_passes + 2) / 2;
    it.countdown = static_cast<int16_t>(draw_modulo(half) + half);
}

enum melee_conduct : int16_t { melee_has_no_target = -1, melee_approaches, melee_is_engaged };

struct melee_state {
    static constexpr tag name = "#glo"_tag;
    uint32_t has_started;
    int16_t action;
    int16_t conduct;
    int32_t formation;
    world_distance hysteresis;

    bool is_sound() const { return is_script_distance(hysteresis); }
};
static_assert(sizeof(melee_state) == 16);

bool holds_any_of(const spatial_supergroup &force, const monster_list &units)
{
    for (const spatial_group *group = get_first_spatial_group(); group; group = group->next)
        if (group->supergroup == &force &&
            std::ranges::any_of(group->members, [&](int16_t unit) { return units.contains(unit); }))
            return true;
    return false;
}

nearest_of<spatial_supergroup> choose_force(int16_t action, const melee_state &state, int16_t team, const world_point2d &centre)
{
    const bool is_choosy = count_values(action, "obje"_tag, parameter_monster);
    const monster_list wanted = read_units(action, "obje"_tag);
    nearest_of<spatial_supergroup> best;
    for_each_enemy_force(team, [&](const spatial_supergroup &it) {
        if (!is_choosy || holds_any_of(it, wanted))
            best.offer_or_prefer_stronger(
                it, get_rough_edge_distance(centre, it), state.conduct == melee_is_engaged ? 0 : state.hysteresis);
    });
    return best;
}

} // namespace

uint32_t run_meander(int16_t action)
{
    meander_state state;
    if (!read_state(action, state) && !create_meander(action, state))
        return give_up(action, "couldn't create globals");
    drop_casualties(action, state.units);
    if (state.units.is_empty())
        return end_without_units(action);
    const bool is_timid = has_flag(action, "thre"_tag);
    for (roamer &it : state.units) {
        if (is_timid && run_from_enemy(state, it.unit))
            it.countdown = 0;
        else if (--it.countdown < 0 && state.point_count)
            roam(action, state, it);
    }
    write_state(action, state);
    return 0;
}

uint32_t run_melee(int16_t action)
{
    melee_state state;
    if (!read_state(action, state)) {
        state = {.action = action,
            .formation = read_integer(action, "form"_tag).value_or(formation_short_line),
            .hysteresis = read_distance(action, "dith"_tag).value_or(1536)};
        if (!write_state(action, state))
            return give_up(action, "couldn't create globals");
    }
    const monster_list units = read_units(action);
    if (units.is_empty())
        return end_without_units(action);
    int32_t extent;
    const world_point2d centre = get_centre(units, &extent);
    const nearest_of<spatial_supergroup> enemy = choose_force(action, state, monsters[units[0]].team, centre);
    state.conduct = !enemy                             ? melee_has_no_target
        : enemy.distance < std::max(extent, world_one) ? melee_is_engaged
                                                       : melee_approaches;
    if (state.conduct == melee_is_engaged)
        request_attack_anywhere(units);
    else if (state.conduct == melee_approaches)
        send_units(
            issued_by_no_action, units, enemy->centre, {movement_takes_formation, static_cast<uint16_t>(state.formation)});
    state.has_started = true;
    write_state(action, state);
    return 0;
}

} // namespace vask
