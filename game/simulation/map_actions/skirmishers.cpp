// Units that fight each on its own: assassins, suicide squads and harassers.

#include "simulation/combat/projectile_definitions.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/players.h"
#include "simulation/units/cell_squares.h"

namespace vask {

namespace {

// Assassins and suicide squads wait in a roster until their action brings them in.

struct roster_entry {
    int16_t unit; // NONE until it is brought in
    uint16_t identifier;
    uint16_t countdown;    // runs for which it dodges
    uint16_t waiting_runs; // before it comes
};

template <int16_t capacity> void fill_roster(int16_t action, value_list<roster_entry, capacity> &roster)
{
    const int32_t longest_wait = read_integer(action, "dela"_tag).value_or(0);
    for (uint16_t identifier : read_identifiers(action, "subj"_tag, parameter_monster, capacity))
        roster.add({NONE, identifier, 0, static_cast<uint16_t>(longest_wait > 0 ? draw_scaled(longest_wait) : 0)});
}

// Brings in those who are due and drops those who are gone. The team of the last one that is there.
template <int16_t capacity, class mourner>
int16_t refresh_roster(value_list<roster_entry, capacity> &roster, mourner &&has_died)
{
    int16_t team = NONE;
    roster.keep_if([&](roster_entry &it) {
        if (it.waiting_runs)
            return true;
        const bool was_there = it.unit != NONE;
        if (!was_there)
            it.unit = bring_in_monster(it.identifier, NONE);
        const monster *unit = monsters.get(it.unit, it.identifier);
        if (unit)
            team = unit->team;
        else if (was_there)
            has_died(it);
        return unit != nullptr;
    });
    return team;
}

// The turn that goes two cells along a circle. Half of the units go round each way.
int32_t get_arc_step(int16_t unit, world_distance radius, int32_t widest = full_circle)
{
    const int64_t circumference = int64_t{radius} * 201 / 32;
    const auto step =
        static_cast<int32_t>(circumference > 0 ? std::min<int64_t>((int64_t{1} << 26) / circumference, widest) : widest);
    return unit & 1 ? -step : step;
}

void send_round(int16_t unit, const world_point2d &centre, world_distance radius, int32_t turn)
{
    const angle bearing = get_direction(centre, get_position(monsters[unit]));
    send_unit(issued_by_no_action, unit, get_point_at(centre, radius, static_cast<angle>(bearing + turn)));
}

bool is_in_front_of(const spatial_group &group, const world_point2d &point, int64_t least = 0)
{
    return dot_product(point - group.centre, get_unit_vector(group.facing)) >= least;
}

// Assassins go round groups and fall on those who stand alone.

struct assassin_state {
    static constexpr tag name = "#glo"_tag;
    uint32_t has_started;
    int32_t action;
    world_distance radius;
    int32_t dodge_runs;
    uint8_t reserved[16];
    value_list<roster_entry, 10> roster;
    uint16_t unused;

    bool is_sound() const { return roster.is_sound(); }
};
static_assert(sizeof(assassin_state) == 116);

void lead_assassin(int16_t action, const assassin_state &state, roster_entry &it, int16_t team)
{
    constexpr world_distance berth = 3072;
    const world_point2d position = get_position(monsters[it.unit]);
    nearest_of<spatial_supergroup> group, single;
    for_each_enemy_force(team, [&](const spatial_supergroup &force) {
        (force.unit_count > 1 ? group : single).offer(force, get_edge_distance(position, force));
    });
    const bool group_is_in_the_way = group && group.distance <= berth &&
        (!single || (single.distance > group.distance && dot_product(group->centre - position, single->centre - position) > 0));
    if (group_is_in_the_way) {
        send_round(it.unit, group->centre, group->radius + berth, get_arc_step(it.unit, group->radius + berth));
    } else if (single) {
        if (monsters.get(single->first_monster))
            issue_attack_command(get_issuer(action), {}, 1, &it.unit, 1, &single->first_monster);
    } else if (group) {
        send_unit(issued_by_no_action, it.unit, group->centre);
        it.countdown = static_cast<uint16_t>(state.dodge_runs);
    } else {
        trace_map_action(action, "assassin unit #%d idle", it.unit);
    }
}

// Suicide squads stalk the enemy and blow themselves up among them.

enum suicide_flags : uint32_t { squad_has_started = 0x1, squad_goes_straight = 0x2 };

struct suicide_state {
    static constexpr tag name = "#glo"_tag;
    uint32_t flags;
    int16_t action;
    int16_t gate; // the action whose success lets the waiting ones count down; NONE
    world_distance radius;
    int32_t dodge_runs;
    int32_t victims_needed;
    fixed least_power; // of a force that is worth it
    world_distance hysteresis, friend_distance;
    value_list<roster_entry, 64> roster;
    uint16_t unused;

