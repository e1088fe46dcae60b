#include "interface/tutorial_watcher.h"

#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/overhead_map.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/match/commands.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

struct {
    tutorial_watch watch;
    bool has_reported_success, reminds;
    int32_t next_reminder; // game time
} watcher;

void note_success()
{
    if (!watcher.has_reported_success)
        map_action_succeeded(find_map_action(watcher.watch.action));
    watcher.has_reported_success = true;
    watcher.reminds &= watcher.watch.reminds_after_success;
    if (watcher.watch.stops_after_success)
        watcher.watch.code = watch_nothing;
}

void note_miss()
{
    if (!watcher.reminds || game_data->game_time <= watcher.next_reminder)
        return;
    map_action_failed(find_map_action(watcher.watch.action));
    watcher.next_reminder =
        wrap_add(wrap_add(game_data->game_time, watcher.watch.period), game_random_below(watcher.watch.jitter));
}

bool judge(bool is_awaited)
{
    is_awaited ? note_success() : note_miss();
    return is_awaited;
}

// Input.

bool has_flag_between(const input_sample &sample, int32_t first, int32_t last)
{
    for (int32_t flag = first; flag <= last; ++flag)
        if (test_action_flag(sample, static_cast<int16_t>(flag)))
            return true;
    return false;
}

bool is_input(const input_sample &sample)
{
    return has_flag_between(sample, action_orbit_left, action_zoom_out) ||
        has_flag_between(sample, action_overhead_map_key, action_cancel_key) || sample.typed_key > key_f15;
}

// The camera's flags come in pairs, in the order of the codes.
bool is_awaited_input(const input_sample &sample, uint16_t code)
{
    if (code == watch_overhead_map_key)
        return test_action_flag(sample, action_overhead_map_key);
    const int32_t first = action_orbit_left + 2 * (code - watch_orbit);
    return has_flag_between(sample, first, first + 1);
}

// Commands.

bool is_awaited_order(command_reader &reader, uint16_t code)
{
    monster_order_payload payload;
    return read_command_data(reader, payload, command_codes_2_2) &&
        (code == watch_fighting ? payload.order == order_stop
                                : code <= watch_stand_ground && payload.order == code - watch_stop);
}

bool is_awaited_movement(command_reader &reader, uint16_t code)
{
    if (code == watch_movement || code == watch_fighting)
        return true;
    movement_payload payload;
    return read_command_data(reader, payload, command_codes_movement) && payload.options & movement_takes_formation &&
        (code == watch_any_formation || (code == watch_loose_line && payload.formation_type == formation_loose_line) ||
            (code == watch_vanguard && payload.formation_type == formation_vanguard));
}

bool is_awaited_attack(command_reader &reader, uint16_t code)
{
    if (code == watch_attack || code == watch_fighting)
        return true;
    attack_payload payload;
    if (!read_command_data(reader, payload, command_codes_2) || !(payload.options & attack_with_special_ability))
        return false;
    uint16_t attacker_count = 0, target_count = 0;
    const void *attackers = read_command_array(reader, attacker_count, sizeof(uint16_t), command_codes_2);
    const void *targets = read_command_array(reader, target_count, sizeof(uint16_t), command_codes_2);
    const size_t compared = std::min(attacker_count, target_count) * sizeof(uint16_t);
    const bool is_on_self = !compared || std::memcmp(attackers, targets, compared) == 0;
    return code == watch_special_attack || code == (is_on_self ? watch_special_attack_on_self : watch_special_attack_on_others);
}

// Reading turns a command's bytes round, so it is a copy that is read.
bool is_awaited_command(const command_header &command, uint16_t code)
{
    alignas(4) uint8_t copy[maximum_command_size];
    if (command.size > maximum_command_size)
        return false;
    command_reader reader;
    start_reading_command(reader, static_cast<command_header *>(std::memcpy(copy, &command, command.size)));
    switch (command.type) {
    case command_monster_order: return is_awaited_order(reader, code);
    case command_movement: return is_awaited_movement(reader, code);
    case command_attack: return is_awaited_attack(reader, code);
    case command_attack_location: return code == watch_attack_location;
    case command_pick_up: return code == watch_pick_up;
    default: return false;
    }
}

} // namespace

void initialize_sniffing_for_new_map() { watcher = {}; }
void dispose_sniffing_for_map() { watcher = {}; }

bool start_sniffing(const tutorial_watch &watch)
{
    if (watch.code == watch_overhead_map_is_shown)
        return overhead_map_shown();
    watcher = {.watch = watch, .reminds = true, .next_reminder = wrap_add(game_data->game_time, watch.first_delay)};
    return false;
}

void sniff_input_sample(input_sample &sample)
{
    const uint16_t code = watcher.watch.code;
    if (code >= watch_overhead_map_key && code <= watch_zoom && is_input(sample) && !judge(is_awaited_input(sample, code)))
        sample = {.typed_character = NONE, .typed_key = NONE};
}

bool sniff_command(const command_header &command)
{
    const uint16_t code = watcher.watch.code;
    return code < watch_stop || code > watch_any_formation || command.type <= command_synchronization ||
        judge(is_awaited_command(command, code));
}

} // namespace vask
