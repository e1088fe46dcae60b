// A gate: models through which waves of units arrive, each as soon as the ground there is clear. A wave
// is an action that lists units. Two gates that name each other swap those who stand in them, and who
// arrives there finds a place beside the others.

#include "simulation/effects/model_effects.h"
#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_data.h"
#include "simulation/world/markers.h"
#include "simulation/world/model_animations.h"
#include "simulation/world/models.h"

namespace vask {

namespace {

constexpr int16_t maximum_gate_models = 5, maximum_waves = 16, maximum_travellers = 32;
constexpr int32_t active_look = 4; // permutations above a model's own

struct wave { // actions; NONE
    int16_t units;
    int16_t arrival;     // activated when it has come or gone
    int16_t destination; // gate
};

struct wave_queue {
    wave waves[maximum_waves];
    uint16_t count;

    bool is_full() const { return count == maximum_waves; }
    void add(const wave &it)
    {
        if (!is_full())
            waves[count++] = it;
    }
    wave take_first()
    {
        const wave first = waves[0];
        std::copy(waves + 1, waves + count--, waves);
        return first;
    }
};

enum gate_activity : uint16_t { gate_is_idle, gate_brings_in, gate_sends_out };
constexpr const char *gate_activity_names[] = {"idle", "teleporting in", "teleporting out"};

struct gate_state {
    static constexpr tag name = "#glo"_tag;
    int16_t action;
    uint16_t unused;
    world_point2d centre;
    world_distance radius;
    uint16_t activity;
    uint16_t unused_2;
    uint32_t wants_exchange;
    uint32_t start_time, duration; // of the activity
    uint32_t model_count;
    int16_t models[maximum_gate_models], permutations[maximum_gate_models];
    int16_t start_action; // triggered when a wave begins to come
    wave_queue travelling, arrived;
    int16_t next_gate;
    uint32_t centres_gate_on_bounds, centres_waves_on_bounds; // instead of on the average

