// Preload lists: which tags a map used when it was last set up, in the order in which they lie in
// their files. Those that lie on the game's disc are copied into the map cache before the map starts.
//
// The list is a local tag with the map's code, written at the player's wish behind a map's set-up.
#pragma once

#include "tag_files/data_file_builds.h"

#include <cstdint>
#include <span>

namespace vask {

struct definition_group;

using preload_entry = tag_codes;
constexpr int32_t maximum_preload_entries = 1024;

void initialize_preload_definitions(); // at start-up

void load_preload_data(tag map_tag);                     // for a new map; most have no list, and a damaged one is none
std::span<const preload_entry> get_preload_definition(); // empty when there is none
void dispose_preload_data();                             // at a map's end
void save_preload_data(tag map_tag);                     // of the map that is loaded

// The cache is written once for a map that is played several times in a row. Without it the map
// plays from the disc.
bool map_cache_must_be_written(tag map_tag);
void open_map_cache(tag map_tag); // after the store was opened for the map

// Reading definitions with their data before they are asked for. No map's start does: the order of
// loading gives definitions their indexes, and not every player has the same list.
std::span<const preload_entry> get_preload_data(); // empty
void load_preloaded_tags(std::span<const preload_entry> tags);
void preload_definition(definition_group &group, tag subgroup_tag);

} // namespace vask
