// The start of every test program: no screen, no sound card, and nothing of the user's.

#include "tests/support/temporary_folder.h"

#include <cstdlib>
#include <gtest/gtest.h>

// For the checked build. At a program's end Mesa 26 frees a display that is in use, but not what belongs to it.
extern "C" const char *__lsan_default_suppressions() { return "leak:libEGL_mesa.so"; }

int main(int argument_count, char **arguments)
{
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("ALSOFT_DRIVERS", "null", 1);
    const temporary_folder home;
    setenv("XDG_CONFIG_HOME", home.path.c_str(), 1);
    setenv("XDG_DATA_HOME", home.path.c_str(), 1);
    unsetenv("VASK_DATA_FOLDER");
    unsetenv("VASK_LOBBY_PASSWORD_KEY");
    setenv("VASK_LOBBY_SERVER", "127.0.0.1:1", 1);
    testing::InitGoogleTest(&argument_count, arguments);
    return RUN_ALL_TESTS();
}