    bool is_sound() const
    {
        return is_script_point(centre) && model_count <= maximum_gate_models && travelling.count <= maximum_waves &&
            arrived.count <= maximum_waves &&
            (activity == gate_is_idle || (activity <= gate_sends_out && travelling.count > 0));
    }
};
static_assert(sizeof(gate_state) == 264);

struct circle {
    world_point2d centre;
    world_distance radius;
};

circle enclose(std::span<const world_point2d> points, bool centres_on_bounds) // at least one
{
    world_point2d lowest = points[0], highest = points[0];
    int64_t sum_x = 0, sum_y = 0;
    for (const world_point2d &it : points) {
        lowest = {std::min(lowest.x, it.x), std::min(lowest.y, it.y)};
        highest = {std::max(highest.x, it.x), std::max(highest.y, it.y)};
        sum_x += it.x;
        sum_y += it.y;
    }
    if (centres_on_bounds)
        return {
            {(lowest.x + highest.x) / 2, (lowest.y + highest.y) / 2}, std::max(highest.x - lowest.x, highest.y - lowest.y) / 2};
    const world_point2d centre{
        static_cast<int32_t>(sum_x / std::ssize(points)), static_cast<int32_t>(sum_y / std::ssize(points))};
    return {centre, std::max({centre.x - lowest.x, centre.y - lowest.y, highest.x - centre.x, highest.y - centre.y})};
}

bool find_gate_models(int16_t action, gate_state &gate)
{
    value_list<world_point2d, maximum_gate_models> centres;
    const auto add = [&](int16_t index) {
        if (!models.get(index) || gate.model_count == maximum_gate_models)
            return;
        gate.models[gate.model_count] = index;
        gate.permutations[gate.model_count++] = models[index].permutation;
        get_model_center(index, &centres.values[centres.count++]);
    };
    for (uint16_t identifier : read_identifiers(action, "mode"_tag, parameter_model, maximum_gate_models))
        add(find_model(identifier));
    for (uint16_t identifier : read_identifiers(action, "anim"_tag, parameter_model_animation, maximum_gate_models))
        if (const model_animation *animation = model_animations.get(find_model_animation(identifier)))
            add(animation->model);
    if (centres.is_empty())
        return false;
    const circle around = enclose(centres, gate.centres_gate_on_bounds);
    gate.centre = read_point(action, "cent"_tag).value_or(around.centre);
    gate.radius = read_distance(action, "radi"_tag).value_or(around.radius);
    return true;
}

bool create_gate(int16_t action, gate_state &gate)
{
    gate = {.action = action,
        .start_action = read_action(action, "strt"_tag),
        .next_gate = read_action(action, "next"_tag),
        .centres_gate_on_bounds = has_flag(action, "knce"_tag),
        .centres_waves_on_bounds = has_flag(action, "wace"_tag)};
    if (!find_gate_models(action, gate))
        return give_up(action, "no models!");
    const identifier_list waves = read_action_list(action, "wave"_tag);
    const bool starts_with_exchange = has_flag(action, "_out"_tag);
    if (waves.is_empty() && !starts_with_exchange)
        return give_up(action, "nothing to bring in!");
    const std::optional<int32_t> duration = read_seconds_as_ticks(action, "dura"_tag);
    if (!duration)
        return give_up(action, "no duration");

    gate.duration = static_cast<uint32_t>(std::max(*duration, 0));
    gate.wants_exchange = starts_with_exchange || gate.next_gate != NONE;
    for (int16_t i = 0; i < waves.count; ++i)
        if (const int16_t units = find_map_action(waves[i]); units != NONE)
            (gate.next_gate == NONE ? gate.travelling : gate.arrived).add({units, read_action(action, "acow"_tag, i), NONE});
    trace_map_action(action, "initialized");
    return true;
}

identifier_list find_units_in_gate(const gate_state &gate)
{
    identifier_list found;
    for (int16_t index = 0; index < monsters.high_water_count && found.count < maximum_travellers; ++index)
        if (const monster *it = monsters.get(index); it && !(get_body(monsters[index]).flags & object_is_hidden))
            if (is_within(get_position(*it), gate.centre, gate.radius))
                found.add(it->identifier);
    return found;
}

void change_look(const gate_state &gate, int32_t look, uint32_t ticks)
{
    for (uint32_t i = 0; i < gate.model_count; ++i)
        new_model_effect(gate.models[i], NONE,
            {.duration = static_cast<int16_t>(std::min<uint32_t>(ticks, INT16_MAX)),
                .final_permutation = gate.permutations[i] + look});
}

// Where the unit is, or will appear. None: it is dead, or there is no such marker.
std::optional<world_point2d> locate(const marker_data *marker)
{
    if (marker && marker->instance == NONE)
        return limit_point(without_height(marker->location));
    const monster *unit = marker ? monsters.get(marker->instance, marker->instance_identifier) : nullptr;
    return unit ? std::optional{get_position(*unit)} : std::nullopt;
}

// As high above the ground as it was.
world_point3d shift_over_ground(const world_point3d &location, const world_point2d &shift)
{
    const world_point2d place = limit_point(without_height(location));
    world_point3d shifted = place_on_ground(place + shift);
    shifted.z += limit_distance(location.z) - place_on_ground(place).z;
    return shifted;
}

// Men who are put into each other could hardly move.
void bring_to_gate(int16_t unit, world_point3d place)
{
    if (somebody_stands_at(without_height(place)))
        place = place_on_ground(find_free_place_near(without_height(place), 0));
    relocate_unit(unit, place);
}

// The wave keeps its shape. True: somebody comes.
bool bring_in_wave(const gate_state &gate, const identifier_list &units)
{
    value_list<world_point2d, maximum_listed_things> places;
    for (uint16_t identifier : units)
        if (const std::optional<world_point2d> place = locate(find_marker(marker_unit, identifier)))
            places.add(*place);
    if (places.is_empty())
        return false;
    const world_point2d shift = gate.centre - enclose(places, gate.centres_waves_on_bounds).centre;
    identifier_list coming;
    for (uint16_t identifier : units) {
        marker_data *marker = find_marker(marker_unit, identifier);
        if (!locate(marker))
            continue;
        if (marker->instance == NONE)
            marker->location = shift_over_ground(marker->location, shift);
        else
            bring_to_gate(marker->instance, shift_over_ground(get_body(monsters[marker->instance]).location, shift));
        coming.add(identifier);
    }
    bool somebody_comes = false;
    for (uint16_t identifier : coming) // all have their places: none of them is in another's way
        somebody_comes |= bring_in_monster(identifier, transition_with_light) != NONE;
    return somebody_comes;
}

bool send_out_wave(const identifier_list &units)
{
    for (uint16_t identifier : units)
        teleport_out_monster(identifier, transition_with_light);
    for (int16_t unit : find_units(units))
        monsters[unit].flags |= monster_stops; // or it would walk back when it has arrived
    return !units.is_empty();
}

void begin(gate_state &gate, gate_activity activity)
{
    gate.activity = activity;
    gate.start_time = static_cast<uint32_t>(game_data->game_time);
    trace_map_action(gate.action, "state set to: %s", gate_activity_names[activity]);
    if (activity == gate_is_idle)
        return change_look(gate, 0, 1);
    const int16_t first = gate.travelling.waves[0].units;
    const identifier_list units = read_identifiers(first, "subj"_tag, parameter_monster);
    if (activity == gate_brings_in && units.is_empty())
        trace_map_action_error(
            gate.action, map_actions.get(first) ? "wave has no monsters!" : "wave didn't have a subj field!");
    if (activity == gate_brings_in ? bring_in_wave(gate, units) : send_out_wave(units))
        change_look(gate, active_look, gate.duration);
}

// The action of a wave that has arrived now lists those who leave.
void queue_departure(gate_state &gate, const identifier_list &units)
{
    wave leaving = gate.arrived.take_first();
    write_identifiers(leaving.units, "subj"_tag, parameter_monster, units);
    leaving.destination = gate.next_gate;
    gate.travelling.add(leaving);
}

void exchange_with_next_gate(gate_state &gate)
{
    const auto is_ready = [](const gate_state &it) {
        return it.activity == gate_is_idle && it.arrived.count && !it.travelling.is_full();
    };
    gate_state other;
    if (!read_state(gate.next_gate, other) || !is_ready(gate) || !is_ready(other))
        return;
    const identifier_list here = find_units_in_gate(gate), there = find_units_in_gate(other);
    if (here.is_empty() && there.is_empty())
        return;
    queue_departure(gate, here);
    queue_departure(other, there);
    begin(gate, gate_sends_out);
    begin(other, gate_sends_out);
    write_state(gate.next_gate, other);
}

bool hand_over(const wave &it)
{
    gate_state destination;
    if (!read_state(it.destination, destination) || destination.travelling.is_full())
        return false;
    destination.travelling.add(it);
    return write_state(it.destination, destination);
}

void finish_activity(gate_state &gate)
{
    const wave done = gate.travelling.take_first();
    activate_map_action(done.arrival);
    if (gate.activity == gate_brings_in || !hand_over(done))
        gate.arrived.add(done);
    gate.wants_exchange = gate.activity == gate_brings_in && gate.next_gate != NONE;
    begin(gate, gate_is_idle);
}

} // namespace

uint32_t run_gate(int16_t action)
{
    gate_state gate;
    if (!read_state(action, gate) && !create_gate(action, gate))
        return give_up(action, "unable to initialize globals!", result_deactivates);
    uint32_t result = 0;
    bool wave_begins = false;
    if (gate.activity != gate_is_idle) {
        if (static_cast<uint32_t>(game_data->game_time) - gate.start_time > gate.duration)
            finish_activity(gate);
    } else if (gate.wants_exchange) {
        exchange_with_next_gate(gate);
    } else if (!gate.travelling.count) {
        trace_map_action(action, "no more waves to bring in (success)");
        if (gate.next_gate == NONE)
            result = result_succeeded | result_deactivates;
    } else if (gate.next_gate != NONE || find_units_in_gate(gate).is_empty()) {
        begin(gate, gate_brings_in);
        wave_begins = true;
    }
    write_state(action, gate);
    if (wave_begins)
        trigger_map_action(gate.start_action);
    return result;
}

} // namespace vask
