// The program, started once on the starter game's data.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "interface/status_bar.h"
#include "platform/run_options.h"
#include "screens/epilogue.h"
#include "screens/post_game_report.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
#include "simulation/match/game_preferences.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "tests/support/passes.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

using namespace vask;

// The epilogue doesn't return before its choice is made: its report control makes it for us.
struct epilogue_player {
    static inline uint16_t choice, default_item, cancel_item;
    static inline std::vector<uint16_t> offered;

    static int32_t look(const control_event &event)
    {
        dialog *shown = get_modal_dialog();
        if (event.message != control_idle || shown != event.owner)
            return event.message == control_wants_idle || report_control_handler(event);
        offered.clear();
        for (uint16_t item = epilogue_next_map; item <= epilogue_go_on_beaten; ++item)
            if (dialog_item_visible(shown, item))
                offered.push_back(item);
        default_item = get_dialog_default_item(shown);
        cancel_item = shown->cancel_item;
        open_dialogs.run->result = choice;
        return 0;
    }

    static void end_battle(int16_t end_state, uint16_t with_choice)
    {
        choice = with_choice;
        offered.clear();
        game_data->winning_team = end_state == end_state_over;
        end_game();
        game_data->end_state = end_state;
        toggle_status_bar_quit_button(); // who quits now sees the end at once
        run_passes(20);
        hit_dialog_item(open_dialogs.dialogs.back().get(), nullptr, 1);
        for (int32_t pass = 0; pass < 50 && game_data->flags & game_has_ended; ++pass)
            run_main_loop_pass();
    }
};

// The game as a player gets it: the data is built, and the program started on it.
struct starter_game : testing::Test {
    static inline temporary_folder folder;

    starter_game() // no veterans of an earlier test, not even for a restart
    {
        clear_monster_initializers();
        backup_monster_initializers();
    }

    static void SetUpTestSuite()
    {
        if (static bool is_started = false; std::exchange(is_started, true))
            return;
        copy_starter_game(folder.path);
        ASSERT_TRUE(platform::use_run_options(platform::make_unattended({.game_folder = folder.path})));
        register_dialog_control_type("repo"_tag, epilogue_player::look);
        start_program("");
        run_passes(5);
    }

    static void start_map(tag code)
    {
        start_single_player_map(code, false);
        for (int32_t pass = 0; pass < 20000 && (game_data->state != game_state_playing || get_game_setup()->map != code);
             ++pass)
            run_main_loop_pass();
        run_passes(100);
    }

    // Reports name the line that they come from.
    static std::string read_reports()
    {
        std::ifstream log(folder.path + "/vask_log.txt");
        std::string line, reports;
        while (std::getline(log, line))
            if (line.find("line #") != std::string::npos)
                reports += line + '\n';
        return reports;
    }

    static int32_t count_units(int32_t team)
    {
        int32_t count = 0;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            if (const monster *it = monsters.get(index))
                count += it->team == team;
        return count;
    }
};
