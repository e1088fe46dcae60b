// A network of a test's own, for whatever broadcasts, pings or needs a certain port.
#pragma once

#include <cstdio>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

// For good, and only in a process of one thread. It has loopback alone. False: the system denies it.
inline bool enter_own_network()
{
    const uid_t user = getuid();
    const gid_t group = getgid();
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        return false;
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
    std::ofstream("/proc/self/gid_map") << "0 " << group << " 1";

    ifreq loopback = {{"lo"}};
    loopback.ifr_flags = IFF_UP | IFF_RUNNING;
    const int control = socket(AF_INET, SOCK_DGRAM, 0);
    const bool is_up = ioctl(control, SIOCSIFFLAGS, &loopback) == 0;
    close(control);
    return is_up;
}

// Runs the body, with its expectations, in a child process.
inline void run_in_own_network(const std::function<void()> &body)
{
    constexpr int denied = 77;
    std::fflush(nullptr);
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
        if (!enter_own_network())
            _exit(denied);
        alarm(600);
        body();
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == denied)
        GTEST_SKIP() << "this user may not make a network namespace";
    EXPECT_EQ(status, 0) << "the child failed";
}
