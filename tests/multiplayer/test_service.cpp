// The online service: its relay alone, and whole games through it.

#include "multiplayer/network_preferences.h"
#include "networking/service_game.h"
#include "platform/files.h"
#include "platform/game_service.h"
#include "simulation/presentation.h"
#include "tests/multiplayer/party.h"

#include <array>
#include <regex>

using namespace vask;

namespace {

// Names of sockets are common to all programs of the computer.
const auto service_number = static_cast<uint16_t>(getpid());

// In a machine's process: a user of the service who only notes what he hears.
std::string heard;
bool has_room = true;

bool note(const std::string &text)
{
    heard += has_room ? text + ';' : "";
    return has_room;
}

void begin_listening()
{
    platform::start_service(service_number,
        {[](const char *command, const char *options, const char *) {
             note(command + std::string(" ") + options);
             platform::register_service_game("name 'Feud'");
             platform::register_service_player("name 'N'");
         },
            [](const char *) {}, [](uint16_t id) { return note('-' + std::to_string(id)); },
            [](uint16_t id, bool is_local, const char *) { return note('+' + std::to_string(id) + (is_local ? "!" : "")); },
            [](uint16_t sender, std::span<const uint8_t> packet) { return note(std::to_string(sender) + char(packet[0])); },
            [](int32_t, int32_t, const char *) {}});
    game_machine::routine = platform::idle_service;
}

void say(uint8_t destination, char letter, size_t size = 1)
{
    platform::send_to_service_player(destination, std::vector<uint8_t>(size, static_cast<uint8_t>(letter)));
}

struct service_relay : party_test {
    game_machine &add_listener()
    {
        game_machine &machine = add_machine();
        machine.ask([] { begin_listening(); });
        run_for(300);
        return machine;
    }
    std::string take(size_t number)
    {
        run_for(200);
        return machines[number].ask([] { return std::exchange(heard, ""); });
    }
};

struct service_game : party_test {
    game_machine &add_player(const char *parameters)
    {
        game_machine &machine = add_machine();
        machine.ask([=] {
            setenv("VASK_SERVICE_PLAYER", parameters, true);
            initialize_shell(("-ten " + std::to_string(service_number)).c_str());
        });
        run_for(600);
        return machine;
    }
    void add_two()
    {
        add_player("name 'Red' team 'Reds'");
        add_player("name 'Blue' team 'Blues'");
    }
    static void describe_short_team_game()
    {
        make_short(get_hosted_game_description());
        get_hosted_game_description().parameters.options |= option_players_form_teams;
        announce_changed_settings();
    }
    static std::string get_results(game_machine &machine)
    {
        return machine.ask([] {
            std::string text;
            platform::read_whole_file("service results.txt", text);
            return text;
        });
    }
    static bool has_quit(game_machine &machine)
    {
        return machine.ask([] { return game_data->state == game_state_leave_main_loop; });
    }
};

} // namespace

TEST(service_parameters, make_a_players_record)
{
    char name[32];
    player_information wire = build_ten_player_information(
        "names 'x' team 'name ' name 'A name that is far too long for any list' coat '3' pcol 'ffff 10 2' name 'y' scol '1", 5,
        name);
    const player_appearance looks = read_player_record(&wire).appearance;
    EXPECT_STREQ(name, "A name that is far too long for");
    EXPECT_STREQ(looks.player_name, name);
    EXPECT_STREQ(looks.team_name, "name ");
    EXPECT_EQ(std::tuple(looks.icon, looks.primary_color.red, looks.primary_color.green, looks.primary_color.blue,
                  looks.secondary_color.red),
        std::tuple(3, 0xFFFF, 0x10, 2, 0));

    wire = build_ten_player_information("", 7, name);
    EXPECT_STREQ(name, "PID: 7");
    EXPECT_STREQ(wire.appearance.team_name, "PID's Team: 7");
    EXPECT_EQ(wire.identifier, 0x07000000);
}

TEST_F(service_game, finds_the_set_up_of_its_client_on_the_disc)
{
    game_machine &machine = add_machine();
    const auto get_path = [&] { return machine.ask([] { return std::string(get_ten_setup_path()); }); };
    EXPECT_EQ(get_path(), "");
    machine.ask([] { platform::set_disc_folder(platform::get_game_folder().c_str()); });
    EXPECT_TRUE(get_path().ends_with("TEN\\SETUP.EXE")) << get_path();
}

