#include "shell/world_update.h"

#include "simulation/match/commands.h"
#include "tests/support/running_game.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct WorldClock : running_game {
    game_setup setup{};

    WorldClock()
    {
        initialize_new_game_parameters(setup, game_type_single_player, first_map);
        setup.time_limit = 0;
        setup.net_game_type = net_game_type_single_player; // with these two only the clock ends a game
        setup.options |= option_campaign;
    }
    ~WorldClock() override { game_data->flags = game_has_no_world; }

    void start(int32_t time_limit = 0, int32_t planning_time = 0)
    {
        setup.time_limit = time_limit;
        setup.planning_time = planning_time;
        reset_command_queues();
        set_game_from_parameters(setup);
    }

    // Passes of one tick of real time each until the world runs without waiting for its reserve.
    void settle()
    {
        while (game_data->game_time == 0)
            update_world(1);
    }

    int32_t run(int32_t passes, int16_t elapsed = 1)
    {
        int32_t before = game_data->game_time;
        for (int32_t pass = 0; pass < passes; ++pass)
            update_world(elapsed);
        return game_data->game_time - before;
    }
};

} // namespace

TEST_F(WorldClock, RunsAsFastAsItsSpeed)
{
    struct {
        int16_t speed_index, elapsed;
        int32_t passes, ticks;
    } cases[] = {
        {0, 1, 1000, 0},
        {1, 1, 160, 10},
        {4, 1, 100, 50},
        {5, 1, 100, 100},
        {5, 3, 100, 300},
        {5, 100, 10, 40}, // never more than the limit in one pass
        {6, 1, 100, 200},
        {9, 10, 11, 640},
    };
    for (const auto &row : cases) {
        start();
        settle();
        game_data->speed_index = row.speed_index;
        EXPECT_NEAR(run(row.passes, row.elapsed), row.ticks, 6)
            << "speed " << row.speed_index << ", " << row.elapsed << " elapsed";
        EXPECT_FALSE(game_data->flags & game_is_out_of_sync);
    }
}

TEST_F(WorldClock, ThePlayerChangesTheSpeedWithinLimits)
{
    struct {
        const char *what;
        int16_t type, from;
        bool faster, to_the_limit;
        int16_t result;
    } cases[] = {
        {"faster", game_type_single_player, 5, true, false, 6},
        {"slowest", game_type_single_player, 4, false, false, 4},
        {"back to normal", game_type_single_player, 8, false, true, 5},
        {"fastest", game_type_single_player, 5, true, true, 9},
        {"a replay pauses", game_type_replay, 3, false, true, 0},
        {"not in a network game", game_type_network, 5, true, false, 5},
    };
    for (const auto &row : cases) {
        setup.game_type = row.type;
        start();
        game_data->speed_index = row.from;
        change_game_speed(row.faster, row.to_the_limit);
        EXPECT_EQ(game_data->speed_index, row.result) << row.what;
    }
}

TEST_F(WorldClock, StandsStillUnderADialogAndGoesOnBehindIt)
{
    start();
    settle();
    set_game_halted_by_dialog(true);
    EXPECT_EQ(run(100), 0);
    set_game_halted_by_dialog(false);
    EXPECT_GT(run(100), 90);
}

TEST_F(WorldClock, LateNetworkCommandsGrowTheReserve)
{
    setup.game_type = game_type_network;
    start();
    for (int stall = 0; stall < 12; ++stall) {
        game_data->waits_for_reserve = false; // commands came, and stopped again
        update_world(1);
    }
    EXPECT_EQ(game_data->reserve_ticks, 7);
    EXPECT_EQ(game_data->game_time, 0);
    game_data->command_time += 6;
    update_world(1);
    EXPECT_EQ(game_data->game_time, 0); // still waiting
    game_data->command_time += 1;
    update_world(1);
    EXPECT_EQ(game_data->game_time, 1);
}

TEST_F(WorldClock, PhasesFollowEachOther)
{
    start();
    EXPECT_EQ(game_data->phase, phase_no_time_limit);
    start(100);
    EXPECT_EQ(game_data->phase, phase_time_limit);
    start(100, 50);
    EXPECT_EQ(game_data->phase, phase_planning);

    auto run_to = [](int32_t time) {
        while (game_data->game_time < time)
            update_world(1);
    };
    run_to(50);
    EXPECT_EQ(game_data->phase, phase_time_limit);
    set_scores_tied(true);
    run_to(150);
    EXPECT_EQ(game_data->phase, phase_sudden_death);
    run_to(200);
    EXPECT_EQ(game_data->phase, phase_sudden_death);
    set_scores_tied(false);
    run_to(201);
    EXPECT_EQ(game_data->phase, phase_game_over);
    EXPECT_EQ(game_data->phase_countdown, 300);
}
