// What several controls draw alike.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

constexpr uint16_t half_transparency = 32768, third_transparency = 21845;
constexpr int16_t scroll_bar_width = 16;
constexpr int16_t focus_frame_width = 4;

// The pictures and colours of all dialogs: for whoever keeps the index, and for one drawing.
int16_t load_dialog_collection();
int16_t get_dialog_collection();

void draw_dark_field(bitmap &destination, const rectangle &r);          // a frame, and the background shining through
void draw_focus_frame(bitmap &destination, const control_event &event); // around the item

// The bounds, grown to hold every picture of the sequence in their middle.
rectangle include_shapes(const rectangle &bounds, int16_t collection, int16_t sequence);

uint16_t get_control_transparency(uint16_t transparency, bool is_enabled);

} // namespace vask
