// Actions that look at their units afresh at each run and give them one order.

#include "simulation/map_actions/procedure_units.h"

namespace vask {

namespace {

movement_payload read_way_of_moving(int16_t action, const monster_list &units)
{
    movement_payload how{};
    if (has_flag(action, "cycl"_tag))
        how.options = movement_loops;
    else if (has_flag(action, "back"_tag))
        how.options = movement_loops | movement_turns_back;
    if (has_flag(action, "prta"_tag))
        how.options |= movement_keeps_attack_order;
    if (const std::optional<int32_t> formation = read_integer(action, "form"_tag)) {
        how.options |= movement_takes_formation;
        how.formation_type = static_cast<uint16_t>(*formation);
    }
    const monster_list faced = read_units(action, "obfa"_tag, maximum_commanded_monsters);
    const std::optional<angle> facing =
        faced.is_empty() ? read_angle(action, "fifa"_tag) : get_direction(get_centre(units), get_centre(faced));
    if (facing) {
        how.options |= movement_has_facing;
        how.facing = *facing;
    }
    return how;
}

struct surround_state {
    static constexpr tag name = "#cst"_tag;
    uint16_t attacks;
    int16_t first_count;                 // of its units; NONE until they are counted
    int32_t tolerated_losses, runs_left; // NONE: no limit

    bool is_sound() const { return attacks <= 1; }
};
static_assert(sizeof(surround_state) == 12);

// Each keeps just out of the enemy's reach, and moves round it away from its comrades.
void surround_enemy(int16_t action, const monster_list &units)
{
    constexpr int32_t widest_turn = full_circle / 6;
    for (int16_t unit : units) {
        const world_point2d position = get_position(monsters[unit]);
        const nearest_of<spatial_group> enemy = find_nearest_enemy_reach(monsters[units[0]].team, position);
        world_point2d spread{};
        bool has_comrades = false;
        for (int16_t other : units) {
            spread = spread + get_unit_vector(get_position(monsters[other]), position);
            has_comrades |= get_position(monsters[other]) != position;
        }
        if (!enemy || !has_comrades)
            continue;
        const angle bearing = get_direction(enemy->centre, position);
        const int32_t turn =
            std::clamp(signed_angle_difference(bearing, get_vector_direction(spread.x, spread.y)), -widest_turn, widest_turn);
        send_unit(get_issuer(action), unit,
            get_point_at(enemy->centre, enemy->radius + enemy->reach, static_cast<angle>(bearing + turn)));
    }
}

} // namespace

uint32_t run_move(int16_t action)
{
    if (!count_values(action, "subj"_tag, parameter_monster))
        return give_up(action, "missing or invalid subject field");
    const std::span<const world_point2d> waypoints = peek_values<world_point2d>(action, "wayp"_tag, parameter_point2d);
    if (waypoints.size() > maximum_waypoints)
        return give_up(action, "missing or invalid waypoint field");
    const monster_list units = read_units_left_to_script(action, maximum_commanded_monsters);
    if (!units.is_empty())
        issue_movement_command(get_issuer(action), read_way_of_moving(action, units), units.count, units.values,
            static_cast<int16_t>(waypoints.size()), waypoints.data());
    trace_map_action(action, "#%d monsters moved", units.count);
    return 0;
}

uint32_t run_rout(int16_t action)
{
    if (!has_parameter(action, "subj"_tag, parameter_monster))
        return give_up(action, "missing subject field", result_deactivates);
    const monster_list units = read_units_left_to_script(action);
    if (units.is_empty())
        return end_without_units(action, result_succeeded);
    const std::span<const world_point2d> destinations = peek_values<world_point2d>(action, "dest"_tag, parameter_point2d);
    if (destinations.empty())
        return give_up(action, "missing or invalid destination field");
    for (int16_t unit : units)
        send_unit(get_issuer(action), unit, destinations[find_nearest_point(destinations, get_position(monsters[unit]))]);
    return 0;
}

uint32_t run_wander(int16_t action)
{
    const std::optional<world_point2d> centre = read_point(action, "cent"_tag);
    const std::optional<world_distance> radius = read_distance(action, "radi"_tag);
    if (!centre || !radius)
        return give_up(action, centre ? "no random radius" : "missing centerpoint");
    const monster_list units = read_units(action, "subj"_tag, maximum_commanded_monsters);
    if (units.is_empty())
        return give_up(action, "no monsters to send");
    for (int16_t unit : units)
        send_unit(get_issuer(action), unit, draw_point_around(*centre, *radius));
    return result_succeeded;
}

uint32_t run_pick_up(int16_t action)
{
    constexpr int16_t maximum_objects = 20;
    const monster_list units = read_units(action);
    if (units.is_empty())
        return give_up(action, "no monsters to pick up anything");
    const identifier_list identifiers = read_identifiers(action, "obje"_tag, parameter_object, maximum_objects);
    int16_t found[maximum_objects];
    const int16_t count = find_objects(identifiers.values, found, identifiers.count);
    if (!count)
        return give_up(action, "no objects found to pick up");
    for (int16_t i = 0; i < units.count; ++i)
        order_pick_up(get_issuer(action), units[i], found[i % count]);
    return 0;
}

uint32_t run_surround(int16_t action)
{
    surround_state state;
    if (!read_state(action, state))
        state = {false, NONE, read_integer(action, "loss"_tag).value_or(NONE), read_integer(action, "time"_tag).value_or(NONE)};
    const monster_list units = read_units(action, "subj"_tag, maximum_commanded_monsters);
    if (state.first_count == NONE)
        state.first_count = units.count;

    const bool has_lost_enough = state.tolerated_losses != NONE && state.first_count - units.count >= state.tolerated_losses;
    if (!state.attacks && (has_lost_enough || state.runs_left == 0)) {
        state.attacks = true;
        activate_listed(action, "acat"_tag);
    }
    if (state.runs_left >= 0)
        --state.runs_left;
    write_state(action, state);

    if (units.is_empty())
        return end_without_units(action);
    if (state.attacks)
        request_attack_in_area_of(action, units, get_centre(units));
    else
        surround_enemy(action, units);
    return 0;
}

uint32_t run_look(int16_t action)
{
    const monster_list units = read_units(action);
    if (units.is_empty())
        return result_succeeded;
    int32_t extent;
    const world_point2d centre = get_centre(units, &extent);
    const nearest_of<spatial_group> enemy = find_nearest_enemy_reach(monsters[units[0]].team, centre);
    return succeeds_if(enemy && enemy.distance < extent);
}

uint32_t run_healer(int16_t action)
{
    const monster_list healers = read_units_in_play(action), allies = read_units_in_play(action, "ally"_tag);
    if (healers.is_empty() || allies.is_empty())
        return give_up(action, healers.is_empty() ? "no healer in play" : "nobody in play to heal");
    const std::optional<fixed> threshold = read_fixed(action, "<vit"_tag);
    if (!threshold)
        return give_up(action, "No heal threshold!");
    const int16_t *weakest = std::ranges::min_element(allies, {}, get_health);
    if (get_health(*weakest) >= std::min(*threshold, fixed_one)) {
        trigger_map_action(read_action(action, "fall"_tag));
        return 0;
    }
    issue_attack_command(get_issuer(action), {attack_with_special_ability}, 1, healers.values, 1, weakest);
    return result_succeeded;
}

} // namespace vask
