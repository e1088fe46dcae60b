// Whole battles between processes: on bad lines, with players who stall, leave and lie.

#include "tests/multiplayer/party.h"

#include "definitions/string_definitions.h"
#include "interface/map_description.h"
#include "interface/quit_dialog.h"
#include "networking/transport/transport_members.h"
#include "screens/film_dialogs.h"
#include "screens/player_list.h"
#include "screens/post_game_table.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/match/flags.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/game_result.h"
#include "simulation/presentation.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "tag_files/local_tags.h"

using namespace vask;
using namespace std::string_literals;

namespace {

// Carries one connection to the host, each piece 100 to 160 ms late.
class slow_line {
public:
    explicit slow_line(uint16_t host_port) : to_port(host_port) {}
    uint16_t get_port() const { return platform::get_local_address(listener).port; }

    void carry(uint32_t now)
    {
        if (!ends[0] && (ends[0] = platform::accept_connection(listener))) {
            ends[1] = platform::open_stream_socket();
            platform::connect_socket(ends[1], {platform::loopback_address, to_port});
        }
        for (int from = 0; from < 2 && ends[0]; ++from) {
            char bytes[4096];
            if (const platform::transfer got = platform::receive_bytes(ends[from], bytes, sizeof(bytes));
                got.status == platform::transfer_status::done)
                on_the_way[from].push_back({now + 100 + static_cast<uint32_t>(dice() % 60), {bytes, got.size}});
            for (auto &pieces = on_the_way[from]; !pieces.empty() && pieces.front().first <= now; pieces.pop_front())
                platform::send_bytes(ends[1 - from], pieces.front().second.data(), pieces.front().second.size());
        }
    }

private:
    uint16_t to_port;
    platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address, 0}), ends[2];
    std::deque<std::pair<uint32_t, std::string>> on_the_way[2];
    std::minstd_rand dice;
};

struct network_battles : party_test {
    void replay_films()
    {
        for (game_machine &machine : machines)
            machine.ask([] {
                quit_game();
                commander::begin(commander::last_tick);
                game_machine::routine = nullptr;
            });
        for (game_machine &machine : machines) {
            EXPECT_TRUE(wait_for(machine, after_game) && press(machine, leave_button));
            machine.ask([] {
                game_machine::routine = commander::play;
                game_machine::errand = [] {
                    if (open_recording_for_playback(find_last_recording(), *get_game_setup()))
                        set_next_game_state(game_state_playing);
                };
            });
        }
    }

    template <int16_t type> static void make_contest(game_description &game)
    {
        game.parameters.net_game_type = type;
        game.parameters.time_limit = 1200;
    }

    bool wait_for_tick(game_machine &machine, int32_t tick)
    {
        return run_until([&] { return machine.ask([=] { return is_in_battle() && game_data->game_time >= tick; }); }, 60000);
    }

    static ptrdiff_t count_serving_veterans(game_machine &machine)
    {
        return machine.ask([] {
            int16_t count;
            const monster_initializer *veterans = get_monster_initializers(&count);
            return std::count_if(veterans, veterans + count, [](const monster_initializer &it) { return it.is_used; });
        });
    }

    void begin_without_the_third() // who doesn't answer the start
    {
        gather(3, make_endless);
        for (game_machine &machine : machines)
            machine.ask([] { commander::begin(100); });
        ASSERT_TRUE(get_ready());
        machines[2].stalls_until = UINT32_MAX;
        ASSERT_TRUE(press(host(), start_button));
        run_for(5000);
    }

    void go_on_to_next_game(uint32_t limit)
    {
        for (game_machine &machine : machines)
            ASSERT_TRUE(wait_for(machine, after_game, limit));
        ASSERT_TRUE(go_on());
    }

    // Past the transport, straight into the connection to the host.
    void send_raw(game_machine &machine, uint16_t type, uint8_t destination, const std::string &body)
    {
        struct {
            char bytes[2100];
            size_t size;
        } raw = {{}, 8 + body.size()};
        (std::string{char(type >> 8), char(type), char(raw.size >> 8), char(raw.size), char(destination), 0, 0, 0} + body)
            .copy(raw.bytes, raw.size);
        machine.ask([=] {
            for (int descriptor = 4; descriptor < 32; ++descriptor)
                send(descriptor, raw.bytes, raw.size, MSG_NOSIGNAL);
        });
    }

