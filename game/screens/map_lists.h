// The list of maps to play, by level.
#pragma once

#include "bitmap_dialogs/list_control.h"

namespace vask {

struct map_list_row {
    tag map;
    uint32_t flags; // map_flags
    int16_t plugin; // NONE: none is needed
    int16_t level;  // the number that the map's name starts with
    char printed_name[64];
    char shown_name[128]; // with its origin, when another map in the list has the same printed name
};

int32_t map_list_handler(const control_event &event);

constexpr uint32_t every_map = 0xFFFFFFFF; // training maps too

// Maps with one of these flags; of single-player maps those that the player has reached, and the wanted
// one, which is selected: that of the wanted plug-ins, where several have its code. Or all single-player maps. True: the wanted
// one is the only single-player map in the list.
bool map_list_fill(dialog *owner, uint16_t item, uint32_t map_flag_mask, tag wanted_map, bool shows_all,
    std::span<const uint8_t> wanted_plugins = {});

const map_list_row *map_list_get_selected(dialog *owner, uint16_t item); // null: none

} // namespace vask
