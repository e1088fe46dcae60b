// A legion: up to six groups that hold a line together. It stands as far toward the line's end as the
// enemy's reach allows, and attacks when it is hurt, called, cornered or much the stronger.

#include "cseries/bit_vectors.h"
#include "simulation/map_actions/procedure_units.h"

namespace vask {

namespace {

constexpr int32_t maximum_groups = 6, maximum_legion_units = 60;

enum legion_flags : uint32_t {
    legion_has_started = 0x1,
    legion_cannot_hold = 0x2,
    legion_has_enemy_in_range = 0x4,
    legion_is_hurt = 0x10,
    legion_is_alerted = 0x20, // by an ally
    legion_holds_circle = 0x40,
};

struct legion_group {
    world_point2d offset; // from the hold point, while the legion faces along x
    angle facing_offset;
    uint16_t unused;
    int32_t formation;
    int32_t guarded;   // another group; NONE
    int16_t container; // the action that lists its units
    int16_t unit_count;
    uint32_t unused_address;
    world_point2d last_point;
    angle last_facing;
    uint16_t is_engaged;
};

struct legion_state {
    static constexpr tag name = "#glo"_tag;
    uint32_t flags;
    world_distance view_range;
    world_distance holding_range, attacking_range; // within which an enemy is worth attacking
    fixed least_ratio;
    fixed hurting_loss;
    int32_t vitality, power;
    int16_t action;
    uint16_t attacks;
    angle facing;
    uint16_t unused;
    world_distance circle_radius;
    uint8_t reserved[68];
    world_point2d hold_point;
    world_point2d start, end; // of the line
    int32_t group_count;
    world_distance detour; // that a stronger enemy is worth
    legion_group groups[maximum_groups];

    bool is_sound() const
    {
        const auto group_is_sound = [](const legion_group &it) {
            return it.guarded >= NONE && it.guarded < maximum_groups && is_script_point(it.last_point);
        };
        return group_count >= 0 && group_count <= maximum_groups && std::ranges::all_of(groups, group_is_sound) &&
            is_script_point(hold_point) && is_script_point(start) && is_script_point(end) &&
            is_script_distance(circle_radius) && is_script_distance(detour);
    }
};
static_assert(sizeof(legion_state) == 384);

// What is missing; null: nothing.
const char *read_group(int16_t action, int32_t index, int32_t count, legion_group &group)
{
    const std::optional<world_point2d> place = read_point(action, "grce"_tag, index);
    if (!place && count > 1)
        return "centerpoint";
    const int32_t guarded = read_integer(action, "grgd"_tag, index).value_or(NONE);
    if (guarded < NONE || guarded >= count)
        return "guard dependency index";
    const int16_t container = read_action(action, "grun"_tag, index);
    if (container == NONE)
        return "unit container";

    const angle facing = read_angle(action, "faci"_tag).value_or(read_angle(action, "grfa"_tag).value_or(0));
    group = {.facing_offset = static_cast<angle>(facing - read_angle(action, "grfa"_tag, index).value_or(0)),
        .formation = read_integer(action, "grfo"_tag, index).value_or(formation_long_line),
        .guarded = guarded,
        .container = container};
    if (place)
        group.offset = *place - read_point(action, "cent"_tag).value_or(*read_point(action, "grce"_tag));
    rotate_point2d(group.offset, {}, facing);
    return nullptr;
}

bool create_legion(int16_t action, legion_state &state)
{
    if (count_values(action, "line"_tag, parameter_point2d) != 2)
        return give_up(action, "missing or incomplete line parameter");
    const std::optional<int32_t> count = read_integer(action, "coun"_tag);
    if (!count || *count < 0 || *count > maximum_groups)
        return give_up(action, count ? "invalid group count" : "missing group count");
    state = {.flags = has_parameter(action, "circ"_tag) ? uint32_t{legion_holds_circle} : 0,
        .view_range = read_distance(action, "vira"_tag).value_or(25600),
        .holding_range = read_distance(action, "atra"_tag, 0).value_or(10240),
        .attacking_range = read_distance(action, "atra"_tag, 1).value_or(14336),
        .least_ratio = read_fixed(action, "pora"_tag).value_or(2 * fixed_one),
        .hurting_loss = read_fixed(action, "vide"_tag).value_or(fixed_one),
        .action = action,
        .start = *read_point(action, "line"_tag, 0),
        .end = *read_point(action, "line"_tag, 1),
        .detour = read_distance(action, "podt"_tag).value_or(2048)};
    state.circle_radius = distance2d(state.start, state.end);
    state.hold_point = state.start;
    state.facing = get_direction(state.end, state.start);
    for (; state.group_count < *count; ++state.group_count)
        if (const char *missing = read_group(action, state.group_count, *count, state.groups[state.group_count])) {
            trace_map_action_error(action, "group #%d/#%d has missing or invalid %s", state.group_count, *count, missing);
            break;
        }
    return true;
}

struct muster {
    monster_list all;
    monster_span groups[maximum_groups]; // parts of it

