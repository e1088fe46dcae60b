// What players are shown by in lists: shields in their two colours, ranks and badges.
#pragma once

namespace starter_game {

bool write_player_art();

} // namespace starter_game
