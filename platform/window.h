// The program's one window.
//
// Without a window (see run_options.h) all calls do their work as far as it makes sense there: the
// screen is an image in memory and the pointer is wherever it was last put.
#pragma once

#include <cstdint>

namespace platform {

bool open_window(const char *title); // false: there is no display
const char *get_window_error();      // why not, in the system's words
void close_window();

// While playing, the pointer stays in the image and the desktop's own keys (Alt and Windows) come to us, but not those of
// GNOME under Wayland. To be called again and again: the window may change its size.
void keep_input_in_window(bool keep);

void show_pointer(bool show); // over the window; the system's arrow at first

// Square, 8-8-8-8 with alpha; the hot spot is the pixel that points. As large as the image shown is.
void set_pointer_image(const uint32_t *pixels, int32_t size, int32_t hot_x, int32_t hot_y);

void allow_screen_saver(bool allow);

} // namespace platform
