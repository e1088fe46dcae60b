#include "networking/game_packets.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr size_t header_size = sizeof(network_packet_header);
constexpr size_t maximum_block_data_size = 512;
constexpr int32_t maximum_chat_length = 255;

struct game_description_packet { // the names of the game and of its map follow
    network_packet_header header;
    new_game_parameters parameters;
    uint32_t tag_checksum, lobby_value, unused_572;
    uint16_t flags;
    uint8_t player_count, unused_579;
};
static_assert(sizeof(game_description_packet) == 580);

void append_network_packet_data(network_packet &packet, const void *data, size_t size)
{
    std::memcpy(packet.body + (packet.header.length - header_size), data, size);
    packet.header.length = static_cast<uint16_t>(packet.header.length + size);
}

void append_text(network_packet &packet, const char *text, int32_t maximum_length)
{
    append_network_packet_data(packet, text, static_cast<size_t>(bounded_strlen(text, maximum_length)));
    append_network_packet_data(packet, "", 1);
}

template <class layout>
network_packet start_network_packet(uint8_t destination, game_packet_type type, const layout &fixed_part)
{
    network_packet packet;
    std::memcpy(&packet, &fixed_part, sizeof(layout));
    packet.header = {type, sizeof(layout), destination, 0, 0};
    return packet;
}

// What lies behind the fixed parts.

bool is_anything(network_packet_header &, std::span<const uint8_t>) { return true; }

template <int count> bool has_texts(network_packet_header &, std::span<const uint8_t> rest)
{
    return std::ranges::count(rest, 0) >= count;
}

bool is_command(network_packet_header &packet, std::span<const uint8_t> rest)
{
    return command_is_valid(
        &read_packet<command_packet>(packet).command, static_cast<int32_t>(sizeof(command_header) + rest.size()));
}

bool is_block(network_packet_header &, std::span<const uint8_t> rest) { return rest.size() <= maximum_block_data_size; }

bool is_record(network_packet_header &packet, std::span<const uint8_t> rest)
{
    return rest.size() == sizeof(player_information) && read_packet<player_information_packet>(packet).data_size == rest.size();
}

// clang-format off
constexpr int16_t chat_codes[] = {_begin_bs_array, 1, 40, _begin_bs_array, 8, _2byte, _end_bs_array, _end_bs_array};
constexpr int16_t command_codes[] = {_begin_bs_array, 1, 8, _2byte, 2, _4byte, _end_bs_array};
constexpr int16_t configuration_codes[] = {_begin_bs_array, 1, 8, _2byte, _2byte, _4byte, _end_bs_array};
constexpr int16_t block_codes[] = {_begin_bs_array, 1, 8, _2byte, _2byte, _end_bs_array};
constexpr int16_t start_codes[] = {_begin_bs_array, 1, 8, _end_bs_array};
constexpr int16_t server_command_codes[] = {_begin_bs_array, 1, 8, _2byte, _end_bs_array};
constexpr int16_t description_codes[] = {_begin_bs_array, 1, 564, _4byte, _4byte, _4byte, _2byte, 2, _end_bs_array};
constexpr int16_t information_codes[] = {_begin_bs_array, 1, 8, _2byte, _2byte, _2byte, _end_bs_array};

const struct {
    registered_byte_swap_definition fixed_part;
    bool (*is_whole)(network_packet_header &packet, std::span<const uint8_t> rest);
} layouts[number_of_game_packet_types] = {
    {{"chat packet", sizeof(chat_packet), chat_codes}, has_texts<1>},
    {{"command packet", sizeof(command_packet), command_codes}, is_command},
    {{"configuration packet", sizeof(configuration_packet), configuration_codes}, is_anything},
    {{"player data block packet", sizeof(player_data_block_packet), block_codes}, is_block},
    {{"start packet", header_size, start_codes}, is_anything},
    {{"server command packet", sizeof(server_command_packet), server_command_codes}, is_anything},
    {{"game description packet", sizeof(game_description_packet), description_codes}, has_texts<2>},
    {{"player information packet", sizeof(player_information_packet), information_codes}, is_record},
};
// clang-format on

} // namespace

