#include "images/fades.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

TEST(fades, more_important_ones_take_the_place_of_others)
{
    enum { black_at_once, red_flash = 5, important_red_flash = 6, inversion = 21 };
    color_table source = {}, animated = {};
    source.color_count = 1;
    source.colors[0] = {40000, 20000, 0, 0};
    initialize_fades();

    start_fade(black_at_once, source, animated);
    EXPECT_EQ(animated.colors[0], black_color);
    EXPECT_TRUE(fade_finished());

    start_fade(red_flash, source, animated);
    EXPECT_EQ(animated.colors[0], (rgb_color{59151, 5000, 0, 0})); // three quarters of the way
    start_fade(important_red_flash, source, animated);
    EXPECT_EQ(animated.colors[0], (rgb_color{65535, 0, 0, 0}));
    start_fade(inversion, source, animated);
    EXPECT_EQ(animated.colors[0], (rgb_color{65535, 0, 0, 0}));
    EXPECT_TRUE(update_fades());
    stop_fade();
    EXPECT_EQ(animated.colors[0], source.colors[0]);
    EXPECT_FALSE(update_fades());

    start_fade(inversion, source, animated);
    EXPECT_EQ(animated.colors[0], (rgb_color{25535, 45535, 65535, 0}));
    stop_fade();

    run_fade_to_end(red_flash, source);
    EXPECT_TRUE(fade_finished());
}

TEST(fades, each_kind_changes_a_colour_in_its_own_way)
{
    enum { noise = 20, green_burn = 24, cyan_filter = 25, blue_light = 29 };
    color_table source = {.color_count = 1, .colors = {{40000, 20000, 10000, 0}}}, animated = {};
    initialize_fades();
    const std::pair<int16_t, rgb_color> cases[] = {
        {green_burn, black_color}, {cyan_filter, {0, 19999, 9999, 0}}, {blue_light, {0, 0, 39935, 0}}};
    for (const auto &[type, first_step] : cases) {
        start_fade(type, source, animated);
        EXPECT_EQ(animated.colors[0], first_step) << type;
        stop_fade();
    }
    start_fade(noise, source, animated);
    EXPECT_NE(animated.colors[0], source.colors[0]);
    stop_fade();
    EXPECT_EQ(animated.colors[0], source.colors[0]);

    gamma_correct_color_table(source, animated, 0);
    EXPECT_NEAR(animated.colors[0].green, 14008, 2);
    gamma_correct_color_table(source, animated, 3);
    EXPECT_NEAR(animated.colors[0].green, 26277, 2);
}

} // namespace
