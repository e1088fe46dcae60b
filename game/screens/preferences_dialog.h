// The preferences dialog. Each module that owns settings has its own pane in it.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

enum pane_message : int16_t {
    pane_initialize, // its controls, from the settings
    pane_item_hit = 2,
    pane_accept, // store the controls into the settings, and save them
    pane_cancel, // undo what was already applied
};

void run_preferences_dialog();

// False: the settings couldn't be saved.
bool game_preferences_pane(dialog *pane, int16_t message, int16_t item);
bool screen_preferences_pane(dialog *pane, int16_t message, int16_t item);
bool sound_preferences_pane(dialog *pane, int16_t message, int16_t item);

} // namespace vask
