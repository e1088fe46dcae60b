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
void set_screen_device_kind(uint16_t kind);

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

// From the frame to the screen; with the frame as the destination too, stretches in place.
void copy_frame_buffer_to_screen(bitmap *source, bitmap *destination, const rectangle &source_rectangle,
    const rectangle &destination_rectangle);
void show_frame(); // uploads what was copied, once at the end of a frame

void get_desktop_size(int16_t &width, int16_t &height);

} // namespace vask