    void send_forged(game_machine &machine, network_packet packet, size_t cut = 0)
    {
        byte_swap_network_packet(&packet.header, true);
        const size_t size = packet.header.length - sizeof(packet.header);
        send_raw(machine, packet.header.type, packet.header.destination,
            {reinterpret_cast<const char *>(packet.body), size - std::min(cut, size)});
    }

    // All that the third machine has no right to say, to everybody who might listen.
    void send_all_forgeries()
    {
        game_machine &liar = machines[2];
        game_description game = liar.ask([] { return get_network_game_description(); });
        game.parameters.random_seed = 1;
        player_information victim = liar.ask([] { return *find_network_player(1); }),
                           self = liar.ask([] { return *find_network_player(2); }), other_self = self;
        victim.is_ready = !victim.is_ready;
        self.captain_identifier = 0;
        other_self.flags |= player_is_spectator;
        other_self.lobby_player = 7;
        const struct {
            command_header header;
            uint8_t payload[12];
        } false_seed = {{20, command_synchronization, 0, 0}, {0, 0, 0, 0, 1, 2, 3, 4}};
        for (const uint8_t to : {uint8_t{0}, uint8_t{1}, server_address, everyone_address}) {
            for (const network_packet &packet : {build_chat_packet(to, {"P0"}, 0, chat_to_everyone, 0, "lie"),
                     build_command_packet(to, false_seed.header), build_configuration_packet(to, 0, remote_start_item, 0),
                     build_configuration_packet(to, 0, remote_leave_item, 0),
                     build_configuration_packet(to, packet_is_request, remote_start_item, 0),
                     build_configuration_packet(to, packet_is_request, remote_leave_item, 0),
                     build_configuration_packet(to, packet_is_request, remote_team_item, 2),
                     build_player_data_block_packet(to, 1, packet_is_request), build_player_data_block_packet(to, 0xFFFF, 0),
                     build_start_packet(to), build_server_command_packet(to, stop_clock_verb),
                     build_game_description_packet(to, game), build_player_information_packet(to, 1, victim)}) {
                send_forged(liar, packet);
                send_forged(liar, packet, 1);
            }
            if (to != server_address)
                send_forged(liar, build_command_packet(to, {8, command_player_quit, 1, 1 << 30}));
            send_forged(liar, build_chat_packet(to, {"P0"}, packet_is_request, chat_to_everyone, 0, "no end"), 1);
            send_raw(liar, packet_command, to, "\x07\xFF\3\2\0\0\0\0"s);
            send_raw(liar, 8, to, "unknown");
        }
        for (const player_information &record : {victim, self, other_self})
            liar.ask([=] {
                const player_information sent = write_player_record(record);
                send_transport_player_data(*get_network_transport(), static_cast<uint16_t>(record.identifier), &sent);
            });
        run_for(3000); // the host takes them no faster
    }
};

TEST_F(network_battles, a_slow_line_a_stall_and_a_host_who_looks_away_keep_all_worlds_and_their_films_in_step)
{
    gather(2, [](game_description &game) {
        make_endless(game);
        game.parameters.options |= option_host_watches;
    });
    slow_line line(port);
    each_millisecond = [&] { line.carry(now); };
    add_player(nullptr, line.get_port());
    machines[1].ask([] { set_game_preference(preference_reduced_gore, true); });
    ASSERT_TRUE(start(2000));
    ASSERT_TRUE(wait_for_tick(host(), 300));
    EXPECT_EQ(host().ask([] { return get_local_team_index(); }), NONE);
    host().ask([] { set_application_inactive(true); });

    // More comes meanwhile than its queue of commands holds.
    machines[1].stalls_until = now + 10000;
    for (int32_t i = 0; i < 100; ++i, run_for(100))
        machines[2].ask([] {
            const int16_t units[80] = {};
            issue_monster_order(issued_by_player, {}, std::min<int16_t>(80, maximum_commanded_monsters), units);
            issue_monster_order(issued_by_player, {}, std::min<int16_t>(80, maximum_commanded_monsters), units);
        });
    expect_in_step({1, 2}, 70000);

    const uint32_t checksum = finish(host(), 0);
    host().ask([] { set_application_inactive(false); });
    each_millisecond = nullptr;
    replay_films();
    for (game_machine &machine : machines)
        EXPECT_EQ(finish(machine, 80000), checksum);
}

