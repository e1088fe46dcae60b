#include "bitmap_dialogs/dialogs.h"
#include "bitmap_dialogs/open_dialogs.h"
#include "interface/information_dialog.h"
#include "interface/status_bar.h"
#include "platform/run_options.h"
#include "screens/epilogue.h"
#include "screens/post_game_report.h"
#include "shell/main_loop.h"
#include "shell/saved_games.h"
#include "shell/shell.h"
#include "simulation/match/game_preferences.h"
#include "simulation/units/monster_initializers.h"
#include "simulation/units/monsters.h"
#include "simulation/units/unit_commands.h"
#include "tag_files/tag_files.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

using namespace vask;

namespace {

// The epilogue doesn't return before its choice is made: its report control makes it for us.
struct epilogue_player {
    static inline uint16_t choice, default_item;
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
        game_data->phase_countdown = 1;
        for (int32_t pass = 0; pass < 10 && game_data->flags & game_has_ended; ++pass)
            run_main_loop_pass();
    }
};

// The game as a player gets it: the data is built, and the program started on it.
struct starter_game : testing::Test {
    static inline temporary_folder folder;

    static void SetUpTestSuite()
    {
        copy_starter_game(folder.path);
        platform::run_options options = platform::make_unattended({});
        options.game_folder = folder.path;
        ASSERT_TRUE(platform::use_run_options(options));
        register_dialog_control_type("repo"_tag, epilogue_player::look);
        start_program("");
        run_passes(5);
    }

    static void run_passes(int32_t count)
    {
        for (int32_t pass = 0; pass < count; ++pass)
            run_main_loop_pass();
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

TEST_F(starter_game, starts_each_of_its_maps_without_a_report)
{
    const std::vector<tag_identifier> maps = list_tags_of_group("mesh"_tag);
    std::vector<tag> codes;
    for (tag_identifier map : maps)
        codes.push_back(get_tag_subgroup(map));
    ASSERT_FALSE(codes.empty());
    for (tag code : codes) {
        SCOPED_TRACE(tag_to_string(code));
        start_map(code);
        EXPECT_EQ(game_data->state, game_state_playing);
        EXPECT_GT(count_units(0), 0);
        EXPECT_GT(count_units(1), 0);
        EXPECT_EQ(read_reports(), "");
    }
}

TEST_F(starter_game, can_be_won_over_the_bridge)
{
    start_map("mt00"_tag);
    if (tabbed_info_dialog_is_open())
        toggle_status_bar_tabbed_dialog_button();
    std::vector<int16_t> men;
    for (int16_t index = 0; index < monsters.high_water_count; ++index)
        if (const monster *it = monsters.get(index); it && it->team == 0)
            men.push_back(index);
    const world_point2d guards = {76 * world_one, 46 * world_one};
    issue_movement_command(issued_by_player, {}, static_cast<int16_t>(men.size()), men.data(), 1, &guards);
    set_drawing_enabled(false);
    for (int32_t pass = 0; pass < 20000 && !(game_data->flags & game_has_ended); ++pass)
        run_main_loop_pass();
    set_drawing_enabled(true);
    EXPECT_EQ(game_data->end_state, end_state_success);
}

TEST_F(starter_game, goes_on_as_the_player_chooses_after_a_battle)
{
    const struct {
        int16_t end_state;
        bool has_saved;
        std::vector<uint16_t> offered;
        uint16_t choice; // the default
        tag next_map;
    } endings[] = {
        {end_state_over, false, {epilogue_try_again, epilogue_main_menu}, epilogue_try_again, first_map},
        {end_state_failure, true, {epilogue_load_game, epilogue_try_again, epilogue_main_menu, epilogue_go_on_beaten},
            epilogue_load_game, first_map},
        {end_state_success, false, {epilogue_next_map, epilogue_main_menu}, epilogue_next_map, "rive"_tag},
    };
    set_game_preference(preference_open_information, false);
    start_single_player_map(first_map, true);
    run_passes(2);
    for (const auto &it : endings) {
        if (it.has_saved)
            write_saved_game("before the end", make_snapshot(160, 120));
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            monsters[index].experience = 7;
        epilogue_player::end_battle(it.end_state, it.choice);
        EXPECT_EQ(epilogue_player::offered, it.offered);
        EXPECT_EQ(epilogue_player::default_item, it.choice);
        ASSERT_EQ(game_data->state, game_state_playing);
        EXPECT_EQ(get_game_setup()->map, it.next_map);
        int32_t veterans = 0;
        for (int16_t index = 0; index < monsters.high_water_count; ++index)
            veterans += monsters[index].experience == 7;
        EXPECT_EQ(veterans, it.end_state == end_state_success ? count_units(0) : 0);
    }
    EXPECT_EQ(get_post_game_report_text().row_counts[report_veterans], 5);

    start_single_player_map("plai"_tag, true); // the last: nothing is asked
    run_passes(2);
    epilogue_player::end_battle(end_state_success, epilogue_try_again);
    EXPECT_TRUE(epilogue_player::offered.empty());
    EXPECT_EQ(game_data->state, game_state_main_menu);
    EXPECT_EQ(read_reports(), "");
}

TEST_F(starter_game, opens_each_of_its_dialogs)
{
    for (tag_identifier layout : list_tags_of_group("bina"_tag)) {
        SCOPED_TRACE(get_tag_name(layout));
        dialog *opened = new_dialog(get_tag_subgroup(layout), nullptr, nullptr, no_idle_period, dialog_is_centered);
        ASSERT_NE(opened, nullptr);
        run_passes(2);
        EXPECT_GT(count_dialog_items(opened), 0);
        EXPECT_EQ(read_reports(), "");
        dispose_dialog(opened);
    }
}

} // namespace
