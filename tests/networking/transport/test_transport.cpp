#include "cseries/byte_swapping.h"
#include "definitions/loading_progress.h"
#include "definitions/progress_dialog.h"
#include "input/application.h"
#include "tests/support/transports.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>

using namespace vask;

namespace {

using lines = std::vector<std::string>;

struct transport : testing::Test, test_star {
    // One that has joined, and has read all that it was told.
    std::unique_ptr<raw_peer> join_raw()
    {
        auto peer = std::make_unique<raw_peer>(port);
        peer->send(wire_join("Raw"));
        settle();
        peer->receive();
        return peer;
    }
};

std::string wire_new_player(uint8_t receiver, uint16_t player, const std::string &name, const std::string &data = "data")
{
    return wire_packet(0x8003, receiver, 254, big_endian(player) + big_endian(receiver == player) + name + '\0' + data);
}

// ---- Playing

TEST_F(transport, sixteen_players_meet_in_order_and_hear_each_other_in_one_order)
{
    host(with_datagrams);
    for (int id = 1; id < 16; ++id)
        ASSERT_EQ(join("P" + std::to_string(id)).error_text, "");
    EXPECT_EQ(join("One too many").error_text, "can't connect -4994");
    machines.pop_back();
    run(40);

    for (int own_id = 0; test_machine & machine : machines) {
        lines expected;
        for (int id = 0; id < 16; ++id) {
            const std::string number = std::to_string(id), data = id ? " data" : " host";
            expected.push_back("joined " + number + (id ? " P" + number : " Host") + data);
            if (id == own_id)
                expected.push_back("changed " + number + data);
        }
        EXPECT_EQ(machine.take_heard(), expected);
        EXPECT_EQ(get_transport_local_player_id(*machine.transport), own_id++);
    }

    for (test_machine &machine : machines)
        machine.send(everyone_address, "hello");
    run();
    EXPECT_EQ(machines.front().heard.size(), 16u);
    for (const test_machine &machine : machines)
        EXPECT_EQ(machine.heard, machines.front().heard);
}

TEST_F(transport, packets_go_where_they_are_addressed_with_their_true_sender)
{
    test_machine &server = host(), &ann = join("Ann"), &bob = join("Bob");
    const auto raw = join_raw();
    ann.send(server_address, "a");
    ann.send(0, "b");
    ann.send(2, "c");
    ann.send(77, "nobody");
    run();
    raw->send(wire_packet(1, 255, 2, "forged"));
    run();
    server.send(1, "d");
    server.send(server_address, "e");
    run();
    EXPECT_EQ(server.heard, (lines{"1>254 a", "1>0 b", "3>255 forged", "0>254 e"}));
    EXPECT_EQ(ann.heard, (lines{"3>255 forged", "0>1 d"}));
    EXPECT_EQ(bob.heard, (lines{"1>2 c", "3>255 forged"}));
}

TEST_F(transport, the_host_speaks_these_bytes)
{
    test_machine &server = host(stream_only, "secret");
    send_transport_game_data(*server.transport, "map", 3);
    test_machine &ann = join("Ann", "secret", "ann!");
    raw_peer raw(port);
    raw.send(wire_join("Raw"));
    run();
    EXPECT_EQ(raw.receive(), "\x80\x04\x00\x18\x02\xFE\x00\x00password needed\0"s);

    raw.send(wire_join("Raw", "secret"));
    run();
    EXPECT_EQ(raw.receive(),
        wire_packet(0x8006, 2, 254, "map") + wire_new_player(2, 0, "Host", "host") + wire_new_player(2, 1, "Ann", "ann!") +
            wire_new_player(2, 2, "Raw") + wire_new_player(2, 2, "Raw"));

    send_transport_player_data(*ann.transport, 1, "new!");
    ann.send(everyone_address, "bye");
    remove(ann);
    run();
    EXPECT_EQ(raw.receive(),
        wire_new_player(2, 1, "Ann", "new!") + wire_packet(1, 255, 1, "bye") + wire_packet(0x8005, 2, 254, "\0\1"s));
}

TEST_F(transport, news_of_players_takes_a_pass_each_and_stays_ahead_of_the_packets_behind_it)
{
    test_machine &server = host();
    EXPECT_EQ(server.heard, lines{}); // its dialog is not open yet
    server.send(0, "behind");
    run(1);
    EXPECT_EQ(server.take_heard(), lines{"joined 0 Host host"});
    run(1);
    EXPECT_EQ(server.take_heard(), (lines{"changed 0 host", "0>0 behind"}));

    server.send(everyone_address, "round");
    run(1);
    EXPECT_EQ(server.heard, lines{});
    run(1);
    EXPECT_EQ(server.heard, lines{"0>255 round"});
}

TEST_F(transport, the_game_turns_bodies_and_drops_what_is_unfit)
{
    const transport_procedures turning = {.byte_swap = [](network_packet_header *packet, bool) {
        if (packet->type != 1 || packet->length < 10)
            return false;
        byte_swap_memory("test", packet + 1, 1, _2byte);
        return true;
    }};
    test_machine &server = host(stream_only, "", turning);
    const auto raw = join_raw();
    server.send(1, "ab");
    raw->send(wire_packet(1, 0, 0, "x") + wire_packet(1, 0, 0, "cd"));
    run();
    EXPECT_EQ(raw->receive(), wire_packet(1, 1, 0, "ba"));
    EXPECT_EQ(server.heard, lines{"1>0 dc"});
}

TEST_F(transport, the_game_decides_who_may_change_whose_data)
{
    const auto captain_one_only = [](uint16_t sender, uint16_t, const void *stored, void *data) {
        std::memcpy(data, stored, 1);
        return sender == 1;
    };
    host(stream_only, "", {.may_change_player_data = captain_one_only});
    test_machine &ann = join("Ann"), &bob = join("Bob");
    settle();
    send_transport_player_data(*ann.transport, 2, "ANN!");
    send_transport_player_data(*bob.transport, 2, "BOB!");
    run();
    EXPECT_EQ(bob.heard, lines{"changed 2 dNN!"});
}

// ---- Joining and leaving

TEST_F(transport, a_join_that_fails_says_why_at_once_and_disturbs_nobody)
{
    const auto check = [](const void *, uint16_t size, char *message) {
        std::strcpy(message, "other version");
        return size == 4;
    };
    test_machine &server = host(stream_only, "secret", {.check_player_data = check}), &ann = join("Ann", "secret");
    settle();
    const uint32_t start = platform::milliseconds();
    EXPECT_EQ(join("A").error_text, "password needed");
    EXPECT_EQ(join("B", "Secret").error_text, "wrong password");
    EXPECT_EQ(join("C", "secret", "longer").error_text, "other version");
    run();
    set_transport_max_players(*server.transport, 2);
    EXPECT_EQ(join("D", "secret").error_text, "can't connect -4994");
    set_transport_max_players(*server.transport, 16);
    set_transport_accepting(*server.transport, false);
    EXPECT_EQ(join("E", "secret").error_text, "can't connect -4994");
    EXPECT_LT(platform::milliseconds() - start, 100u);
    run();
    for (const test_machine &machine : machines)
        EXPECT_EQ(machine.heard, lines{});

    set_transport_accepting(*server.transport, true);
    set_transport_game_password(*server.transport, "");
    EXPECT_EQ(join("F", "anything").error_text, "");
    run();
    EXPECT_EQ(ann.heard, lines{"joined 5 F data"});
}

TEST_F(transport, a_game_with_datagram_ports_and_one_without_part_at_once)
{
    for (const test_mode host_mode : {stream_only, with_datagrams}) {
        test_machine &server = host(host_mode);
        raw_peer raw(port);
        raw.send(host_mode == stream_only ? "\x9C\x40"s : wire_join("Raw"));
        run();
        raw.receive();
        EXPECT_TRUE(raw.has_ended);
        EXPECT_EQ(get_transport_player_count(*server.transport), 1);
        machines.clear();
    }
}

TEST_F(transport, silence_ends_a_join_after_thirty_seconds_or_on_cancel)
{
    const platform::socket_handle silent = platform::open_listening_socket({platform::loopback_address});
    std::vector<int16_t> operations;
    int32_t bar = 0, cancel_at = 257;
    test_machine ann({.progress = [&](int16_t operation, const char *, int32_t value) {
        if (operation == progress_set_bar)
            bar = value;
        else if (operation != progress_poll)
            operations.push_back(operation);
        platform::step_clock(20);
        return operation == progress_poll && bar >= cancel_at;
    }});

    // With datagrams the connection itself waits, for the other side's port.
    for (const auto &[silent_mode, error] : {std::pair(stream_only, "no answer"), {with_datagrams, "can't connect -4994"}}) {
        const owned_config config = make_config(silent_mode, platform::get_local_address(silent).port);
        const auto join = [&] {
            operations.clear();
            return join_game_through_transport(*ann.transport, config.get(), {"Ann", "", "data", 4}, ann.error_text);
        };
        cancel_at = 257;
        const uint32_t start = platform::milliseconds();
        EXPECT_FALSE(join());
        EXPECT_EQ(ann.error_text, error);
        EXPECT_NEAR(platform::milliseconds() - start, 30000, 100);
        EXPECT_EQ(operations, (std::vector<int16_t>{progress_open_with_bar, progress_close}));
        EXPECT_EQ(bar, 255);

        cancel_at = 100;
        EXPECT_FALSE(join());
        EXPECT_EQ(ann.error_text, "cancelled");
        EXPECT_EQ(operations, (std::vector<int16_t>{progress_open_with_bar, progress_close}));
        EXPECT_EQ(bar, 100);
    }
}

TEST_F(transport, a_port_serves_one_host_and_is_free_again_when_he_closes)
{
    test_machine &server = host(with_datagrams);
    join("Ann");
    test_machine second;
    EXPECT_FALSE(host_game_through_transport(*second.transport, make_config(mode, port).get(), "", second.error_text));
    EXPECT_EQ(second.error_text, "can't listen -5000");
    EXPECT_FALSE(network_transport_is_hosting(*second.transport));
    remove(server);
    EXPECT_TRUE(host_game_through_transport(*second.transport, make_config(mode, port).get(), "", second.error_text));
}

TEST_F(transport, who_is_put_out_or_loses_the_host_hears_all_that_came_before_and_then_once_that_it_is_over)
{
    test_machine &server = host(), &ann = join("Ann"), &bob = join("Bob"), &eve = join("Eve");
    settle();
    server.send(1, "out with you");
    drop_transport_player(*server.transport, 1);
    run();
    EXPECT_EQ(ann.heard, (lines{"0>1 out with you", "disconnected"}));

    send_transport_game_data(*server.transport, "map", 3);
    server.send(everyone_address, "farewell");
    remove(server);
    for (int i = 0; i < 5; ++i)
        pump_window_messages(); // as while a map loads
    run();
    for (const test_machine *it : {&bob, &eve}) { // neither hears that the other has left
        EXPECT_EQ(it->heard, (lines{"left 1", "game map", "0>255 farewell", "disconnected"}));
        EXPECT_EQ(get_transport_player_count(*it->transport), 0);
    }
}

TEST_F(transport, a_leaving_players_last_packet_is_handled_though_the_host_only_pumped_meanwhile)
{
    test_machine &server = host(), &ann = join("Ann");
    settle();
    ann.send(0, "last");
    remove(ann);
    for (int i = 0; i < 5; ++i)
        pump_window_messages();
    run();
    EXPECT_EQ(server.heard, (lines{"1>0 last", "left 1"}));
}

TEST_F(transport, identifiers_stay_bytes_and_no_newcomer_inherits_half_a_packet)
{
    host();
    test_machine &ann = join("Ann");
    settle();
    for (int i = 0; i < 300; ++i) {
        const std::string id = std::to_string(2 + i % 252);
        {
            raw_peer raw(port);
            raw.send(wire_join("Raw") + wire_packet(1, 1, 0, "whole") + wire_packet(1, 1, 0, "half").substr(0, 10));
            run(4);
        }
        run(4);
        ASSERT_EQ(ann.take_heard(), (lines{"joined " + id + " Raw data", id + ">1 whole", "left " + id}));
    }
}

// ---- Strangers

TEST_F(transport, a_stream_cut_at_any_byte_gives_the_same_packets)
{
    test_machine &server = host(with_datagrams);
    settle();
    const std::string stream =
        "\x9C\x40" + wire_join("Raw") + wire_packet(1, 255, 0, "one") + wire_packet(0x8002, 254, 0, "map");
    for (size_t cut = 1; cut < stream.size(); ++cut) {
        raw_peer raw(port);
        raw.send(stream.substr(0, cut));
        run(4);
        raw.send(stream.substr(cut));
        run(6);
        const std::string id = std::to_string(cut);
        ASSERT_EQ(server.take_heard(), (lines{"joined " + id + " Raw data", id + ">255 one", "game map"}));
        platform::close_stream_socket(raw.socket, false);
        settle(4);
    }
}

TEST_F(transport, a_connection_that_has_not_been_let_in_hears_nothing_and_changes_nothing)
{
    test_machine &server = host(stream_only, "secret");
    raw_peer silent(port), refused(port), rude(port);
    refused.send(wire_join("Raw", "guess"));
    settle();
    refused.receive();
    rude.send(wire_packet(1, 255, 0, "noise"));
    test_machine &ann = join("Ann", "secret");
    server.send(everyone_address, "to all");
    server.send(1, "to the silent one");
    run();
    EXPECT_EQ(silent.receive() + refused.receive() + rude.receive(), "");
    EXPECT_TRUE(rude.has_ended);
    EXPECT_EQ(ann.heard, (lines{"joined 0 Host host", "joined 4 Ann data", "changed 4 data", "0>255 to all"}));
    settle();

    set_transport_accepting(*server.transport, false);
    silent.send(wire_join("Late", "secret"));
    refused.send(wire_packet(0x8002, 254, 0, "map"));
    run();
    EXPECT_EQ(silent.receive() + refused.receive(), "");
    EXPECT_TRUE(silent.has_ended);
    EXPECT_EQ(ann.heard, lines{});
}

TEST_F(transport, who_never_gets_in_gives_up_his_place_when_no_joiner_would_wait_longer)
{
    set_transport_max_players(*host(stream_only, "secret").transport, 4);
    test_machine &ann = join("Ann", "secret");
    raw_peer slow(port), refused(port);
    slow.send(wire_join("Raw").substr(0, 9));
    refused.send(wire_join("Raw", "guess"));
    settle();
    platform::step_clock(29000);
    EXPECT_EQ(join("Bob", "secret").error_text, "can't connect -4994");
    platform::step_clock(2000);
    run();
    join("Cid", "secret");
    join("Dan", "secret");
    run();
    EXPECT_EQ(ann.heard, (lines{"joined 4 Cid data", "joined 5 Dan data"}));
}

TEST_F(transport, a_players_bad_packet_changes_nothing_or_costs_him_the_connection)
{
    const struct {
        const char *what;
        std::string bytes;
        bool is_dropped;
    } cases[] = {
        {"length 7", "\0\1\0\7\xFF\0\0\0"s, true},
        {"length 4097", "\0\1\x10\1\xFF\0\0\0"s, true},
        {"second join", wire_join("Again")},
        {"short data change", wire_packet(0x8001, 254, 0, "x")},
        {"long data", wire_packet(0x8001, 254, 0, big_endian(2) + std::string(200, 'x'))},
        {"another's data", wire_packet(0x8001, 254, 0, big_endian(1) + "evil")},
        {"nobody's data", wire_packet(0x8001, 254, 0, big_endian(0xFFFF) + "evil")},
        {"long game data", wire_packet(0x8002, 254, 0, std::string(481, 'x'))},
        {"you are the host", wire_packet(0x8003, 1, 254, "\0\0\0\1Evil\0data"s)},
        {"removal, to all", wire_packet(0x8005, 255, 254, big_endian(1))},
        {"removal, to the server", wire_packet(0x8005, 254, 254, big_endian(0))},
        {"closed", wire_packet(0x8007, 0, 254)},
        {"unknown", wire_packet(0x8008, 254, 0) + wire_packet(0xFFFF, 255, 0)},
    };
    for (const auto &[what, bytes, is_dropped] : cases) {
        test_machine &server = host(), &ann = join("Ann");
        const auto raw = join_raw();
        raw->send(bytes);
        run();
        ann.send(everyone_address, "on");
        run();
        const lines expected = is_dropped ? lines{"left 2", "1>255 on"} : lines{"1>255 on"};
        EXPECT_EQ(server.heard, expected) << what;
        EXPECT_EQ(ann.heard, expected) << what;
        machines.clear();
    }
}

TEST_F(transport, a_damaged_join_request_lets_nobody_in)
{
    test_machine &server = host();
    settle();
    for (const std::string &body : {""s, "open"s, "Raw\0open"s, "Raw\0\0abc"s, "Raw\0\0"s + std::string(200, 'x')}) {
        raw_peer raw(port);
        raw.send(wire_packet(0x8000, 254, 0, body));
        run();
        EXPECT_EQ(raw.receive(), "");
        EXPECT_TRUE(raw.has_ended);
    }
    EXPECT_EQ(server.heard, lines{});
}

TEST_F(transport, a_client_speaks_these_bytes_and_believes_only_what_a_server_can_mean)
{
    const platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address});
    test_machine &ann = machines.emplace_back();
    const owned_config config(new_host_config(tcp_module_type, "x\tIPaddr=127.0.0.9\tIPport=1\t and a name too long",
        platform::loopback_address, platform::get_local_address(listener).port));
    ASSERT_TRUE(start_joining_game(*ann.transport, config.get(), {"Ann", "pw", "data", 4}, ann.error_text));
    raw_peer server(platform::accept_connection(listener));
    server.send(wire_new_player(1, 9, "Gone") + wire_packet(0x8005, 1, 254, big_endian(9)) + wire_new_player(1, 1, "Ann"));
    while (step_joining_game(*ann.transport, ann.error_text) == join_progress::waiting)
        platform::step_clock(100);
    EXPECT_EQ(server.receive(), "\x80\x00\x00\x13\xFE\x00\x00\x00"s + "Ann\0pw\0data"s);
    run();
    EXPECT_EQ(ann.take_heard(), (lines{"joined 9 Gone data", "left 9", "joined 1 Ann data"}));

    server.send(wire_packet(0x8003, 1, 254, "\0"s) + wire_packet(0x8003, 1, 254, "\0\2\0\0open"s) +
        wire_new_player(1, 2, "Bob", "short") + wire_new_player(1, 254, "Server") + wire_packet(0x8005, 1, 254) +
        wire_packet(0x8005, 1, 2, big_endian(1)) + wire_packet(0x8005, 1, 254, big_endian(7)) +
        wire_packet(0x8006, 1, 254, std::string(481, 'x')) + wire_packet(0x8002, 1, 254) +
        wire_packet(0x8004, 1, 254, "late\0"s) + wire_packet(0x8009, 1, 254));
    run(20);
    EXPECT_EQ(ann.heard, lines{});

    for (uint16_t id = 2; id < 20; ++id)
        server.send(wire_new_player(1, id, std::string(100, 'n')));
    run(30);
    char name[32];
    get_transport_player_name(*ann.transport, 16, name);
    EXPECT_EQ(name, std::string(31, 'n'));
    get_transport_player_name(*ann.transport, 17, name);
    EXPECT_STREQ(name, "<Unknown>");
    EXPECT_EQ(get_transport_player_id(*ann.transport, 15), 16);
    settle();

    server.send(wire_packet(0x8007, 1, 254)); // the game is closed
    run();
    EXPECT_EQ(ann.take_heard(), lines{"disconnected"});
    EXPECT_EQ(get_transport_player_id(*ann.transport, 0), no_player_id);

    server.send("\0\1\0\0\0\0\0\0"s);
    run();
    server.receive();
    EXPECT_TRUE(server.has_ended);
    EXPECT_EQ(ann.heard, lines{});
}

