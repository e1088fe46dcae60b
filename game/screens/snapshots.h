// The picture of a saved game.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "simulation/match/recording_format.h"

namespace vask {

int32_t snapshot_control_handler(const control_event &event); // 'snap'

void snapshot_control_set_saved_game(
    dialog *owner, uint16_t item, tag_identifier saved_game); // no_tag_identifier: nothing is shown
void snapshot_control_set_pixels(dialog *owner, uint16_t item, game_snapshot picture);

} // namespace vask
