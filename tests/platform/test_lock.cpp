#include "platform/lock.h"

#include "platform/files.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;

namespace {

// Another program that tries the lock whenever it is told to, and ends with an exit that cleans up.
struct other_program {
    int orders[2], answers[2];
    pid_t process;

    other_program()
    {
        if (pipe(orders) != 0 || pipe(answers) != 0)
            abort();
        process = fork();
        if (process != 0)
            return;
        for (char order; read(orders[0], &order, 1) == 1 && order == 'l';) {
            const char answer = try_lock("lock");
            if (write(answers[1], &answer, 1) != 1)
                break;
        }
        release_lock();
        _exit(0);
    }
    bool locks()
    {
        char answer = 0;
        return write(orders[1], "l", 1) == 1 && read(answers[0], &answer, 1) == 1 && answer;
    }
    void crash()
    {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    void quit()
    {
        if (write(orders[1], "q", 1) == 1)
            waitpid(process, nullptr, 0);
    }
};

TEST(lock, one_program_holds_it_and_a_crash_leaves_it_free)
{
    temporary_folder folder;
    ASSERT_TRUE(set_game_folder(folder.path.c_str()));
    other_program refused, crashed;

    ASSERT_TRUE(try_lock("lock"));
    EXPECT_FALSE(refused.locks());
    refused.quit();
    EXPECT_EQ(find_entry("lock"), entry_kind::file) << "a refused program leaves the holder's file";
    EXPECT_FALSE(crashed.locks());
    release_lock();
    EXPECT_EQ(find_entry("lock"), entry_kind::missing);

    EXPECT_TRUE(crashed.locks());
    EXPECT_FALSE(try_lock("lock"));
    crashed.crash();
    EXPECT_EQ(find_entry("lock"), entry_kind::file);
    EXPECT_TRUE(try_lock("lock"));
    release_lock();
}

} // namespace
