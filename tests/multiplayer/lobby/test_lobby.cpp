#include "bitmap_dialogs/value_controls.h"
#include "images/collections.h"
#include "input/key_codes.h"
#include "metaserver/order_icons.h"
#include "multiplayer/game_lists.h"
#include "multiplayer/gathering_dialog.h"
#include "multiplayer/lobby.h"
#include "multiplayer/lobby_dialogs.h"
#include "multiplayer/room_controls.h"
#include "networking/modules/ping.h"
#include "platform/display.h"
#include "platform/files.h"
#include "screens/icon_popup.h"
#include "screens/map_lists.h"
#include "tag_files/local_tags.h"
#include "tests/multiplayer/lobby/lobby_test.h"
#include "tests/support/system_files.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <set>

using namespace vask;
using namespace lobby_wire;

namespace {

using visitor = lobby_server::visitor;

uint32_t get_checksum(game_machine &machine)
{
    return machine.ask([] { return get_tag_checksum(); });
}

std::string list_game(uint8_t verb, uint32_t number, const game &it)
{
    return packet(2, lobby_wire::game_entry(verb, number, 0x7F000001 + number, 1, it.data()));
}

TEST_F(lobby_test, a_login_ends_in_a_room_with_its_lists_even_byte_by_byte)
{
    game_machine &ann = log_in("Ann");
    EXPECT_EQ(list_players(ann), "Ann");
    server.bytes_per_poll = 1;
    game_machine &bob = log_in("Bob");
    run_for(1000);
    EXPECT_EQ(list_players(ann), "Ann Bob");
    EXPECT_EQ(list_players(bob), "Ann Bob");
    press(ann, lobby_leave_item);
    EXPECT_TRUE(sees(ann, "menu"));
    EXPECT_EQ(list_players(bob), "Bob");
}

TEST_F(lobby_test, each_refusal_is_told_once_and_the_next_login_works)
{
    const struct {
        uint16_t after_kind;
        std::string answer;
        lobby_text alert;
        const char *then = "menu";
    } cases[] = {
        {109, message(1), lobby_text_games_not_allowed},
        {109, message(2), lobby_text_wrong_version},
        {109, message(6), lobby_text_already_logged_in, "set-up"},
        {109, message(14), lobby_text_account_is_locked},
        {109, message(15), lobby_text_service_is_shut_down},
        {100, "", lobby_text_unreachable},
        {100, u32(0xDEAD0000) + u32(3), lobby_text_unreachable},
        {103, "", lobby_text_no_room},
        {103, message(12), lobby_text_already_logged_in, "set-up"},
        {103, message(15), lobby_text_service_is_shut_down},
        {103, server.get_room_list() + message(13), lobby_text_no_room},
        {103, message(8), lobby_text_connection_lost},
    };
    game_machine &ann = add_machine();
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        server.intercept = [&](visitor &from, uint16_t kind, const std::string &) {
            from.outgoing += kind == it.after_kind ? it.answer : "";
            return from.is_closing = kind == it.after_kind;
        };
        begin_login(ann, "Ann");
        EXPECT_TRUE(is_told(ann, it.alert));
        EXPECT_TRUE(sees(ann, it.then));
    }

    server.intercept = [](visitor &, uint16_t, const std::string &) { return true; };
    begin_login(ann, "Ann");
    EXPECT_TRUE(sees(ann, get_text(ann, lobby_text_connecting)));
    press(ann, cancel_button);
    EXPECT_TRUE(sees(ann, "menu"));
    server.intercept = nullptr;

    ann.ask([] { setenv("VASK_LOBBY_SERVER", "127.0.0.1:1", 1); });
    begin_login(ann, "Ann");
    EXPECT_TRUE(is_told(ann, lobby_text_unreachable));
    ann.ask([address = short_text(server.get_address())] { setenv("VASK_LOBBY_SERVER", address.text, 1); });

    begin_login(ann, "Ann", "open barley");
    EXPECT_TRUE(is_told(ann, lobby_text_bad_user_or_password));
    EXPECT_TRUE(sees(ann, "set-up"));
    begin_login(ann, "Ann");
    EXPECT_TRUE(sees(ann, "lobby"));
}

TEST_F(lobby_test, rooms_are_chosen_remembered_and_passed_over_when_they_refuse)
{
    game_machine &ann = log_in("Ann");
    send(1, packet(10, text("Welcome")) + packet(10, text("half a packet")).substr(0, 12));
    choose_room_cell(ann, 1);
    EXPECT_EQ(get_room(ann), 1);
    EXPECT_EQ(list_players(ann) + list_chat(ann), "Ann");
    press(ann, lobby_leave_item);

    server.rooms.erase(1);
    server.rooms[2].is_full = true;
    begin_login(ann, "Ann");
    EXPECT_TRUE(sees(ann, "lobby"));
    EXPECT_EQ(get_room(ann), 100);
    EXPECT_EQ(list_players(ann), "Ann");
    choose_room_cell(ann, 0); // his own room has no sign, so another has its cell
    EXPECT_EQ(get_room(ann), 0);
    server.heard.clear();
    choose_room_cell(ann, 0);
    EXPECT_TRUE(server.get_heard(101).empty());

    send(1, message(13));
    EXPECT_EQ(get_room(ann), 100);
    send(1, server.get_room_list() + message(13));
    EXPECT_EQ(get_room(ann), 0);
    send(1, server.get_room_list());
    for (auto &[number, room] : server.rooms)
        room.is_full = true;
    choose_room_cell(ann, 1);
    EXPECT_TRUE(is_told(ann, lobby_text_no_room));
    EXPECT_TRUE(sees(ann, "menu"));
}

