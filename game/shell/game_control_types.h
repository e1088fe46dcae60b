// Tells the dialogs which handler serves each type of control. Once, at start-up.
#pragma once

namespace vask {

bool register_standard_control_types(); // false: no memory
void register_game_control_types();     // the standard ones and the game's own

} // namespace vask
