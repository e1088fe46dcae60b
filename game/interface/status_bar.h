// The bar at the top of the screen during a battle: who is selected, the buttons for the overhead map, the
// tips and the way out, and what the map is about.
#pragma once

#include "images/rectangles.h"

#include <cstdint>

namespace vask {

struct dialog;

bool create_status_bar(bool is_visible); // with each map. False, and reported: nobody could leave it
void dispose_status_bar();
void update_status_bar();        // with each frame
dialog *get_status_bar_dialog(); // null between maps

void set_status_bar_visible(bool is_visible); // remembered for the next game
bool status_bar_is_visible(rectangle *area);  // the area of a visible one; null: not wanted

constexpr uint16_t default_status_bar_height = 0xFFFF;
void set_status_bar_height(uint16_t height);

bool toggle_status_bar_quit_button(); // false: not now
void toggle_status_bar_tabbed_dialog_button();

} // namespace vask