TEST_F(lobby_test, the_popup_offers_each_room_with_a_name_unless_it_is_full)
{
    server.rooms[1].other_players = 20;
    server.rooms[named_room_count - 1];
    game_machine &ann = log_in("Ann");
    send(1, packet(9, u32(1) + u16(20) + u16(0)));
    choose_room_cell(ann, 1);
    EXPECT_EQ(get_room(ann), 0);
    choose_room_cell(ann, 3);
    EXPECT_EQ(get_room(ann), named_room_count - 1);
}

TEST_F(lobby_test, the_room_choice_follows_the_table_and_gives_the_selected_room)
{
    static uint16_t chosen; // in the machine
    game_machine &ann = log_in("Ann");
    choose_room_cell(ann, 1);
    const auto choose = [&](uint16_t room, uint16_t button) {
        ann.ask([] { game_machine::on_waking = [] { chosen = run_room_choice(); }; });
        run_for(200);
        send(1, server.get_room_list());
        ann.ask([] { idle_dialogs(); });
        if (room != no_room)
            ann.ask([=] { room_list_select_room(get_front_dialog(), rooms_list, room); });
        press(ann, button);
        return ann.ask([] { return chosen; });
    };
    EXPECT_EQ(choose(no_room, ok_button), 1);
    EXPECT_EQ(choose(100, ok_button), 100);
    EXPECT_EQ(choose(100, cancel_button), no_room);
    server.rooms.erase(100);
    EXPECT_EQ(choose(100, ok_button), no_room);
}

TEST_F(lobby_test, a_game_in_a_ranked_room_needs_four_players_and_six_minutes)
{
    server.rooms[0].kind = ranked_room;
    game_machine &ann = log_in("Ann");
    press(ann, lobby_host_item);
    EXPECT_FALSE(ann.ask([] { return dialog_item_visible(get_front_dialog(), cooperative_box); }));
    ann.ask([] { number_field_set(get_front_dialog(), time_limit_field, NONE, NONE, 1800); });
    press(ann, ok_button);
    ASSERT_TRUE(sees(ann, "gathering"));
    EXPECT_EQ(ann.ask([] { return get_hosted_game_description().parameters.time_limit; }), 10800);
    for (const char *name : {"Bob", "Cid", "Dan"}) {
        EXPECT_FALSE(ann.ask([] { return dialog_item_enabled(get_front_dialog(), start_button); })) << name;
        game_machine &guest = log_in(name);
        select(guest, lobby_games_item, 0);
        press(guest, lobby_join_item);
        ASSERT_TRUE(sees(guest, "gathering"));
        press(guest, ready_button);
    }
    ASSERT_TRUE(press(ann, start_button));
    EXPECT_TRUE(sees(machines.back(), "battle"));

    game_machine &eve = log_in("Eve");
    const auto is_ranked = [&] { return eve.ask([] { return get_current_room_kind_1(); }); };
    choose_room_cell(eve, 1);
    EXPECT_FALSE(is_ranked());
    choose_room_cell(eve, 1);
    EXPECT_TRUE(is_ranked());
    press(eve, lobby_leave_item);
    EXPECT_FALSE(is_ranked()); // or her direct games would need four too
}

// No packet stands for these events.
struct lobby_messages : lobby_test {
    game_machine &ann = add_machine();

    lobby_messages()
    {
        const std::string opener = ann.folder.path + "/xdg-open";
        std::ofstream(opener) << "#!/bin/sh\necho \"$1\" >> " << quote(get_record_path()) << '\n';
        std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
        ann.ask([] { setenv("PATH", platform::get_game_folder().c_str(), 1); });
    }

    std::string get_record_path() const { return ann.folder.path + "/opened"; }
    std::string quit_and_get_opened_pages()
    {
        EXPECT_THROW(ann.ask([] { quit_program(); }), std::runtime_error); // the machine is gone
        std::string pages;
        for (int waited = 0; waited < 6000 && !std::getline(std::ifstream(get_record_path()), pages, '\0'); ++waited)
            usleep(10000);
        return pages;
    }

    void begin_unanswered_login()
    {
        server.intercept = [](visitor &, uint16_t, const std::string &) { return true; };
        begin_login(ann, "Ann");
    }
    void raise(metaserver_event event, const std::string &first, const std::string &second = "")
    {
        ann.ask([=, one = short_text(first), other = short_text(second)] {
            game_machine::on_waking = [=] {
                const std::string bytes = packet(4, u32(0) + text(one.text) + text(other.text));
                handle_lobby_event(event, metaserver_packet(bytes.begin(), bytes.end()));
            };
        });
        run_for(200);
    }
};

TEST_F(lobby_messages, a_page_instead_of_the_lobby_ends_the_login_or_the_program)
{
    begin_unanswered_login();
    raise(lobby_event_page_instead_of_lobby, "We are 100%s closed.", "http://127.0.0.1/refused");
    EXPECT_TRUE(sees(ann, "We are 100%s closed."));
    press(ann, no_page_button);
    EXPECT_TRUE(sees(ann, "menu"));

    begin_unanswered_login();
    raise(lobby_event_page_instead_of_lobby, "Come and see.", "http://127.0.0.1/taken");
    press(ann, open_page_button);
    EXPECT_TRUE(run_until([&] { return ann.ask([] { return game_data->state == game_state_leave_main_loop; }); }));
    EXPECT_EQ(quit_and_get_opened_pages(), "http://127.0.0.1/taken\n");
}

