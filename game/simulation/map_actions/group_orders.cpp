// Orders for many units, and groups: a group action holds units and runs the actions that are its states.

#include "cseries/bit_vectors.h"
#include "simulation/map_actions/procedure_units.h"

namespace vask {

namespace {

constexpr int16_t largest_group = maximum_commanded_monsters;

// Attacks.

uint32_t attack_random_point(int16_t action, const monster_list &attackers, const map_action_parameter_reference &points)
{
    if (!points.count)
        return give_up(action, "no points to attack!");
    const world_point2d point = get_values<world_point2d>(points)[draw_modulo(points.count)];
    trace_map_action(action, "attacking (%d, %d)", point.x, point.y);
    order_attack_on_ground(
        get_issuer(action), attackers, point, has_parameter(action, "spec"_tag) ? attack_location_with_special_ability : 0);
    return result_succeeded;
}

monster_list read_defenders(int16_t action)
{
    monster_list defenders = read_units(action, "obje"_tag, maximum_commanded_monsters);
    const std::span<const world_point2d> corners = peek_values<world_point2d>(action, "poly"_tag, parameter_point2d);
    if (corners.empty())
        return defenders;
    const bool is_closed = has_parameter(action, "clpo"_tag), wants_inside = !has_parameter(action, "repo"_tag);
    defenders.keep_if([&](int16_t unit) {
        return !is_invisible(unit) && is_in_polygon(get_position(monsters[unit]), corners, is_closed) == wants_inside;
    });
    trace_map_action(action, "%d defenders inside geometry", defenders.count);
    return defenders;
}

uint32_t attack_units(int16_t action, const monster_list &attackers)
{
    const monster_list defenders = read_defenders(action);
    if (defenders.is_empty()) {
        trace_map_action(action, "attacker count: %d defender count: %d", attackers.count, defenders.count);
        return 0;
    }
    attack_payload how{};
    set_flags(how.options, attack_keeps_orders, has_parameter(action, "dore"_tag));
    const char *kind = "normal attack";
    if (has_parameter(action, "near"_tag)) {
        how.options |= attack_concentrates;
        kind = "attack closest";
    } else if (has_parameter(action, "spec"_tag)) {
        how.options |= attack_with_special_ability;
        kind = "special attack";
    }
    trace_map_action(action, "%s: attackers: %d defenders: %d", kind, attackers.count, defenders.count);
    issue_attack_command(get_issuer(action), how, attackers.count, attackers.values, defenders.count, defenders.values);
    return result_succeeded;
}

// Groups. While its switch is 0 a group goes on to its next state; a state stops that by changing it.

constexpr tag switch_tag = "subs"_tag;

void set_group_state_actions(int16_t group, const identifier_list &states)
{
    if (!is_of_type(group, "grou"_tag))
        return trace_map_action_error(group, "isn't a group action!");
    for (uint16_t state : states)
        write_integer(find_map_action(state), switch_tag, NONE);
    write_identifiers(group, "stat"_tag, parameter_action, states);
    write_integer(group, switch_tag, NONE);
}

// Which of the action's lists of templates fits so many units.
std::optional<tag> choose_setup(int16_t action, int16_t unit_count)
{
    const std::span<const int32_t> thresholds = peek_values<int32_t>(action, "thre"_tag, parameter_integer);
    if (thresholds.empty() || count_values(action, "setu"_tag, parameter_field_name) != std::ssize(thresholds) + 1)
        return {};
    const auto chosen = static_cast<int32_t>(
        std::ranges::find_if(thresholds, [&](int32_t most) { return unit_count <= most; }) - thresholds.begin());
    trace_map_action(action, "chose threshold #%d (#%d units)", chosen, unit_count);
    return read_field_name(action, "setu"_tag, chosen);
}

identifier_list take_units_for(int16_t pattern, monster_list &available)
{
    const int64_t share = int64_t{read_fixed(pattern, "coun"_tag).value_or(fixed_one)} * available.count >> 16;
    const int64_t wanted = read_integer(pattern, "coun"_tag).value_or(static_cast<int32_t>(share));
    const std::optional<world_point2d> place = read_point(pattern, "deci"_tag);
    identifier_list taken;
    while (taken.count < wanted && !available.is_empty()) {
        int16_t *next = std::ranges::min_element(
            available, {}, [&](int16_t unit) { return place ? distance2d(*place, get_position(monsters[unit])) : 0; });
        taken.add(monsters[*next].identifier);
        std::copy(next + 1, available.end(), next);
        --available.count;
    }
    return taken;
}

int16_t new_group_from(int16_t pattern, monster_list &available)
{
    const int16_t group = pattern == NONE ? int16_t{NONE} : add_map_action(NONE);
    if (group == NONE)
        return NONE;
    map_actions[group].type = "grou"_tag;
    write_identifiers(group, "subj"_tag, parameter_monster, take_units_for(pattern, available));
    set_group_state_actions(group, read_action_list(pattern, "init"_tag));
    return group;
}

// Guards.

enum guard_state : int32_t { guard_holds, guard_engages };

// The state that was really entered.
guard_state enter_guard_state(
    int16_t action, guard_state state, const identifier_list &listed, const monster_list &guards, const world_point2d &point)
{
    if (count_values(action, "acti"_tag, parameter_action) != 2) {
        trace_map_action_error(action, "missing state actions parameter");
        return state;
    }
    if (test_listed_map_actions_succeeded(peek_values<uint16_t>(action, "inhi"_tag, parameter_action), false))
        state = guard_holds;
    const int16_t target = read_action(action, "acti"_tag, state);
    if (target == NONE) {
        trace_map_action_error(action, "state action deleted!");
    } else if (state == guard_engages) {
        request_attack_in_area_of(target, guards, point);
    } else {
        write_identifiers(target, "subj"_tag, parameter_monster, listed);
        trigger_map_action(target);
    }
    return state;
}

// Followers.

enum follow_flags : uint32_t {
    followers_have_started = 0x1,
    followers_are_far_behind = 0x2,
    followers_are_lost = 0x4, // there is nothing to follow
    followers_have_targets = 0x8,
    followers_stay_on_arrival = 0x10,
};

struct follow_state {
    static constexpr tag name = "!glb"_tag;
    uint32_t reserved;
    uint32_t flags;
    int32_t action;
    world_distance radius, forward_distance;
    world_point2d centre, destination;

