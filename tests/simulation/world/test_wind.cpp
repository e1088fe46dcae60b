#include "simulation/world/wind.h"
#include "tests/support/tag_store.h"

#include <cstdlib>
#include <gtest/gtest.h>

using namespace vask;

namespace {

struct wind_of_a_map : tag_store_test {
    wind_of_a_map()
    {
        initialize_definitions();
        initialize_wind();
        set_game_random_seed(1234);
    }
    ~wind_of_a_map() { dispose_wind(); }

    bool start(const wind_definition &definition)
    {
        make_definition_tag(wind_definitions, "wind"_tag, definition);
        return initialize_wind_for_new_map("wind"_tag);
    }
};

TEST_F(wind_of_a_map, drifts_within_its_range_toward_new_targets)
{
    ASSERT_TRUE(start(get_default_wind_definition()));
    fixed_vector3d last = *get_wind_velocity();
    int32_t new_targets = 0;
    fixed target = wind_definitions.get(0)->target_velocity.i;
    for (int tick = 0; tick < 3000; ++tick) {
        update_wind();
        const fixed_vector3d &now = *get_wind_velocity();
        ASSERT_LE(std::abs(now.i), 10 * fixed_one);
        ASSERT_LE(std::abs(now.j - last.j), fixed_one / 8);
        ASSERT_EQ(now.k, 0);
        last = now;
        if (wind_definitions.get(0)->target_velocity.i != target) {
            target = wind_definitions.get(0)->target_velocity.i;
            ++new_targets;
        }
    }
    EXPECT_GE(new_targets, 3000 / 209);
    EXPECT_LE(new_targets, 3000 / 60);
}

TEST_F(wind_of_a_map, draws_random_numbers_only_for_ranges)
{
    wind_definition steady = get_default_wind_definition();
    steady.velocity_range = {};
    steady.adjustment_ticks_range = 0;
    steady.velocity.i = 5 * fixed_one + 7; // the last 8 bits don't count
    ASSERT_TRUE(start(steady));
    for (int tick = 0; tick < 200; ++tick)
        update_wind();
    EXPECT_EQ(get_wind_velocity()->i, 5 * fixed_one);
    EXPECT_EQ(get_game_random_seed(), 1234u);
}

TEST_F(wind_of_a_map, may_be_absent)
{
    for (tag none : {tag{0}, no_tag})
        EXPECT_FALSE(initialize_wind_for_new_map(none));
    EXPECT_EQ(get_pending_error(), error_none);
    EXPECT_EQ(get_wind_velocity(), nullptr);
    EXPECT_FALSE(initialize_wind_for_new_map("none"_tag));
    EXPECT_EQ(get_wind_velocity(), nullptr);
}

} // namespace
