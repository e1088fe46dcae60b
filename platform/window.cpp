#include "platform/window.h"

#include "platform/display.h"
#include "platform/display_window.h"
#include "platform/run_options.h"

#include <SDL.h>
#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/Xlib.h>
#endif
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace platform {

namespace {

struct {
    SDL_Window *window;
    SDL_Renderer *renderer;
    bool waits_for_refresh = true;
    SDL_Cursor *pointer; // null: the system's arrow
    bool keeps_input;
    SDL_Rect pointer_area;  // empty: the pointer is free
    bool has_started_video; // the graphics card may keep it running
} main_window;

// The largest frame, at a whole multiple where the desktop has room for it; else a smaller one.
SDL_Point get_first_size()
{
    SDL_Rect desktop;
    if (get_run_options().full_screen && SDL_GetDisplayBounds(0, &desktop) == 0)
        return {desktop.w, desktop.h}; // without a window manager it stays as it is made
    if (SDL_GetDisplayUsableBounds(0, &desktop) != 0)
        return {1024, 768};
    const int usable_height = desktop.h * 19 / 20; // leaves room for the title
    const auto fits = [&](const SDL_Point &size) { return size.x <= desktop.w && size.y <= usable_height; };
    SDL_Point size = {1024, 768};
    while (fits({size.x + 1024, size.y + 768}))
        size = {size.x + 1024, size.y + 768};
    if (fits(size))
        return size;
    return fits({800, 600}) ? SDL_Point{800, 600} : SDL_Point{640, 480};
}

// The X server refuses what a broken graphics driver asks of it, and by default that ends the program. SDL sees by itself
// that it got no context, and the next way to draw is tried.
void survive_refusals()
{
#ifdef SDL_VIDEO_DRIVER_X11
    XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
#endif
}

// Where there is no display, SDL fails in words of its own, or would draw unseen, though nobody has asked it to.
bool start_video()
{
    const bool has_started = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
    if (SDL_GetHint(SDL_HINT_VIDEODRIVER) || (has_started && SDL_strcmp(SDL_GetCurrentVideoDriver(), "offscreen") != 0))
        return has_started;
    if (has_started)
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SDL_SetError("there is no display.");
    return false;
}

// An input method answers late, and under older SDL it is asked even while nothing takes text: orders would be lost. While
// it starts, SDL finds none.
bool start_video_without_input_method()
{
    constexpr struct {
        const char *name, *value;
    } variables[] = {{"XMODIFIERS", "@im=none"}, {"SDL_IM_MODULE", "none"}, {"IBUS_ADDRESS", "/dev/null"}};
    std::optional<std::string> before[std::size(variables)];
    for (size_t i = 0; i < std::size(variables); ++i) {
        if (const char *value = std::getenv(variables[i].name))
            before[i] = value;
        setenv(variables[i].name, variables[i].value, true);
    }
    survive_refusals();
    const bool has_started = start_video();
    for (size_t i = 0; i < std::size(variables); ++i)
        before[i] ? setenv(variables[i].name, before[i]->c_str(), true) : unsetenv(variables[i].name);
    return has_started;
}

// For taskbars: a blue shield with a golden rim.
void show_icon()
{
    constexpr int size = 64, rim = 5;
    SDL_Surface *icon = SDL_CreateRGBSurfaceWithFormat(0, size, size, 32, SDL_PIXELFORMAT_ARGB8888);
    for (int y = 2; y < size - 2; ++y) {
        const int below = std::max(y - size / 3, 0), half_width = size / 2 - 4 - below * below / 60;
        const SDL_Rect row = {size / 2 - half_width, y, 2 * half_width, 1}, inside = {row.x + rim, y, row.w - 2 * rim, 1};
        SDL_FillRect(icon, &row, 0xFFE8A935);
        if (y >= 2 + rim)
            SDL_FillRect(icon, &inside, 0xFF2848B8);
    }
    SDL_SetWindowIcon(main_window.window, icon);
    SDL_FreeSurface(icon);
}

} // namespace

bool open_window(const char *title)
{
    const run_options &options = get_run_options();
    if (!options.has_window || main_window.window)
        return true;
    if (!start_video_without_input_method())
        return false;
    main_window.has_started_video = true;
    // Whoever closes the terminal's window quits, as with any other way that SDL knows. The shell and the system may both tell
    // of it: the second time would break off the end.
    if (std::signal(SIGHUP, SIG_IGN) != SIG_IGN)
        std::signal(SIGHUP, [](int) {
            std::signal(SIGHUP, SIG_IGN);
            std::raise(SIGTERM);
        });
    SDL_EnableScreenSaver();
    const SDL_Point size = get_first_size();
    main_window.window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y,
        SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | (options.full_screen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0));
    if (main_window.window)
        main_window.renderer = SDL_CreateRenderer(main_window.window, -1, SDL_RENDERER_PRESENTVSYNC);
    if (main_window.window && !main_window.renderer)
        main_window.renderer = SDL_CreateRenderer(main_window.window, -1, SDL_RENDERER_SOFTWARE);
    if (!main_window.renderer) {
        close_window();
        return false;
    }
    show_icon();
    SDL_SetWindowMinimumSize(main_window.window, 320, 240);
    show_screen_again();
    return true;
}

