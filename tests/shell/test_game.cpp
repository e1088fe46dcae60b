#include "tests/support/soldiers.h"

#include "cseries/world_math.h"
#include "input/action_queue.h"
#include "interface/quit_dialog.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"

#include <gtest/gtest.h>

#include <cstring>
#include <optional>

using namespace vask;

namespace {

struct Game : battlefield {
    Game() { make_map_tags(first_map); }

    static void play()
    {
        ASSERT_TRUE(start_single_player_map(first_map, false));
        get_game_setup()->random_seed = 7;
        run_passes(1);
        ASSERT_EQ(game_data->state, game_state_playing);
    }

    static void leave()
    {
        quit_game();
        run_passes(1);
        ASSERT_EQ(game_data->state, game_state_main_menu);
        EXPECT_FALSE(game_world_is_live());
    }
};

} // namespace

TEST_F(Game, StartsAndLeavesMapsAgainAndAgain)
{
    for (int round = 0; round < 50; ++round) {
        play();
        EXPECT_EQ(game_data->game_time, 0);
        EXPECT_EQ(players.active_count, 3);
        run_to(6);
        open_quit_dialog(); // as late as a key press in the same pass
        leave();
        EXPECT_FALSE(quit_dialog_is_open());
        EXPECT_EQ(players.get(0), nullptr);
    }
}

TEST_F(Game, EndsTheSameWithDrawingAndWithoutAtEverySpeed)
{
    std::vector<placed_soldier> soldiers;
    for (int32_t i = 0; i < 8; ++i) {
        soldiers.push_back({i & 1 ? bowman : swordsman, 0, 62 + i / 4, 62 + i % 4});
        soldiers.push_back({i & 1 ? bowman : swordsman, 1, 66 + i / 4, 62 + i % 4, 32768});
    }
    std::optional<std::pair<uint32_t, uint32_t>> first;
    constexpr struct {
        bool draws;
        int16_t speed;
    } runs[] = {{false, 5}, {false, 4}, {true, 7}};
    for (const auto &run : runs) {
        start_battle(soldiers, 7);
        set_drawing_enabled(run.draws);
        game_data->speed_index = run.speed;
        run_to(400);
        game_data->speed_index = 4; // no tick is passed over
        set_catch_up_limit(1);
        run_to(440);
        ASSERT_EQ(game_data->game_time, 440);
        const auto result = std::pair(get_game_random_seed(), checksum_world());
        EXPECT_LT(monsters.active_count, 16) << "they have fought";
        EXPECT_EQ(result, first.value_or(result)) << "drawing " << run.draws << ", speed " << run.speed;
        first = result;
        leave();
    }
}

TEST_F(Game, ListsTheStateOfItsWorldTickByTickOnDemand)
{
    setenv("VASK_CHECKSUMS", "1", 1);
    for (int round = 0; round < 2; ++round) {
        play();
        set_catch_up_limit(1);
        std::string states, listed;
        while (game_data->game_time < 20) {
            const int32_t time = game_data->game_time;
            const std::string state = list_checksums_of_world();
            run_passes(1);
            states += game_data->game_time > time ? state : "";
        }
        ASSERT_TRUE(platform::read_whole_file("checksums.txt", listed));
        EXPECT_EQ(listed, states);
        leave();
    }
    unsetenv("VASK_CHECKSUMS");
}

TEST_F(Game, AMapThatCannotStartLeadsBackToTheMenuAndTheLogSaysWhyAndTheLastFilmStays)
{
    constexpr struct {
        tag map;
        uint8_t plugins[20];
        const char *reason;
    } cases[] = {
        {first_map, "\x00\x01\x01\x02\x03\x04nowhere\x00url", "nowhere - http://url"},
        {first_map, "\x01\x01nowhere", "list of plug-ins is damaged"},
        {"gone"_tag, "", "gone"},
    };
    play();
    leave();
    for (const auto &it : cases) {
        const std::string film = read_tag(find_last_recording());
        ASSERT_TRUE(start_single_player_map(it.map, false));
        std::ranges::copy(it.plugins, get_game_setup()->plugins);
        testing::internal::CaptureStderr(); // takes notices too, as there are no dialog layouts
        run_passes(1);
        EXPECT_NE(testing::internal::GetCapturedStderr().find("The map or a plug-in is missing"), std::string::npos)
            << it.reason;
        EXPECT_EQ(game_data->state, game_state_main_menu);
        EXPECT_TRUE(game_data->flags & game_has_no_world);
        std::string log;
        platform::read_whole_file("vask_log.txt", log);
        EXPECT_NE(log.find(it.reason), std::string::npos) << log;
        EXPECT_EQ(read_tag(find_last_recording()), film) << it.reason;
        play();
        leave();
    }
}

TEST_F(Game, SetupsFromOutsideAreChecked)
{
    game_setup setup{};
    initialize_new_game_parameters(setup, game_type_network, first_map);
    setup.player_count = 16;
    EXPECT_TRUE(game_setup_is_valid(setup));
    struct {
        const char *what;
        void (*damage)(game_setup &setup);
    } cases[] = {
        {"too many players", [](game_setup &it) { it.player_count = 17; }},
        {"a local player outside the list", [](game_setup &it) { it.local_player = 16; }},
        {"no such type", [](game_setup &it) { it.game_type = 4; }},
        {"no such difficulty", [](game_setup &it) { it.difficulty = 5; }},
    };
    for (const auto &row : cases) {
        game_setup damaged = setup;
        row.damage(damaged);
        EXPECT_FALSE(game_setup_is_valid(damaged)) << row.what;
    }
    game_setup turned = setup;
    byte_swap_game_setup(turned);
    EXPECT_EQ(turned.player_count, 0x1000);
    byte_swap_game_setup(turned);
    EXPECT_EQ(std::memcmp(&turned, &setup, sizeof(setup)), 0);
}
