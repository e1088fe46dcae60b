// Banners: pictures that play a collection's sequences one after the other, and a map's picture as one.
//
// Today's programs don't call banner_get_sequence_name and map_control_set_map.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

int32_t banner_handler(const control_event &event);      // 'bann'
int32_t map_control_handler(const control_event &event); // 'map_'

void banner_set_sequence(dialog *owner, uint16_t item, int16_t collection, int16_t sequence); // collection NONE: nothing
const char *banner_get_sequence_name(dialog *owner, uint16_t item);                           // "": none
void map_control_set_map(dialog *owner, uint16_t item, tag map);

constexpr int16_t map_picture_sequence = 1; // of the collection that a map shows before the game

// NONE, and no report, when there is none.
int16_t load_optional_collection(tag collection);

} // namespace vask
