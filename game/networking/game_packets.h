// The packets of a network game: their layouts, how they are built, and their way to and from the wire.
//
// What byte_swap_network_packet lets in from the wire is whole: it has its fixed part, its texts end
// inside it, and its command lies inside it. Handlers only have to ask who sent it.
#pragma once

#include "networking/game_description.h"
#include "networking/transport/transport_packets.h"
#include "simulation/match/commands.h"

namespace vask {

enum game_packet_type : uint16_t { // each has a row among the layouts, and one among the handlers in network_game.cpp
    packet_chat,
    packet_command,
    packet_configuration,
    packet_player_data_block,
    packet_start,
    packet_server_command,
    packet_game_description,
    packet_player_information,
    number_of_game_packet_types,
};

// In a packet's flags.
constexpr uint16_t packet_is_request = 0x1; // for the server
constexpr uint16_t packet_is_notice = 0x2;  // a line of chat that nobody has said

enum chat_audience : uint16_t { chat_to_team, chat_to_player, chat_to_everyone };

struct chat_speaker {
    char name[32];
    rgb_color color;
};

struct chat_packet { // the text follows
    network_packet_header header;
    chat_speaker speaker;
    uint16_t flags;
    uint16_t audience;
    uint16_t target; // the team's captain, or the player
    uint16_t unused;
};
static_assert(sizeof(chat_packet) == 56);

struct command_packet { // the command's payload follows, and is never turned
    network_packet_header header;
    command_header command;
};
static_assert(sizeof(command_packet) == 16);

struct configuration_packet {
    network_packet_header header;
    uint16_t flags;
    uint16_t item; // of the dialog in which the players are gathered
    uint32_t value;
};
static_assert(sizeof(configuration_packet) == 16);

struct player_data_block_packet { // data may follow; this game's blocks have none
    network_packet_header header;
    uint16_t player_id;
    uint16_t flags;
};
static_assert(sizeof(player_data_block_packet) == 12);

enum server_verb : uint16_t { start_clock_verb, stop_clock_verb };

struct server_command_packet {
    network_packet_header header;
    uint16_t verb;
};
static_assert(sizeof(server_command_packet) == 10);

struct player_information_packet { // the record follows, as on the wire
    network_packet_header header;
    uint16_t player_id;
    uint16_t unused;
    uint16_t data_size;
};
static_assert(sizeof(player_information_packet) == 14);

struct alignas(4) network_packet { // room for any
    network_packet_header header;
    uint8_t body[maximum_packet_size - sizeof(network_packet_header)];
};

template <class layout> const layout &read_packet(const network_packet_header &packet)
{
    return reinterpret_cast<const layout &>(packet);
}

// Building. The transport fills in the sender.
network_packet build_chat_packet(
    uint8_t destination, const chat_speaker &speaker, uint16_t flags, uint16_t audience, uint16_t target, const char *text);
network_packet build_command_packet(uint8_t destination, const command_header &command);
network_packet build_configuration_packet(uint8_t destination, uint16_t flags, uint16_t item, uint32_t value);
network_packet build_player_data_block_packet(uint8_t destination, uint16_t player_id, uint16_t flags);
network_packet build_start_packet(uint8_t destination);
network_packet build_server_command_packet(uint8_t destination, server_verb verb);
network_packet build_game_description_packet(uint8_t destination, const game_description &description);
network_packet build_player_information_packet(uint8_t destination, uint16_t player_id, const player_information &player);

// Reading.
const char *get_chat_packet_text(const chat_packet &packet);
void read_game_description_packet(const network_packet_header &packet, game_description &description); // keeps its password

// A player's record as it travels, in packets and as the transport's player data; it may lie at any address.
player_information write_player_record(player_information player);
player_information read_player_record(const void *data);

// The body alone. False: the packet is not whole, or of no known type.
bool byte_swap_network_packet(network_packet_header *packet, bool to_wire);

} // namespace vask
