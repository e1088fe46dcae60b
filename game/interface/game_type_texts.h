// What the kind of game is called, and its rules. A battle of one player has those of its map.
#pragma once

namespace vask {

const char *get_net_game_type_name();
const char *get_net_game_type_rules();

} // namespace vask
