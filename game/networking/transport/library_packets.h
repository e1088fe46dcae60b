// Library packets: those that the transports themselves send each other, and what either side does on getting one.
//
// Only the server takes the first three, and it forwards none; a client takes the others only from the server.
//
// Today's programs don't call send_game_data_packet.
#pragma once

#include "networking/transport/transport_packets.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace vask {

struct network_transport;

enum library_packet_type : uint16_t {
    library_join_request = 0x8000,        // name, password, player data
    library_player_data_changed = 0x8001, // u16 player, player data
    library_game_data = 0x8002,           // game data
    library_new_player = 0x8003,          // u16 player, u16 flags, name, player data
    library_join_refused = 0x8004,        // reason
    library_player_removed = 0x8005,      // u16 player
    library_server_game_data = 0x8006,    // game data
    library_game_closed = 0x8007,
};

// Room for any packet, aligned for any record. What does not fit when it is built is cut off.
struct alignas(8) packet_buffer {
    network_packet_header header;
    uint8_t body[maximum_packet_size - sizeof(network_packet_header)];

    packet_buffer() {} // to be read into
    packet_buffer(uint16_t type, uint8_t destination) : header{type, sizeof(header), destination} {}

    packet_buffer &add_bytes(std::span<const uint8_t> bytes);
    packet_buffer &add_number(uint16_t number);
    packet_buffer &add_text(std::string_view text); // with its end
};

// False: unfit to be sent or delivered. From the wire, the header's length must be that of the bytes read.
bool byte_swap_transport_packet(network_transport &transport, packet_buffer &packet, bool to_wire);

// Packets in host order; a damaged one, or one that is not for that side, changes nothing.
void handle_server_library_packet(network_transport &transport, const packet_buffer &packet);
void handle_client_library_packet(network_transport &transport, const packet_buffer &packet);

void send_join_request(network_transport &transport, const char *name, const char *password, std::span<const uint8_t> data);
void send_player_data_packet(network_transport &transport, uint16_t player_id, std::span<const uint8_t> data);
void send_game_data_packet(network_transport &transport, std::span<const uint8_t> data);

// What the server, or a service in its place, tells one player about another. In host order.
packet_buffer make_new_player_packet(uint16_t receiver, uint16_t player_id, const char *name, std::span<const uint8_t> data);
packet_buffer make_player_removed_packet(uint16_t receiver, uint16_t player_id);

} // namespace vask
