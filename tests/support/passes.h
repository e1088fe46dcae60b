// The game's main loop, pass by pass.
#pragma once

#include "shell/main_loop.h"

inline void run_passes(int32_t count)
{
    for (int32_t pass = 0; pass < count; ++pass)
        vask::run_main_loop_pass();
}
