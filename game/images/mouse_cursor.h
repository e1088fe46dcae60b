// The mouse cursor: a frame of the interface's collection, at most 16 x 16 pixels.
//
// Today's programs don't call set_mouse_cursor_from_sequence.
#pragma once

#include "images/bitmaps.h"

#include <cstdint>

namespace vask {

void initialize_mouse_cursor(); // at start-up
void initialize_mouse_cursor_for_new_map();
void clear_mouse_cursor();

void set_mouse_cursor(int16_t cursor);                                     // a view of the cursors' sequence
void set_mouse_cursor_from_sequence(int16_t collection, int16_t sequence); // its first picture
void set_mouse_cursor_shape(int16_t collection, int16_t sequence, int16_t shading_table, int16_t view, int16_t frame);

// Where the system's own cursor can't be seen.
void draw_mouse_cursor(bitmap &destination, point2d mouse);

} // namespace vask
