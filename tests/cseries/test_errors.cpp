#include "cseries/errors.h"

#include "cseries/exit_procedures.h"
#include "platform/files.h"
#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace vask;

TEST(errors, the_first_report_stays_pending_and_is_handled_once)
{
    temporary_folder folder;
    ASSERT_TRUE(platform::set_game_folder(folder.path.c_str()));
    initialize_error_manager("Test");
    EXPECT_FALSE(handle_error());
    EXPECT_FALSE(report_error(error_warning, "game/world/mesh.cpp", 12, "100%% of %s", "5%d"));
    report_error(error_file_read, "mesh", 13, "second");
    report_error(error_file_read, "mesh", 14, nullptr);
    log_message(nullptr, 0, "only %d T\x9Fr", 1);
    EXPECT_EQ(get_pending_error(), error_warning);
    EXPECT_TRUE(handle_error());
    EXPECT_FALSE(handle_error());
    close_error_log();

    std::string log;
    ASSERT_TRUE(platform::read_whole_file("vask_log.txt", log));
    EXPECT_NE(log.find("  Test running under "), std::string::npos);
    EXPECT_EQ(log.substr(log.find('\n') + 1),
        "Error: Warning in mesh, line #12: 100% of 5%d\n"
        "Error: Warning in mesh, line #13: second\n"
        "only 1 Tür\n");
}

TEST(errors, what_a_stranger_causes_again_and_again_does_not_fill_the_log)
{
    temporary_folder folder;
    ASSERT_TRUE(platform::set_game_folder(folder.path.c_str()));
    initialize_error_manager("Test");
    const auto count_new_lines = [](int32_t kinds) {
        const auto count_lines = [] {
            std::string log;
            platform::read_whole_file("vask_log.txt", log);
            return std::ranges::count(log, '\n');
        };
        const auto before = count_lines();
        for (int32_t i = 0; i < 5000; ++i)
            log_once(nullptr, 0, "a packet of kind %d", i % kinds);
        return count_lines() - before;
    };
    EXPECT_EQ(count_new_lines(3), 3);
    EXPECT_EQ(count_new_lines(5000), 97);
    set_error_manager_map_loaded(false);
    EXPECT_EQ(count_new_lines(3), 3) << "whoever mends his map sees whether it helped";
    close_error_log();
}

TEST(errors, a_fatal_report_cleans_up_in_reverse_and_ends_the_program)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto run_out_of_memory = [] {
        static auto say = [](const char *text) { std::fprintf(stderr, "%s;", text); };
        register_atexit_function(__FILE__, __LINE__, [] { say("first"); });
        register_atexit_function(__FILE__, __LINE__, [] {
            report_error(error_out_of_sync, nullptr, 0, nullptr); // comes back here
            say("second");
        });
        register_atexit_function(__FILE__, __LINE__, [] { say("third"); });
        report_error(error_warning, nullptr, 0, nullptr);
        report_error(error_out_of_memory, nullptr, 0, nullptr);
    };
    EXPECT_EXIT(run_out_of_memory(), testing::ExitedWithCode(error_out_of_memory), "third;second;first;");
    EXPECT_EXIT(report_assertion(nullptr, "mesh", 7, true), testing::ExitedWithCode(error_assertion_failure),
        "halt in mesh, line #7: <no reason given>");
    EXPECT_EXIT(exit_program(exit_code_player_quit), testing::ExitedWithCode(0), "");
}

TEST(errors, a_container_that_finds_no_memory_ends_the_program_in_order)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto ask_for_too_much = [] {
        {
            temporary_folder folder;
            platform::set_game_folder(folder.path.c_str());
            initialize_error_manager("Test");
        }
        close_error_log(); // reports go to standard error
        register_atexit_function(__FILE__, __LINE__, [] { std::fputs("saved", stderr); });
#ifdef __SANITIZE_ADDRESS__ // which would end the program itself
        std::get_new_handler()();
#endif
        const volatile size_t too_much = size_t{1} << 60; // or a compiler tries it out
        static std::vector<char> data(too_much);
    };
    EXPECT_EXIT(ask_for_too_much(), testing::ExitedWithCode(error_out_of_memory), "Out of Memory.*saved");
}
