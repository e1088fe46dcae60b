// A list of maps for the engine's own dialogs. Unlike the game's, it asks nothing about the player's progress.
#pragma once

#include "bitmap_dialogs/list_control.h"

namespace vask::editor {

struct listed_map {
    tag mesh;
    uint32_t flags; // map_flags
    int32_t number; // that its tag's name starts with
    char name[128];
};
static_assert(sizeof(listed_map) == 140);

int32_t map_list_handler(const control_event &event);

// Complete maps with one of these flags. Shift adds the unfinished ones; with Control too, any flags will do.
std::vector<listed_map> list_maps(uint32_t wanted_flags, bool shift_is_held, bool control_is_held);
void fill_map_list(dialog *owner, uint16_t item, uint32_t wanted_flags, tag selected_mesh);

// Without a selection: no_tag, "" and 0.
tag get_selected_map_tag(dialog *owner, uint16_t item);
const char *get_selected_map_name(dialog *owner, uint16_t item);
uint32_t get_selected_map_flags(dialog *owner, uint16_t item);

} // namespace vask::editor