    bool is_sound() const { return roster.is_sound() && is_script_distance(hysteresis) && is_script_distance(friend_distance); }
};
static_assert(sizeof(suicide_state) == 548);

suicide_state create_suicide_squad(int16_t action)
{
    suicide_state state{.flags = has_flag(action, "dumb"_tag) ? uint32_t{squad_goes_straight} : 0,
        .action = action,
        .gate = read_action(action, "suin"_tag),
        .radius = read_distance(action, "radi"_tag).value_or(25600),
        .dodge_runs = read_integer(action, "fedu"_tag).value_or(20),
        .victims_needed = read_integer(action, "deth"_tag).value_or(3),
        .least_power = read_fixed(action, "mipt"_tag).value_or(fixed_one),
        .hysteresis = read_distance(action, "dith"_tag).value_or(3072),
        .friend_distance = read_distance(action, "dera"_tag).value_or(4096)};
    fill_roster(action, state.roster);
    trace_map_action(action, "#%d suicide monsters active", state.roster.count);
    return state;
}

struct bomber_view {
    nearest_of<spatial_supergroup> target, friends;
    nearest_of<spatial_group> archers; // by how far they shoot
};

bomber_view look_around(const suicide_state &state, const world_point2d &position, int16_t team)
{
    constexpr world_distance farthest_archers = 16384;
    bomber_view seen;
    for (const spatial_supergroup *it = get_first_spatial_supergroup(); it; it = it->next) {
        const int32_t distance = get_rough_edge_distance(position, *it);
        if (teams_are_allied(team, it->team)) {
            if (it->centre != position)
                seen.friends.offer(*it, distance);
        } else if (seen.target && it->power > state.least_power >> 8 && seen.target->power < state.least_power) {
            seen.target = {it, distance};
        } else {
            seen.target.offer_or_prefer_stronger(*it, distance, state.hysteresis);
        }
    }
    for_each_enemy_group(team, [&](const spatial_group &it) {
        const int32_t beyond_reach = get_edge_distance(position, it) - it.reach;
        if (beyond_reach < farthest_archers && is_of_class(it.monster_definition, class_missile))
            seen.archers.offer(it, beyond_reach);
    });
    return seen;
}

struct bomber_course {
    world_point2d point;
    std::optional<world_distance> circle; // round the point, instead of straight at it
};

std::optional<bomber_course> choose_course(const suicide_state &state, roster_entry &it, const bomber_view &seen)
{
    constexpr world_distance tolerance = 170; // each stops a little short of his place, and two would go there for ever
    const auto &[target, friends, archers] = seen;
    if (target && state.flags & squad_goes_straight)
        return bomber_course{target->centre};
    if (friends && friends.distance < state.friend_distance - tolerance && (!target || friends.distance < target.distance))
        return bomber_course{friends->centre, friends->radius + state.friend_distance};
    if (!target)
        return {};
    if (archers && archers.distance < 0 && target->radius + target.distance > state.friend_distance) {
        if (is_in_front_of(*archers.found, get_position(monsters[it.unit]), 1))
            it.countdown = static_cast<uint16_t>(state.dodge_runs);
        if (it.countdown)
            return bomber_course{archers->centre, archers->radius + archers->reach};
    }
    return bomber_course{target->centre};
}

bool is_time_to_detonate(
    const suicide_state &state, const world_point2d &position, int16_t team, const nearest_of<spatial_supergroup> &target)
{
    const bool is_getting_away = target && dot_product(target->centre - position, {target->velocity.i, target->velocity.j}) > 0;
    if (is_getting_away && target->radius + target.distance < state.friend_distance - world_one)
        return true;
    int32_t victims = 0;
    for_each_unit_on_cells(get_cell_square_around(position.x, position.y, 5),
        [&](int16_t unit) { victims += !teams_are_allied(team, monsters[unit].team); });
    return victims >= state.victims_needed || (target && victims >= target->unit_count);
}

bool is_too_deep_to_detonate(int16_t unit)
{
    const object &body = get_body(monsters[unit]);
    world_point3d middle;
    get_object_point(object_point_middle, monsters[unit].object, &middle);
    return body.flags & object_is_under_media ||
        (body.flags & object_is_in_media && middle.z < get_cell_at_point(body.location.x, body.location.y)->media_height);
}

void lead_bomber(int16_t action, const suicide_state &state, roster_entry &it, int16_t team)
{
    constexpr int32_t widest_turn = 4096;
    const world_point2d position = get_position(monsters[it.unit]);
    const bomber_view seen = look_around(state, position, team);
    const std::optional<bomber_course> course = choose_course(state, it, seen);
    const bool would_detonate = is_time_to_detonate(state, position, team, seen.target);
    if (would_detonate && !is_too_deep_to_detonate(it.unit))
        order_units(issued_by_no_action, {&it.unit, 1}, order_special_ability);
    else if (!course)
        trace_map_action(action, "suicide unit #%d idle", it.unit);
    else if (would_detonate || !course->circle)
        send_unit(issued_by_no_action, it.unit, course->point);
    else if (distance2d(position, course->point) < state.friend_distance)
        send_round(it.unit, course->point, *course->circle, 0);
    else
        send_round(it.unit, course->point, *course->circle, get_arc_step(it.unit, *course->circle, widest_turn));
}

template <int16_t capacity, class leader>
void lead_roster(value_list<roster_entry, capacity> &roster, bool time_passes, leader &&lead)
{
    for (roster_entry &it : roster) {
        if (it.waiting_runs) {
            it.waiting_runs -= time_passes;
        } else if (monsters.get(it.unit, it.identifier)) { // a later one's arrival may have hurt it
            lead(it);
            it.countdown -= it.countdown > 0;
        }
    }
}

// Harassers pick fights, get out of the way, and fetch what they can throw.

enum harasser_conduct : int16_t {
    harasser_idles,
    harasser_fetches,
    harasser_goes_home,
    harasser_engages,
    harasser_attacks,
    harasser_presses,
    harasser_skirts,
    number_of_harasser_conducts,
};

struct harasser {
    int16_t unit;
    uint16_t identifier;
    int16_t last_vitality;
    int16_t conduct;
    int16_t fetched_object; // NONE
};

enum harass_flags : uint32_t { harassers_have_started = 0x1, harassers_have_home = 0x2 };

struct harass_state {
    static constexpr tag name = "#glo"_tag;
    int32_t action;
    world_distance radius, pick_up_radius;
    value_list<harasser, 64> units;
    uint16_t unused;
    world_point2d home;
    int32_t team;
    uint32_t flags;

