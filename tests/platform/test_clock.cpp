#include "platform/clock.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(clock, a_stepped_clock_moves_only_when_told_and_wraps)
{
    use_stepped_clock(0xFFFFFFF0);
    const uint32_t start = milliseconds();
    sleep_milliseconds(0x10);
    step_clock(5);
    EXPECT_EQ(milliseconds(), 5u);
    EXPECT_EQ(milliseconds() - start, 0x15u);
    use_real_clock();
}

TEST(clock, the_real_clock_counts_milliseconds)
{
    const uint32_t start = milliseconds();
    sleep_milliseconds(20);
    EXPECT_GE(milliseconds() - start, 20u);
    EXPECT_LT(milliseconds() - start, 5000u);
}
