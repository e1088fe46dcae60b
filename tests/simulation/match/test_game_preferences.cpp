#include "simulation/match/game_preferences.h"

#include "screens/gore_lock.h"
#include "tests/support/full_disk.h"
#include "tests/support/running_game.h"

using namespace vask;

TEST_F(running_game, TheGoreLockKeepsNoPassword)
{
    EXPECT_FALSE(lock_has_password());
    ASSERT_TRUE(store_lock_password("open sesame"));
    EXPECT_TRUE(lock_password_matches("open sesame"));
    EXPECT_FALSE(lock_password_matches("open sesam"));
    EXPECT_FALSE(lock_password_matches(""));
    EXPECT_EQ(std::string(game_preferences->lock_password).find("sesame"), std::string::npos);
    game_preferences->lock_password[0] = 0;
}

TEST_F(running_game, ReachedLevelsAreListedOnce)
{
    const game_preferences_record before = *game_preferences;
    EXPECT_TRUE(level_is_reached(first_map));
    mark_level_reached(first_map);
    EXPECT_EQ(game_preferences->reached_count, before.reached_count);
    for (tag map = 1; map < 400; ++map)
        mark_level_reached(map);
    EXPECT_EQ(game_preferences->reached_count, maximum_reached_levels);
    *game_preferences = before;
    save_game_preferences();
}

TEST_F(running_game, ALevelReachedOnAFullDiskIsStoredLater)
{
    const game_preferences_record before = *game_preferences;
    {
        const full_disk disk;
        mark_level_reached("next"_tag);
        EXPECT_FALSE(save_reached_levels());
    }
    EXPECT_TRUE(save_reached_levels());
    initialize_game_preferences();
    EXPECT_TRUE(level_is_reached("next"_tag));
    *game_preferences = before;
    save_game_preferences();
}

// The stored record is damaged, and the next start mends what it can.
TEST_F(running_game, DamagedPreferencesAreMended)
{
    const game_preferences_record before = *game_preferences;
    game_preferences->difficulty = 7;
    game_preferences->reached_count = 301;
    game_preferences->flags = 0;
    save_game_preferences();
    initialize_game_preferences();
    EXPECT_EQ(game_preferences->difficulty, 4);
    EXPECT_EQ(game_preferences->reached_count, 0);
    EXPECT_EQ(game_preferences->flags, preference_always_set);
    EXPECT_EQ(game_preferences->launch_count, before.launch_count + 1);
    *game_preferences = before;
    save_game_preferences();
}
