#include "bitmap_dialogs/dialogs.h"
#include "interface/information_dialog.h"
#include "interface/status_bar.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "shell/shell.h"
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

// The game as a player gets it: the data is built, and the program started on it.
struct starter_game : testing::Test {
    static inline temporary_folder folder;

    static void SetUpTestSuite()
    {
        copy_starter_game(folder.path);
        platform::run_options options = platform::make_unattended({});
        options.game_folder = folder.path;
        ASSERT_TRUE(platform::use_run_options(options));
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
