// The main menu, and the choice of a map.
#pragma once

namespace vask {

struct game_setup;

bool main_menu_can_be_made();            // false, and reported: its layout or its picture is missing or damaged
void open_main_menu(const char *notice); // why it is back, or null
void close_main_menu();

bool choose_map_in_dialog(game_setup &setup); // false: cancelled

} // namespace vask