    bool is_sound() const { return is_script_distance(forward_distance); }
};
static_assert(sizeof(follow_state) == 36);

struct surroundings {
    nearest_of<spatial_supergroup> friends;
    int64_t away_x = 0, away_y = 0; // from the enemies, by their strength; 16.16
};

surroundings look_around(const follow_state &state, int16_t team)
{
    constexpr world_distance worth_a_detour = 1024;
    surroundings seen;
    int64_t weight = 0;
    for (const spatial_supergroup *it = get_first_spatial_supergroup(); it; it = it->next) {
        const int32_t distance = distance2d(state.centre, it->centre);
        if (distance - it->radius >= state.radius)
            continue;
        if (it->team != team) {
            const world_point2d offset = state.centre - it->centre;
            seen.away_x += int64_t{offset.x} * fixed_one * it->power / std::max(distance, 1);
            seen.away_y += int64_t{offset.y} * fixed_one * it->power / std::max(distance, 1);
            weight += it->power;
        } else if (it->centre != state.centre) {
            seen.friends.offer_or_prefer_stronger(*it, distance - it->radius, worth_a_detour);
        }
    }
    seen.away_x = weight ? seen.away_x / weight : 0;
    seen.away_y = weight ? seen.away_y / weight : 0;
    return seen;
}

// The first one on the safe side, or else the nearest.
world_point2d choose_target(const world_point2d &centre, const surroundings &seen, const monster_list &targets)
{
    for (int16_t target : targets)
        if (const world_point2d offset = get_position(monsters[target]) - centre;
            offset.x * seen.away_x + offset.y * seen.away_y > 0)
            return get_position(monsters[target]);
    return get_position(monsters[find_nearest_unit(targets, centre)]);
}

// They keep behind what they follow, as the enemy sees it. False: there is nothing to follow.
bool follow(follow_state &state, const monster_list &followers, const monster_list &targets)
{
    constexpr world_distance tolerance = 512;
    const surroundings seen = look_around(state, monsters[followers[0]].team);
    if (targets.is_empty() && !seen.friends) {
        order_units(issued_by_no_action, followers, order_retreat);
        return false;
    }
    const world_point2d base = targets.is_empty() ? seen.friends->centre : choose_target(state.centre, seen, targets);
    const angle side =
        seen.away_x || seen.away_y ? get_vector_direction(seen.away_x, seen.away_y) : get_direction(base, state.centre);
    const world_point2d point =
        get_point_at(base, (targets.is_empty() ? seen.friends->radius : 0) + state.forward_distance, side);
    if (!(state.flags & followers_have_started) || distance2d(point, state.destination) >= tolerance) {
        send_units(issued_by_no_action, followers, point, facing_toward(opposite_of(side)));
        state.destination = point;
    } else if (state.flags & followers_stay_on_arrival) {
        for (int16_t unit : followers)
            monsters[unit].flags |= monster_stands_ground;
    }
    return true;
}

void report_progress(int16_t action, follow_state &state, bool is_lost)
{
    const bool was_far_behind = state.flags & followers_are_far_behind;
    const bool is_far_behind = is_lost || distance2d(state.centre, state.destination) > (was_far_behind ? 1536 : 2560);
    if (is_lost && !(state.flags & followers_are_lost))
        activate_listed(action, "acab"_tag);
    else if (is_far_behind && !was_far_behind)
        activate_listed(action, "acfa"_tag);
    set_flags(state.flags, followers_are_far_behind, is_far_behind);
    set_flags(state.flags, followers_are_lost, is_lost);
}

} // namespace

uint32_t run_general_order(int16_t action)
{
    const monster_list units = read_units(action);
    const std::optional<int32_t> order = read_integer(action, "type"_tag);
    if (units.is_empty() || !order)
        return give_up(action, "no units or no order");
    order_units(get_issuer(action), units, static_cast<uint16_t>(*order));
    return result_succeeded;
}

uint32_t run_attack(int16_t action)
{
    const monster_list attackers = read_units_left_to_script(action);
    if (attackers.is_empty())
        return end_without_units(action);
    if (has_parameter(action, "_all"_tag)) {
        trace_map_action(action, "attacking all nearby units");
        request_attack_anywhere(attackers);
        return result_succeeded;
    }
    if (map_action_parameter_reference points;
        find_map_action_parameter(points, action, search_finds_empty, "wayp"_tag, parameter_point2d))
        return attack_random_point(action, attackers, points);
    return attack_units(action, attackers);
}

uint32_t run_group(int16_t action)
{
    const map_action_handle self(action);
    write_integer(action, switch_tag, 0);
    const identifier_list states = read_action_list(action, "stat"_tag);
    if (states.is_empty())
        return give_up(action, "no states");
    for (uint16_t identifier : states) {
        if (!self.exists() || read_integer(action, switch_tag) != 0)
            break;
        const int16_t state = find_map_action(identifier);
        write_action(state, "owgr"_tag, self.identifier);
        trigger_map_action(state);
    }
    return 0;
}

uint32_t run_group_split(int16_t action)
{
    const map_action_handle self(action), owner(read_action(action, "owgr"_tag));
    monster_list available = read_units(owner.index, "subj"_tag, largest_group);
    const std::optional<tag> setup = available.is_empty() ? std::nullopt : choose_setup(action, available.count);
    if (!setup)
        return give_up(action, "missing or corrupted basic parameters");
    const identifier_list patterns = read_action_list(action, *setup);
    if (patterns.is_empty())
        return give_up(action, "missing setup data");

    for (uint16_t child : read_action_list(action, "chil"_tag, search_own_only))
        delete_map_action(find_map_action(child));
    if (!self.exists() || !owner.exists())
        return 0;
    identifier_list children;
    for (uint16_t pattern : patterns)
        if (const int16_t group = new_group_from(find_map_action(pattern), available); group != NONE)
            children.add(map_actions[group].identifier);
    write_identifiers(action, "chil"_tag, parameter_action, children);
    set_group_state_actions(owner.index, children);
    return 0;
}

uint32_t run_guard(int16_t action)
{
    const map_action_handle self(action);
    const int16_t group = read_action(action, "owgr"_tag);
    const std::optional<world_point2d> point = read_point(action, "poin"_tag);
    if (group == NONE || !point)
        return give_up(action, group == NONE ? "no subject list" : "missing guard point");
    const identifier_list listed = read_identifiers(group, "subj"_tag, parameter_monster, largest_group);
    const monster_list guards = find_units(listed);

    const int32_t previous = read_integer(action, switch_tag).value_or(NONE);
    const bool engages =
        !guards.is_empty() && guards_engage(action, monsters[guards[0]].team, *point, previous == guard_engages);
    guard_state state = engages ? guard_engages : guard_holds;
    if (!engages && previous == guard_holds)
        return 0;
    if (const int16_t reset = read_action(action, "rese"_tag); !engages && guards.count < listed.count && reset != NONE) {
        trigger_map_action(reset);
        return 0;
    }
    if (!guards.is_empty())
        state = enter_guard_state(action, state, listed, guards, *point);
    if (self.exists())
        write_integer(action, switch_tag, state);
    return 0;
}

uint32_t run_follow(int16_t action)
{
    constexpr int16_t maximum_followers = 16, maximum_targets = 12;
    follow_state state;
    if (!read_state(action, state)) {
        state = {.flags = has_parameter(action, "stop"_tag) ? uint32_t{followers_stay_on_arrival} : 0,
            .action = action,
            .radius = read_distance(action, "radi"_tag).value_or(7680),
            .forward_distance = read_distance(action, "fora"_tag).value_or(256)};
        if (!write_state(action, state))
            return give_up(action, "couldn't create globals");
    }
    const monster_list followers = read_units(action, "subj"_tag, maximum_followers);
    monster_list targets = read_units(action, "obje"_tag, maximum_targets);
    targets.count = remove_monsters_in_action_13(targets.values, targets.count);
    set_flags(state.flags, followers_have_targets, count_values(action, "obje"_tag, parameter_monster));
    if (followers.is_empty()) {
        activate_listed(action, "erel"_tag);
        return end_without_units(action);
    }
    if (state.flags & followers_have_targets && targets.is_empty()) {
        activate_listed(action, "edel"_tag);
        trace_map_action(action, "nobody is left to follow");
        return result_deactivates;
    }
    state.centre = get_centre(followers);
    report_progress(action, state, !follow(state, followers, targets));
    state.flags |= followers_have_started;
    write_state(action, state);
    return 0;
}

} // namespace vask