// ---- Full queues

TEST_F(transport, a_player_who_stops_reading_is_dropped_and_the_others_miss_nothing)
{
    int host_count = 0, count = 0, departures = 0;
    test_machine &server =
        host(stream_only, "", {.receive = [&](network_packet_header *packet) { host_count += packet->type == 1; }});
    const auto deaf = join_raw();
    join("Ann", "", "data", {.receive = [&](network_packet_header *packet) {
        count += packet->type == 1;
        departures += packet->type == status_player_left;
    }});
    int sent = 0;
    for (; sent < 20000 && departures == 0; ++sent) {
        server.send(everyone_address, std::string(4000, 'x'));
        run(1);
    }
    run();
    EXPECT_EQ(departures, 1);
    EXPECT_EQ(count, sent);
    EXPECT_EQ(host_count, sent);
}

TEST_F(transport, a_client_that_has_stalled_catches_up)
{
    test_machine &server = host(), &ann = join("Ann");
    settle();
    for (int i = 0; i < 500; ++i) {
        server.send(1, std::string(100, 'x'));
        idle_network_transport(*server.transport);
    }
    run();
    EXPECT_EQ(std::ranges::count(ann.heard, "0>1 " + std::string(100, 'x')), 500);
    EXPECT_EQ(ann.heard.size(), 500u);
}