TEST_F(lobby_messages, of_the_pages_offered_the_last_accepted_is_opened_at_the_end)
{
    begin_login(ann, "Ann");
    const struct {
        metaserver_event event;
        const char *address;
        uint16_t button;
    } offers[] = {
        {lobby_event_first_page_offer, "http://127.0.0.1/1", open_page_button},
        {lobby_event_second_page_offer, "http://127.0.0.1/2", open_page_button},
        {lobby_event_first_page_offer, "http://127.0.0.1/3", no_page_button},
    };
    for (const auto &[event, address, button] : offers) {
        raise(event, "News!", address);
        press(ann, button);
        EXPECT_TRUE(sees(ann, "lobby"));
    }
    EXPECT_FALSE(std::filesystem::exists(get_record_path()));
    EXPECT_EQ(quit_and_get_opened_pages(), "http://127.0.0.1/2\n");
}

TEST_F(lobby_messages, the_next_login_goes_to_the_host_that_the_server_names)
{
    lobby_server other;
    each_millisecond = [&] { server.poll(), other.poll(); };
    begin_unanswered_login();
    raise(lobby_event_new_host, "");
    EXPECT_TRUE(sees(ann, get_text(ann, lobby_text_connecting)));
    raise(lobby_event_new_host, other.get_address());
    EXPECT_TRUE(sees(ann, "set-up"));

    ann.ask([] { unsetenv("VASK_LOBBY_SERVER"); });
    begin_login(ann, "Ann");
    EXPECT_TRUE(sees(ann, "lobby"));
    EXPECT_TRUE(other.find(1));
}

TEST_F(lobby_test, order_icons_are_numbered_through_their_collections_by_name)
{
    const auto icons = add_machine().ask([] {
        const order_icon without_any = get_order_icon(build_order_icon_table(), 0);
        create_local_tag_with_subgroup(".256"_tag, "ord1"_tag, "internal order icons b", 1);
        create_local_tag_with_subgroup(".256"_tag, "ord2"_tag, "internal order icons a", 1);
        create_local_tag_with_subgroup(".256"_tag, "ord3"_tag, "old internal order icons", 1);
        const order_icon_table table = build_order_icon_table();
        return std::array{without_any, get_order_icon(table, 63), get_order_icon(table, 65), get_order_icon(table, 130)};
    });
    EXPECT_EQ(icons, (std::array<order_icon, 4>{{{no_tag, 0}, {"ord2"_tag, 63}, {"ord1"_tag, 1}, {"ord2"_tag, 0}}}));
}

TEST_F(lobby_test, time_counts_games_down_repeats_questions_and_keeps_the_connection)
{
    game_machine &ann = log_in("Ann");
    send(1, packet(2, lobby_wire::game_entry(0, 1, 0x7F000002, 1, game{.flags = 1}.data(), 65)) + packet(202));
    EXPECT_EQ(server.get_heard(202).size(), 1u);
    const auto get_time_left = [&] {
        return list<game_description>(ann, lobby_games_item, [](const auto &it) { return std::to_string(it.time_left); });
    };
    for (int32_t second = 1; second <= 70; ++second) {
        ann.ask([] { idle_dialogs(), keep_lobby_alive(); });
        run_for(1040);
        EXPECT_NEAR(std::stoi(get_time_left()), std::max(65 - second, 0), 1);
    }
    EXPECT_EQ(get_time_left(), "0");
    EXPECT_EQ(std::tuple(server.get_heard(118).size(), server.get_heard(119).size(), server.get_heard(202).size()),
        std::tuple(2, 2, 1));
    run_for(180000);
    ann.ask([] { keep_lobby_alive(); });
    run_for(10);
    EXPECT_EQ(server.get_heard(202).size(), 2u);
}

TEST_F(lobby_test, a_flood_costs_nothing_in_the_lobby_and_in_a_game_its_oldest_packets)
{
    game_machine &ann = log_in("Ann");
    std::string flood;
    for (uint32_t id = 2; id <= 400; ++id)
        flood += packet(1, lobby_wire::player_entry(0, id, player_data("Bob"))) + packet(10, text(std::string(200, '.')));
    send(1, flood);
    run_for(1000);
    EXPECT_EQ(ann.ask([] { return list_control_get_row_count(get_front_dialog(), lobby_players_item); }), 400);

    press(ann, lobby_host_item);
    press(ann, ok_button);
    ASSERT_TRUE(sees(ann, "gathering"));
    send(1, flood);
    press(ann, leave_button);
    EXPECT_TRUE(sees(ann, "lobby"));
    EXPECT_EQ(list_players(ann), "Ann");
}

TEST_F(lobby_test, a_silent_server_is_waited_for_until_cancel)
{
    const std::string connecting = get_text(add_machine(), lobby_text_connecting);
    game_machine &ann = machines.front();
    const platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address});
    const platform::socket_address crowded = platform::get_local_address(listener);
    std::vector<platform::socket_handle> crowd(8); // the system takes no more
    for (platform::socket_handle &it : crowd)
        platform::connect_socket(it = platform::open_stream_socket(), crowded);
    ann.ask([port = crowded.port] { setenv("VASK_LOBBY_SERVER", ("127.0.0.1:" + std::to_string(port)).c_str(), 1); });
    begin_login(ann, "Ann");
    run_for(5000);
    EXPECT_EQ(look(ann), connecting);
    press(ann, cancel_button);
    EXPECT_EQ(look(ann), "menu");

    bool rooms_are_silent = true;
    server.intercept = [&](visitor &from, uint16_t, const std::string &) {
        return rooms_are_silent && from.room != lobby_server::login_server;
    };
    ann.ask([address = short_text(server.get_address())] { setenv("VASK_LOBBY_SERVER", address.text, 1); });
    begin_login(ann, "Ann");
    run_for(7000);
    press(ann, cancel_button);
    EXPECT_EQ(look(ann), "menu");

    rooms_are_silent = false;
    begin_login(ann, "Ann");
    ASSERT_TRUE(sees(ann, "lobby"));
    const uint16_t room = get_room(ann);
    for (const bool comes_back : {true, false}) {
        rooms_are_silent = true;
        choose_room_cell(ann, 1);
        run_for(1000);
        EXPECT_EQ(look(ann), connecting);
        rooms_are_silent = !comes_back;
        press(ann, cancel_button);
        if (!comes_back)
            press(ann, cancel_button);
        EXPECT_TRUE(sees(ann, comes_back ? "lobby" : "menu", 300));
        EXPECT_TRUE(!comes_back || get_room(ann) == room);
    }
}

