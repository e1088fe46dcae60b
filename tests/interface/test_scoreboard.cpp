#include "hardware/screen_windows.h"
#include "interface/announcements.h"
#include "interface/game_view.h"
#include "interface/scoreboard.h"
#include "interface/screen_messages.h"
#include "simulation/match/alliances.h"
#include "simulation/presentation.h"
#include "tests/support/contest.h"

#include <tuple>

using namespace vask;

namespace {

struct scoreboard : contest {
    static void start() { start_contest(scoring_body_count, {{swordsman, 0, 10, 10}, {swordsman, 1, 110, 110}}, {}, 18000); }

    static std::string get_messages()
    {
        std::string told;
        for (const message_history_entry &it : get_message_history())
            told += std::string(it.text) + " ";
        return told;
    }
};

TEST_F(scoreboard, shows_what_matters_at_the_time)
{
    using enum scoreboard_extent;
    const struct {
        int16_t phase;
        int32_t time, left;
        scoreboard_extent extent;
        const char *clock;
    } moments[] = {
        {phase_time_limit, 149, 17851, all, "9:55\r"},
        {phase_time_limit, 150, 17850, nothing, "9:55\r"},
        {phase_time_limit, 1651, 16349, title, "9:04\r"},
        {phase_time_limit, 17100, 900, nothing, "0:30\r"},
        {phase_time_limit, 17101, 899, title, "0:29\r"},
        {phase_planning, 200, 90, title, "0:03\r"},
        {phase_no_time_limit, 108000, 0, nothing, "1:00:00\r"},
        {phase_no_time_limit, 2592000, 0, nothing, "1 day 0:00\r"},
        {phase_game_over, 200, 90, title, "Game Over"},
    };
    start();
    const game_data_record before = *game_data;
    for (const auto &it : moments) {
        game_data->phase = it.phase;
        game_data->game_time = it.time;
        game_data->phase_countdown = it.left;
        EXPECT_EQ(get_scoreboard_extent(), it.extent) << it.time;
        EXPECT_EQ(get_game_clock_text(), it.clock);
    }
    *game_data = before;
    for (const uint32_t option : {option_no_scoreboard, option_campaign}) { // there the map's task has its place
        game_data->options = before.options | option;
        EXPECT_EQ(get_scoreboard_extent(), nothing);
    }
}

TEST_F(scoreboard, writes_a_score_as_its_type_of_game_counts)
{
    const std::vector<placed_flag> plain = {{10, 12}, {12, 10}, {60, 60}};
    const std::vector<placed_flag> numbered = {{10, 12, NONE, 0}, {60, 60, NONE, 1}, {12, 10, NONE, 2}};
    const struct {
        int16_t type;
        std::vector<placed_flag> flags;
        const char *of_holder, *of_other;
    } cases[] = {
        {scoring_body_count, {}, "0", "0"},
        {scoring_last_man_on_the_hill, {{10, 12}}, get_list_symbol_text(), ""},
        {scoring_flag_rally, numbered, "1 3      ", "         "},
        {scoring_territories, plain, "2", ""},
        {scoring_king_of_the_hill, {{10, 12}}, "01:04", ""},
    };
    for (const auto &it : cases) {
        start_contest(it.type, {{swordsman, 0, 10, 10}, {swordsman, 1, 110, 110}}, it.flags, 18000);
        evaluate(128);
        EXPECT_EQ(get_score_text(*find_team_result(0)), it.of_holder) << it.type;
        EXPECT_EQ(get_score_text(*find_team_result(1)), it.of_other) << it.type;
    }
}

TEST_F(scoreboard, has_room_for_all_its_rows)
{
    const struct {
        int16_t width, height, rows;
        int16_t last_left, last_top, last_bottom;
    } views[] = {{640, 384, 14, 5, 356, 378}, {640, 384, 25, 5, 365, 379}, {1024, 384, 25, 350, 275, 297}};
    start();
    for (const auto &it : views) {
        owned_bitmap view = new_bitmap(it.width, it.height, 2 * it.width, pixel_format_565);
        const rectangle last = get_scoreboard_row_box(overlay_canvas(view), it.rows - 1, it.rows);
        EXPECT_EQ(std::tuple(last.left, last.top, last.bottom), std::tuple(it.last_left, it.last_top, it.last_bottom));
    }
}

TEST_F(scoreboard, a_team_has_rows_for_its_players_and_a_star_for_its_ally)
{
    const auto get_rows = [] { // the title, two teams, the players of one, and the ground below
        set_drawing_enabled(true);
        run_game_frame(0, false);
        rectangle area;
        get_game_view_rectangle(area);
        bitmap &view = *lock_frame_buffer(area);
        std::vector<std::vector<uint16_t>> rows(6);
        for (int32_t row = 0; row < std::ssize(rows); ++row) {
            const rectangle box = get_scoreboard_row_box(overlay_canvas(view), row, 5);
            for (int16_t x = box.left; x < box.right; ++x)
                rows[row].push_back(
                    *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(view, x, (box.top + box.bottom) / 2)));
        }
        return rows;
    };
    start_contest(scoring_body_count, {{swordsman, 0, 10, 10}, {swordsman, 1, 110, 110}}, {}, 18000, [](game_setup &setup) {
        setup.players[0].captain_identifier = setup.players[2].captain_identifier = setup.players[0].identifier;
        setup.players[2].is_computer_controlled = false;
        setup.player_count = 3;
    });
    run_to(5);
    const auto before = get_rows();
    EXPECT_NE(before[4], before[5]);
    set_team_alliance(0, 1, true);
    const auto after = get_rows();
    for (size_t row = 0; row < after.size(); ++row)
        EXPECT_EQ(after[row] != before[row], row == (get_team_rankings()[0].team == 0 ? 1u : 2u)) << row;
}

TEST_F(scoreboard, announcements_wait_their_turn_and_are_written_without_sound)
{
    const struct {
        std::vector<int16_t> queued;
        uint32_t options;
        const char *told;
    } cases[] = {
        {{3, 3, 5}, 0, "3 5 "},
        {{7, 7, 7}, 0, "8 "},
        {{0, 1, 2, 3, 5}, 0, "0 1 2 3 "},
        {{4, 6}, 0, "6 "},
        {{announcement_own_team_out}, 0, "10 "}, // the list has nothing of its own for it
        {{6, 7}, option_campaign, "7 "},
    };
    start();
    set_message_history(nullptr, 0);
    queue_announcement(6); // before the first tick
    run_to(30);
    EXPECT_EQ(get_messages(), "");
    for (const auto &it : cases) {
        set_message_history(nullptr, 0);
        game_data->options |= it.options;
        for (int16_t number : it.queued)
            queue_announcement(number);
        for (int32_t pass = 0; pass < 22; ++pass)
            update_announcements(1);
        EXPECT_EQ(get_messages().empty(), it.queued.back() == 7); // a loss waits for more
        update_announcements(1);
        EXPECT_EQ(get_messages(), it.told);
    }
}

} // namespace