TEST_F(transport, a_flood_drowns_nobody_but_its_sender)
{
    for (const std::string &packet : {wire_packet(1, 255, 0, std::string(3990, 'x')),
             wire_packet(1, 1, 0, std::string(3990, 'x')), wire_packet(0x8002, 254, 0, std::string(400, 'x'))}) {
        test_machine &server = host(), &ann = join("Ann");
        const auto raw = join_raw();
        for (int pass = 0; pass < 20; ++pass) {
            for (size_t i = 0; i < 16000 / packet.size(); ++i)
                raw->send(packet);
            server.send(everyone_address, std::string(500, 'h'));
            run(1);
        }
        run(100);
        for (const test_machine *const machine : {&server, &ann})
            EXPECT_EQ(std::ranges::count(machine->heard, "0>255 " + std::string(500, 'h')), 20);
        machines.clear();
    }
}

TEST_F(transport, a_flood_costs_its_sender_the_game_and_not_whom_it_is_for_though_he_is_busy)
{
    for (const uint8_t destination : {uint8_t{1}, everyone_address}) {
        test_machine &server = host(), &ann = join("Ann");
        const auto raw = join_raw();
        for (int pass = 0; pass < 3000; ++pass) {
            for (int i = 0; i < 3; ++i)
                raw->send(wire_packet(1, destination, 0, std::string(3990, 'x')));
            idle_network_transport(*server.transport);
            platform::step_clock(10);
        }
        server.send(1, "on");
        run(100);
        EXPECT_EQ(std::ranges::count(ann.heard, "0>1 on"), 1);
        EXPECT_EQ(std::ranges::count(server.heard, "left 2"), 1);
        machines.clear();
    }
}