TEST_F(lobby_test, packets_that_mean_nothing_are_passed_over)
{
    game_machine &ann = log_in("Ann");
    send(1,
        packet(999, "?") + packet(110) + packet(9, "short") + message(77) + packet(4, u32(0) + text("Go") + text("away")) +
            packet(5, zeros(16)) + packet(200, u16(1) + chat(9, "Far", "other type").substr(2)) +
            packet(10, text("still here")));
    EXPECT_EQ(look(ann), "lobby");
    EXPECT_EQ(list_chat(ann), "#still here");
}

TEST_F(lobby_test, chat_is_public_private_or_muted)
{
    game_machine &ann = log_in("Ann"), &bob = log_in("Bob"), &cid = log_in("Cid");
    const auto say = [&](game_machine &who, const char *words) {
        type(who, lobby_chat_line_item, words);
        return press(who, lobby_send_item);
    };
    EXPECT_FALSE(say(ann, " \t "));
    say(ann, "100%s sure");
    select(bob, lobby_players_item, 0);
    say(bob, "psst");
    EXPECT_EQ(list_chat(ann), "Ann:100%s sure Bob!psst");
    EXPECT_EQ(list_chat(bob), list_chat(ann));
    EXPECT_EQ(list_chat(cid), "Ann:100%s sure");
    EXPECT_EQ(list_players(bob), "Ann Bob Cid");

    select(cid, lobby_players_item, 0);
    press(cid, lobby_mute_item);
    send(3, packet(1, lobby_wire::player_entry(2, 1, player_data("Anne", 1))));
    say(ann, "hello?");
    send(3, packet(201, u32(3) + u32(1) + chat(99, "Far", "hi")));
    EXPECT_EQ(list_players(cid), "Bob Cid Anne");
    EXPECT_EQ(list_chat(cid), "Ann:100%s sure Far:hi");
    send(3, packet(1, lobby_wire::player_entry(1, 1, "")) + packet(1, lobby_wire::player_entry(0, 1, player_data("Ann"))));
    send(3, packet(201, u32(3) + u32(1) + chat(1, "Ann", "I am back")));
    EXPECT_EQ(list_chat(cid), "Ann:100%s sure Far:hi Ann:I am back") << "muted as long as he is in the room";
    say(cid, "so");
    EXPECT_EQ(list_chat(bob), "Ann:100%s sure Bob!psst Ann:hello? Cid:so") << "a click on Mute chooses no listener";

    const struct {
        std::function<void()> happens;
        const char *told;
    } before_it_is_sent[] = {
        {[&] { send(2, packet(1, lobby_wire::player_entry(2, 3, player_data("Cid", 1)))); }, "#Cid is in a game now."},
        {[&] { send(2, packet(1, lobby_wire::player_entry(1, 3, ""))); }, "#Cid is not in this room"},
        {[&] { press(bob, lobby_mute_item); }, "#Cid is not selected any more."},
    };
    for (const auto &[happens, told] : before_it_is_sent) {
        send(2, packet(1, lobby_wire::player_entry(0, 3, player_data("Cid"))));
        ASSERT_EQ(list_players(bob), "Ann Bob Cid");
        select(bob, lobby_players_item, 2);
        type(bob, lobby_chat_line_item, "for you alone");
        happens();
        press(bob, lobby_send_item);
        EXPECT_EQ(read(bob, lobby_chat_line_item), "for you alone");
        EXPECT_EQ(list_chat(ann), "Ann:100%s sure Bob!psst Ann:hello? Cid:so");
        EXPECT_NE(list_chat(bob).find(told), std::string::npos) << list_chat(bob);
    }
    press(bob, lobby_send_item);
    EXPECT_TRUE(list_chat(ann).ends_with("Bob:for you alone"));
    select(bob, lobby_players_item, 0);
    type(bob, lobby_chat_line_item, "Ann?");
    choose_tab(bob, lobby_player_tabs_item, 1);
    press(bob, lobby_send_item);
    EXPECT_TRUE(list_chat(ann).ends_with("Bob!Ann?"));
    choose_tab(bob, lobby_player_tabs_item, 0);

    select(bob, lobby_players_item, 0);
    type(bob, lobby_chat_line_item, "for Ann");
    choose_room_cell(bob, 1);
    press(bob, lobby_send_item);
    EXPECT_TRUE(list_chat(bob).starts_with("#Ann is not in this room")) << list_chat(bob);
    type(bob, lobby_chat_line_item, "");
    choose_room_cell(bob, 1);

    select(bob, lobby_players_item, 0);
    choose_room_cell(bob, 1);
    say(bob, "Who is here?"); // begun in this room
    EXPECT_EQ(list_chat(bob), "Bob:Who is here?");

    std::string long_text;
    while (long_text.size() < 400)
        long_text += "on and ";
    send(3, packet(10, text(long_text + "the end")));
    EXPECT_GT(std::ranges::count(list_chat(cid), '#'), 2);
    EXPECT_TRUE(list_chat(cid).ends_with("end"));
}

