#include "shell/main_menu.h"

#include "shell/shell.h"

#include <utility>

namespace vask {

// As long as there are no dialogs, the program starts with the first map.
void open_main_menu()
{
    static bool was_opened = false;
    if (!std::exchange(was_opened, true))
        start_single_player_map(first_map, false);
}

void close_main_menu() {}

bool choose_map_in_dialog(game_setup &) { return false; }

} // namespace vask
