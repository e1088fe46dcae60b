// The dialog in which the player gives each action its key.
#pragma once

namespace vask {

bool run_keyboard_preferences_dialog(); // true: closed with OK

} // namespace vask