// Ann writes. Bob and Cid are in her room, Dan is in another; all are on her other lists, too.
struct lobby_listeners : lobby_test {
    game_machine &ann = log_in("Ann"), &bob = log_in("Bob"), &cid = log_in("Cid"), &dan = log_in("Dan");
    std::string line;

    lobby_listeners()
    {
        choose_room_cell(dan, 1);
        ann.ask([] {
            for (const uint32_t id : {2, 3, 4})
                update_buddy(id, true);
            request_order_list();
        });
        run_for(300);
    }

    void list_buddies(const std::vector<uint32_t> &buddies)
    {
        server.accounts["Ann"].buddies = buddies;
        ann.ask([] { request_buddy_list(); });
        run_for(300);
    }
    void click_player(char initial, bool keeps) // no such player: below them all
    {
        ann.ask([=] {
            constexpr uint16_t lists[] = {lobby_players_item, lobby_buddies_item, lobby_order_item};
            const uint16_t list =
                *std::ranges::find_if(lists, [](uint16_t it) { return dialog_item_visible(lobby.screen, it); });
            const int32_t row = list_control_find_record<player_list_row>(
                lobby.screen, list, [=](const auto &it) { return it.player.appearance.player_name[0] == initial; });
            const int32_t y = 12 + 21 * (row == NONE ? 8 : row);
            use_mouse(list, 20, y, true, keeps);
            game_machine::on_waking = [=] { use_mouse(list, 20, y, false); };
        });
        run_for(300);
    }
    std::string say() // who reads it
    {
        type(ann, lobby_chat_line_item, line);
        press(ann, lobby_send_item);
        std::string readers;
        for (const auto &[machine, initial] : {std::pair(&bob, 'B'), {&cid, 'C'}, {&dan, 'D'}})
            if (list_chat(*machine).ends_with(line))
                readers += initial;
        EXPECT_EQ(read(ann, lobby_chat_line_item), readers.empty() ? line : "");
        return readers + ' ';
    }
};

TEST_F(lobby_listeners, a_line_is_read_by_who_was_chosen_last_whatever_the_tab)
{
    const struct {
        // 1 to 3: a tab. B C D: a click on that player, after + with a key that keeps him. 0: a click below them all.
        // t: a line is begun. a: a look at About. x y: Bob leaves the buddies' list, and is back. f: Find. s: Say.
        const char *steps, *readers;
    } cases[] = {
        {"2Cs", "C "},
        {"3Cs", "C "},
        {"1Bt2Cs", "C "},
        {"1Bt2C3s", "C "},
        {"1Bt2C0s", "BC "},
        {"1Bt23s", "B "},
        {"1Bt20s", "BC "},
        {"1B2s", "B "},
        {"2Ct1ss", "C BC "},
        {"2+Csss", "C C C "},
        {"1+Bs2s1s", "B B B "},
        {"1+Bs2Cs1s", "B C BC "},
        {"1+B2C3s", "C "},
        {"1+Bsass", "B  BC "},
        {"1BtCass", " BC "},
        {"1BtAass", " BC "},
        {"2Dss", " BC "},
        {"3As", "BC "},
        {"2Btxsys", "B BC "},
        {"2Dtfs", "D "},
    };
    for (int32_t number = 0; const auto &[steps, readers] : cases) {
        SCOPED_TRACE(steps);
        type(ann, lobby_chat_line_item, "");
        choose_tab(ann, lobby_player_tabs_item, 0);
        click_player('B', false);
        click_player('0', false);
        std::string heard;
        for (const char *step = steps; *step; ++step) {
            line = "line " + std::to_string(++number);
            if (*step >= '1' && *step <= '3')
                choose_tab(ann, lobby_player_tabs_item, *step - '1');
            else if (*step == 't')
                type(ann, lobby_chat_line_item, line);
            else if (*step == 'a')
                press(ann, lobby_info_item), press(ann, cancel_button);
            else if (*step == 'f')
                press(ann, lobby_find_item);
            else if (*step == 'x' || *step == 'y')
                list_buddies(*step == 'x' ? std::vector<uint32_t>{3, 4} : std::vector<uint32_t>{2, 3, 4});
            else if (*step == 's')
                heard += say();
            else if (*step != '+')
                click_player(*step, step > steps && step[-1] == '+');
        }
        EXPECT_EQ(heard, readers);
    }
}

TEST_F(lobby_test, players_find_and_befriend_each_other_and_read_about_them)
{
    game_machine &ann = log_in("Ann"), &bob = log_in("Bob (Alder Ford)");
    select(ann, lobby_players_item, 1);
    press(ann, lobby_buddy_item);
    EXPECT_EQ(list_players(ann, lobby_buddies_item), "Bob (Alder Ford)");

    select(ann, lobby_players_item, 1);
    press(ann, lobby_buddy_item);
    EXPECT_EQ(list_players(ann, lobby_buddies_item), "");

    choose_room_cell(bob, 2);
    press(ann, lobby_find_item);
    type(ann, sought_name_field, "Bo");
    press(ann, find_button);
    press(ann, go_to_player_button);
    EXPECT_EQ(get_room(ann), 2);

    choose_room_cell(bob, 1);
    send(1, packet(20, u32(1000) + u32(2) + u32(1)));
    choose_tab(ann, lobby_player_tabs_item, 2);
    select(ann, lobby_order_item, 0);
    press(ann, lobby_find_item);
    EXPECT_EQ(get_room(ann), 1);

    const auto open_info = [&](game_machine &who, int32_t row) {
        select(who, lobby_players_item, row);
        press(who, lobby_info_item);
    };
    open_info(ann, 0);
    type(ann, motto_field, "Onward");
    press(ann, ok_button);
    server.intercept = [](visitor &, uint16_t kind, const std::string &) { return kind == 121; };
    open_info(ann, 0);
    press(ann, ok_button); // before the answer
    server.intercept = nullptr;
    open_info(bob, 0);
    EXPECT_EQ(read(bob, motto_field), "Onward");
    EXPECT_EQ(read(bob, rank_label), "Rank 2 of 480");
    bob.ask([] { string_list_select_value(get_front_dialog(), statistics_list, 3); });
    press(bob, order_box);
    EXPECT_EQ(read(bob, rank_label), "Rank 25 of 35");
    press(bob, ok_button);
    EXPECT_EQ(server.get_heard(122).size(), 1u);
}

