// Preload lists: which tags a map used when it was last set up, in the order in which they lie in
// their files.
//
// The list is a local tag with the map's code, written at the player's wish behind a map's set-up.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <span>

namespace vask {

struct preload_entry {
    tag group_tag, subgroup_tag;
};

void initialize_preload_definitions(); // at start-up

void load_preload_data(tag map_tag);               // for a new map; most have no list
std::span<const preload_entry> get_preload_list(); // empty when there is none
void dispose_preload_data();                       // at a map's end

void save_preload_data(tag map_tag); // of the map that is loaded
constexpr int32_t maximum_preload_entries = 1024;

} // namespace vask