const char *get_window_error() { return SDL_GetError(); }

void close_window()
{
    keep_input_in_window(false); // some desktops fail when a program ends with the pointer in its hold
    forget_window_texture();
    if (main_window.pointer)
        SDL_FreeCursor(main_window.pointer);
    if (main_window.renderer)
        SDL_DestroyRenderer(main_window.renderer);
    if (main_window.window)
        SDL_DestroyWindow(main_window.window);
    if (main_window.has_started_video)
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    main_window = {};
}

void keep_input_in_window(bool keep)
{
    if (!main_window.window)
        return;
    if (keep != main_window.keeps_input) {
        main_window.keeps_input = keep;
        SDL_SetWindowMouseGrab(main_window.window, keep ? SDL_TRUE : SDL_FALSE);
        // Under Wayland GNOME would ask the player first, over his battle.
        const bool is_wayland = SDL_strcmp(SDL_GetCurrentVideoDriver(), "wayland") == 0;
        const char *desktop = std::getenv("XDG_CURRENT_DESKTOP");
        if (!is_wayland || !desktop || !SDL_strstr(desktop, "GNOME"))
            SDL_SetWindowKeyboardGrab(main_window.window, keep ? SDL_TRUE : SDL_FALSE);
    }
    // Anew when the window has changed its size.
    const SDL_Rect area = keep ? get_image_area() : SDL_Rect{};
    if (SDL_RectEquals(&area, &main_window.pointer_area))
        return;
    main_window.pointer_area = area;
    SDL_SetWindowMouseRect(main_window.window, nullptr); // while there is one, SDL doesn't move the pointer
    SDL_Point pointer;
    SDL_GetMouseState(&pointer.x, &pointer.y);
    if (keep && !SDL_PointInRect(&pointer, &area)) // it would be kept out
        move_system_pointer(
            std::clamp(pointer.x, area.x, area.x + area.w - 1), std::clamp(pointer.y, area.y, area.y + area.h - 1));
    SDL_SetWindowMouseRect(main_window.window, &area);
}

void show_pointer(bool show)
{
    if (main_window.window)
        SDL_ShowCursor(show ? SDL_ENABLE : SDL_DISABLE);
}

void set_pointer_image(const uint32_t *pixels, int32_t size, int32_t hot_x, int32_t hot_y)
{
    if (!main_window.window || size <= 0)
        return;
    int32_t left = 0, right = 0, y = 0;
    constexpr int16_t measure = 256;
    convert_image_position(0, 0, left, y);
    convert_image_position(measure, 0, right, y);
    const int32_t scale = std::clamp((right - left + measure / 2) / measure, 1, 8);
    std::vector<uint32_t> enlarged(static_cast<size_t>(size * scale) * static_cast<size_t>(size * scale));
    for (int32_t i = 0; i < static_cast<int32_t>(enlarged.size()); ++i)
        enlarged[i] = pixels[i / (size * scale) / scale * size + i % (size * scale) / scale];

    SDL_Surface *surface = SDL_CreateRGBSurfaceWithFormatFrom(
        enlarged.data(), size * scale, size * scale, 32, size * scale * 4, SDL_PIXELFORMAT_ARGB8888);
    if (!surface)
        return;
    SDL_Cursor *pointer =
        SDL_CreateColorCursor(surface, std::clamp(hot_x, 0, size - 1) * scale, std::clamp(hot_y, 0, size - 1) * scale);
    SDL_FreeSurface(surface);
    if (!pointer)
        return;
    SDL_SetCursor(pointer);
    if (main_window.pointer)
        SDL_FreeCursor(main_window.pointer);
    main_window.pointer = pointer;
}

void allow_screen_saver(bool allow)
{
    if (!main_window.window)
        return;
    if (allow)
        SDL_EnableScreenSaver();
    else
        SDL_DisableScreenSaver();
}

SDL_Renderer *get_window_renderer() { return main_window.renderer; }

// Some desktops take the frames of a covered window only once a second. Who waits for them holds up his network game.
void show_drawn_frame()
{
    const bool is_in_front = SDL_GetWindowFlags(main_window.window) & SDL_WINDOW_INPUT_FOCUS;
    if (std::exchange(main_window.waits_for_refresh, is_in_front) != is_in_front)
        SDL_RenderSetVSync(main_window.renderer, is_in_front); // of the current context's window
    SDL_RenderPresent(main_window.renderer);
}

void move_system_pointer(int32_t x, int32_t y)
{
    if (main_window.window)
        SDL_WarpMouseInWindow(main_window.window, x, y);
}

} // namespace platform
