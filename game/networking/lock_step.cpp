#include "networking/lock_step.h"

#include "cseries/system_services.h"
#include "cseries/text.h"
#include "networking/gathering.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/synchronization.h"
#include "shell/recording.h"
#include "simulation/presentation.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>
#include <deque>
#include <vector>

namespace vask {

namespace {

constexpr int32_t ticks_without_heartbeat = 3;

struct {
    bool clock_runs = false;
    uint32_t clock_start = 0; // milliseconds
    int32_t last_broadcast = 0;

    // After a stall more commands may come at once than the incoming queue holds.
    std::deque<std::vector<uint8_t>> backlog;
} lock_step;

command_header &get_command(network_packet &packet) { return reinterpret_cast<command_packet &>(packet).command; }

// The server.

int32_t get_server_clock()
{
    return static_cast<int32_t>((machine_tick_count() - lock_step.clock_start) * uint32_t{ticks_per_second} / 1000);
}

void broadcast_command(const command_header &command, uint8_t player)
{
    network_packet packet = build_command_packet(everyone_address, command);
    get_command(packet).player = player;
    get_command(packet).time = lock_step.last_broadcast = get_server_clock();
    send_network_packet(packet);
}

void idle_server_clock()
{
    if (lock_step.clock_runs && get_server_clock() - lock_step.last_broadcast > ticks_without_heartbeat)
        broadcast_command({sizeof(command_header), command_empty}, command_without_player);
}

void relay_command(const command_packet &packet)
{
    const command_header &command = packet.command;
    const bool is_own = comes_from_server(packet.header);
    if (!lock_step.clock_runs || (command.type == command_synchronization && !is_own))
        return;
    broadcast_command(command, is_own && command.type == command_player_quit ? command.player : packet.header.sender);
}

void run_server_clock(bool runs)
{
    lock_step.clock_runs = runs;
    lock_step.clock_start = machine_tick_count();
    lock_step.last_broadcast = 0;
}

// Every machine.

bool battle_takes_commands()
{
    return (get_network_state() == network_is_playing || network_game_is_starting()) && !(game_data->flags & game_has_no_world);
}

void send_command_packet(const command_header &command) { send_network_packet(build_command_packet(server_address, command)); }

void send_outgoing_commands()
{
    while (const command_header *command = dequeue_outgoing_command())
        send_command_packet(*command);
}

// On the wire a command names its player by his identifier, in the game by his index.
bool name_player_by_index(command_header &command)
{
    for (int16_t index = 0; index < players.high_water_count; ++index)
        if (const player *it = players.get(index); it && it->identifier == command.player) {
            command.player = static_cast<uint8_t>(index);
            return true;
        }
    return command.player == command_without_player;
}

// A world that has nothing left to run makes no more room, however long the command waits.
bool command_can_be_queued()
{
    return incoming_queue_room() > 0 || game_data->command_time - game_data->game_time <= game_data->reserve_ticks;
}

void queue_command(command_header &command)
{
    if (name_player_by_index(command)) {
        enqueue_incoming_command(&command);
        record_command(command);
    }
    game_data->command_time = std::max(game_data->command_time, command.time);
}

void queue_backlog()
{
    for (; !lock_step.backlog.empty() && command_can_be_queued(); lock_step.backlog.pop_front())
        queue_command(*reinterpret_cast<command_header *>(lock_step.backlog.front().data()));
}

} // namespace

void reset_lock_step() { lock_step = {}; }

void idle_lock_step()
{
    idle_server_clock();
    if (get_network_state() != network_is_playing || !battle_takes_commands())
        return;
    send_outgoing_commands();
    queue_backlog();
    // The server has finished, and its clock stands: a reserve that is waited for would never fill.
    if (server_awaits_synchronization() && game_data->command_time > game_data->game_time)
        game_data->waits_for_reserve = false;
}

void send_server_command(server_verb verb) { send_network_packet(build_server_command_packet(server_address, verb)); }

void handle_server_command(const network_packet_header &packet)
{
    if (!is_network_game_server())
        return;
    if (packet.type == packet_command)
        relay_command(read_packet<command_packet>(packet));
    else if (packet.type != packet_server_command)
        debug_break("Got a packet of type %d?\n", packet.type);
    else if (const uint16_t verb = read_packet<server_command_packet>(packet).verb; verb > stop_clock_verb)
        debug_break("Got a server command packet w/verb %d?\n", verb);
    else if (comes_from_server(packet))
        run_server_clock(verb == start_clock_verb);
}

void handle_command_packet(const network_packet_header &packet)
{
    if (!comes_from_server(packet) || !battle_takes_commands())
        return;
    network_packet copy = build_command_packet(packet.destination, read_packet<command_packet>(packet).command);
    if (lock_step.backlog.empty() && command_can_be_queued())
        queue_command(get_command(copy));
    else
        lock_step.backlog.emplace_back(copy.body, copy.body + get_command(copy).size);
}

void give_up_departed_player(const player_information &player)
{
    const std::string text = fill_text(get_network_message(network_message_player_left), {player.appearance.player_name});
    add_screen_message_text(false, NONE, text.c_str());
    if (!is_network_game_server())
        return;
    report_game_to_lobby();
    network_packet buffer;
    send_command_packet(*build_player_quit_command(&buffer, static_cast<int16_t>(player.identifier)));
}

} // namespace vask