TEST_F(network_battles, more_orders_at_once_than_a_machine_can_queue_reach_all_worlds)
{
    gather(8, make_endless);
    ASSERT_TRUE(start(900) && wait_for_tick(host(), 100));
    host().stalls_until = now + 10000;
    for (int32_t second = 0; second < 10; ++second, run_for(1000))
        for (size_t number = 1; number < 7; ++number)
            machines[number].ask([] {
                const int16_t units[40] = {};
                const world_point2d goal{};
                for (int i = 0; i < 2; ++i)
                    issue_movement_command(issued_by_player, {}, 40, units, 1, &goal);
            });
    const std::string largest = "\x08\0\0\0\0\0\0\0"s + std::string(2040, '\0');
    for (int i = 0; i < 6; ++i)
        send_raw(machines[7], packet_command, server_address, largest);
    expect_in_step({1, 2, 3, 4, 5, 6, 7}, 40000);
}

TEST_F(network_battles, nobody_waits_for_who_leaves_at_the_start_in_the_battle_or_at_the_end)
{
    gather(7, make_short);
    for (game_machine &machine : machines)
        machine.ask([] { commander::begin(800); });
    ASSERT_TRUE(get_ready());
    machines[2].stalls_until = machines[3].stalls_until = machines[4].stalls_until = UINT32_MAX;
    ASSERT_TRUE(press(host(), start_button));
    machines[2].switch_off(); // the fifth hears of this together with the start
    run_for(2000);
    machines[4].stalls_until = 0;
    run_for(500);
    machines[3].switch_off();
    const uint32_t left = now;
    ASSERT_TRUE(wait_for_tick(machines[1], 1));
    EXPECT_LT(now - left, 1000u);
    EXPECT_TRUE(have_same_setup(host(), machines[1]) && have_same_setup(host(), machines[4]));
    EXPECT_EQ(get_setup(host()).player_count, 7);

    ASSERT_TRUE(wait_for_tick(host(), 200));
    machines[5].switch_off();
    expect_in_step({1, 4, 6}, 30000);
    EXPECT_EQ(machines[1].ask([] { return players[2].team + players[3].team + players[5].team; }), 3 * NONE);

    machines[6].stalls_until = UINT32_MAX;
    machines[4].ask([] { game_data->waits_for_reserve = true, game_data->reserve_ticks = 1000; }); // it would never fill
    run_for(8000);
    EXPECT_NE(get_screen(host()), after_game);
    machines[6].switch_off();
    for (size_t number : {0, 1, 4}) {
        EXPECT_TRUE(wait_for(machines[number], after_game, 4000)) << "machine " << number;
        EXPECT_EQ(get_players(machines[number]), "0* 1* 4*");
        EXPECT_EQ(take_chat(machines[number]), "");
    }
    press(host(), leave_button);
    EXPECT_EQ(get_screen(machines[1]), after_game);
    EXPECT_NE(take_chat(machines[1]).find("nobody hears you"), std::string::npos);
    EXPECT_FALSE(machines[1].ask([] { return press_button(start_button); }));
    EXPECT_TRUE(press(machines[1], leave_button) && get_screen(machines[1]) == elsewhere);
}

