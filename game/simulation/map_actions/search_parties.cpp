// A search party hunts one invisible unit. Its members roam, and notice the unit only when it moves
// near them; the more often they have noticed something, the likelier they are to act on it.

#include "simulation/map_actions/procedure_units.h"

namespace vask {

namespace {

enum searcher_conduct : int16_t {
    searcher_roams,
    searcher_investigates,
    searcher_sees, // the hunted one stirs the water
    searcher_marks_unit,
    searcher_marks_ground,
    searcher_listens,
    searcher_attacks_unit,
    searcher_attacks_ground,
    number_of_searcher_conducts,
};

struct searcher {
    int16_t unit;
    uint16_t identifier;
    int16_t conduct;
    int8_t timer;      // runs; it has run out below 0
    int8_t attacks;    // on the ground, still to come
    int16_t alertness; // a chance, of 256
};

struct search_state {
    static constexpr tag name = "#glo"_tag;
    int32_t action;
    int16_t hunted;
    uint16_t hunted_identifier;
    world_point2d last_seen;
    uint16_t has_moved; // since the last run
    uint16_t unused;
    world_distance sight_in_media, sight;
    int16_t first_alertness, alertness_gain, alertness_loss;
    uint16_t unused_2;
    world_distance scatter; // of attacks on the ground
    value_list<searcher, 32> searchers;
    int16_t point_count;
    world_point2d points[16];
    world_distance jitter; // round the points

    bool is_sound() const
    {
        return searchers.is_sound() && point_count >= 0 && point_count <= std::ssize(points) &&
            std::ranges::all_of(points, is_script_point) && is_script_distance(scatter) && is_script_distance(jitter) &&
            std::ranges::all_of(
                searchers, [](const searcher &it) { return it.conduct >= 0 && it.conduct < number_of_searcher_conducts; });
    }
};
static_assert(sizeof(search_state) == 496);

bool create_search_party(int16_t action, search_state &state)
{
    const monster_list hunted = read_units(action, "invi"_tag);
    if (hunted.count != 1)
        return give_up(action, "unable to get the invisible unit! (or more than 1)");
    state = {.action = action,
        .hunted = hunted[0],
        .hunted_identifier = monsters[hunted[0]].identifier,
        .last_seen = get_position(monsters[hunted[0]]),
        .sight_in_media = 4096,
        .sight = 2048,
        .alertness_gain = 21,
        .alertness_loss = 10,
        .scatter = 1536,
        .jitter = 1536};
    for (int16_t unit : read_units(action, "subj"_tag, std::size(state.searchers.values)))
        state.searchers.add(
            {unit, monsters[unit].identifier, searcher_roams, static_cast<int8_t>(draw_modulo(12)), 0, state.first_alertness});
    const std::span<const world_point2d> points = peek_values<world_point2d>(action, "wayp"_tag, parameter_point2d);
    if (points.size() > std::size(state.points))
        return give_up(action, "too many waypoints in search group!");
    std::ranges::transform(points, state.points, limit_point);
    state.point_count = static_cast<int16_t>(points.size());
    trace_map_action(action, "#%d pursuing monsters active", state.searchers.count);
    return write_state(action, state);
}

int32_t roll() { return game_random() & 255; }

// One run of the party.
struct search {
    int16_t issuer;
    search_state &state;