    bool is_sound() const
    {
        return units.is_sound() && team >= NONE && team < maximum_teams && std::ranges::all_of(units, [](const harasser &it) {
            return it.conduct >= 0 && it.conduct < number_of_harasser_conducts;
        });
    }
};
static_assert(sizeof(harass_state) == 672);

harass_state create_harassers(int16_t action)
{
    const std::optional<world_point2d> home = read_point(action, "wayp"_tag);
    harass_state state{.action = action,
        .radius = read_distance(action, "radi"_tag).value_or(20480),
        .pick_up_radius = read_distance(action, "prra"_tag).value_or(20480),
        .home = home.value_or(world_point2d{}),
        .flags = home ? uint32_t{harassers_have_home} : 0};
    for (int16_t unit : read_units(action, "subj"_tag, std::size(state.units.values)))
        state.units.add({unit, monsters[unit].identifier, 0, harasser_idles, NONE});
    state.team = state.units.is_empty() ? NONE : monsters[state.units[0].unit].team;
    trace_map_action(action, "#%d harassing monsters active", state.units.count);
    return state;
}

// A harasser and the enemy group that is nearest to it. Its moves answer with the conduct that follows.
struct encounter {
    int16_t unit;
    const spatial_group &enemy;
    world_distance distance; // to the centre

