// Where the world is seen: between the status bar at the top and the control panel at the bottom, as
// far as they are shown.
#pragma once

#include "images/rectangles.h"

namespace vask {

void get_game_view_rectangle(rectangle &r);
void get_frame_view_rectangle(rectangle &r); // what is drawn of it: at half size, the bottom right quarter

// The view drawn at half size, spread over its whole rectangle in the frame.
void expand_half_size_view();

} // namespace vask
