// The start of every test program: no screen, no sound card.

#include <cstdlib>
#include <gtest/gtest.h>

int main(int argument_count, char **arguments)
{
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("ALSOFT_DRIVERS", "null", 1);
    testing::InitGoogleTest(&argument_count, arguments);
    return RUN_ALL_TESTS();
}
