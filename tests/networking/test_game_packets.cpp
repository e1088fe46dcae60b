#include "networking/game_packets.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>

using namespace vask;
using namespace std::string_literals;

namespace {

std::string zeros(size_t count) { return std::string(count, 0); }

std::string get_body_on_wire(network_packet packet)
{
    EXPECT_TRUE(byte_swap_network_packet(&packet.header, true));
    return {reinterpret_cast<const char *>(packet.body), packet.header.length - sizeof(packet.header)};
}

bool receive(network_packet &packet, uint16_t type, const std::string &body)
{
    std::memset(&packet, 'x', sizeof(packet));
    packet.header = {type, static_cast<uint16_t>(sizeof(packet.header) + body.size())};
    body.copy(reinterpret_cast<char *>(packet.body), body.size());
    return byte_swap_network_packet(&packet.header, false);
}

const std::string parameters_on_wire = "\0\1\0\2\0\1\0\2\0\0\x46\x50"
                                       "85gi\0\3\0\x10\1\2\xFF\xFF\1\2\3\4\0\0\1\xC2"s +
    zeros(8) + "\0\5\0\0"s + zeros(512);

struct sample {
    network_packet packet;
    std::string body;
};

std::vector<sample> get_samples()
{
    const struct {
        command_header header;
        uint8_t payload[3];
    } command = {{11, 3, 7, 0x01020304}, {1, 2, 3}};
    const game_description game = {"Ford", "River", "secret",
        {1, 2, 0x10002, 18000, "85gi"_tag, 3, 16, 0x102, 0xFFFF, 0x01020304, 450, {}, 5}, 0x7F000001, 20, 3453, game_is_closed,
        9, 0x0A0B0C0D, 6, 3};
    const player_information player = {
        0xFFFF, 0, 1, 2, NONE, 3, 1, 0, 4, {}, {5, 6, "Ann\0junk", "Reds", {1, 2, 3, 0}, {4, 5, 6, 0}}};
    return {
        {build_chat_packet(0, {"Ann", {1, 2, 3, 0}}, packet_is_request, chat_to_player, 4, "hi"),
            "Ann" + zeros(29) + "\0\1\0\2\0\3\0\0\0\1\0\1\0\4\0\0hi\0"s},
        {build_command_packet(254, command.header), "\0\x0B\3\7\1\2\3\4\1\2\3"s},
        {build_configuration_packet(0, packet_is_request, 11, 0x01020304), "\0\1\0\x0B\1\2\3\4"s},
        {build_player_data_block_packet(0, 3, packet_is_request), "\0\3\0\1"s},
        {build_start_packet(255), ""},
        {build_server_command_packet(254, stop_clock_verb), "\0\1"s},
        {build_game_description_packet(255, game),
            parameters_on_wire + "\x0A\x0B\x0C\x0D\0\0\0\6\0\0\0\0\0\x12\3\0Ford\0River\0"s},
        {build_player_information_packet(255, 3, player),
            "\0\3\0\0\0\x7C\xFF\xFF\0\0\0\1\0\2\xFF\xFF\xFF\xFF\0\0\0\3\0\0\0\1\0\0\0\0\0\0\0\4"s + zeros(12) + "\0\5\0\6Ann"s +
                zeros(29) + "Reds" + zeros(28) + "\0\1\0\2\0\3\0\0\0\4\0\5\0\6\0\0"s},
    };
}

TEST(game_packets, each_is_these_bytes_comes_back_as_it_was_and_is_refused_when_cut)
{
    uint16_t type = 0;
    for (const auto &[packet, body] : get_samples()) {
        SCOPED_TRACE(type);
        EXPECT_EQ(packet.header.type, type);
        EXPECT_EQ(get_body_on_wire(packet), body);
        network_packet received;
        ASSERT_TRUE(receive(received, type, body));
        EXPECT_EQ(std::memcmp(received.body, packet.body, body.size()), 0);
        for (size_t length = 0; length < body.size(); ++length)
            EXPECT_FALSE(receive(received, type, body.substr(0, length))) << length;
        ++type;
    }
    network_packet received;
    EXPECT_FALSE(receive(received, type, zeros(1000)));
    EXPECT_FALSE(receive(received, packet_player_data_block, zeros(4 + 513)));
    EXPECT_FALSE(receive(received, packet_command, "\0\4\0\0\0\0\0\0"s)); // shorter than its own header
}

TEST(game_packets, a_description_keeps_the_own_password_and_cuts_long_names)
{
    network_packet packet;
    ASSERT_TRUE(receive(packet, packet_game_description,
        parameters_on_wire + zeros(16) + std::string(40, 'n') + '\0' + std::string(90, 'm') + '\0'));
    game_description game = {.password = "mine", .port = 1};
    read_game_description_packet(packet.header, game);
    EXPECT_EQ(game.name, std::string(31, 'n'));
    EXPECT_EQ(game.map_name, std::string(63, 'm'));
    EXPECT_STREQ(game.password, "mine");
    EXPECT_EQ(game.port, 0);
    EXPECT_TRUE(game_description_is_valid(game));
    for (uint16_t new_game_parameters::*field : {&new_game_parameters::net_game_type, &new_game_parameters::difficulty}) {
        game_description damaged = game;
        damaged.parameters.*field = 14;
        EXPECT_FALSE(game_description_is_valid(damaged));
    }
}

} // namespace
