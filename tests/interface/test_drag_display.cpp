#include "interface/drag_display.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

TEST(selection_box, is_a_frame_or_solid_when_it_is_thin)
{
    const struct {
        const char *what;
        rectangle box;
        int16_t border;
        int32_t count;
        rectangle first;
    } cases[] = {
        {"frame", {10, 10, 20, 20}, 2, 4, {10, 10, 12, 20}},
        {"dragged to the upper left", {20, 20, 10, 10}, 2, 4, {10, 10, 12, 20}},
        {"4 pixels wide", {10, 10, 20, 14}, 2, 1, {10, 10, 20, 14}},
        {"4 pixels wide at low resolution", {10, 10, 20, 14}, 1, 4, {10, 10, 11, 14}},
        {"a click", {10, 10, 10, 10}, 2, 1, {10, 10, 12, 12}},
        {"a click in the corner", {100, 100, 100, 100}, 2, 1, {98, 98, 100, 100}},
        {"partly outside", {-9, 30, 50, 31}, 2, 1, {0, 30, 50, 32}},
    };
    for (const auto &it : cases) {
        box_part parts[5];
        EXPECT_EQ(split_selection_box(it.box, 100, 100, it.border, false, parts), it.count) << it.what;
        EXPECT_EQ(parts[0].area, it.first) << it.what;
    }
    box_part parts[5];
    EXPECT_EQ(split_selection_box({-5, 10, 20, 20}, 100, 100, 2, true, parts), 5);
    EXPECT_EQ(parts[4].area, (rectangle{2, 12, 18, 18}));
}

} // namespace
