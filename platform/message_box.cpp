#include "platform/message_box.h"

#include "platform/run_options.h"

#include <SDL.h>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace platform {

namespace {

bool has_display()
{
    const char *driver = getenv("SDL_VIDEODRIVER");
    if (!get_run_options().has_window || (driver && (strcmp(driver, "dummy") == 0 || strcmp(driver, "offscreen") == 0)))
        return false;
    return getenv("DISPLAY") || getenv("WAYLAND_DISPLAY");
}

} // namespace

void show_message_box(const char *title, const char *text)
{
    if (!has_display() || SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, title, text, nullptr) != 0)
        fprintf(stderr, "%s%s%s\n", title, *title ? ": " : "", text);
}

} // namespace platform
