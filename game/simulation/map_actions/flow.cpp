// Actions that lead a scenario on: locks, goals, the pages of its text, its tutorial and its music.

#include "simulation/map_actions/procedure_parameters.h"
#include "simulation/match/flags.h"
#include "simulation/presentation.h"

namespace vask {

namespace {

// A lock's keys are actions: each is on while its trigger succeeds.

constexpr int16_t maximum_keys = 8;
using key_list = value_list<uint16_t, maximum_keys>;

struct lock_state {
    static constexpr tag name = "#sta"_tag;
    key_list keys, activations, deactivations;
    uint16_t is_on[maximum_keys];
    int16_t accepted_count; // of keys that were on at the last change that took place
    uint8_t flags;
    uint8_t unused;

    bool is_sound() const
    {
        return keys.is_sound() && keys.count > 0 && activations.count == deactivations.count &&
            (activations.is_empty() || activations.count == keys.count);
    }
};
static_assert(sizeof(lock_state) == 74);

bool create_lock(int16_t action, lock_state &state)
{
    state = {.accepted_count = NONE, .flags = has_parameter(action, "reqs"_tag)};
    const auto read = [&](tag name, key_list &list) {
        list.count = get_map_action_parameter_values(action, name, parameter_action, list.values, maximum_keys);
    };
    read("keys"_tag, state.keys);
    read("acti"_tag, state.activations);
    read("deac"_tag, state.deactivations);
    if (state.keys.is_empty())
        return give_up(action, "no keys found");
    return state.is_sound() ||
        give_up(action, "activation count != deactivation count, or they don't equal 0 or number of keys");
}

// How many are on.
int16_t turn_keys(int16_t action, lock_state &state)
{
    bool is_on[maximum_keys] = {};
    for (int16_t i = 0; i < state.keys.count; ++i) {
        const int16_t key = find_map_action(state.keys[i]);
        if (key == NONE)
            trace_map_action_error(action, "action identifier missing!");
        is_on[i] = trigger_map_action(key) & result_succeeded;
    }
    for (int16_t i = 0; i < state.keys.count; ++i) {
        const key_list &transitions = is_on[i] ? state.activations : state.deactivations;
        if (is_on[i] != (state.is_on[i] != 0) && !transitions.is_empty() && find_map_action(transitions[i]) != NONE) {
            trigger_map_action(find_map_action(transitions[i]));
            trace_map_action(action, "changing state of lock %d to %d", i, is_on[i]);
        }
        state.is_on[i] = is_on[i];
    }
    return static_cast<int16_t>(std::ranges::count(is_on, true));
}

// The parameter named by the number holds what happens then, and what may prevent it. False: nothing happened.
bool change_lock(int16_t action, int16_t old_count, int16_t count)
{
    const char digit[] = {static_cast<char>('0' + count), 0};
    const identifier_list transition = read_action_list(action, string_to_tag(digit));
    if (transition.is_empty())
        return false;
    if (const int16_t inhibition = transition.count > 1 ? find_map_action(transition[1]) : int16_t{NONE}; inhibition != NONE) {
        const uint32_t result = trigger_map_action(inhibition);
        trace_map_action(action, "trigger of inhibition %d returned 0x%x", inhibition, result);
        if (result & result_succeeded)
            return false;
    }
    if (find_map_action(transition[0]) == NONE)
        return give_up(action, "no state transition action found?");
    trigger_map_action(find_map_action(transition[0]));
    trace_map_action(action, "key count changed from %d to %d, triggered '%s'", old_count, count, digit);
    return true;
}

} // namespace

uint32_t run_lock(int16_t action)
{
    const map_action_handle self(action);
    lock_state state;
    if (!read_state(action, state) && !create_lock(action, state))
        return give_up(action, "no keys found for lock!");
    const int16_t count = turn_keys(action, state);
    if (self.exists() && count != state.accepted_count && change_lock(action, state.accepted_count, count))
        state.accepted_count = count;
    if (self.exists())
        write_state(action, state);
    return 0;
}

uint32_t run_goal(int16_t action)
{
    const std::optional<int32_t> team = read_integer(action, "team"_tag);
    const std::optional<world_point2d> first = read_point(action, "poly"_tag, 0), second = read_point(action, "poly"_tag, 1);
    if (!team || *team != static_cast<int16_t>(*team) || !second)
        return give_up(action, "missing team or goal line");
    const world_point2d corners[] = {*first, *second};
    set_team_goal_rectangle(static_cast<int16_t>(*team), std::size(corners), corners);
    return 0;
}

uint32_t run_mission_page(int16_t action)
{
    if (has_flag(action, "adva"_tag))
        turn_map_description_page(true);
    return result_succeeded;
}

uint32_t run_tutorial_watch(int16_t action)
{
    constexpr int32_t usual_patience = 150; // ticks
    const std::optional<int32_t> code = read_integer(action, "case"_tag);
    if (!code)
        return give_up(action, "missing test case");
    tutorial_watch watch{.stops_after_success = !has_parameter(action, "nclr"_tag),
        .reminds_after_success = has_parameter(action, "keep"_tag),
        .action = map_actions[action].identifier,
        .code = static_cast<uint16_t>(*code),
        .first_delay = read_integer(action, "inde"_tag).value_or(usual_patience),
        .period = usual_patience};
    if (count_values(action, "time"_tag, parameter_integer) == 2) {
        watch.period = *read_integer(action, "time"_tag, 0);
        watch.jitter = *read_integer(action, "time"_tag, 1);
    }
    return succeeds_if(start_sniffing(watch));
}

uint32_t run_music(int16_t action)
{
    constexpr int16_t fade_ticks = 90;
    if (has_parameter(action, "faou"_tag))
        stop_cd_audio(fade_ticks);
    if (const std::optional<int32_t> track = read_integer(action, "trak"_tag)) {
        const bool fades_in = has_parameter(action, "fain"_tag);
        play_cd_track(
            static_cast<int16_t>(*track), has_parameter(action, "repe"_tag), fades_in, fades_in ? fade_ticks : int16_t{0});
    }
    return result_succeeded;
}

} // namespace vask
