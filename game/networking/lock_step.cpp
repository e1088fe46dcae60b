#include "networking/lock_step.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "networking/network_game_hooks.h"
#include "networking/network_messages.h"
#include "networking/network_session.h"
#include "networking/synchronization.h"
#include "simulation/match/recording.h"
#include "simulation/presentation.h"
#include "simulation/units/unit_commands.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>
#include <vector>

namespace vask {

namespace {

constexpr int32_t ticks_without_heartbeat = 3;
constexpr uint32_t longest_silence = 5000, longest_step = 250; // milliseconds

using stored_commands = std::deque<std::vector<uint8_t>>;

struct {
    bool clock_runs = false;
    uint32_t clock_time = 0, clock_look = 0; // milliseconds: on the clock, and of the machine when that was brought up to date
    int32_t last_broadcast = 0;
    int32_t bytes_stamped = 0; // with that time

    // On the server, by player: what no machine could queue with the other commands of its tick.
    std::map<uint8_t, stored_commands> unstamped;
    uint8_t last_player = 0; // whose turn it was

    // After a stall more commands may come at once than the incoming queue holds.
    stored_commands backlog;
    uint32_t last_arrival = 0; // milliseconds
} lock_step;

command_header &get_command(network_packet &packet) { return reinterpret_cast<command_packet &>(packet).command; }

void store_command(stored_commands &commands, const command_header &command)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(&command);
    commands.emplace_back(bytes, bytes + command.size);
}

command_header &get_first(stored_commands &commands) { return *reinterpret_cast<command_header *>(commands.front().data()); }

// The server.

// While the server's machine hangs nobody can give an order. So the clock stands still then, or all would fight those
// ticks at once.
int32_t get_server_clock()
{
    const uint32_t now = machine_tick_count();
    lock_step.clock_time += std::min(now - std::exchange(lock_step.clock_look, now), longest_step);
    return static_cast<int32_t>(uint64_t{lock_step.clock_time} * ticks_per_second / 1000);
}

void broadcast_command(const command_header &command, uint8_t player)
{
    const int32_t time = get_server_clock();
    lock_step.bytes_stamped = (time == lock_step.last_broadcast ? lock_step.bytes_stamped : 0) + command.size;
    lock_step.last_broadcast = time;
    network_packet packet = build_command_packet(everyone_address, command);
    get_command(packet).player = player;
    get_command(packet).time = time;
    send_network_packet(packet);
}

bool tick_has_room_for(const command_header &command)
{
    return get_server_clock() != lock_step.last_broadcast || lock_step.bytes_stamped + command.size <= command_bytes_per_tick;
}

// One of each player in turn, so that nobody waits for all that another has sent.
void broadcast_unstamped_commands()
{
    auto &unstamped = lock_step.unstamped;
    while (!unstamped.empty()) {
        auto next = unstamped.upper_bound(lock_step.last_player);
        if (next == unstamped.end())
            next = unstamped.begin();
        auto &[player, commands] = *next;
        if (!tick_has_room_for(get_first(commands)))
            return;
        broadcast_command(get_first(commands), player);
        lock_step.last_player = player;
        commands.pop_front();
        if (commands.empty())
            unstamped.erase(next);
    }
}

void idle_server_clock()
{
    broadcast_unstamped_commands();
    if (lock_step.clock_runs && get_server_clock() - lock_step.last_broadcast > ticks_without_heartbeat)
        broadcast_command({sizeof(command_header), command_empty}, command_without_player);
}

void relay_command(const command_packet &packet)
{
    const command_header &command = packet.command;
    const bool is_own = comes_from_server(packet.header);
    if (!lock_step.clock_runs || (command.type == command_synchronization && !is_own))
        return;
    const uint8_t player = is_own && command.type == command_player_quit ? command.player : packet.header.sender;
    if (lock_step.unstamped.empty() && tick_has_room_for(command))
        broadcast_command(command, player);
    else
        store_command(lock_step.unstamped[player], command);
}

void run_server_clock(bool runs)
{
    lock_step.clock_runs = runs;
    lock_step.clock_time = 0;
    lock_step.clock_look = machine_tick_count();
    lock_step.last_broadcast = lock_step.bytes_stamped = 0;
    lock_step.unstamped.clear();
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
bool command_can_be_queued() { return incoming_queue_room() > 0 || game_data->command_time <= game_data->game_time; }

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
        queue_command(get_first(lock_step.backlog));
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
    // A reserve that is waited for would never fill when the server's clock stands, or when the queue is full.
    if ((server_awaits_synchronization() || !lock_step.backlog.empty()) && game_data->command_time > game_data->game_time)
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
        log_once(nullptr, NONE, "player %d sent the host a packet of kind %d, which means nothing to it", packet.sender,
            packet.type);
    else if (const uint16_t verb = read_packet<server_command_packet>(packet).verb; verb > stop_clock_verb)
        log_once(nullptr, NONE, "player %d sent the host the unknown command %d", packet.sender, verb);
    else if (comes_from_server(packet))
        run_server_clock(verb == start_clock_verb);
}

void handle_command_packet(const network_packet_header &packet)
{
    if (!comes_from_server(packet) || !battle_takes_commands())
        return;
    lock_step.last_arrival = machine_tick_count();
    network_packet copy = build_command_packet(packet.destination, read_packet<command_packet>(packet).command);
    if (lock_step.backlog.empty() && command_can_be_queued())
        queue_command(get_command(copy));
    else
        store_command(lock_step.backlog, get_command(copy));
}

bool server_is_silent()
{
    return !server_awaits_synchronization() && machine_tick_count() - lock_step.last_arrival > longest_silence;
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
