// The window, the frame that everything is drawn into, and the way from there to the screen.
//
// With a hardware device the same calls go to its back end.
#pragma once

#include "images/bitmaps.h"
#include "images/rectangles.h"

#include <cstdint>

namespace vask {

void initialize_screen_windows();

// Takes what the system has to say: focus, closing, keys and mouse. Makes the input samples that are
// due and shows the screen when it changed. Called at the start of each pass of the main loop and
// wherever the program waits.
void pump_window_messages();

void pause_screen(bool is_paused); // the application loses or gets back the focus

// Surfaces of the current mode; the screen module's part.
bool create_screen_surfaces(int16_t device, int16_t mode);
void release_screen_surfaces();

// Rectangles on the screen. The game's view lies between the status bar at the top and the control
// panel at the bottom, as far as they are shown.
void get_screen_bounds(rectangle &bounds);
void get_screen_rectangle(rectangle &r);
void get_device_screen_rectangle(rectangle &r);
void get_game_view_rectangle(rectangle &r);
void get_frame_view_rectangle(rectangle &r); // what is drawn of it: at half size, the bottom right quarter

// The frame, or a part of it, to draw into. Null when there is none: nothing can be drawn then. Release
// each before getting the next.
bitmap *get_frame_bitmap(const rectangle &r); // marked as low resolution when the view is drawn at half size
void release_frame_bitmap(bitmap *frame);
bitmap *lock_frame_buffer(const rectangle &r);
void unlock_frame_buffer(bitmap *frame);

// The view drawn at half size, spread over its whole rectangle in the frame.
void expand_half_size_view();

// Stretches when the sizes differ. What was copied is uploaded once, by show_frame.
void copy_frame_to_screen(const rectangle &source, const rectangle &destination);
void show_frame();

} // namespace vask
