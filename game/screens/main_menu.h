// The main menu, and the choice of a map.
#pragma once

namespace vask {

struct game_setup;

void open_main_menu();
void close_main_menu();

bool choose_map_in_dialog(game_setup &setup); // false: cancelled

} // namespace vask