TEST_F(lobby_test, a_game_search_is_sent_stored_and_keeps_its_selection)
{
    game_machine &ann = log_in("Ann");
    press(ann, lobby_search_item);
    type(ann, sought_game_field, "Duel");
    press(ann, kind_box);
    ann.ask([] { string_list_select_value(get_front_dialog(), kinds_list, 4); });
    for (const uint16_t item : {alliances_button, veterans_button, veterans_button, search_button})
        press(ann, item);
    const std::string query =
        u16(0xFFFF) + u16(4) + u16(2) + u16(1) + u16(2) + u16(0) + u16(2) + u16(2) + text("Duel") + text("");
    EXPECT_EQ(server.get_heard(116).back().body, query);
    server.heard.clear();
    press(ann, lobby_search_item);
    press(ann, search_button);
    EXPECT_EQ(server.get_heard(116).at(0).body, query);

    press(ann, lobby_search_item);
    press(ann, map_box);
    select(ann, maps_list, 1);
    const std::string map =
        ann.ask([] { return std::string(map_list_get_selected(get_front_dialog(), maps_list)->printed_name); });
    press(ann, search_button);
    server.heard.clear();
    press(ann, lobby_search_item);
    press(ann, search_button);
    EXPECT_EQ(server.get_heard(116).at(0).body.substr(16), text("Duel") + text(map));

    const auto found = [](uint32_t number, const char *name) { return list_game(0, number, {.name = name}).substr(8); };
    send(1, packet(13, found(1, "One") + found(2, "Two")));
    ann.ask([] { game_list_select_game(get_front_dialog(), lobby_found_games_item, {0x7F000003, 2}); });
    send(1, packet(13, found(2, "Second")));
    EXPECT_EQ(list_games(ann, lobby_found_games_item), "Second*");

    press(ann, lobby_search_item); // for nothing
    type(ann, sought_game_field, "");
    for (const uint16_t item : {map_box, kind_box, search_button})
        press(ann, item);
    EXPECT_EQ(list_games(ann, lobby_found_games_item), "");
}

TEST_F(lobby_test, games_are_listed_by_their_chances_and_a_refused_join_leaves_no_trace)
{
    game_machine &ann = log_in("Ann");
    const uint32_t checksum = get_checksum(ann);
    send(1,
        list_game(0, 1, {"Other", checksum + 1}) + list_game(0, 2, {"Begun", checksum, 0, 1}) +
            list_game(0, 4, {"Far", checksum, 2}) + list_game(0, 3, {"Open", checksum}) +
            list_game(2, 3, {"Locked", checksum, 0, 2}) +
            packet(2, lobby_wire::game_entry(2, 9, 0x7F000005, 1, game{"Far", checksum, 2}.data())) +
            list_game(0, 5, {"Gone"}) + packet(2, lobby_wire::game_entry(1, 5, 0x7F000006, 1, "")) +
            list_game(0, 6, {"Gone, too"}) + packet(2, lobby_wire::game_entry(1, 0, 0x7F000007, 1, "")));
    ASSERT_EQ(list_games(ann), "Locked Far Begun Other");
    const auto join = [&](int32_t row) {
        select(ann, lobby_games_item, row);
        press(ann, lobby_join_item);
    };
    join(0);
    press(ann, cancel_button);
    join(2);
    EXPECT_TRUE(is_told(ann, lobby_text_game_has_begun));
    join(3);
    EXPECT_TRUE(is_told(ann, lobby_text_other_data));
    press(ann, lobby_host_item);
    EXPECT_EQ(read(ann, game_name_field) + read(ann, game_password_field), "A Friendly Battle");
    press(ann, cancel_button);
    EXPECT_TRUE(server.get_heard(107).empty());

    join(1); // its host is not there
    EXPECT_EQ(server.get_heard(107).at(0).room, 2);
    press(ann, alert_button);
    EXPECT_TRUE(sees(ann, "lobby"));
    EXPECT_EQ(list_players(ann), "Ann");
}

TEST_F(lobby_test, the_nearest_host_comes_first_and_one_that_is_silent_last)
{
    game_machine &ann = log_in("Ann");
    const uint32_t checksum = get_checksum(ann);
    ann.ask([] { stop_ping_service(); }); // the hosts' answers are made up
    send(1, list_game(0, 1, {"Silent", checksum}) + list_game(0, 2, {"Far", checksum}) + list_game(0, 3, {"Near", checksum}));
    for (const uint32_t far_time : {500, 300, 400}) {
        ann.ask([=] {
            idle_dialogs();
            game_list_ping_reply(nullptr, 0x7F000003, 0, far_time);
            game_list_ping_reply(nullptr, 0x7F000004, 0, 30);
            game_list_ping_reply(nullptr, 0x7F000004, 0, 5000); // more than were asked for
        });
        run_for(2100);
    }
    ann.ask([] { idle_dialogs(); });
    EXPECT_EQ(list<game_description>(ann, lobby_games_item, [](const auto &it) { return it.name + std::to_string(it.ping); }),
        "Near30 Far400 Silent0");
}

