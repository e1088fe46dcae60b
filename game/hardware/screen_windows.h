// The window, the frame that everything is drawn into, and the way from there to the screen.
//
// With a hardware device the same calls go to its back end.
//
// Today's programs don't call get_device_screen_rectangle.
#pragma once

#include "images/bitmaps.h"
#include "images/rectangles.h"

#include <cstdint>

namespace vask {

void initialize_screen_windows();
bool start_renderer_for_map(); // the back end, and a black frame. False: reported

// Surfaces of the current mode; the screen module's part.
bool create_screen_surfaces(int16_t device, int16_t mode);
void release_screen_surfaces();

// Rectangles on the screen.
void get_screen_bounds(rectangle &bounds);
void get_screen_rectangle(rectangle &r);
void get_device_screen_rectangle(rectangle &r);

// The frame, or a part of it, to draw into. Null when there is none: nothing can be drawn then. Release
// each before getting the next.
bitmap *get_frame_bitmap(const rectangle &r); // marked as low resolution when the view is drawn at half size
void release_frame_bitmap(bitmap *frame);
bitmap *lock_frame_buffer(const rectangle &r);
void unlock_frame_buffer(bitmap *frame);

// Stretches when the sizes differ. What was copied is uploaded once, by show_frame.
void copy_frame_buffer_to_screen(const rectangle &source, const rectangle &destination);
void show_frame();

} // namespace vask
