// Player lists of the lobby that ask the server for their players once a minute: the player's buddies, and the
// members of his order.
#pragma once

#include "screens/player_list.h"

namespace vask {

int32_t buddy_list_handler(const control_event &event); // 'pbli'
int32_t order_list_handler(const control_event &event); // 'poli'

uint8_t player_list_get_selected_buddy_state(dialog *owner, uint16_t item); // of any player list; 0: none, or no buddy

} // namespace vask