TEST_F(network_battles, a_client_that_stalls_between_two_games_gets_the_hosts_next_one_with_its_veterans)
{
    gather(2, make_short);
    ASSERT_TRUE(press(host(), close_button) && start(500));
    const uint16_t serial = get_setup(host()).first_team_offset;
    ASSERT_TRUE(run_until([&] { return host().ask([] { return game_data->flags & game_has_ended; }); }, 120000));
    host().ask([] { open_quit_dialog(); });
    ASSERT_TRUE(press(host(), quit_button)); // Quit waits for the closing ticks
    ASSERT_TRUE(wait_for(host(), after_game, 12000) && wait_for(machines[1], after_game));
    machines[1].stalls_until = now + 2000;
    ASSERT_TRUE(go_on());
    EXPECT_EQ(get_players(machines[1]), "0* 1");

    add_player(); // he only looks in: the next game is open again
    EXPECT_EQ(get_players(host()), "0* 1 2");
    run_for(300);
    for (game_machine &machine : machines)
        EXPECT_TRUE(take_chat(machine).starts_with(":P2 has joined. If he stays,"));
    machines.pop_back();
    run_for(300);
    for (game_machine &machine : machines)
        EXPECT_TRUE(take_chat(machine).starts_with(":P2 has left."));
    ASSERT_TRUE(start(300));
    expect_in_step({1}, 20000);
    EXPECT_TRUE(have_same_setup(host(), machines[1]));
    EXPECT_EQ(get_setup(host()).first_team_offset, static_cast<uint16_t>(serial + 1));
    EXPECT_GT(count_serving_veterans(machines[1]), 20);
    for (game_machine &machine : machines) {
        machine.ask([] { open_quit_dialog(); });
        const bool is_told = machine.ask([] { return dialog_item_visible(get_front_dialog(), veterans_go_home_note); });
        EXPECT_EQ(is_told, &machine == &host()) << "with him the series ends";
    }
}

TEST_F(network_battles, a_host_who_hangs_costs_nobody_the_time_to_give_orders)
{
    gather(2, make_endless);
    ASSERT_TRUE(start(INT32_MAX) && wait_for_tick(machines[1], 60));
    const auto get_time = [&] { return machines[1].ask([] { return game_data->game_time; }); };
    host().stalls_until = now + 10000;
    run_for(10000);
    const int32_t before = get_time();
    run_for(2000);
    EXPECT_NEAR(get_time() - before, 60, 15);
}

TEST_F(network_battles, who_quits_a_decided_game_waits_for_its_last_ticks_but_not_for_a_host_that_hangs)
{
    gather(2, make_short);
    ASSERT_TRUE(start(INT32_MAX));
    ASSERT_TRUE(run_until([&] { return machines[1].ask([] { return game_data->flags & game_has_ended; }); }, 60000));
    host().stalls_until = UINT32_MAX;
    for (const bool is_through : {false, true}) {
        run_for(3000);
        machines[1].ask([] { close_quit_dialog(), open_quit_dialog(); });
        EXPECT_EQ(machines[1].ask([] { return dialog_item_visible(get_front_dialog(), others_play_on_note); }), !is_through);
        ASSERT_TRUE(press(machines[1], quit_button));
        EXPECT_EQ(get_screen(machines[1]) != in_battle, is_through);
    }
    EXPECT_EQ(machines[1].ask([] { return get_metaserver_game_result().end_reason; }), game_was_played_out);
    EXPECT_EQ(get_screen(machines[1]), after_game);
    host().stalls_until = 0;
    EXPECT_TRUE(wait_for(host(), after_game, 30000));
    EXPECT_EQ(get_players(host()), "0*"); // the other has no veterans for a next game
}

TEST_F(network_battles, the_client_who_alone_goes_for_the_flag_or_the_ball_wins_on_both_machines)
{
    for (const bool is_ball : {false, true}) {
        machines.clear();
        port = 0;
        gather(2, is_ball ? make_contest<scoring_steal_the_bacon> : make_contest<scoring_last_man_on_the_hill>);
        ASSERT_TRUE(get_ready() && press(host(), start_button) && wait_for_tick(machines[1], 1));
        const auto find_prize = [] {
            return world_point2d{objects[flags[0].object].location.x, objects[flags[0].object].location.y};
        };
        const world_point2d start = host().ask(find_prize);
        const int16_t team = machines[1].ask([=] {
            int16_t runner = NONE;
            for (int16_t index = 0; index < monsters.high_water_count; ++index)
                if (const monster *it = monsters.get(index); it && it->player == get_local_player_index() && runner == NONE)
                    runner = index;
            if (is_ball)
                issue_pick_up_command(
                    issued_by_player, {0, 0, flags[0].object, objects[flags[0].object].identifier}, 1, &runner);
            else
                issue_movement_command(issued_by_player, {}, 1, &runner, 1, &start);
            return get_local_team_index();
        });
        for (game_machine &machine : machines) {
            ASSERT_TRUE(run_until([&] { return machine.ask([] { return game_data->flags & game_has_ended; }); }, 60000));
            EXPECT_EQ(machine.ask([] { return game_data->winning_team; }), team) << is_ball;
            EXPECT_EQ(machine.ask(find_prize).x != start.x, is_ball);
            EXPECT_EQ(get_halt(machine), NONE);
        }
    }
}

