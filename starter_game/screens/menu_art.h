// The pictures of the main menu and of the screens behind it.
#pragma once

#include "cseries/codes.h"
#include "starter_game/screens/panorama.h"

namespace starter_game {

using vask::operator""_tag;

// Before and after a battle in the valley.
constexpr vask::tag before_battle_art = "rivb"_tag, after_battle_art = "riva"_tag;

panoramas draw_valley();
bool write_menu_art(const panoramas &valley);

} // namespace starter_game
