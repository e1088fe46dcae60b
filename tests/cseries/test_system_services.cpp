#include "cseries/system_services.h"

#include "cseries/exit_procedures.h"
#include "cseries/text.h"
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

TEST(system_services, texts_of_another_system_begin_with_their_length)
{
    uint8_t counted[256];
    const auto get_text = [&] { return std::string(counted + 1, counted + 1 + counted[0]); };
    get_resource_pstring(counted, 128, 7);
    EXPECT_EQ(get_text(), "Left Handed");
    EXPECT_EQ(pstring_sprintf(counted, "%0300d", 0), 300);
    EXPECT_EQ(get_text(), std::string(255, '0'));

    char text[] = "\xD2it\xD5s\xD3\t\xD0\xC9\xD1";
    convert_mac_characters(text, 9);
    c_to_pstring(text);
    EXPECT_EQ(std::string(text, sizeof(text)), "\x0A\"it's\" -.\xD1");
}

TEST(system_services, only_a_fatal_alert_ends_the_program)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto alert = [] {
        string_list_alert(1, 128, 0, 0);
        register_atexit_function(__FILE__, __LINE__, [] { std::fputs("cleaned up", stderr); });
        string_list_alert(0, 128, 0, 0);
    };
    EXPECT_EXIT(alert(), testing::ExitedWithCode(255), "cleaned up");
}

} // namespace
