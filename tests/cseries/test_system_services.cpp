#include "cseries/system_services.h"

#include "platform/clock.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

int calls;

struct timer_task : testing::Test {
    timer_task()
    {
        calls = 0;
        platform::use_stepped_clock(0xFFFFFF00);
    }
    ~timer_task() override
    {
        remove_timer_task(0);
        platform::use_real_clock();
    }
    void pump_after(uint32_t duration)
    {
        platform::step_clock(duration);
        run_timer_task();
    }
};

TEST_F(timer_task, a_late_pump_makes_up_the_missed_calls)
{
    install_timer_task(30, [] {
        ++calls;
        return true;
    });
    pump_after(0);
    EXPECT_EQ(calls, 1);
    pump_after(50);
    EXPECT_EQ(calls, 1);
    pump_after(950);
    EXPECT_EQ(calls, 30);
    platform::step_clock(5000);
    forget_timer_task_calls();
    pump_after(100);
    EXPECT_EQ(calls, 33);
}

TEST_F(timer_task, a_procedure_ends_its_task)
{
    install_timer_task(30, [] { return ++calls < 3; });
    pump_after(1000);
    pump_after(1000);
    EXPECT_EQ(calls, 3);
}

TEST(resource_strings, lists_count_from_index_0)
{
    char text[256];
    EXPECT_STREQ(get_resource_string(text, 128, 6), "Right Handed");
    EXPECT_STREQ(get_resource_string(text, 128, 139), "");
    EXPECT_EQ(count_resource_strings(128), 11);
}

} // namespace
