// The bars above and below the view: what the back ends ask of the interface, which defines these.
#pragma once

#include "images/bitmaps.h"

namespace vask {

enum interface_bar { top_bar, bottom_bar, number_of_bars }; // the status bar, the control panel

bool get_bar_rectangle(interface_bar bar, rectangle &area); // on the screen; false: it isn't shown
const bitmap *render_bar_image(interface_bar bar);          // up to date; null: there is no such bar

} // namespace vask