    int16_t team() const { return monsters[all[0]].team; }
};

void count_units(legion_state &state, muster &units)
{
    for (int32_t i = 0; i < state.group_count; ++i) {
        monster_list members =
            read_units(state.groups[i].container, "subj"_tag, static_cast<int16_t>(maximum_legion_units - units.all.count));
        members.count = remove_monsters_in_action_13(members.values, members.count);
        units.groups[i] = {units.all.end(), static_cast<size_t>(members.count)};
        for (int16_t unit : members)
            units.all.add(unit);
        state.groups[i].unit_count = members.count;
    }
    int32_t vitality = 0;
    for (int16_t unit : units.all)
        vitality += get_body(monsters[unit]).vitality;
    set_flags(state.flags, legion_is_hurt,
        state.flags & legion_has_started && int64_t{state.vitality} - vitality > state.hurting_loss >> 8);
    state.vitality = vitality;
    state.power = sum_power(units.all);
}

struct enemies_in_view {
    nearest_of<spatial_supergroup> threat; // who could strike first
    nearest_of<spatial_supergroup> target; // whom to strike
};

// Those who move away count as twice as far.
enemies_in_view look_for_enemies(const legion_state &state, int16_t team)
{
    enemies_in_view seen;
    for_each_enemy_force(team, [&](const spatial_supergroup &it) {
        const bool moves_away = dot_product(it.centre - state.hold_point, {it.velocity.i, it.velocity.j}) > 0;
        const int32_t distance = distance2d(state.hold_point, it.centre) * (moves_away ? 2 : 1);
        if (it.power <= 0 || distance >= state.view_range)
            return;
        seen.threat.offer(it, distance - it.reach);
        seen.target.offer_or_prefer_stronger(it, distance - it.radius, state.detour);
    });
    return seen;
}

// The point of the line that is nearest to the threat, or where its reach ends before that. None: it reaches the start.
std::optional<world_point2d> find_point_out_of_reach(const legion_state &state, const spatial_supergroup &threat)
{
    const world_point2d line = state.end - state.start;
    const int64_t length = std::max<int64_t>(long_square_root(static_cast<uint64_t>(dot_product(line, line))), 1);
    const auto get_point = [&](int64_t along) {
        return state.start +
            world_point2d{static_cast<int32_t>(line.x * along / length), static_cast<int32_t>(line.y * along / length)};
    };
    const int64_t foot = dot_product(threat.centre - state.start, line) / length;
    const world_point2d nearest = get_point(std::clamp<int64_t>(foot, 0, length));
    if (!is_within(nearest, threat.centre, threat.reach))
        return nearest;
    const int64_t squared_half_chord =
        int64_t{threat.reach} * threat.reach - squared_distance2d(get_point(foot), threat.centre);
    const int64_t along = foot - long_square_root(static_cast<uint64_t>(std::max<int64_t>(squared_half_chord, 0)));
    return along > 0 ? std::optional{get_point(along)} : std::nullopt;
}

void choose_hold_point(legion_state &state, const enemies_in_view &seen)
{
    world_point2d point = state.end;
    angle facing = get_direction(state.start, state.end);
    state.flags &= ~legion_cannot_hold;
    if (seen.threat && state.flags & legion_holds_circle) {
        facing = get_direction(state.start, seen.target->centre);
        point = get_point_at(state.start, state.circle_radius, facing);
    } else if (seen.threat) {
        const std::optional<world_point2d> safe = find_point_out_of_reach(state, *seen.threat.found);
        set_flags(state.flags, legion_cannot_hold, !safe);
        point = safe.value_or(state.start);
        facing = get_direction(point, seen.threat->centre);
    }
    const world_distance range = state.attacks ? state.attacking_range : state.holding_range;
    set_flags(state.flags, legion_has_enemy_in_range, seen.target && seen.target.distance < range);
    if (!state.attacks ||
        dot_product(state.end - state.hold_point, point - state.hold_point) > 0) { // attackers never fall back
        state.hold_point = point;
        state.facing = facing;
    }
}

void alert_legion(int16_t action)
{
    legion_state state;
    if (!is_of_type(action, "legi"_tag) || !read_state(action, state))
        return trace_map_action_error(action, "not a legion");
    state.flags |= legion_is_alerted;
    write_state(action, state);
}

// False: there is nothing to fall back on.
bool fall_back(int16_t action)
{
    activate_listed(action, "fall"_tag);
    return std::ranges::any_of(
        read_action_list(action, "fall"_tag), [](uint16_t identifier) { return find_map_action(identifier) != NONE; });
}

// True: it has changed its mind.
bool decide(int16_t action, legion_state &state, const enemies_in_view &seen)
{
    const bool is_in_range = state.flags & legion_has_enemy_in_range;
    const bool attacks = state.attacks ? is_in_range
                                       : state.flags & (legion_is_hurt | legion_is_alerted | legion_cannot_hold) ||
            (is_in_range && get_power_ratio(state.power, seen.target->power) > state.least_ratio);
    if (attacks == (state.attacks != 0))
        return false;
    state.attacks = attacks;
    if (attacks)
        for_each_map_action_in_parameter(alert_legion, action, "alli"_tag);
    deactivate_listed(action, attacks ? "deat"_tag : "demo"_tag);
    activate_listed(action, attacks ? "acat"_tag : "acmo"_tag);
    return true;
}

void order_group(legion_state &state, const muster &units, int32_t index, bool legion_has_changed)
{
    constexpr int32_t tolerated_turn = 5462;
    constexpr world_distance tolerated_shift = 1024;
    legion_group &group = state.groups[index];
    const bool has_started = state.flags & legion_has_started;
    world_point2d point = group.offset;
    rotate_point2d(point, {}, static_cast<angle>(-state.facing));
    point = point + state.hold_point;
    const auto facing = static_cast<angle>(state.facing + group.facing_offset);

    bool engages = state.attacks;
    if (engages && group.guarded != NONE &&
        !units.groups[group.guarded].empty()) { // it goes along, and fights only what comes near
        if (has_started)
            point = point + get_centre(units.groups[group.guarded]) - state.groups[group.guarded].last_point;
        const nearest_of<spatial_group> enemy = find_nearest_enemy_group(units.team(), point);
        engages = enemy && enemy.distance < (group.is_engaged ? 6144 : 4096);
    }
    const bool stays = has_started && angle_difference(facing, group.last_facing) < tolerated_turn &&
        distance2d(point, group.last_point) < tolerated_shift;
    const bool needs_order = !stays || legion_has_changed || (group.is_engaged && !engages);
    group.is_engaged = engages;
    if (!stays) {
        group.last_point = point;
        group.last_facing = facing;
    }
    if (needs_order && engages)
        request_attack_within(units.groups[index], state.hold_point, state.attacking_range);
    else if (needs_order)
        send_units(
            issued_by_no_action, units.groups[index], group.last_point, in_formation(group.formation, group.last_facing));
}

} // namespace

uint32_t run_legion(int16_t action)
{
    legion_state state;
    const bool is_new = map_actions[action].flags & map_action_is_not_yet_executed;
    if ((is_new || !read_state(action, state)) && !create_legion(action, state))
        return give_up(action, "couldn't create globals");
    muster units;
    count_units(state, units);
    if (units.all.is_empty())
        return end_without_units(action);

    const enemies_in_view seen = look_for_enemies(state, units.team());
    choose_hold_point(state, seen);
    if (state.flags & legion_cannot_hold && fall_back(action)) {
        write_state(action, state);
        return result_deactivates;
    }
    const bool has_changed = decide(action, state, seen);
    for (int32_t index = 0; index < state.group_count; ++index)
        if (!units.groups[index].empty())
            order_group(state, units, index, has_changed);
    state.flags = (state.flags & ~legion_is_alerted) | legion_has_started;
    write_state(action, state);
    return 0;
}

} // namespace vask
