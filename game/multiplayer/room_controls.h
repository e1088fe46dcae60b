// The lobby's rooms to choose from: a popup of their signs, which enters the one that is chosen, and a plain list.
//
// Today's programs don't call room_list_get_selected_room and room_list_select_room.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

int32_t room_control_handler(const control_event &event); // 'room'
void room_control_set_room(dialog *owner, uint16_t item, uint16_t room);
uint16_t room_control_get_room(dialog *owner, uint16_t item);
// Of the room that the player is in, the lists know better numbers than the room table.
void room_control_set_current_room(dialog *owner, uint16_t item, uint16_t room, int32_t player_count, int32_t game_count);

int32_t room_list_handler(const control_event &event);              // 'rlst'
uint16_t room_list_get_selected_room(dialog *owner, uint16_t item); // no_room
void room_list_select_room(dialog *owner, uint16_t item, uint16_t room);

} // namespace vask
