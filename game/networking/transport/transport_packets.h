// What all packets of a network game begin with, and the status packets in which the transport tells the
// local game who came and went.
//
// Today's programs don't call get_game_data_status_payload.
#pragma once

#include <cstdint>

namespace vask {

constexpr int32_t maximum_packet_size = 4096;
constexpr int16_t maximum_transport_players = 16;
constexpr uint16_t maximum_player_data_size = 128;
constexpr uint16_t maximum_game_data_size = 480;

constexpr uint16_t host_player_id = 0;
constexpr uint16_t last_player_id = 253;
constexpr uint8_t server_address = 254;   // the host's transport
constexpr uint8_t everyone_address = 255; // the sender too
constexpr uint16_t no_player_id = 0xFFFF;

constexpr uint16_t library_packet_bit = 0x8000; // in a type: the transport's own

struct network_packet_header { // big-endian on the wire
    uint16_t type;
    uint16_t length;     // with the header
    uint8_t destination; // a player, or one of the two addresses
    uint8_t sender;      // set by the transport, and true whatever a client sent
    uint16_t reserved;
};
static_assert(sizeof(network_packet_header) == 8);

// Status packets never travel. They come in host order, from server_address.
enum transport_status_type : uint16_t {
    status_player_joined = 0x8000, // a joiner hears of itself twice: this, then status_player_data_changed
    status_player_left = 0x8001,
    status_disconnected = 0x8002,
    status_player_data_changed = 0x8003,
    status_game_data = 0x8004,
};

struct player_joined_status { // the player's data follows
    network_packet_header header;
    char name[32];
    uint16_t player_id;
};
static_assert(sizeof(player_joined_status) == 42);

struct player_left_status {
    network_packet_header header;
    uint16_t player_id;
};

struct player_data_status { // the player's data follows
    network_packet_header header;
    uint16_t player_id;
    uint16_t data_size;
};

struct game_data_status { // the data follows
    network_packet_header header;
    uint16_t data_size;
};

// The data behind a status packet, as its sender gave it. It is not aligned: copy it out.
const void *get_player_joined_status_payload(const network_packet_header *status, uint16_t &size);
const void *get_player_data_status_payload(const network_packet_header *status, uint16_t &size);
const void *get_game_data_status_payload(const network_packet_header *status, uint16_t &size);

} // namespace vask