TEST_F(service_relay, names_players_and_gives_all_one_order)
{
    for (int i = 0; i < 3; ++i)
        add_listener();
    EXPECT_EQ(take(0), "create ;+0!;+1;+2;");
    EXPECT_EQ(take(2), "join name 'Feud';+0;+1;+2!;");
    take(1);

    for (game_machine &machine : machines)
        machine.ask([] { say(255, 'a'), say(255, 'b'); });
    const std::string order = take(0);
    EXPECT_EQ(order.size(), 18u);
    EXPECT_EQ(take(1), order);
    EXPECT_EQ(take(2), order);

    machines[2].ask([] { say(254, 's'), say(1, 'p'), say(9, 'x'); });
    EXPECT_EQ(take(0) + take(1) + take(2), "2s;2p;");

    machines[1].switch_off();
    add_listener();
    EXPECT_EQ(take(3), "join name 'Feud';+0;+2;+3!;");
    host().ask([] { platform::admit_service_newcomers(false); });
    add_listener();
    EXPECT_EQ(take(4), "-65535;");
    EXPECT_EQ(take(2), "-1;+3;");

    machines[2].ask([] { say(0, 'u'); }); // it stays unread
    host().stalls_until = now + 200;
    run_for(100);
    host().ask([] { say(255, 'z'), platform::stop_service(); });
    EXPECT_EQ(take(2), "0z;-2;");
}

TEST_F(service_relay, loses_nothing_when_sockets_and_queues_are_full)
{
    add_listener();
    add_listener();
    take(0), take(1);
    for (game_machine &machine : machines)
        machine.ask([] { has_room = false; });
    machines[1].ask([] {
        for (int i = 0; i < 1000; ++i)
            say(255, static_cast<char>('a' + i % 26), 4096);
    });
    run_for(2000);
    for (game_machine &machine : machines)
        machine.ask([] { has_room = true; });
    run_for(3000);
    std::string all;
    for (int i = 0; i < 1000; ++i)
        all += {'1', static_cast<char>('a' + i % 26), ';'};
    EXPECT_EQ(take(0), all);
    EXPECT_EQ(take(1), all);
}

TEST_F(service_game, tells_apart_players_of_whom_no_setting_speaks)
{
    add_player("");
    add_player("");
    const auto get_looks = [&](int32_t id) { return host().ask([=] { return find_network_player(id)->appearance; }); };
    EXPECT_EQ(get_looks(0).player_name + std::string(" 2"), get_looks(1).player_name);
    EXPECT_NE(get_looks(0).primary_color.red, 0);
}

TEST_F(service_game, is_played_to_its_end_in_step_and_reported)
{
    add_two();
    EXPECT_STREQ(machines[1].ask([] { return get_network_game_description(); }).name, "We're playing on TEN");
    host().ask([] {
        get_hosted_game_description().parameters.time_limit = 2700;
        get_hosted_game_description().parameters.net_game_type = 0;
        announce_changed_settings();
    });
    run_for(300);
    ASSERT_TRUE(start(1800)); // then the orders end, and the armies have time to fight
    ASSERT_TRUE(wait_for(machines[1], in_battle));
    EXPECT_TRUE(have_same_setup(host(), machines[1]));
    EXPECT_EQ(get_setup(host()).map, "thhi"_tag);
    EXPECT_STRNE(host()
                     .ask([] {
                         game_description remembered;
                         load_network_preferences(&remembered, nullptr, nullptr, nullptr);
                         return remembered;
                     })
                     .name,
        "We're playing on TEN");
    expect_in_step({1}, 70000);
    ASSERT_TRUE(wait_for(host(), after_game, 60000));
    ASSERT_TRUE(wait_for(machines[1], after_game));

    const std::string results = get_results(host()), number = " '(-?\\d+)' ";
    const std::string figures =
        "units_killed" + number + "units_lost" + number + " ?points_inflicted" + number + "points_lost" + number + "\n";
    EXPECT_EQ(get_results(machines[1]), results);
    std::smatch found;
    ASSERT_TRUE(std::regex_match(results, found,
        std::regex(
            "mapname 'Beacon Hill' game_type 'Body Count' num_players '2' num_teams '2' time_limit '90' veteran_units '1' "
            "unit_trading '1'\n"
            "team_name '(Red|Blue)s' team_leader '\\1' num_players '1' end_position '0' " +
            figures + "team_name '(Red|Blue)s' team_leader '\\6' num_players '1' end_position '1' " + figures + "(name [^]*)")))
        << results;
    for (const int32_t team : {0, 1}) { // the players stand in an order of their own
        const auto get = [&](int32_t group) { return found[static_cast<size_t>(1 + 5 * team + group)].str(); };
        EXPECT_NE(
            found[11].str().find(fill_text("name '%s' team_name '%ss' end_position '%d' units_killed '%s' units_lost '%s' "
                                           "points_inflicted '%s' points_lost '%s' \n",
                {get(0), get(0), team, get(1), get(2), get(3), get(4)})),
            std::string::npos)
            << results;
    }
    EXPECT_GT(std::stoi(found[2]), 0) << results;
    EXPECT_GT(std::stoi(found[10]), std::stoi(found[8])) << results; // a unit is worth more than a point

    ASSERT_TRUE(go_on() && start(200));
    expect_in_step({1}, 12000);
}

