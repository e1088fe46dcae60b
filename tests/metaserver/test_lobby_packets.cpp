#include "metaserver/lobby_account.h"
#include "metaserver/lobby_records.h"
#include "metaserver/lobby_rooms.h"
#include "metaserver/metaserver_client.h"
#include "platform/clock.h"
#include "platform/settings.h"
#include "simulation/match/game_result.h"
#include "tests/support/lobby_server.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace vask;
using namespace lobby_wire;

namespace {

std::vector<uint8_t> to_bytes(const std::string &it) { return {it.begin(), it.end()}; }

std::string to_wire(metaserver_packet built)
{
    EXPECT_TRUE(byte_swap_metaserver_packet(built, true));
    return {built.begin(), built.end()};
}

metaserver_packet from_wire(const std::string &bytes)
{
    metaserver_packet received = to_bytes(bytes);
    EXPECT_TRUE(byte_swap_metaserver_packet(received, false));
    return received;
}

TEST(lobby_packets, are_sent_as_the_servers_read_them)
{
    const login_body login = {0, 1, 1, 0x01020304, 1, 2, "VASK", "date", "time", "ann", {7, 8}, 5};
    const auto field = [](const std::string &it, size_t size) { return it + zeros(size - it.size()); };
    game_result result = {1, 2, 3, 4, 5, 6, 7, 8};
    result.teams[15] = {9, 10, 11, 12, 13};
    result.players[15] = {14, 15, 16, 17, 18, 19, 20, 21};
    metaserver_packet players = build_game_players_packet(9);
    append_game_player(players, 0x0A0B0C0D);
    metaserver_packet rooms = start_metaserver_packet(kind_room_list), games = start_metaserver_packet(kind_game_list);
    append_room_entry(rooms, {1, 2, 3, 4, 5, 6});
    append_game_entry(games, {.game_id = 1, .address = 2, .port = 3, .verb = verb_update, .time_left = 4}, to_bytes("data"));
    const std::string hundred(100, 'x');

    const std::pair<metaserver_packet, std::string> cases[] = {
        {build_login_packet(login),
            packet(100,
                u16(0) + u16(1) + u32(1) + u32(0x01020304) + u16(1) + u16(2) + field("VASK", 32) + field("date", 32) +
                    field("time", 32) + field("ann", 32) + field("\7\10", 128) + u16(5) + u16(0))},
        {build_create_game_packet(3453, true, to_bytes("data")), packet(104, u16(3453) + u16(1) + "data")},
        {players, packet(111, u32(9) + u32(0x0A0B0C0D))},
        {build_game_score_packet(77, result),
            packet(112,
                u32(77) + u16(1) + u16(2) + u32(3) + u32(4) + u32(5) + u32(6) + u16(7) + u16(8) + zeros(15 * 12) + u16(9) +
                    u16(10) + u16(11) + u16(12) + u32(13) + zeros(15 * 28) + u16(14) + u16(15) + u32(16) + u32(17) + u32(18) +
                    u32(19) + u32(20) + u32(21))},
        {build_start_game_packet(600), packet(114, u32(600) + zeros(8))},
        {build_game_search_packet({{0xFFFF, 1, 2, 3, 4, 5, 6}, 99, "game", "map"}),
            packet(
                116, u16(0xFFFF) + u16(1) + u16(2) + u16(3) + u16(4) + u16(5) + u16(6) + u16(6) + text("game") + text("map"))},
        {build_player_info_texts_packet({hundred, hundred, hundred, hundred}),
            packet(122, text(hundred) + text(hundred) + text(hundred) + text(hundred))},
        {build_player_info_texts_packet({"a", std::string(500, 'x'), "b", "c"}),
            packet(122, text("a") + text(std::string(427, 'x')) + zeros(2))},
        {build_directed_data_packet(5, 1, to_bytes("hi")), packet(201, u32(5) + u32(1) + "hi")},
        {rooms, packet(0, u16(1) + u16(2) + u32(3) + u16(4) + u16(5) + u16(6) + zeros(10))},
        {games, packet(2, lobby_wire::game_entry(2, 1, 2, 3, "data", 4))},
        {build_message_packet(13), packet(3, u32(13) + text("The desired room is full!"))},
    };
    for (const auto &[built, wire] : cases) {
        EXPECT_EQ(to_wire(built), wire) << "kind " << number(wire, 2, 2);
        EXPECT_EQ(from_wire(wire), built) << "kind " << number(wire, 2, 2);
    }
}

TEST(lobby_packets, list_players_up_to_the_first_that_is_cut)
{
    const std::string first = lobby_wire::player_entry(2, 0x01020304, player_data("Ann", 1, 200), 7, 3, 4),
                      both = first + lobby_wire::player_entry(1, 9, "");
    for (size_t size = 0; size <= both.size(); ++size) {
        const metaserver_packet list = from_wire(packet(1, both.substr(0, size)));
        EXPECT_EQ(get_player_list_entry(list, 0).has_value(), size >= first.size()) << size;
        EXPECT_EQ(get_player_list_entry(list, 1).has_value(), size == both.size()) << size;
    }

    const metaserver_packet list = from_wire(packet(15, u32(12) + first));
    const listed_player ann = get_room_player_list_entry(list, 0).value();
    EXPECT_EQ(std::tuple(ann.room, ann.entry.verb, ann.entry.flags, ann.entry.player_id, ann.entry.extra, ann.entry.rank_icon),
        std::tuple(12, 2, 4, 0x01020304, 7, 3));
    metaserver_packet again = start_metaserver_packet(kind_buddies_online);
    append_room_player_entry(again, ann.room, ann.entry, ann.data);
    EXPECT_EQ(again, list);

    player_appearance looks;
    uint16_t state;
    ASSERT_TRUE(unpack_player_data(ann.data, looks, state));
    EXPECT_EQ(std::tuple(int16_t(looks.icon), state, looks.primary_color.red), std::tuple(-56, 1, 0x8080));
    EXPECT_EQ(pack_player_data(looks, state), to_bytes(player_data("Ann", 1, 200)));
    EXPECT_FALSE(unpack_player_data(ann.data.first(ann.data.size() - 1), looks, state));
    EXPECT_FALSE(unpack_player_data(to_bytes(player_data("Ann") + 'x'), looks, state));
    EXPECT_TRUE(unpack_player_data(to_bytes(player_data(std::string(60, 'n'))), looks, state));
    EXPECT_EQ(looks.player_name, std::string(31, 'n'));
}

TEST(lobby_packets, list_a_game_without_its_password)
{
    const std::string data = game{.name = "Duel", .checksum = 0xA1B2C3D4, .room = 3, .flags = 2, .players = 5}.data();
    const metaserver_packet list = from_wire(packet(2, lobby_wire::game_entry(2, 41, 0x7F000002, 3453, data, 0x00010078)));
    listed_game listed = get_game_list_entry(list, 0).value();
    game_description it;
    ASSERT_TRUE(unpack_game_description(listed, it));
    EXPECT_EQ(std::tuple(it.game_id, it.host_address, it.port, it.time_left, it.tag_checksum, it.player_count),
        std::tuple(41, 0x7F000002, 3453, 120, 0xA1B2C3D4, 5));
    EXPECT_EQ(std::tuple(it.parameters.map, it.parameters.time_limit, it.parameters.room), std::tuple("85gi"_tag, 18000, 3));
    EXPECT_EQ(std::string(it.name) + '/' + it.map_name + '/' + it.password, "Duel/A Far Map/a");
    while (!listed.data.empty()) {
        listed.data = listed.data.first(listed.data.size() - 1);
        EXPECT_FALSE(unpack_game_description(listed, it)) << listed.data.size();
    }
}

TEST(lobby_packets, give_a_players_information_within_its_record)
{
    const std::string wire = packet(17, player_info("ann", "Ann", text("a") + text("b") + text("") + text("d")));
    player_info_record info;
    ASSERT_TRUE(unpack_player_info(info, get_packet_body(from_wire(wire))));
    EXPECT_EQ(std::tuple(info.icon, info.results[35].points, info.results[35].rank, info.results[1].damage_taken,
                  info.ranked_orders, info.references[35].damage_taken.best),
        std::tuple(12, 135, 36, 2500, 35, 8000));
    EXPECT_EQ(get_player_info_texts(info), (player_info_texts{"a", "b", "", "d"}));
    EXPECT_EQ(to_wire(build_player_info_packet(info)), wire);

    const std::string long_text(300, 'x');
    const metaserver_packet flood =
        from_wire(packet(17, player_info(long_text, long_text, text(long_text) + text(long_text) + zeros(2))));
    ASSERT_TRUE(unpack_player_info(info, get_packet_body(flood)));
    EXPECT_EQ(std::tuple(strlen(info.login_name), get_player_info_texts(info)[1].size(), info.ranked_players),
        std::tuple(15, 128, 480));
    EXPECT_FALSE(unpack_player_info(info, get_packet_body(flood).first(flood.size() - 9)));
    metaserver_packet cut = to_bytes(packet(17, zeros(4355)));
    EXPECT_FALSE(byte_swap_metaserver_packet(cut, false));
}

TEST(lobby_packets, are_cut_from_the_stream_whole_or_not_at_all)
{
    network_queue queue;
    init_network_queue("test", queue, 20);
    metaserver_packet read;
    const std::string wire = packet(10, "hello");
    for (int round = 0; round < 20; ++round) // the header wraps at each place
        for (const char &byte : wire) {
            enqueue_network_queue_data(&byte, 1, queue);
            ASSERT_EQ(read_metaserver_packet(queue, read),
                &byte == &wire.back() ? packet_reading::taken : packet_reading::incomplete);
        }
    EXPECT_EQ(read, to_bytes(wire));
    for (const uint32_t length : {7u, 16384u, 0x80000008u}) {
        reset_network_queue(queue);
        enqueue_network_queue_data((u32(0xDEAD000A) + u32(length)).data(), 8, queue);
        EXPECT_EQ(read_metaserver_packet(queue, read), packet_reading::broken) << length;
    }
}

TEST(lobby_client, gives_up_a_server_that_takes_nothing_more)
{
    platform::use_stepped_clock(1000);
    initialize_network_modules();
    const lobby_server deaf; // never polled
    ASSERT_TRUE(metaserver_login(
        deaf.get_address().c_str(), [](metaserver_event, packet_bytes) {}, {"", 1, "", "", "", ""}, nullptr));
    const std::vector<uint8_t> data(16000);
    while (metaserver_is_connected() && platform::milliseconds() < 30000)
        send_room_data(data);
    EXPECT_FALSE(metaserver_is_connected());
    metaserver_logout();
}

TEST(lobby_account, answers_each_type_of_challenge)
{
    login_challenge challenge{};
    challenge[0] = 3;
    // 'a' ^ 3 = 0x62; then 0x62, 0x48, 0x62 are mixed.
    const login_challenge mixed = answer_login_challenge("a", challenge, 1);
    EXPECT_EQ(std::tuple(mixed[0], mixed[1], mixed[2]), std::tuple(0x62, 0x7B, 0x67));
    EXPECT_EQ(answer_login_challenge("ab", challenge, 0), (login_challenge{'a', 'b'}));
    EXPECT_EQ(answer_login_challenge("ab", challenge, 2), login_challenge{});
}

TEST(lobby_account, scrambles_with_a_key_that_only_the_user_can_read)
{
    std::string every_byte;
    for (int byte = 1; byte <= 255; ++byte)
        every_byte += char(byte);
    const std::string scrambled = scramble_password(every_byte.c_str());
    EXPECT_NE(scrambled, every_byte);
    EXPECT_EQ(unscramble_password(scrambled.c_str()), every_byte);
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(getenv("XDG_CONFIG_HOME") + std::string("/vask2/settings")).permissions(),
        perms::owner_read | perms::owner_write);
    platform::set_setting("lobby_password_key", "");
    EXPECT_EQ(unscramble_password(scrambled.c_str()), "");
}

TEST(lobby_rooms, follow_each_other_round_the_table)
{
    clear_room_table();
    EXPECT_EQ(next_room(NONE, 1), no_room);
    for (const int32_t index : {3, 7, 128, -1})
        set_room(index, {});
    EXPECT_EQ(std::tuple(count_rooms(), next_room(3, 1), next_room(7, 1), next_room(3, -1), next_room(NONE, 1)),
        std::tuple(2, 7, 3, 7, 3));
    remove_room(7);
    EXPECT_EQ(next_room(3, 1), 3);
    dispose_room_table();
}

} // namespace