TEST_F(network_battles, a_series_of_flag_rallies_is_summed_up_alike_on_both_machines)
{
    constexpr uint16_t table = 12, game_button = 14, series_button = 15;
    const auto get_rows = [&](game_machine &machine, uint16_t button) { // up to the third place
        EXPECT_TRUE(press(machine, button));
        return machine.ask([] {
            std::string text;
            for (int32_t i = 0; const auto *row = list_control_get_record<postgame_row>(get_front_dialog(), table, i); ++i)
                for (const char *cell : std::span(row->cells).first(5))
                    text += cell + "|"s;
            return text;
        });
    };
    const struct {
        size_t runner;
        const char *series;
    } games[] = {{1, "1.00|P1|1|0|0|0.50|P0|0|1|0|"}, {0, nullptr}, {0, "2.50|P0|2|1|0|2.00|P1|1|2|0|"}};
    gather(2, make_contest<scoring_flag_rally>);
    for (const auto &it : games) {
        SCOPED_TRACE(&it - games);
        ASSERT_TRUE(get_ready() && press(host(), start_button) && wait_for_tick(machines[it.runner], 1));
        const int16_t number = machines[it.runner].ask([] { // of the nearest flag
            int16_t runner = 0;
            while (
                !monsters.get(runner) || monsters[runner].player != get_local_player_index() || !is_in_play(monsters[runner]))
                ++runner;
            const flag &nearest = *std::ranges::min_element(std::span(&flags[0], 4), {}, [=](const flag &each) {
                return distance2d(objects[each.object].location, get_body(monsters[runner]).location);
            });
            const world_point2d goal = {objects[nearest.object].location.x, objects[nearest.object].location.y};
            issue_movement_command(issued_by_player, {}, 1, &runner, 1, &goal);
            return nearest.owner_team;
        });
        std::string winner = "         |P" + std::to_string(it.runner);
        winner[static_cast<size_t>(number)] = static_cast<char>('1' + number);
        for (game_machine &machine : machines) {
            ASSERT_TRUE(wait_for(machine, after_game, 60000));
            EXPECT_EQ(get_rows(machine, game_button).substr(0, winner.size()), winner);
            if (it.series) {
                EXPECT_EQ(get_rows(machine, series_button), it.series);
            }
        }
        ASSERT_TRUE(go_on());
    }
}

TEST_F(network_battles, forged_and_damaged_packets_change_nothing)
{
    gather(3, [](game_description &game) {
        make_endless(game);
        game.parameters.options |= option_players_form_teams;
    });
    const uint32_t seed = host().ask([] { return get_network_game_description().parameters.random_seed; });
    send_all_forgeries();
    for (game_machine &machine : machines) {
        EXPECT_EQ(get_screen(machine), before_game);
        EXPECT_EQ(get_players(machine), "0* 1 2");
        EXPECT_EQ(machine.ask([] { return find_network_player(2)->lobby_player; }), NONE);
        EXPECT_EQ(take_chat(machine), "");
        EXPECT_EQ(machine.ask([] { return get_network_game_description().parameters.random_seed; }), seed);
    }
    send_forged(machines[2], build_chat_packet(0, {"P0"}, packet_is_request, chat_to_everyone, 0, "it's me"));
    run_for(300);
    EXPECT_EQ(take_chat(machines[1]), "P2:it's me;");

    machines[1].ask([] { press_button(ready_button); });
    run_for(600);
    machines[1].stalls_until = UINT32_MAX;
    ASSERT_TRUE(press(machines[2], ready_button));
    for (game_machine &machine : machines)
        machine.ask([] { commander::begin(400); });
    ASSERT_TRUE(press(host(), start_button));
    send_all_forgeries();
    EXPECT_EQ(host().ask([] { return get_network_state(); }), network_is_connected); // still waits for the second
    machines[1].stalls_until = 0;
    ASSERT_TRUE(wait_for_tick(host(), 60));
    send_all_forgeries();
    expect_in_step({0, 1, 2}, 15000);
    EXPECT_NE(host().ask([] { return players[1].team; }), NONE);
}