TEST_F(lobby_test, all_that_is_known_of_a_game_or_a_room_shows)
{
    game_machine &ann = log_in("Ann");
    ann.ask([] { stop_ping_service(), set_drawing_enabled(true); });
    const auto get_picture = [&](uint16_t item) {
        run_for(100);
        return ann.ask([=] {
            const platform::surface image = platform::get_screen_image();
            rectangle area = get_dialog_item_bounds(lobby.screen, item);
            offset_rect(area, lobby.screen->bounds.left, lobby.screen->bounds.top);
            size_t sum = 0;
            for (int32_t y = area.top; y < area.bottom; ++y)
                for (int32_t x = area.left; x < area.right; ++x)
                    sum = sum * 31 + image.pixels[y * image.bytes_per_row / 2 + x];
            return sum;
        });
    };
    std::set<size_t> pictures;
    const auto looks_new = [&](uint16_t item) { return pictures.insert(get_picture(item)).second; };

    const uint32_t own = get_checksum(ann);
    const game games[] = {{"A", own}, {"B", own}, {"A", own + 1}, {"A", own, 0, game_is_in_progress},
        {"A", own, 0, game_has_password}, {"A", own, 0, game_is_closed}, {.name = "A", .checksum = own, .type = 1},
        {.name = "A", .checksum = own, .players = 2}, {.name = "A", .checksum = own, .options = option_players_form_teams}};
    for (const game &it : games) {
        send(1, list_game(0, 1, it));
        EXPECT_TRUE(looks_new(lobby_games_item)) << &it - games;
    }

    choose_tab(ann, lobby_game_tabs_item, 1);
    const size_t closed = get_picture(lobby_games_item);
    for (const uint16_t kind : {plain_room, ranked_room, tournament_room}) {
        server.rooms[1].kind = kind;
        send(1, server.get_room_list());
        ann.ask([] { use_mouse(lobby_room_item, -9, -9, true); });
        EXPECT_TRUE(looks_new(lobby_room_item)) << kind;
        ann.ask([] { use_mouse(lobby_room_item, -9, -9, false); });
        EXPECT_EQ(get_picture(lobby_games_item), closed); // the popup lay over it
    }
    ann.ask([] { use_mouse(lobby_room_item, 100, 18, true); });
    EXPECT_TRUE(looks_new(lobby_room_item)); // the room under the mouse
    ann.ask([] { use_mouse(lobby_room_item, 100, 18, false); });

    server.rooms[1].kind = ranked_room;
    ann.ask([] { set_game_search_query({.game_name = "A"}); });
    for (const uint16_t room : {0, 1}) {
        send(1, server.get_room_list() + packet(13, list_game(0, 1, {"A", own, room}).substr(8)));
        EXPECT_TRUE(looks_new(lobby_found_games_item)) << room;
    }

    constexpr uint16_t plain_popup = 99;
    ann.ask([] { add_dialog_control(lobby.screen, "ipop"_tag, plain_popup, {300, 20, 340, 230}, ""); });
    for (const uint16_t sign : {0, 1}) {
        ann.ask([=] { icon_popup_setup(lobby.screen, plain_popup, find_collection("inrg"_tag), 0, NONE, sign); });
        EXPECT_TRUE(looks_new(plain_popup)) << sign;
    }

    ann.ask([] { game_machine::on_waking = [] { run_room_choice(); }; });
    for (const uint16_t count : {1, 2}) {
        server.rooms[2].other_players = count;
        send(1, server.get_room_list());
        EXPECT_TRUE(looks_new(lobby_games_item)) << count; // the list of rooms lies over it
    }
}

TEST_F(lobby_test, a_connection_that_is_lost_under_a_dialog_is_told_once)
{
    game_machine &ann = add_machine();
    for (const uint16_t item : {lobby_send_item, lobby_find_item, lobby_info_item, lobby_search_item, lobby_host_item}) {
        SCOPED_TRACE(item);
        begin_login(ann, "Ann");
        ASSERT_TRUE(sees(ann, "lobby"));
        select(ann, lobby_players_item, 0);
        press(ann, item);
        server.find(1)->is_closing = true;
        run_for(200);
        if (item == lobby_host_item)
            press(ann, ok_button);
        EXPECT_TRUE(is_told(ann, lobby_text_connection_lost));
        EXPECT_TRUE(sees(ann, "menu"));
    }
}

TEST_F(lobby_test, an_update_offer_is_kept_unless_a_dialog_of_the_lobbys_own_is_open)
{
    game_machine &ann = log_in("Ann");
    for (const uint16_t item : {lobby_find_item, lobby_host_item}) {
        press(ann, item);
        send(1, packet(18, u32(100) + u32(platform::loopback_address) + u16(1) + u16(0)));
        EXPECT_EQ(ann.ask([] { return lobby.offer.has_value(); }), item == lobby_host_item);
        press(ann, cancel_button);
    }
}