TEST_F(transport, a_burst_of_news_delays_nobody_but_its_sender)
{
    for (const std::string &packet : {wire_packet(0x8002, 254, 0), wire_packet(0x8001, 254, 0, big_endian(2) + "data")}) {
        test_machine &server = host(), &ann = join("Ann");
        const auto raw = join_raw();
        std::string burst;
        while (burst.size() < 8000)
            burst += packet;
        raw->send(burst);
        run();
        ann.send(everyone_address, "on");
        run();
        for (const test_machine *const machine : {&server, &ann})
            EXPECT_EQ(std::ranges::count(machine->heard, "1>255 on"), 1);
        machines.clear();
    }
}

TEST_F(transport, who_has_no_room_for_his_own_packet_is_told_that_he_is_out)
{
    test_machine &server = host(), &ann = join("Ann");
    settle();
    for (test_machine *const machine : {&ann, &server}) {
        while (machine->send(server_address, std::string(1000, 'x'))) {
        }
        run();
        EXPECT_EQ(std::ranges::count(machine->heard, "disconnected"), 1);
    }
}

TEST_F(transport, the_game_may_put_out_the_player_whose_packet_it_is_handling)
{
    int count = 0;
    test_machine &server = host(stream_only, "", {.receive = [&](network_packet_header *packet) {
        if (packet->type == 1 && ++count)
            drop_transport_player(*machines.front().transport, packet->sender);
    }});
    join_raw()->send(wire_packet(1, 0, 0, "one") + wire_packet(1, 0, 0, "two"));
    run();
    EXPECT_EQ(count, 1);
    EXPECT_EQ(get_transport_player_count(*server.transport), 1);
}

} // namespace
