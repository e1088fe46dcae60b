// The dialog in which the player gives each action its key.
#pragma once

#include <cstdint>

namespace vask {

struct dialog;

bool input_preferences_pane(dialog *pane, int16_t message, int16_t item);

bool run_keyboard_preferences_dialog(); // true: closed with OK

} // namespace vask
