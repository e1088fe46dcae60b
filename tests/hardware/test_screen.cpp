#include "hardware/screen.h"
#include "hardware/screen_windows.h"

#include "interface/game_view.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

using screen_modes = tag_store_test;

TEST_F(screen_modes, follow_the_settings)
{
    initialize_screen();
    EXPECT_EQ(screen.device, NONE);
    EXPECT_EQ(screen.width, 640);

    screen_settings settings;
    load_screen_settings(settings);
    EXPECT_EQ(settings.mode, 0);
    EXPECT_EQ(settings.gamma, 256);
    settings.mode = 1;
    save_screen_settings(settings);
    apply_screen_settings();
    switch_screen_mode(NONE, NONE);
    rectangle view;
    get_game_view_rectangle(view);
    EXPECT_EQ(view, (rectangle{0, 0, 600, 800}));

    // A stored mode that there is none of gives the defaults.
    settings.mode = 3;
    save_screen_settings(settings);
    load_screen_settings(settings);
    EXPECT_EQ(settings.mode, 0);
}

TEST_F(screen_modes, a_half_size_view_is_doubled_in_place)
{
    initialize_screen();
    screen.flags = 0;
    rectangle half, whole;
    get_frame_view_rectangle(half);
    get_game_view_rectangle(whole);
    EXPECT_EQ(half, (rectangle{240, 320, 480, 640}));
    bitmap *frame = get_frame_bitmap(half);
    ASSERT_TRUE(frame);
    EXPECT_TRUE(frame->flags & bitmap_is_low_resolution);
    for (int16_t y = 0; y < 240; ++y)
        for (int16_t x = 0; x < 320; ++x)
            *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(*frame, x, y)) = static_cast<uint16_t>(y * 320 + x);
    release_frame_bitmap(frame);
    expand_half_size_view();
    frame = lock_frame_buffer(whole);
    int32_t wrong = 0;
    for (int16_t y = 0; y < 480; ++y)
        for (int16_t x = 0; x < 640; ++x)
            wrong += *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(*frame, x, y)) !=
                static_cast<uint16_t>(y / 2 * 320 + x / 2);
    EXPECT_EQ(wrong, 0);

    release_screen_surfaces();
    EXPECT_FALSE(get_frame_bitmap(whole));
}

} // namespace
