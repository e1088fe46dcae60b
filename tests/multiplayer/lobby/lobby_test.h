// Players at whole machines, who go through the game's own dialogs into a lobby on loopback.
#pragma once

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "metaserver/lobby_texts.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/lobby_screen.h"
#include "multiplayer/lobby_state.h"
#include "screens/player_list.h"
#include "tag_files/tag_files.h"
#include "tests/multiplayer/dialog_items.h"
#include "tests/support/lobby_server.h"
#include "tests/support/network_players.h"

#include <gtest/gtest.h>

struct lobby_test : testing::Test, network_party {
    struct short_text {
        char text[64];
        short_text(const std::string &it) { vask::copy_text(text, it.c_str()); }
    };

    lobby_server server{{0, 1, 2, 100}};

    lobby_test()
    {
        setenv("VASK_LOBBY_SERVER", server.get_address().c_str(), 1);
        vask::hosting_port = find_free_port();
        each_millisecond = [this] { server.poll(); };
    }
    ~lobby_test() override { setenv("VASK_LOBBY_SERVER", "127.0.0.1:1", 1); }

    // Where the player is, or what an alert tells him.
    static std::string look(game_machine &machine)
    {
        return machine.ask([]() -> std::string {
            using namespace vask;
            if (is_in_battle() || open_dialogs.dialogs.empty())
                return is_in_battle() ? "battle" : "nowhere";
            dialog *front = get_front_dialog();
            char alert[256] = "";
            static_text_get_text(front, alert_text, alert, sizeof(alert));
            if (!alert[0])
                static_text_get_text(front, refusal_first_line, alert, sizeof(alert));
            return alert[0]                                         ? alert
                : front == lobby.screen                             ? "lobby"
                : lobby.screen                                      ? "dialog"
                : get_network_state() == network_is_gathering       ? "gathering"
                : get_edit_control_text_edit(front, password_field) ? "set-up"
                                                                    : "menu";
        });
    }
    static std::string get_text(game_machine &machine, int32_t text)
    {
        return machine.ask([=] { return vask::get_lobby_text(text); });
    }
    testing::AssertionResult sees(game_machine &machine, const std::string &wanted, uint32_t limit = 3000)
    {
        if (run_until([&] { return look(machine) == wanted; }, limit))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "he sees: " << look(machine);
    }
    testing::AssertionResult is_told(game_machine &machine, vask::lobby_text alert, uint32_t limit = 3000)
    {
        const testing::AssertionResult result = sees(machine, get_text(machine, alert), limit);
        press(machine, machine.ask([] { return vask::get_dialog_default_item(get_front_dialog()); }));
        return result;
    }

    static void type(game_machine &machine, uint16_t item, const std::string &typed)
    {
        machine.ask([=, it = short_text(typed)] { vask::edit_control_set_text(get_front_dialog(), item, it.text); });
    }
    static std::string read(game_machine &machine, uint16_t item) // a field or a label
    {
        return machine.ask([=] {
            char label[256] = "";
            vask::static_text_get_text(get_front_dialog(), item, label, sizeof(label));
            return label + vask::get_field_text(get_front_dialog(), item);
        });
    }

    void open_set_up(game_machine &machine)
    {
        if (look(machine) != "set-up")
            machine.ask([] { vask::set_next_game_state(vask::game_state_network_setup); });
        EXPECT_TRUE(sees(machine, "set-up"));
    }
    void begin_login(game_machine &machine, const std::string &name, const std::string &password = "open sesame")
    {
        open_set_up(machine);
        type(machine, name_field, name);
        type(machine, login_field, name);
        type(machine, password_field, password);
        press(machine, lobby_button);
        press(machine, ok_button);
    }
    game_machine &log_in(const std::string &name)
    {
        game_machine &machine = add_machine();
        begin_login(machine, name);
        EXPECT_TRUE(sees(machine, "lobby", 20000));
        return machine;
    }

    void send(uint32_t player, const std::string &bytes)
    {
        if (lobby_server::visitor *it = server.find(player))
            it->outgoing += bytes;
        run_for(200);
    }

    static uint16_t get_room(game_machine &machine)
    {
        return machine.ask([] { return vask::lobby.current_room; });
    }

    // "Ann Bob*": the selected one has a star.
    template <class row> static std::string list(game_machine &machine, uint16_t item, std::string (*describe)(const row &))
    {
        return machine.ask([=] {
            std::string text;
            for (int32_t i = 0; const row *it = vask::list_control_get_record<row>(get_front_dialog(), item, i); ++i)
                text += (i ? " " : "") + describe(*it) +
                    (i == vask::list_control_get_selection(get_front_dialog(), item) ? "*" : "");
            return text;
        });
    }
    static std::string list_players(game_machine &machine, uint16_t item = vask::lobby_players_item)
    {
        return list<vask::player_list_row>(
            machine, item, [](const auto &it) { return std::string(it.player.appearance.player_name); });
    }
    static std::string list_games(game_machine &machine, uint16_t item = vask::lobby_games_item)
    {
        return list<vask::game_description>(machine, item, [](const auto &it) { return std::string(it.name); });
    }
    static std::string list_chat(game_machine &machine)
    {
        return list<vask::chat_row>(
            machine, vask::lobby_chat_item, [](const auto &it) { return it.name + std::string(1, ":!#"[it.kind]) + it.text; });
    }
    void select(game_machine &machine, uint16_t item, int32_t row)
    {
        machine.ask([=] { vask::list_control_select_row(get_front_dialog(), item, row); });
        run_for(100);
    }

    // The mouse in an item, from its corner.
    static void use_mouse(uint16_t item, int32_t x, int32_t y, bool is_held, bool has_control_key = false)
    {
        using namespace vask;
        const rectangle bounds = get_dialog_item_bounds(get_front_dialog(), item);
        input_sample sample = {.mouse_x = int16_t(bounds.left + x), .mouse_y = int16_t(bounds.top + y)};
        if (is_held)
            set_action_flag(sample, action_left_button), set_action_flag(sample, action_left_button_pressed);
        if (has_control_key)
            set_action_flag(sample, action_control_key);
        hit_dialog_item(get_front_dialog(), &sample, item);
    }
    void click(game_machine &machine, uint16_t item, int32_t x, int32_t y)
    {
        machine.ask([=] { use_mouse(item, x, y, true); });
        machine.ask([=] { game_machine::on_waking = [=] { use_mouse(item, x, y, false); }; });
        run_for(500);
    }
    void choose_tab(game_machine &machine, uint16_t item, int32_t tab) { click(machine, item, 38 + 68 * tab, 10); }
    void choose_room_cell(game_machine &machine, int32_t cell)
    {
        click(machine, vask::lobby_room_item, 100 + 200 * (cell % 2), 18 + 36 * (cell / 2));
    }
};
