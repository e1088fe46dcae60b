// The dialog in which the players wait for each other, talk and form teams until the host starts the game.
#pragma once

#include "simulation/match/game_data.h"

namespace vask {

// True: the game starts, and the setup is the same on every machine. The next map (no_tag: the same) is the
// server's to choose.
bool run_pregame_dialog(game_setup &setup, bool follows_game, tag next_map);

} // namespace vask