TEST_F(network_battles, requests_to_everybody_leave_the_game_open)
{
    gather(8, [](game_description &game) { game.parameters.options |= option_players_form_teams; });
    for (int i = 0; i < 120; ++i)
        send_forged(machines[static_cast<size_t>(6 + i / 60)],
            build_configuration_packet(everyone_address, packet_is_request, remote_team_item, i % 2 ? NONE : server_player_id));
    run_for(2000);
    for (game_machine &machine : machines)
        EXPECT_EQ(get_screen(machine), before_game);
}

TEST_F(network_battles, a_client_that_drifts_and_one_whose_host_dies_are_told)
{
    gather(3, make_endless);
    ASSERT_TRUE(start(INT32_MAX) && wait_for_tick(machines[2], 20));
    machines[2].ask([] { game_random(); });
    ASSERT_TRUE(wait_for_tick(machines[2], 720));
    EXPECT_EQ(get_halt(host()), NONE);
    EXPECT_EQ(get_halt(machines[1]), NONE);
    EXPECT_EQ(get_halt(machines[2]), halt_out_of_sync);

    host().switch_off();
    run_for(300);
    EXPECT_EQ(get_halt(machines[1]), halt_network_start_failed);
    machines[1].ask([] { quit_game(); });
    ASSERT_TRUE(wait_for(machines[1], after_game, 300));
    EXPECT_NE(take_chat(machines[1]), "");
    EXPECT_FALSE(machines[1].ask([] { return press_button(start_button); }));
}

TEST_F(network_battles, a_cooperative_game_is_one_team_against_two_computer_sides_and_a_watching_host_leads_nobody)
{
    gather(3, [](game_description &game) {
        game.parameters.map = first_map;
        game.parameters.net_game_type = net_game_type_single_player;
        game.parameters.options = option_campaign | option_host_watches;
    });
    ASSERT_TRUE(start(300));
    expect_in_step({1, 2}, 15000);
    EXPECT_EQ(machines[2].ask([] {
        std::string sides;
        for (int16_t index = 0; index < players.high_water_count; ++index)
            sides += fill_text("%s %d, ", {players[index].appearance.player_name, players[index].team});
        return sides;
    }),
        "P1 0, P2 0, Dark 1, Neutral 2, P0 -1, ");
    EXPECT_TRUE(host().ask([] {
        int16_t man = 0;
        while (!monsters.get(man) || monsters[man].team != 0 || !is_in_play(monsters[man]))
            ++man;
        const world_point3d at = get_body(monsters[man]).location;
        return get_cell_visibility(at.x >> world_one_bits, at.y >> world_one_bits) != 0;
    })) << "he sees what they see";

    machines[2].ask([] { open_quit_dialog(); });
    ASSERT_TRUE(press(machines[2], quit_button));
    ASSERT_TRUE(wait_for(machines[2], after_game, 4000));
    EXPECT_EQ(take_chat(machines[2]).find("The battle is"), std::string::npos) << "the others play on";
}

TEST_F(network_battles, a_film_lists_the_players_in_the_colors_of_the_battle)
{
    gather(3, [](game_description &game) { // all with the usual colours, and the first of them isn't seen
        make_endless(game);
        game.parameters.options |= option_host_watches;
    });
    ASSERT_TRUE(start(30));
    expect_in_step({1}, 15000);
    game_machine &machine = machines[1];
    const auto get_color = [](const player_appearance &look) {
        return fill_text("%s %d %d, ", {look.player_name, look.primary_color.red, look.primary_color.green});
    };
    const std::string colors = machine.ask(
        [=] { return get_color(players[0].appearance) + get_color(players[1].appearance) + get_color(players[2].appearance); });
    machine.ask([] { quit_game(); });
    ASSERT_TRUE(wait_for(machine, after_game) && press(machine, leave_button));
    machine.ask([] {
        game_machine::errand = [] {
            game_setup setup;
            run_film_dialog(setup);
        };
    });
    run_for(300);
    EXPECT_EQ(machine.ask([=] {
        std::string listed;
        for (uint32_t id : {1, 2, 3})
            if (const player_list_row *row = player_list_get_player(get_front_dialog(), 6, id))
                listed += get_color(row->player.appearance);
        return listed;
    }),
        colors);
}