TEST_F(service_game, goes_on_without_orders_without_a_leaver_and_ends_with_player_0)
{
    add_two();
    add_player("name 'Green\tOne'");
    ASSERT_TRUE(get_ready() && press(host(), start_button));
    ASSERT_TRUE(wait_for(machines[2], in_battle));
    run_for(2000);
    EXPECT_GT(machines[2].ask([] { return game_data->game_time; }), 45);

    game_machine &late = add_player("");
    EXPECT_EQ(get_players(host()), "0* 1* 2*");
    ASSERT_TRUE(press(late, alert_button)); // he is told
    EXPECT_TRUE(has_quit(late));

    machines[1].switch_off();
    run_for(2000);
    for (game_machine *machine : {&host(), &machines[2]}) {
        EXPECT_EQ(get_screen(*machine), in_battle);
        EXPECT_EQ(machine->ask([] {
            std::string playing;
            for (int16_t i = 0; i < teams.high_water_count; ++i)
                if (const team *it = teams.get(i); it && it->player_count && !(it->flags & team_is_out_of_the_game))
                    playing += static_cast<char>('0' + players[it->captain].identifier);
            std::ranges::sort(playing);
            return playing;
        }),
            "02");
    }

    host().switch_off();
    run_for(500);
    EXPECT_EQ(get_halt(machines[2]), halt_network_start_failed);
    machines[2].ask([] { quit_game(); });
    ASSERT_TRUE(wait_for(machines[2], after_game));
    EXPECT_NE(get_results(machines[2]).find("\nname 'Green One' team_name 'Company of Green One' "), std::string::npos);
    ASSERT_TRUE(press(machines[2], leave_button));
    EXPECT_TRUE(has_quit(machines[2]));
}

TEST_F(service_game, a_change_that_crosses_a_newcomer_ends_alike_on_all_machines)
{
    add_player("");
    host().stalls_until = UINT32_MAX;
    game_machine &newcomer = add_player(""); // the relay will hear him before the other
    newcomer.stalls_until = UINT32_MAX;
    host().stalls_until = 0;
    game_machine &other = add_player("");
    host().ask([] { describe_short_team_game(); });
    host().ask([] { request_team_change(1); });
    run_for(300);
    ASSERT_EQ(get_players(other), "0>1* 1>1");

    host().stalls_until = now + 300;
    newcomer.stalls_until = 0;
    other.ask([] { toggle_team_lock(); });
    run_for(1000);
    EXPECT_EQ(get_players(newcomer), get_players(host()));
    EXPECT_EQ(get_players(other), get_players(host()));
}

TEST_F(service_game, who_stalls_between_two_games_misses_nothing_of_the_next)
{
    add_two();
    add_player("");
    host().ask([] { describe_short_team_game(); });
    run_for(300);
    ASSERT_TRUE(start(INT32_MAX));
    ASSERT_TRUE(run_until([&] { return host().ask([] { return game_data->flags & game_has_ended; }); }, 120000));

    // The second stalls when he has answered at the end, the third over the results.
    machines[2].stalls_until = UINT32_MAX;
    run_for(13000);
    machines[1].stalls_until = UINT32_MAX;
    machines[2].stalls_until = 0;
    ASSERT_TRUE(wait_for(host(), after_game, 12000) && wait_for(machines[2], after_game));
    machines[2].stalls_until = UINT32_MAX;
    ASSERT_TRUE(press(host(), start_button) && wait_for(host(), before_game));
    host().ask([] { request_team_change(2); });
    run_for(300);

    machines[1].stalls_until = machines[2].stalls_until = 0;
    ASSERT_TRUE(press(machines[1], start_button) && press(machines[2], start_button));
    for (game_machine &machine : machines) {
        EXPECT_EQ(get_screen(machine), before_game);
        EXPECT_EQ(get_players(machine), "0>2* 1 2>2");
    }
}

TEST_F(service_game, outlasts_more_chat_than_the_server_can_queue_at_once)
{
    add_two();
    machines[1].ask([] {
        for (int32_t i = 0; i < 40; ++i)
            send_chat(chat_to_player, 0, std::string(255, 'x').c_str());
    });
    run_for(500);
    for (game_machine &machine : machines)
        EXPECT_EQ(get_screen(machine), before_game);
}

TEST_F(service_game, believes_no_forged_packet)
{
    add_two();
    const std::string forgeries[] = {{"\x80\x05\0\x0A\xFF\xFE\0\0\0\0", 10}, // the server removes player 0
        {"\0\x02\0\x10\xFF\0\0\0\0\0\0\x04\0\0\0\0", 16},                    // player 0 ends the gathering
        {"\0\x02\0\x20\xFF\0\0\0\0\0\0\x04\0\0\0\0", 16},                    // half of a packet
        {"\0\x04\0\x08\xFF\0\0\0\x80\x07\0\x08\xFF\xFE\0\0", 16},            // two in one
        {"\0", 1}};
    for (const std::string &forgery : forgeries) {
        std::array<uint8_t, 16> bytes;
        std::ranges::copy(forgery, bytes.begin());
        machines[1].ask([=, size = forgery.size()] { platform::send_to_all_service_players({bytes.data(), size}); });
    }
    EXPECT_TRUE(get_ready());
    run_for(100);
    for (game_machine &machine : machines) {
        EXPECT_EQ(get_screen(machine), before_game);
        EXPECT_EQ(get_players(machine), "0* 1*");
    }
}
