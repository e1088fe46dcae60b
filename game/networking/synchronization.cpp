#include "networking/synchronization.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/progress_dialog.h"
#include "networking/lock_step.h"
#include "networking/network_game_hooks.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/transport/transport_members.h"
#include "platform/clock.h"

#include <bitset>
#include <utility>
#include <vector>

namespace vask {

namespace {

constexpr uint32_t longest_wait = 180000, longest_wait_for_answers = 120000, wait_without_dialog = 1000,
                   pause_between_passes = 5; // milliseconds

using player_set = std::bitset<last_player_id + 1>; // by identifier: places in the list shift when one leaves

struct {
    bool start_has_come = false;
    player_set has_answered; // on the server
    player_set was_relayed;
    bool is_starting = false, start_failed = false;
    std::vector<player_information> departed;
} meeting;

const player_information *find_missing_player(const player_set &present)
{
    for (const player_information &player : get_network_players())
        if (!present[static_cast<size_t>(player.identifier)])
            return &player;
    return nullptr;
}

// The waits of one meeting, under one progress dialog.
class waiting_room {
public:
    explicit waiting_room(network_message title) : text(get_network_message(title)) {}
    waiting_room(const waiting_room &) = delete;
    ~waiting_room()
    {
        if (is_shown)
            handle_progress_dialog(progress_close, nullptr, 0);
    }

    template <class condition> bool wait_until(condition is_over, uint32_t limit = longest_wait)
    {
        for (const uint32_t start = machine_tick_count(); !is_over();) {
            const uint32_t waited = machine_tick_count() - start;
            if (network_connection_is_lost() || waited >= limit || pause(waited))
                return false;
            idle_network_game();
        }
        return true;
    }

    void set_text(const std::string &new_text)
    {
        if (std::exchange(text, new_text) != new_text && is_shown)
            handle_progress_dialog(progress_set_text, text.c_str(), 0);
    }

private:
    std::string text;
    bool is_shown = false;

    bool pause(uint32_t waited) // true: cancelled
    {
        if (is_shown)
            return handle_progress_dialog(progress_poll, nullptr, 0);
        platform::sleep_milliseconds(pause_between_passes);
        is_shown = waited > wait_without_dialog;
        if (is_shown)
            handle_progress_dialog(progress_open, text.c_str(), 0);
        return false;
    }
};

void send_player_data_block(bool to_server, uint16_t player_id)
{
    send_network_packet(build_player_data_block_packet(
        to_server ? server_player_id : everyone_address, player_id, to_server ? packet_is_request : 0));
}

void drop_missing_players()
{
    const std::vector<player_information> players(get_network_players().begin(), get_network_players().end());
    for (const player_information &player : players)
        if (!meeting.has_answered[static_cast<size_t>(player.identifier)])
            drop_transport_player(*get_network_transport(), static_cast<uint16_t>(player.identifier));
}

// One player who hangs must not keep the others from their game: the host goes on without him.
bool collect_and_relay_blocks(waiting_room &room)
{
    const auto all_have_answered = [&] {
        const player_information *missing = find_missing_player(meeting.has_answered);
        if (missing)
            room.set_text(fill_text(get_network_message(network_message_waiting_for), {missing->appearance.player_name}));
        return !missing;
    };
    while (!room.wait_until(all_have_answered, longest_wait_for_answers)) {
        if (network_connection_is_lost() || !is_network_game_host() || !meeting.has_answered[server_player_id])
            return false;
        drop_missing_players();
    }
    // First for those who left meanwhile, as a machine may still list them: behind the last player's the phase is over.
    for (const player_information &player : meeting.departed)
        send_player_data_block(false, static_cast<uint16_t>(player.identifier));
    for (const player_information &player : get_network_players())
        send_player_data_block(false, static_cast<uint16_t>(player.identifier));
    return true;
}

bool run_network_synchronization(network_message title)
{
    if (!get_network_transport())
        return false;
    meeting.has_answered.reset();
    meeting.was_relayed.reset();
    if (is_network_game_server())
        send_network_packet(build_start_packet(everyone_address));

    waiting_room room(title);
    if (!room.wait_until([] { return meeting.start_has_come; })) // it may have come before this machine was ready
        return false;
    meeting.start_has_come = false;
    send_player_data_block(true, get_local_network_player_id());
    if (is_network_game_server() && !collect_and_relay_blocks(room))
        return false;
    return room.wait_until([] { return !find_missing_player(meeting.was_relayed); });
}

void process_departed_players()
{
    for (const player_information &player : std::exchange(meeting.departed, {}))
        give_up_departed_player(player);
}

} // namespace

void reset_network_synchronization() { meeting = {}; }

bool synchronize_network_game_start()
{
    reset_lock_step();
    meeting.is_starting = true;
    meeting.start_failed = !run_network_synchronization(network_message_starting);
    meeting.is_starting = false;
    set_network_state(network_is_playing);
    if (!meeting.start_failed && is_network_game_server())
        send_server_command(start_clock_verb);
    process_departed_players();
    return !meeting.start_failed;
}

bool synchronize_network_game_end()
{
    if (is_network_game_server())
        send_server_command(stop_clock_verb);
    if (!run_network_synchronization(network_message_ending)) {
        log_message(nullptr, NONE, "not all players came back from the battle");
        return false;
    }
    set_network_state(network_is_connected);
    return true;
}

bool network_game_is_starting() { return meeting.is_starting; }
bool server_awaits_synchronization() { return meeting.start_has_come; }
bool network_game_start_failed() { return meeting.start_failed; }

void handle_start_packet(const network_packet_header &packet) { meeting.start_has_come |= comes_from_server(packet); }

void handle_player_data_packet(const network_packet_header &packet)
{
    const auto &block = read_packet<player_data_block_packet>(packet);
    if (block.player_id > last_player_id)
        return;
    if (!(block.flags & packet_is_request) && comes_from_server(packet)) {
        meeting.was_relayed.set(block.player_id);
        if (!find_missing_player(meeting.was_relayed)) // what lies behind is for the next phase
            end_transport_delivery(*get_network_transport());
    }
    if (block.flags & packet_is_request && block.player_id == packet.sender)
        meeting.has_answered.set(block.player_id);
}

void note_departure_during_start(const player_information &player) { meeting.departed.push_back(player); }

} // namespace vask