TEST_F(lobby_test, two_players_play_a_game_report_it_and_come_back)
{
    game_machine &ann = log_in("Ann"), &bob = log_in("Bob");
    press(ann, lobby_host_item);
    type(ann, game_password_field, "swordfish");
    press(ann, ok_button);
    ASSERT_TRUE(sees(ann, "gathering"));
    ann.ask([] {
        get_hosted_game_description().parameters.time_limit = 150;
        get_hosted_game_description().parameters.planning_time = 0;
        get_hosted_game_description().parameters.net_game_type = 0;
        announce_changed_settings();
    });
    EXPECT_EQ(list_players(bob), "Bob Ann");
    select(bob, lobby_games_item, 0);
    press(bob, lobby_join_item);
    type(bob, asked_password_field, "swordfish");
    press(bob, ok_button);
    ASSERT_TRUE(sees(bob, "gathering"));

    const auto play = [&](const std::function<void()> &meanwhile) {
        ASSERT_TRUE(get_ready() && press(ann, start_button));
        ASSERT_TRUE(sees(bob, "battle"));
        meanwhile();
        EXPECT_TRUE(sees(ann, "gathering", 60000));
        EXPECT_TRUE(sees(bob, "gathering"));
    };
    play([&] { send(2, list_game(0, 1, {"Stale"})); });
    EXPECT_EQ(server.get_heard(113).size() + server.get_heard(114).size(), 2u);
    ASSERT_EQ(server.get_heard(111).size(), 2u);
    ASSERT_EQ(server.get_heard(112).size(), 2u);
    for (const auto &players : server.get_heard(111))
        EXPECT_EQ(number(players.body, 4, 4) + number(players.body, 8, 4), 3u);
    for (const auto &score : server.get_heard(112))
        EXPECT_EQ(score.body.substr(0, 4) + score.body.substr(24, 2), u32(score.player == 1 ? 0xFFFFFFFF : 1) + u16(2));

    // The next game goes on without Ann's lobby.
    press(ann, start_button);
    press(bob, start_button);
    server.find(1)->is_closing = true;
    run_for(500);
    const std::string unlisted = get_text(ann, lobby_text_game_is_unlisted).substr(0, 40);
    const auto count_notices = [&](game_machine &machine) {
        return machine.ask([start = short_text(unlisted)] {
            return list_control_find_record<chat_row>(get_front_dialog(), gathering_chat_item,
                [&](const chat_row &row) { return std::string_view(row.text).starts_with(start.text); });
        });
    };
    EXPECT_EQ(count_notices(ann), 0);
    EXPECT_EQ(count_notices(bob), NONE);
    play([] {});
    for (game_machine *it : {&bob, &ann})
        press(*it, leave_button);
    EXPECT_TRUE(is_told(ann, lobby_text_connection_lost));
    EXPECT_TRUE(sees(ann, "menu"));
    EXPECT_TRUE(sees(bob, "lobby"));
    EXPECT_EQ(list_players(bob) + list_games(bob), "Bob");
    for (const auto &it : server.heard)
        EXPECT_EQ(it.body.find("swordfish"), std::string::npos);
}

TEST_F(lobby_test, a_cooperative_game_is_reported_without_time_and_without_the_computers_sides)
{
    game_machine &ann = log_in("Ann");
    for (const uint16_t item : {uint16_t{lobby_host_item}, uint16_t{22}, uint16_t{1}, uint16_t{start_button}})
        ASSERT_TRUE(press(ann, item));
    ASSERT_TRUE(sees(ann, "battle"));
    ASSERT_EQ(server.get_heard(114).size() + server.get_heard(111).size(), 2u);
    EXPECT_EQ(number(server.get_heard(114)[0].body, 0, 4), 0u);
    EXPECT_EQ(server.get_heard(111)[0].body.substr(4), u32(1));
}

TEST_F(lobby_test, a_damaged_account_is_put_right_field_by_field)
{
    const lobby_preferences mended = add_machine().ask([] {
        lobby_preferences &stored = load_lobby_preferences();
        std::ranges::fill(stored.host, 'h');
        copy_text(stored.user_name, "Ann");
        copy_text(stored.scrambled_password, "sixteen letters.");
        stored.options = 20;
        stored.room = 7;
        save_preferences(lobby_preferences_record);
        dispose_preferences(lobby_preferences_record);
        return load_lobby_preferences();
    });
    EXPECT_EQ(mended.host + ('/' + std::string(mended.user_name) + '/') + mended.scrambled_password, "127.0.0.1/Ann/");
    EXPECT_EQ(std::pair(+mended.options, +mended.room), std::pair(3, 7));
}

TEST_F(lobby_test, a_remembered_password_comes_back_and_stands_in_no_file)
{
    game_machine &ann = add_machine();
    const auto move_in_login_name = [&] {
        ann.ask([] {
            set_dialog_focus(get_front_dialog(), login_field);
            enqueue_input_sample({.typed_character = NONE, .typed_key = key_right});
        });
        run_for(200);
    };
    open_set_up(ann);
    type(ann, login_field, "Ann");
    move_in_login_name();
    type(ann, password_field, "x");
    press(ann, lobby_button);
    press(ann, remember_box);
    move_in_login_name();
    EXPECT_EQ(read(ann, password_field), "x");
    begin_login(ann, "Ann");
    press(ann, lobby_leave_item);
    open_set_up(ann);
    move_in_login_name();
    EXPECT_EQ(read(ann, password_field), "open sesame");

    for (const std::string &folder : {ann.folder.path, std::string(getenv("XDG_CONFIG_HOME"))})
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder)) {
            std::ifstream file(entry.is_regular_file() ? entry.path() : "");
            const std::string contents{std::istreambuf_iterator<char>(file), {}};
            for (const std::string &secret : {std::string("sesame"), std::string("a token"), server.get_address()})
                EXPECT_EQ(contents.find(secret), std::string::npos) << secret << " in " << entry.path();
        }
}

} // namespace
