#include "simulation/map_actions/ambient_creatures.h"

#include "simulation/map_actions/procedure_units.h"
#include "simulation/units/ambient_life.h"

namespace vask {

namespace {

// Timers are in ticks, and have run out below 1.

struct walker_state { // of chickens and peasants
    int32_t timer;
    world_point2d home;
};

struct deer_state {
    uint32_t has_run_off; // since it last grazed
    int32_t timer;
    world_point2d home;
    int16_t last_vitality;
};

struct bird_state {
    int32_t flight_timer, wing_timer;
};
static_assert(sizeof(walker_state) == 12 && sizeof(deer_state) == 20 && sizeof(bird_state) == 8);

template <class record> record &get_state(int16_t creature) { return *static_cast<record *>(get_ambient_state(creature)); }

void initialize_walker(int16_t creature) { get_state<walker_state>(creature) = {NONE, get_position(monsters[creature])}; }

void initialize_deer(int16_t creature)
{
    get_state<deer_state>(creature) = {false, NONE, get_position(monsters[creature]), get_body(monsters[creature]).vitality};
}

void initialize_bird(int16_t creature)
{
    get_state<bird_state>(creature) = {NONE, NONE};
    world_point3d &location = get_body(monsters[creature]).location;
    location.z = get_mesh_height(location, surface_top) + (game_random() >> 7) + 1280;
}

constexpr ambient_behaviour behaviours[] = {
    {"chic"_tag, sizeof(walker_state), initialize_walker},
    {"deer"_tag, sizeof(deer_state), initialize_deer},
    {"peas"_tag, sizeof(walker_state), initialize_walker},
    {"soar"_tag, sizeof(bird_state), initialize_bird},
};

// A script can hand any unit to any behaviour: only those with a fitting state take part.
template <class record>
uint32_t lead_herd(int16_t action, void (*lead)(int16_t creature, record &state, const monster_list &herd))
{
    const monster_list herd = read_units_in_play(action, "subj"_tag, maximum_commanded_monsters);
    if (herd.is_empty())
        return give_up(action, "no creatures in play");
    for (int16_t creature : herd)
        if (monsters[creature].action != action_paralysed && get_ambient_state(creature) &&
            get_ambient_state_size(get_definition_of(monsters[creature])->map_action_tag) == sizeof(record))
            lead(creature, get_state<record>(creature), herd);
    return 0;
}

bool has_run_out(int32_t &timer)
{
    constexpr int32_t ticks_of_a_run = 30;
    if (timer <= 0)
        return true;
    timer -= ticks_of_a_run;
    return false;
}

// The ticks that the way takes.
int32_t walk_to(int16_t creature, const world_point2d &destination)
{
    send_unit(issued_by_no_action, creature, destination);
    return get_travel_ticks(creature, destination);
}

int32_t stroll(int16_t creature, const world_point2d &home, world_distance least, world_distance range)
{
    const angle direction = game_random();
    return walk_to(creature, clamp_to_mesh(get_point_at(home, draw_scaled(range) + least, direction)));
}

angle get_direction_away(int16_t creature, int16_t from)
{
    return get_direction(get_position(monsters[from]), get_position(monsters[creature]));
}

void lead_chicken(int16_t chicken, walker_state &state, const monster_list &)
{
    std::optional<int32_t> way;
    const int16_t threat = find_unit_near(
        get_position(monsters[chicken]), 3, [&](const monster &it) { return it.definition != monsters[chicken].definition; });
    if (threat != NONE)
        way = walk_to(chicken, get_point_at(state.home, draw_scaled(3072) + 1536, get_direction_away(chicken, threat)));
    if (has_run_out(state.timer))
        way = stroll(chicken, state.home, 0, 2560);
    if (way)
        state.timer = *way + draw_scaled(150) - 60;
}

void run_off(deer_state &state)
{
    state.timer = draw_scaled(60) + 150;
    state.has_run_off = true;
}

void lead_deer(int16_t deer, deer_state &state, const monster_list &herd)
{
    const auto frightens = [&](const monster &it) {
        return it.definition != monsters[deer].definition && !is_of_class(it.definition, class_ambient_life);
    };
    if (find_unit_near(get_position(monsters[deer]), 6, frightens) != NONE) {
        order_units(issued_by_no_action, herd, order_retreat);
        run_off(state);
        set_monster_idle(deer, sub_action_running);
    }
    if (get_body(monsters[deer]).vitality < state.last_vitality) {
        if (const int16_t hunter = monsters[deer].target; monsters.get(hunter)) {
            send_unit(issued_by_no_action, deer,
                clamp_to_mesh(get_point_at(state.home, 7680, get_direction_away(deer, hunter))), {movement_runs});
            run_off(state);
        }
        state.last_vitality = get_body(monsters[deer]).vitality;
    }
    if (!has_run_out(state.timer))
        return;
    if (state.has_run_off)
        state.home = get_position(monsters[deer]);
    state.has_run_off = false;
    const int32_t way = stroll(deer, state.home, 512, 2560);
    set_monster_idle(deer, sub_action_walking);
    state.timer = way + 540 + draw_scaled(600);
}

void lead_peasant(int16_t peasant, walker_state &state, const monster_list &)
{
    if (!has_run_out(state.timer))
        return;
    const int32_t way = stroll(peasant, state.home, 5120, 5120);
    state.timer = way + draw_scaled(300) - 60;
}

int32_t draw_coordinate(int32_t cells)
{
    const int32_t cell = game_random_below(cells - 1);
    return cell * world_one + draw_scaled(world_one - 1);
}

void lead_bird(int16_t bird, bird_state &state, const monster_list &)
{
    if (has_run_out(state.wing_timer)) {
        state.wing_timer = draw_scaled(30) + 90;
        set_monster_idle(bird, monsters[bird].sub_action == sub_action_gliding ? sub_action_walking : sub_action_gliding);
    }
    const world_vector3d &velocity = get_body(monsters[bird]).velocity;
    if (monsters[bird].action != action_moving || !(velocity.i || velocity.j || velocity.k))
        state.flight_timer = 0;
    if (!has_run_out(state.flight_timer))
        return;
    const int32_t x = draw_coordinate(loaded_mesh.columns);
    const int32_t y = draw_coordinate(loaded_mesh.rows);
    state.flight_timer = walk_to(bird, {x, y}) - 60;
}

} // namespace

const ambient_behaviour *find_ambient_behaviour(tag kind)
{
    const ambient_behaviour *found = std::ranges::find(behaviours, kind, &ambient_behaviour::kind);
    return found == std::end(behaviours) ? nullptr : found;
}

uint32_t run_chicken(int16_t action) { return lead_herd(action, lead_chicken); }
uint32_t run_deer(int16_t action) { return lead_herd(action, lead_deer); }
uint32_t run_peasant(int16_t action) { return lead_herd(action, lead_peasant); }
uint32_t run_soaring_bird(int16_t action) { return lead_herd(action, lead_bird); }

} // namespace vask
