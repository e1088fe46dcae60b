// Before a game: finding it, getting in, teams, chat and settings, through the dialogs.

#include "tests/multiplayer/party.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/value_controls.h"
#include "multiplayer/game_panel.h"
#include "networking/network_messages.h"
#include "screens/player_list.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/local_tags.h"
#include "tag_files/plugins.h"
#include "tests/support/dialog_pictures.h"
#include "tests/support/network_namespace.h"
#include "tests/support/transports.h"

using namespace vask;
using namespace std::string_literals;

namespace {

enum postgame_button : uint16_t { save_film_button = 3 };
constexpr uint16_t game_panel = 2;
enum pregame_button : uint16_t { settings_button = 3, team_button = 11, kick_button, release_button = 14, lock_button };

struct gathering : party_test {
    static constexpr int32_t team_row = 1000; // plus the captain

    static void select(game_machine &machine, int32_t id)
    {
        machine.ask([=] {
            const uint16_t list = gathering_players_item;
            list_control_deselect_all(get_front_dialog(), list);
            for (int32_t i = 0; const auto *row = list_control_get_record<player_list_row>(get_front_dialog(), list, i); ++i)
                if (static_cast<int32_t>(row->id) + (row->flags & player_row_is_team ? team_row : 0) == id)
                    list_control_select_row(get_front_dialog(), list, i);
        });
    }
    static void type(game_machine &machine, uint16_t item, const char *text)
    {
        machine.ask([=] { edit_control_set_text(get_front_dialog(), item, text); });
    }

