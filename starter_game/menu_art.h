// The pictures of the main menu and of the screens behind it.
#pragma once

#include "starter_game/palettes.h"

#include <vector>

namespace starter_game {

std::vector<color_sample> draw_evening(); // behind the main menu
bool write_menu_art(std::vector<color_sample> &&evening);

} // namespace starter_game
