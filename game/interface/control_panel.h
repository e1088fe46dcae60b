// The row of buttons at the bottom of the screen: chat, the orders that act at once, the formations.
#pragma once

#include "images/rectangles.h"

namespace vask {

struct dialog;

void create_control_panel(bool is_visible); // with each map
void dispose_control_panel();
void update_control_panel(); // with each frame

void set_control_panel_visible(bool is_visible); // remembered for the next game; not for those who only watch
bool control_panel_is_visible();
dialog *get_control_panel_dialog();                // null between maps
bool get_control_panel_rectangle(rectangle *area); // false: it isn't visible. Null: the area isn't wanted

} // namespace vask