    void walk(searcher &it, searcher_conduct conduct, const world_point2d &point, const movement_payload &how) const
    {
        it.conduct = conduct;
        it.timer = static_cast<int8_t>(get_travel_ticks(it.unit, point) / ticks_between_passes + 2);
        send_unit(issuer, it.unit, point, how);
    }
    void roam(searcher &it, searcher_conduct conduct) const
    {
        if (state.point_count)
            return walk(it, conduct, draw_point_in_square(state.points[draw_modulo(state.point_count)], state.jitter), {});
        it.conduct = conduct;
        it.timer = 2;
    }
    movement_payload facing_the_hunted(const searcher &it) const
    {
        return facing_toward(get_direction(get_position(monsters[it.unit]), state.last_seen));
    }
    void investigate(searcher &it) const { walk(it, searcher_investigates, state.last_seen, facing_the_hunted(it)); }
    void turn(searcher &it, searcher_conduct conduct) const
    {
        it.conduct = conduct;
        send_unit(issuer, it.unit, get_position(monsters[it.unit]), facing_the_hunted(it));
        it.timer = static_cast<int8_t>(2 + (game_random() & 3));
    }
    void mark(searcher &it, searcher_conduct conduct) const
    {
        it.conduct = conduct;
        it.timer = 1;
        order_units(issuer, {&it.unit, 1}, order_special_ability);
    }
    void attack_unit(searcher &it) const
    {
        it.conduct = searcher_attacks_unit;
        issue_attack_command(issuer, {}, 1, &it.unit, 1, &state.hunted);
    }
    void attack_ground(searcher &it) const
    {
        it.conduct = searcher_attacks_ground;
        it.timer = 4;
        order_attack_on_ground(issuer, {&it.unit, 1}, draw_point_in_square(state.last_seen, state.scatter / 2), 0);
        if (!it.attacks)
            it.attacks = static_cast<int8_t>(draw_modulo(6));
    }

    void notice_movement() const;
    void go_on_after_timer(searcher &it) const;
    void lead(searcher &it) const;
};

void search::notice_movement() const
{
    const bool stirs_media =
        get_body(monsters[state.hunted]).flags & (object_rests_on_media | object_is_in_media | object_is_under_media);
    for (searcher &it : state.searchers) {
        const world_point2d position = get_position(monsters[it.unit]);
        if (it.conduct > searcher_investigates ||
            distance2d(position, state.last_seen) >= (stirs_media ? state.sight_in_media : state.sight))
            continue;
        if (dot_product(get_unit_vector(get_body(monsters[it.unit]).facing), state.last_seen - position) > 0 ||
            roll() < it.alertness)
            turn(it, stirs_media ? searcher_sees : searcher_listens);
    }
}

void search::go_on_after_timer(searcher &it) const
{
    switch (it.conduct) {
    case searcher_roams:
    case searcher_investigates:
        it.alertness = static_cast<int16_t>(std::max(it.alertness - state.alertness_loss, 0));
        return roam(it, searcher_roams);
    case searcher_sees:
        it.alertness = static_cast<int16_t>(it.alertness + state.alertness_gain);
        return roll() < it.alertness ? mark(it, searcher_marks_unit) : investigate(it);
    case searcher_listens: {
        it.alertness = static_cast<int16_t>(it.alertness + state.alertness_gain);
        const int32_t rolled = roll();
        if (rolled >= it.alertness)
            return roam(it, searcher_investigates);
        return rolled >= it.alertness / 2 ? investigate(it) : mark(it, searcher_marks_ground);
    }
    case searcher_marks_unit: return attack_unit(it);
    case searcher_marks_ground: return attack_ground(it);
    case searcher_attacks_ground:
        if (--it.attacks >= 0)
            return attack_ground(it);
        it.attacks = 0;
        return roam(it, searcher_roams);
    }
}

void search::lead(searcher &it) const
{
    --it.timer;
    if (state.has_moved && it.conduct == searcher_attacks_ground)
        ++it.attacks;
    if (state.has_moved && it.conduct == searcher_sees && it.timer < 2)
        mark(it, searcher_marks_unit);
    else if (it.timer < 0)
        go_on_after_timer(it);
}

} // namespace

uint32_t run_search_party(int16_t action)
{
    search_state state;
    if (!read_state(action, state) && !create_search_party(action, state))
        return give_up(action, "couldn't create globals");
    drop_casualties(action, state.searchers);
    if (state.searchers.is_empty())
        return end_without_units(action);
    if (!monsters.get(state.hunted, state.hunted_identifier)) {
        trace_map_action(action, "nobody is left to search for");
        return result_deactivates;
    }

    const search party{get_issuer(action), state};
    state.has_moved = get_position(monsters[state.hunted]) != state.last_seen;
    state.last_seen = get_position(monsters[state.hunted]);
    if (state.has_moved)
        party.notice_movement();
    if (!is_invisible(state.hunted)) {
        activate_listed(action, "visi"_tag);
        return result_deactivates;
    }
    for (searcher &it : state.searchers)
        party.lead(it);
    write_state(action, state);
    return 0;
}

} // namespace vask
