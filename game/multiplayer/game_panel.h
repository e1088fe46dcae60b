// The panel that describes a network game: its name, kind, map and rules, over the map's picture.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

struct game_description;

int32_t game_control_handler(const control_event &event); // 'game'

// The plug-in that holds the map; NONE: the last one that the game names, if any.
void game_control_set_game(dialog *owner, uint16_t item, const game_description &description, int16_t plugin);

} // namespace vask
