// What the tests of whole network games ask of their machines.
#pragma once

#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/static_text.h"
#include "images/collections.h"
#include "interface/screen_messages.h"
#include "multiplayer/chat_list.h"
#include "multiplayer/gathering_dialog.h"
#include "simulation/match/recording.h"
#include "tests/multiplayer/dialog_items.h"
#include "tests/support/network_players.h"

#include <algorithm>
#include <gtest/gtest.h>

struct party_test : testing::Test, network_party {
    enum screen { elsewhere, before_game, in_battle, after_game };

    static screen get_screen(game_machine &machine)
    {
        return machine.ask([] {
            if (vask::get_network_state() == vask::network_is_gathering)
                return vask::find_dialog_item(vask::open_dialogs.dialogs.front().get(), 2) ? before_game : after_game;
            return is_in_battle() ? in_battle : elsewhere;
        });
    }
    bool wait_for(game_machine &machine, screen wanted, uint32_t limit = 3000)
    {
        return run_until([&] { return get_screen(machine) == wanted; }, limit);
    }

    // From the results: the host gathers the next game, and the others follow when they like.
    bool go_on()
    {
        bool is_done = press(host(), start_button);
        for (game_machine &machine : machines)
            is_done = is_done && (&machine == &host() || press(machine, start_button)) && wait_for(machine, before_game);
        return is_done;
    }

    void gather(int32_t count, void (*describe)(vask::game_description &game) = nullptr)
    {
        for (int32_t i = 0; i < count; ++i)
            add_player(describe);
        run_for(300);
    }

    // "0* 1>0 2": by identifiers; whose team, a star when ready, "#" when locked.
    static std::string get_players(game_machine &machine)
    {
        return machine.ask([] {
            std::vector<vask::player_information> list(vask::get_network_players().begin(), vask::get_network_players().end());
            std::ranges::sort(list, {}, &vask::player_information::identifier);
            std::string text;
            for (const vask::player_information &it : list)
                text += (text.empty() ? "" : " ") + std::to_string(it.identifier) +
                    (it.captain_identifier == vask::NONE ? "" : ">" + std::to_string(it.captain_identifier)) +
                    (it.is_ready ? "*" : "") + (it.team_is_locked ? "#" : "");
            return text;
        });
    }

    static std::string take_chat(game_machine &machine)
    {
        return machine.ask([] {
            std::string text;
            const uint16_t chat = vask::gathering_chat_item;
            for (int32_t i = 0; const auto *row = vask::list_control_get_record<vask::chat_row>(get_front_dialog(), chat, i);
                 ++i)
                text += std::string(row->name) + ':' + row->text + ';';
            vask::chat_remove_all(get_front_dialog(), chat);
            return text;
        });
    }

    static std::string get_text(game_machine &machine, uint16_t item)
    {
        return machine.ask([=] {
            char text[256];
            vask::static_text_get_text(get_front_dialog(), item, text, sizeof(text));
            return std::string(text);
        });
    }

    static vask::game_setup get_setup(game_machine &machine)
    {
        vask::game_setup setup = machine.ask([] { return *vask::get_game_setup(); });
        setup.local_player = 0;
        return setup;
    }
    static bool have_same_setup(game_machine &one, game_machine &other)
    {
        const vask::game_setup first = get_setup(one), second = get_setup(other);
        return std::memcmp(&first, &second, sizeof(first)) == 0;
    }

    static int16_t get_halt(game_machine &machine)
    {
        return machine.ask([] { return vask::get_halt_message(); });
    }

    void expect_in_step(std::initializer_list<size_t> numbers, uint32_t limit)
    {
        const uint32_t checksum = finish(host(), limit);
        EXPECT_NE(checksum, 0u);
        for (size_t number : numbers) {
            EXPECT_EQ(finish(machines[number], 3000), checksum) << "machine " << number;
            EXPECT_EQ(get_halt(machines[number]), vask::NONE) << "machine " << number;
        }
    }

    // A battle of 20 seconds, and 10 more in which it ends.
    static void make_short(vask::game_description &game)
    {
        game.parameters.net_game_type = 0;
        game.parameters.time_limit = 600;
    }
    static void make_endless(vask::game_description &game)
    {
        game.parameters.net_game_type = 0;
        game.parameters.time_limit = vask::NONE;
    }
};