    game_machine &open_join_dialog()
    {
        game_machine &machine = add_machine();
        run_for(100);
        EXPECT_TRUE(press(machine, network_game_button) && press(machine, module_button) && press(machine, ok_button));
        return machine;
    }
};

TEST_F(gathering, teams_are_joined_locked_left_and_dissolved_alike_on_all_machines)
{
    gather(4, [](game_description &game) { game.parameters.options |= option_players_form_teams; });
    constexpr struct {
        size_t machine;
        int32_t selected;
        uint16_t button;
        const char *players; // null: the button can't be pressed
    } steps[] = {
        {2, 1, team_button, "0* 1>1 2>1 3"},
        {3, 2, team_button, nullptr}, // no captain
        {2, NONE, lock_button, nullptr},
        {1, NONE, lock_button, "0* 1>1# 2>1 3"},
        {3, 1, team_button, nullptr},
        {1, NONE, lock_button, "0* 1>1 2>1 3"},
        {3, team_row + 1, team_button, "0* 1>1 2>1 3>1"},
        {0, 1, team_button, "0>1* 1>1 2>1 3>1"},
        {2, NONE, team_button, "0>1* 1>1 2 3>1"},
        {1, 0, release_button, "0* 1>1 2 3>1"},
        {1, 3, release_button, "0* 1 2 3"},
        {1, 0, team_button, "0>0* 1>0 2 3"},
        {2, 0, team_button, "0>0* 1>0 2>0 3"},
        {0, NONE, team_button, "0* 1 2 3"},
        {3, 2, team_button, "0* 1 2>2 3>2"},
        {2, NONE, ready_button, "0* 1 2>2* 3>2"},
        {1, 3, kick_button, nullptr},
        {0, 3, kick_button, "0* 1 2"},
    };
    for (const auto &step : steps) {
        SCOPED_TRACE(&step - steps);
        select(machines[step.machine], step.selected);
        run_for(100);
        EXPECT_EQ(machines[step.machine].ask([=] { return press_button(step.button); }), step.players != nullptr);
        run_for(600);
        for (size_t number = 0; number < 3 && step.players; ++number)
            EXPECT_EQ(get_players(machines[number]), step.players);
    }
    EXPECT_EQ(get_text(machines[3], alert_text), "The connection to the host is lost.");
    EXPECT_TRUE(press(machines[3], alert_button) && wait_for(machines[3], elsewhere));
    EXPECT_EQ(machines[1].ask([] { return list_control_get_row_count(get_front_dialog(), gathering_players_item); }), 3);

    // He is ready before he hears that he has a team.
    machines[2].ask([] { request_team_change(1); });
    machines[1].stalls_until = UINT32_MAX;
    run_for(300);
    machines[1].ask([] { set_local_player_ready(true); });
    machines[1].stalls_until = 0;
    run_for(300);
    EXPECT_EQ(get_players(host()), "0* 1>1* 2>1");
}

TEST_F(gathering, a_line_is_heard_once_by_whom_it_is_for_and_by_its_speaker)
{
    gather(4, [](game_description &game) { game.parameters.options |= option_players_form_teams; });
    select(machines[2], 1);
    ASSERT_TRUE(press(machines[2], team_button));
    constexpr struct {
        size_t speaker;
        int32_t selected;
        const char *hearers;
    } lines[] = {{3, NONE, "0123"}, {3, 0, "03"}, {0, 2, "02"}, {3, 3, "3"}, {2, team_row + 1, "12"}, {3, team_row + 1, "123"}};
    for (const auto &line : lines) {
        select(machines[line.speaker], line.selected);
        type(machines[line.speaker], gathering_chat_line_item, "hi");
        ASSERT_TRUE(press(machines[line.speaker], gathering_send_item));
        for (size_t number = 0; number < 4; ++number)
            EXPECT_EQ(take_chat(machines[number]),
                std::strchr(line.hearers, '0' + number) ? "P" + std::to_string(line.speaker) + ":hi;" : "")
                << "line " << &line - lines << " at " << number;
    }

    select(host(), 3);
    ASSERT_TRUE(press(machines[3], leave_button));
    type(host(), gathering_chat_line_item, "for you alone");
    ASSERT_TRUE(press(host(), gathering_send_item));
    EXPECT_TRUE(take_chat(host()).starts_with(":P3 is gone."));
    EXPECT_EQ(take_chat(machines[1]), "");
}

TEST_F(gathering, whom_a_button_is_about_hears_only_a_line_that_was_begun_for_him)
{
    gather(3, [](game_description &game) { game.parameters.options |= option_players_form_teams; });
    constexpr struct {
        uint16_t button;
        bool has_begun_line;
    } cases[] = {
        {release_button, false}, {release_button, true}, {team_button, false}, {team_button, true}, {kick_button, true}};
    for (const auto &[button, has_begun_line] : cases) {
        SCOPED_TRACE(testing::Message() << "button " << button << (has_begun_line ? ", a line is begun" : ""));
        machines[1].ask([] { request_team_change(0); });
        run_for(300);
        select(host(), 1);
        type(host(), gathering_chat_line_item, has_begun_line ? "h" : "");
        ASSERT_TRUE(press(host(), button));
        type(host(), gathering_chat_line_item, "hi");
        ASSERT_TRUE(press(host(), gathering_send_item));
        EXPECT_EQ(take_chat(machines[2]), has_begun_line ? "" : "P0:hi;");
    }
}

TEST_F(gathering, changed_settings_reach_everybody_and_undo_teams_and_readiness)
{
    gather(2, [](game_description &game) {
        game.parameters.options |= option_players_form_teams;
        game.parameters.time_limit = NONE;
    });
    select(machines[1], 0);
    ASSERT_TRUE(press(machines[1], team_button) && press(machines[1], ready_button) && press(host(), settings_button));
    type(host(), game_name_field, "  ");
    ASSERT_TRUE(press(host(), teams_box));
    EXPECT_FALSE(host().ask([] { return press_button(ok_button); }));
    type(host(), game_name_field, "Ford");
    host().ask([] { number_field_set(get_front_dialog(), player_limit_field, NONE, NONE, 1); });
    ASSERT_TRUE(press(host(), planning_box) && press(host(), ok_button));

    const auto get_game = [&] { return machines[1].ask([] { return get_network_game_description(); }); };
    EXPECT_EQ(get_players(machines[1]), "0* 1");
    EXPECT_STREQ(get_game().name, "Ford");
    EXPECT_EQ(host().ask([] {
        game_description stored;
        load_network_preferences(&stored, nullptr, nullptr, nullptr);
        return std::string(stored.name);
    }),
        "Ford")
        << "he may close the window";
    EXPECT_EQ(get_game().parameters.time_limit, 1800);
    EXPECT_EQ(get_game().parameters.planning_time, 450);
    EXPECT_EQ(get_game().parameters.options,
        option_units_need_visible_cells | option_unit_trading | option_veterans | option_alliances |
            option_enemies_on_overhead_map);
    add_player();
    EXPECT_EQ(get_players(host()), "0* 1") << "two may play";

    ASSERT_TRUE(press(host(), settings_button) && press(host(), teams_box) && press(host(), team_limit_box));
    host().ask([] {
        number_field_set(get_front_dialog(), player_limit_field, NONE, NONE, maximum_players);
        number_field_set(get_front_dialog(), team_limit_field, NONE, NONE, 4);
    });
    ASSERT_TRUE(press(host(), ok_button));
    const game_description before = get_game();
    ASSERT_TRUE(press(host(), settings_button) && press(host(), cooperative_box) && press(host(), teams_box) &&
        press(host(), ok_button));
    EXPECT_FALSE(get_game().parameters.options & option_players_form_teams);
    EXPECT_EQ(get_game().parameters.player_limit, maximum_cooperative_players);
    EXPECT_EQ(get_game().parameters.map, first_map);
    EXPECT_EQ(get_game().parameters.net_game_type, net_game_type_single_player);
    EXPECT_EQ(get_game().parameters.time_limit, NONE);
    EXPECT_EQ(get_game().parameters.planning_time, 0);

    // What such a game has no use for comes back with the next battle among players.
    ASSERT_TRUE(press(host(), settings_button) && press(host(), cooperative_box) && press(host(), teams_box) &&
        press(host(), ok_button));
    EXPECT_EQ(get_game().parameters.map, before.parameters.map);
    EXPECT_EQ(get_game().parameters.net_game_type, before.parameters.net_game_type);
    EXPECT_EQ(get_game().parameters.time_limit, before.parameters.time_limit);
    EXPECT_EQ(get_game().parameters.planning_time, before.parameters.planning_time);
    EXPECT_EQ(get_game().parameters.options, before.parameters.options);
    EXPECT_EQ(get_game().parameters.player_limit, maximum_players);
    EXPECT_EQ(get_game().parameters.team_limit, 4);
}

TEST_F(gathering, each_player_has_an_army_and_against_the_computer_the_host_or_the_captain_he_chose)
{
    constexpr struct {
        uint32_t options;
        size_t joins, captain;
        const char *commanders;
    } games[] = {{0, 2, 1, "012"}, {option_players_form_teams | option_campaign, 2, 1, "0"},
        {option_players_form_teams | option_campaign, 0, 1, "1"}};
    for (const auto &game : games) {
        SCOPED_TRACE(&game - games);
        machines.clear();
        port = 0;
        gather(3, [](game_description &it) {
            it.parameters.options |= option_players_form_teams;
            it.parameters.team_limit = 2;
        });
        machines[game.joins].ask([=] { request_team_change(static_cast<int32_t>(game.captain)); });
        run_for(300);
        host().ask([=] {
            new_game_parameters &rules = get_hosted_game_description().parameters;
            rules.options = game.options;
            rules.map = game.options & option_campaign ? first_map : rules.map;
            announce_changed_settings();
        });
        run_for(300);
        ASSERT_TRUE(start(10) && wait_for(machines[1], in_battle));
        EXPECT_EQ(machines[1].ask([] {
            std::string commanders;
            for (int16_t index = 0; index < players.high_water_count; ++index)
                for (int16_t unit = 0; unit < monsters.high_water_count; ++unit)
                    if (monsters.get(unit) && monsters[unit].player == index && !players[index].is_computer_controlled) {
                        commanders += std::to_string(players[index].identifier);
                        break;
                    }
            std::ranges::sort(commanders);
            return commanders;
        }),
            game.commanders);
    }
}

TEST_F(gathering, the_game_s_description_names_the_rules_that_count)
{
    gather(1);
    using rules = new_game_parameters;
    constexpr struct {
        void (*change)(rules &it);
        bool counts_among_players, counts_against_computer;
    } changes[] = {
        {[](rules &it) { it.options ^= option_players_form_teams; }, true, true},
        {[](rules &it) { it.options ^= option_host_watches; }, true, true},
        {[](rules &it) { it.options ^= option_enemies_on_overhead_map; }, true, true},
        {[](rules &it) { it.difficulty = highest_difficulty; }, true, true},
        {[](rules &it) { it.options ^= option_veterans; }, true, false},
        {[](rules &it) { it.options ^= option_alliances; }, true, false},
        {[](rules &it) { it.time_limit *= 2; }, true, false},
        {[](rules &it) { it.planning_time = 1800; }, true, false},
        {[](rules &it) { it.team_limit = 2; }, false, false},
    };
    const auto describe = [&](const rules &described) {
        return host().ask([=] {
            game_description game = get_network_game_description();
            game.parameters = described;
            game_control_set_game(get_front_dialog(), game_panel, game, NONE);
            const dialog_picture picture(get_front_dialog());
            return std::hash<std::string_view>()(
                {reinterpret_cast<const char *>(get_bitmap_pixel_address(picture.image, 0, 0)), 200 * 200 * 2});
        });
    };
    for (uint32_t campaign : {0u, uint32_t{option_campaign}}) {
        rules usual = host().ask([] { return get_network_game_description().parameters; });
        usual.options |= campaign;
        for (const auto &it : changes) {
            rules changed = usual;
            it.change(changed);
            EXPECT_EQ(describe(changed) != describe(usual), campaign ? it.counts_against_computer : it.counts_among_players)
                << &it - changes << (campaign ? " against the computer" : "");
        }
    }
}

TEST_F(gathering, a_host_who_turns_to_watching_gives_up_his_team_and_a_formed_team_leads_a_cooperative_game)
{
    gather(4, [](game_description &game) { game.parameters.options |= option_players_form_teams; });
    machines[1].ask([] { request_team_change(0); });
    machines[2].ask([] { request_team_change(3); });
    run_for(300);
    ASSERT_TRUE(press(host(), settings_button) && press(host(), watching_box) && press(host(), cooperative_box) &&
        press(host(), ok_button));
    EXPECT_EQ(get_players(machines[1]), "0* 1 2>3 3>3");

    ASSERT_TRUE(get_ready() && press(host(), start_button) && wait_for(machines[1], in_battle));
    const game_setup setup = get_setup(machines[1]);
    for (const player_information &player : std::span(setup.players, setup.player_count))
        EXPECT_EQ(player.captain_identifier, player.identifier > 0 ? 3 : NONE) << player.identifier;
}

TEST_F(gathering, a_game_between_whole_teams_of_orders_is_private)
{
    gather(1);
    constexpr struct {
        const char *captains, *orders; // of each player; a blank is none
        bool is_private;
    } games[] = {{"000333", "111222", true}, {"0003333", "1111111", true}, {"000333", "111223", false},
        {"000333", "111   ", false}, {"00033", "11122", false}, {"000333 ", "1112222", false}, {"000000", "111111", false}};
    for (const auto &game : games)
        EXPECT_EQ(host().ask([=] {
            for (uint16_t id = 0; id < maximum_players; ++id)
                remove_network_player(id);
            for (uint16_t id = 0; game.captains[id]; ++id)
                add_network_player(id,
                    {.order = static_cast<uint16_t>(game.orders[id] == ' ' ? 0 : game.orders[id]),
                        .captain_identifier = game.captains[id] == ' ' ? NONE : game.captains[id] - '0'});
            send_start_item();
            return (get_hosted_game_description().parameters.options & option_private_game) != 0;
        }),
            game.is_private)
            << game.captains << '/' << game.orders;
}

TEST_F(gathering, a_newcomer_who_brings_his_own_team_or_readiness_or_only_seems_to_watch_is_refused)
{
    gather(1);
    for (const player_information &record : {player_information{.flags = player_colors_its_units, .captain_identifier = 0},
             {.flags = player_colors_its_units, .captain_identifier = NONE, .is_ready = 1},
             {.flags = player_colors_its_units | player_is_spectator, .captain_identifier = NONE}}) {
        const player_information sent = write_player_record(record);
        raw_peer stranger(port);
        stranger.send(wire_join("Raw", "", {reinterpret_cast<const char *>(&sent), sizeof(sent)}));
        run_for(200);
        const std::string reason = host().ask([] { return std::string(get_network_message(network_message_other_version)); });
        EXPECT_EQ(stranger.receive().substr(sizeof(network_packet_header)), reason + '\0');
        EXPECT_EQ(get_players(host()), "0*");
    }
}

TEST_F(gathering, the_service_is_not_offered_and_without_its_client_leads_to_the_usual_games)
{
    run_in_own_network([this] {
        game_machine &machine = add_machine();
        run_for(100);
        ASSERT_TRUE(press(machine, network_game_button));
        EXPECT_FALSE(machine.ask([] { return press_button(service_button); }));
        machine.ask([] { set_dialog_item_visible(get_front_dialog(), service_button, true); });
        ASSERT_TRUE(press(machine, service_button));
        EXPECT_EQ(get_text(machine, about_label),
            machine.ask([] { return std::string(get_network_message(network_message_about_service)); }));
        EXPECT_TRUE(press(machine, ok_button) && press(machine, gather_choice) && press(machine, cancel_button));
        EXPECT_EQ(machine.ask([] { return get_network_state(); }), network_is_off);
        machines.clear();
    });
}

TEST_F(gathering, who_lacks_a_chosen_plugin_is_told_and_leaves_and_a_host_who_lacks_it_drops_it)
{
    gather(2, make_short);
    ASSERT_TRUE(start(INT32_MAX) && wait_for(host(), after_game, 120000) && wait_for(machines[1], after_game));
    machines[1].stalls_until = UINT32_MAX; // he hears of it while he still looks at the results
    ASSERT_TRUE(press(host(), start_button));
    ASSERT_TRUE(host().ask([] {
        const uint8_t text[] = {'a'};
        const tag_identifier made = write_whole_local_tag("text"_tag, "mud", 1, text);
        const bool is_built = build_plugin("Mud", "mud.example", false, 0) && delete_local_tag(made);
        scan_plugin_folder();
        return is_built && open_tag_files();
    }));
    ASSERT_TRUE(press(host(), settings_button) && press(host(), plugins_button));
    host().ask([] { list_control_select_row(get_front_dialog(), unused_plugins_list, 0); });
    ASSERT_TRUE(press(host(), use_plugin_button) && press(host(), ok_button) && press(host(), ok_button));
    machines[1].stalls_until = 0;
    ASSERT_TRUE(press(machines[1], start_button));
    const auto count_plugins = [&] {
        return host().ask([] { return get_network_game_description().parameters.plugin_count; });
    };
    EXPECT_EQ(count_plugins(), 1);
    EXPECT_EQ(get_text(machines[1], refusal_first_line), "Mud - http://mud.example");
    ASSERT_TRUE(press(machines[1], ok_button));
    EXPECT_EQ(get_players(host()), "0*");

    host().ask([] {
        get_hosted_game_description().parameters.plugins[2] ^= 1; // its checksum
        announce_changed_settings();
    });
    run_for(300);
    EXPECT_EQ(count_plugins(), 0);
    EXPECT_EQ(get_screen(host()), before_game);
}

TEST_F(gathering, the_preferences_are_these_bytes_are_put_right_and_hold_no_password)
{
    const std::string stored = add_machine().ask([] {
        game_description game;
        player_information player;
        load_network_preferences(&game, &player, nullptr, nullptr);
        copy_text(game.password, "secret");
        game.parameters.net_game_type = 14;
        game.parameters.options = 0x40000;
        game.parameters.difficulty = 4;
        player.appearance.icon = 0x102;
        new_game_parameters plugins = {.plugin_count = 3, .plugins = {7}};
        save_network_preferences(&game, &player, &plugins, nullptr);
        std::string bytes(1356, 'x');
        tag_file_read(find_tag("pref"_tag, "netw"_tag), 0, 1356, bytes.data());
        return bytes;
    });
    EXPECT_EQ(stored.substr(96, 32), std::string(32, 0));
    EXPECT_EQ(stored.substr(128, 20),
        "\0\1\0\2\0\0\0\0\0\0\x46\x50"
        "85gi\0\4\0\x10"s);
    EXPECT_EQ(stored.substr(688, 6), "\x7F\xFF\xFF\xFF\x0D\x7D");
    EXPECT_EQ(stored.substr(712, 12), "\xFF\xFF\0\0\0\1\0\0\xFF\xFF\xFF\xFF"s);
    EXPECT_EQ(stored.substr(752, 2), "\1\2");
    EXPECT_EQ(stored.substr(820, 25), "\x59\x98\x08\xF3\x2F\x4B\0\0\xC4\x24\x8C\xB2\x1A\x27\0\0Inet\0\0\0\3\7"s);
}

TEST_F(gathering, from_the_menu_a_game_is_gathered_found_joined_with_its_password_played_and_left)
{
    run_in_own_network([this] {
        game_machine &first = open_join_dialog();
        ASSERT_TRUE(press(first, gather_choice));
        type(first, new_game_password_field, "secret");
        ASSERT_TRUE(press(first, ok_button) && wait_for(first, before_game));

        game_machine &second = open_join_dialog(); // a port that can't be does not end the search for games
        ASSERT_TRUE(press(second, gather_choice));
        type(second, port_field, "99999");
        ASSERT_TRUE(press(second, ok_button) && press(second, alert_button) && press(second, join_choice));
        for (const char *password : {"wrong", "secret"}) {
            ASSERT_TRUE(press(second, ok_button));
            run_for(500);
            type(second, asked_password_field, password);
            ASSERT_TRUE(press(second, ok_button));
            if (password == "secret"s)
                break;
            EXPECT_EQ(get_text(second, alert_text), "That is not the game's password.");
            ASSERT_TRUE(press(second, alert_button));
        }
        ASSERT_TRUE(wait_for(second, before_game) && press(first, close_button));

        game_machine &third = open_join_dialog();
        ASSERT_TRUE(press(third, gather_choice));
        type(third, port_field, "99999"); // counts only for a game of his own
        ASSERT_TRUE(press(third, join_choice) && press(third, address_box) && press(third, ok_button));
        EXPECT_EQ(get_text(third, alert_text), "Type the address of the host first.");
        ASSERT_TRUE(press(third, alert_button));
        type(third, address_field, " localhost:3453 ");
        ASSERT_TRUE(press(third, ok_button));
        run_for(500);
        EXPECT_TRUE(get_text(third, alert_text).starts_with("localhost:3453\rNo game lets you in"))
            << get_text(third, alert_text);
        ASSERT_TRUE(press(third, alert_button) && press(first, close_button));
        type(third, address_field, "localhost");
        ASSERT_TRUE(press(third, ok_button));
        run_for(500);
        type(third, asked_password_field, "secret");
        ASSERT_TRUE(press(third, ok_button) && wait_for(third, before_game) && start(200));
        expect_in_step({1, 2}, 10000);

        third.ask([] { quit_game(); });
        ASSERT_TRUE(wait_for(third, after_game) && press(third, save_film_button) && press(third, leave_button));
        EXPECT_EQ(third.ask([] { return game_data->state; }), game_state_main_menu);
        EXPECT_EQ(third.ask([] { return count_tags_of_group("reco"_tag); }), 2); // the last game, and its copy
        EXPECT_EQ(first.ask([] { return get_network_players().size(); }), 2u);
        machines.clear();
    });
}

} // namespace
