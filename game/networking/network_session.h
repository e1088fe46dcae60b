// What all parts of a network game share: the transport, the phase that the game is in, and who is in it.
//
// Player 0 is the server: it decides all that the machines must agree on. Over a network module it is also
// the host; through the online service nobody hosts.
#pragma once

#include "networking/game_packets.h"
#include "networking/transport/transport.h"

#include <span>

namespace vask {

constexpr tag service_choice = "ten "_tag; // any other transport choice is a module's type
constexpr uint8_t server_player_id = host_player_id;

enum network_state : uint16_t {
    network_is_off,
    network_is_connected, // between two of the others
    network_is_gathering, // in the dialog before or after a game
    network_is_playing,
    network_is_closing,
    network_awaits_next_game,
};

// The session owns the transport. Its players are remembered until the next one opens.
void open_network_session(network_transport *transport, tag transport_choice);
void close_network_session();

network_transport *get_network_transport(); // null: there is no session
tag get_network_transport_choice();
network_state get_network_state();
void set_network_state(network_state state);
bool network_connection_is_lost();
void note_network_connection_lost();

// All false without a session.
bool is_network_game_server();
bool is_network_game_host();
bool is_service_game();

uint16_t get_local_network_player_id();
void send_network_packet(const network_packet &packet);
inline bool comes_from_server(const network_packet_header &packet) { return packet.sender == server_player_id; }

// The players' records as they came through the transport, and never otherwise: each machine builds its
// game from them, and nothing compares the results. Their order may differ from machine to machine.
std::span<const player_information> get_network_players();
const player_information *find_network_player(int32_t id);              // null: not in the game
bool add_network_player(uint16_t id, const player_information &record); // false: there already, or no room
void replace_network_player(uint16_t id, const player_information &record);
void remove_network_player(uint16_t id);

} // namespace vask