network_packet build_chat_packet(
    uint8_t destination, const chat_speaker &speaker, uint16_t flags, uint16_t audience, uint16_t target, const char *text)
{
    network_packet packet =
        start_network_packet(destination, packet_chat, chat_packet{{}, speaker, flags, audience, target, 0});
    append_text(packet, text, maximum_chat_length);
    return packet;
}

network_packet build_command_packet(uint8_t destination, const command_header &command)
{
    network_packet packet = start_network_packet(destination, packet_command, network_packet_header{});
    append_network_packet_data(packet, &command, static_cast<size_t>(command.size));
    return packet;
}

network_packet build_configuration_packet(uint8_t destination, uint16_t flags, uint16_t item, uint32_t value)
{
    return start_network_packet(destination, packet_configuration, configuration_packet{{}, flags, item, value});
}

network_packet build_player_data_block_packet(uint8_t destination, uint16_t player_id, uint16_t flags)
{
    return start_network_packet(destination, packet_player_data_block, player_data_block_packet{{}, player_id, flags});
}

network_packet build_start_packet(uint8_t destination)
{
    return start_network_packet(destination, packet_start, network_packet_header{});
}

network_packet build_server_command_packet(uint8_t destination, server_verb verb)
{
    return start_network_packet(destination, packet_server_command, server_command_packet{{}, verb});
}

network_packet build_game_description_packet(uint8_t destination, const game_description &game)
{
    const auto flags = static_cast<uint16_t>(game.flags | (game.password[0] ? game_has_password : 0));
    network_packet packet = start_network_packet(destination, packet_game_description,
        game_description_packet{{}, game.parameters, game.tag_checksum, game.lobby_value, 0, flags, game.player_count, 0});
    append_text(packet, game.name, sizeof(game.name) - 1);
    append_text(packet, game.map_name, sizeof(game.map_name) - 1);
    return packet;
}

network_packet build_player_information_packet(uint8_t destination, uint16_t player_id, const player_information &player)
{
    network_packet packet = start_network_packet(
        destination, packet_player_information, player_information_packet{{}, player_id, 0, sizeof(player)});
    const player_information record = write_player_record(player);
    append_network_packet_data(packet, &record, sizeof(record));
    return packet;
}

const char *get_chat_packet_text(const chat_packet &packet) { return reinterpret_cast<const char *>(&packet + 1); }

void read_game_description_packet(const network_packet_header &packet, game_description &description)
{
    const auto &sent = read_packet<game_description_packet>(packet);
    game_description read = {.parameters = sent.parameters,
        .flags = sent.flags,
        .tag_checksum = sent.tag_checksum,
        .lobby_value = sent.lobby_value,
        .player_count = sent.player_count};
    const char *name = reinterpret_cast<const char *>(&sent + 1);
    copy_text(read.name, name);
    copy_text(read.map_name, name + std::strlen(name) + 1);
    copy_text(read.password, description.password);
    description = read;
}

player_information write_player_record(player_information player)
{
    clean_player_names(player.appearance);
    byte_swap_player_information(player);
    return player;
}

player_information read_player_record(const void *data)
{
    player_information player;
    std::memcpy(&player, data, sizeof(player));
    return write_player_record(player); // the same turn, back
}

bool byte_swap_network_packet(network_packet_header *packet, bool to_wire)
{
    if (packet->type >= number_of_game_packet_types || packet->length < layouts[packet->type].fixed_part.size)
        return false;
    const auto &[fixed_part, is_whole] = layouts[packet->type];
    byte_swap_data(fixed_part, packet);
    if (packet->type == packet_game_description)
        byte_swap_new_game_parameters(reinterpret_cast<game_description_packet *>(packet)->parameters);
    const auto *bytes = reinterpret_cast<const uint8_t *>(packet);
    return to_wire || is_whole(*packet, {bytes + fixed_part.size, bytes + packet->length});
}

} // namespace vask
