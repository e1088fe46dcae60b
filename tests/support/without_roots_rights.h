// Root writes to protected files and folders too, unless he gives up that right for a while.
#pragma once

#include <algorithm>
#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

struct without_roots_rights {
    __user_cap_header_struct process = {_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct before[_LINUX_CAPABILITY_U32S_3], now[_LINUX_CAPABILITY_U32S_3];

    without_roots_rights()
    {
        EXPECT_EQ(syscall(SYS_capget, &process, before), 0);
        std::ranges::copy(before, now);
        now[0].effective &= ~(1u << CAP_DAC_OVERRIDE);
        EXPECT_EQ(syscall(SYS_capset, &process, now), 0);
    }
    ~without_roots_rights() { syscall(SYS_capset, &process, before); }
};