TEST_F(network_battles, a_won_cooperative_game_leads_to_the_next_map_with_the_survivors_of_whoever_leaves)
{
    gather(3, [](game_description &game) {
        game.parameters.map = first_map;
        game.parameters.net_game_type = net_game_type_single_player;
        game.parameters.options = option_campaign;
    });
    ASSERT_TRUE(start(60));
    for (game_machine &machine : machines)
        machine.ask([] {
            game_machine::routine = [] {
                commander::play();
                if (!commander::has_checksum)
                    return;
                for (int16_t index = 0; index < monsters.high_water_count; ++index)
                    if (damage_context context{}; monsters.get(index) && monsters[index].team == 1)
                        kill_monster(index, nullptr, context, death_soft);
                commander::begin(INT32_MAX);
            };
        });
    EXPECT_STREQ(machines[1].ask([] { return std::string(get_map_description_text()); }).c_str(),
        machines[1].ask([] { return std::string(get_string_from_list(get_mesh_header()->description_list, 1)); }).c_str());
    EXPECT_TRUE(run_until([&] { return machines[1].ask([] { return level_is_reached("l2"_tag); }); }, 30000));
    EXPECT_EQ(get_screen(machines[1]), in_battle) << "however he leaves it";
    ASSERT_TRUE(wait_for(machines[1], after_game, 30000));
    EXPECT_EQ(take_chat(machines[1]), ":The battle is won.;");
    machines.pop_back();
    go_on_to_next_game(30000);
    const game_description next = machines[1].ask([] { return get_network_game_description(); });
    EXPECT_EQ(next.parameters.map, "l2"_tag);

    ASSERT_TRUE(start(200));
    expect_in_step({1}, 15000);
    EXPECT_TRUE(have_same_setup(host(), machines[1]));
    EXPECT_GT(count_serving_veterans(machines[1]), 0);
}

TEST_F(network_battles, who_cannot_load_the_second_map_is_told_and_keeps_nobody_waiting)
{
    gather(3, make_short);
    const auto spoil_map = [](game_machine &machine) {
        machine.ask([] { create_local_tag_with_subgroup("mesh"_tag, default_network_map, "spoilt", 1); });
    };
    const auto expect_told = [](game_machine &machine) {
        EXPECT_EQ(machine.ask([] { return get_network_state(); }), network_is_off);
        EXPECT_TRUE(get_text(machine, error_text).starts_with("The game's map")) << get_text(machine, error_text);
    };
    ASSERT_TRUE(start(INT32_MAX));
    go_on_to_next_game(120000);
    spoil_map(machines[2]);
    ASSERT_TRUE(start(100));
    expect_in_step({1}, 5000);
    expect_told(machines[2]);

    machines.pop_back();
    go_on_to_next_game(120000);
    spoil_map(host());
    ASSERT_TRUE(start(100));
    EXPECT_EQ(get_text(machines[1], alert_text), "The connection to the host is lost.");
    expect_told(host());
}

TEST_F(network_battles, the_waiting_dialog_names_who_is_late_goes_when_he_comes_and_can_be_cancelled)
{
    ASSERT_NO_FATAL_FAILURE(begin_without_the_third());
    EXPECT_NE(get_text(host(), alert_text).find("P2"), std::string::npos);
    ASSERT_TRUE(press(machines[1], cancel_button) && wait_for(machines[1], elsewhere, 300));

    machines[2].stalls_until = 0;
    expect_in_step({2}, 4500);
    EXPECT_EQ(host().ask([] { return players[1].team; }), NONE);
}

TEST_F(network_battles, the_host_begins_without_who_never_answers)
{
    ASSERT_NO_FATAL_FAILURE(begin_without_the_third());
    ASSERT_TRUE(press(host(), cancel_button));
    expect_in_step({1}, 6000);
    EXPECT_EQ(host().ask([] { return players[2].team; }), NONE);
}

} // namespace