    static constexpr world_distance margin = 1024;
    bool is_close() const { return distance - enemy.radius - enemy.reach < margin; }
    angle get_bearing() const { return get_direction(enemy.centre, get_position(monsters[unit])); }

    harasser_conduct attack(harasser_conduct next) const
    {
        request_attack_within({&unit, 1}, enemy.centre, enemy.radius);
        return next;
    }
    harasser_conduct skirt(harasser_conduct next) const
    {
        const auto side = static_cast<angle>(get_bearing() + (unit & 1 ? 2048 : -2048));
        send_unit(issued_by_no_action, unit, get_point_at(enemy.centre, enemy.radius, side), facing_toward(opposite_of(side)));
        return next;
    }
    harasser_conduct flank() const
    {
        const bool is_on_left = static_cast<angle>(get_bearing() - enemy.facing) < quarter_circle;
        const auto side = static_cast<angle>(enemy.facing + (is_on_left ? quarter_circle : quarter_circle * 3 / 4));
        const world_distance berth = std::max(3072, enemy.reach + enemy.radius + margin);
        send_unit(issued_by_no_action, unit, get_point_at(enemy.centre, berth, side), facing_toward(side));
        return harasser_engages;
    }
    harasser_conduct close_in() const
    {
        return is_of_class(enemy.monster_definition, class_missile) ? attack(harasser_attacks) : skirt(harasser_skirts);
    }
};

harasser_conduct meet_enemy(const harass_state &state, const harasser &it, const encounter &meeting)
{
    const bool is_in_sight = meeting.distance < state.radius;
    const object &body = get_body(monsters[it.unit]);
    switch (it.conduct) {
    case harasser_attacks:
        return monsters[it.unit].carried_object != NONE ? meeting.attack(harasser_attacks) : meeting.close_in();
    case harasser_presses: return meeting.attack(harasser_presses);
    case harasser_skirts:
        if (!meeting.is_close())
            return is_in_sight ? meeting.attack(harasser_engages) : meeting.skirt(harasser_skirts);
        if (body.vitality > it.last_vitality && meeting.distance < encounter::margin &&
            body.vitality < body.maximum_vitality / 2)
            return meeting.attack(harasser_presses);
        return harasser_skirts;
    default:
        if (meeting.is_close())
            return is_in_front_of(meeting.enemy, get_position(monsters[it.unit])) ? meeting.flank() : meeting.close_in();
        return it.conduct == harasser_engages && !is_in_sight ? meeting.skirt(harasser_engages)
                                                              : meeting.attack(harasser_engages);
    }
}

bool lies_free(const object *it) { return it && it->owner_kind == owner_resting_projectile && !(it->flags & object_is_hidden); }

// What explodes is best, then what kills; of equals the nearest.
int16_t choose_object_to_fetch(const harass_state &state, const harasser &it)
{
    const int16_t volume = get_definition_of(monsters[it.unit])->desired_projectile_volume;
    const world_point2d position = get_position(monsters[it.unit]);
    int16_t best = NONE;
    std::pair<int32_t, int32_t> best_worth;
    for (int16_t index = 0; volume != NONE && index < objects.high_water_count; ++index) {
        const object *found = objects.get(index);
        const projectile_definition *kind = lies_free(found) ? get_projectile_definition(found->owner) : nullptr;
        if (!kind || kind->volume != volume || !is_within(without_height(found->location), position, state.radius))
            continue;
        const int32_t distance = distance2d(position, without_height(found->location));
        const int32_t rank =
            kind->projectile_class == projectile_explosive_object ? 2 : kind->projectile_class == projectile_lethal_object;
        const auto fetches_it = [&](const harasser &other) { return &other != &it && other.fetched_object == index; };
        if (distance < state.pick_up_radius && (best == NONE || std::pair{rank, -distance} > best_worth) &&
            std::ranges::none_of(state.units, fetches_it)) {
            best = index;
            best_worth = {rank, -distance};
        }
    }
    return best;
}

harasser_conduct go_home(const harass_state &state, const harasser &it, world_distance least_distance)
{
    if (!(state.flags & harassers_have_home) || distance2d(get_position(monsters[it.unit]), state.home) < least_distance)
        return harasser_idles;
    send_unit(issued_by_no_action, it.unit, state.home, facing_toward(0));
    return harasser_goes_home;
}

harasser_conduct fetch(harasser &it, int16_t object)
{
    it.fetched_object = object;
    order_pick_up(issued_by_no_action, it.unit, object);
    return harasser_fetches;
}

harasser_conduct use_peace(const harass_state &state, harasser &it)
{
    constexpr world_distance size_of_home = 2560;
    const bool has_empty_hands = monsters[it.unit].carried_object == NONE;
    switch (it.conduct) {
    case harasser_idles:
        if (const int16_t object = has_empty_hands ? choose_object_to_fetch(state, it) : int16_t{NONE}; object != NONE)
            return fetch(it, object);
        return go_home(state, it, size_of_home + 1);
    case harasser_fetches:
        if (has_empty_hands)
            return lies_free(objects.get(it.fetched_object)) ? fetch(it, it.fetched_object) : harasser_idles;
        if (!(state.flags & harassers_have_home))
            it.fetched_object = NONE;
        return go_home(state, it, size_of_home);
    case harasser_goes_home: return go_home(state, it, size_of_home);
    default: return harasser_idles;
    }
}

harasser_conduct lead_harasser(const harass_state &state, harasser &it)
{
    const world_point2d position = get_position(monsters[it.unit]);
    nearest_of<spatial_group> enemy;
    for_each_enemy_group(static_cast<int16_t>(state.team),
        [&](const spatial_group &group) { enemy.offer(group, distance2d(position, group.centre)); });
    return enemy && enemy.distance <= state.radius ? meet_enemy(state, it, {it.unit, *enemy.found, enemy.distance})
                                                   : use_peace(state, it);
}

} // namespace

uint32_t run_assassins(int16_t action)
{
    assassin_state state;
    if (!read_state(action, state)) {
        state = {.action = action,
            .radius = read_distance(action, "radi"_tag).value_or(12800),
            .dodge_runs = read_integer(action, "fedu"_tag).value_or(20)};
        fill_roster(action, state.roster);
        trace_map_action(action, "#%d assassin monsters active", state.roster.count);
        if (!write_state(action, state))
            return give_up(action, "couldn't create globals");
    }
    const int16_t team = refresh_roster(state.roster, [](const roster_entry &) {});
    if (state.roster.is_empty())
        return end_without_units(action);
    lead_roster(state.roster, true, [&](roster_entry &it) { lead_assassin(action, state, it, team); });
    state.has_started = true;
    write_state(action, state);
    return 0;
}

uint32_t run_suicide_squad(int16_t action)
{
    suicide_state state;
    if (!read_state(action, state) && !write_state(action, state = create_suicide_squad(action)))
        return give_up(action, "couldn't create globals");
    const int16_t team = refresh_roster(state.roster, [&](const roster_entry &it) {
        trace_map_action(action, "suicide unit #%d died", it.unit);
        activate_listed(action, "casu"_tag);
    });
    if (state.roster.is_empty())
        return end_without_units(action);
    const map_action *gate = map_actions.get(state.gate);
    lead_roster(state.roster, !gate || gate->flags & map_action_has_succeeded,
        [&](roster_entry &it) { lead_bomber(action, state, it, team); });
    state.flags |= squad_has_started;
    write_state(action, state);
    return 0;
}

uint32_t run_harassers(int16_t action)
{
    harass_state state;
    if (!read_state(action, state) && !write_state(action, state = create_harassers(action)))
        return give_up(action, "couldn't create harass action proc globals");
    drop_casualties(action, state.units);
    if (state.units.is_empty())
        return end_without_units(action);
    for (harasser &it : state.units) {
        it.conduct = lead_harasser(state, it);
        it.last_vitality = get_body(monsters[it.unit]).vitality;
    }
    state.flags |= harassers_have_started;
    write_state(action, state);
    return 0;
}

} // namespace vask
