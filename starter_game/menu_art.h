// The pictures of the main menu and of the screens behind it.
#pragma once

namespace starter_game {

bool write_menu_art();

} // namespace starter_game
