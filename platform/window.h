// The program's one window.
//
// Without a window (see run_options.h) all calls do their work as far as it makes sense there: the
// screen is an image in memory and the pointer is wherever it was last put.
#pragma once

namespace platform {

bool open_window(const char *title);   // false: there is no display
const char *get_window_error();        // why not, in the system's words
void close_window();

// While playing, the pointer stays inside and the desktop's own keys (Alt and Windows) come to us.
void keep_input_in_window(bool keep);

void show_pointer(bool show);          // the system's arrow over the window

void allow_screen_saver(bool allow);

}
