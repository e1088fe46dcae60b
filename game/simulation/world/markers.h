// Markers: everything that a map starts with.
//
// A marker names its type and an entry of the map's palette; the entry names the definition. When a
// map starts, each type resolves its entries and creates an instance for each of its markers. Later
// they are found by type and identifier.
//
// Today's programs don't call delete_marker_instance, find_marker_by_instance, count_markers_of_type,
// count_palette_entries_of_type, get_marker_type_group, get_marker_type_name and sort_markers_by_type.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

#include <cstddef>
#include <span>

namespace vask {

enum marker_type : int16_t {
    marker_observer,
    marker_scenery,
    marker_unused_2,
    marker_unit,
    marker_unused_4,
    marker_sound_source,
    marker_model,
    marker_unused_7,
    marker_unused_8,
    marker_projectile,
    marker_local_projectile_group,
    marker_model_animation,
    number_of_marker_types,
};

struct marker_palette_entry {
    int16_t type;
    int16_t team;
    tag definition_tag;
    uint16_t flags;
    int16_t unused_10;
    uint32_t scoring_types; // bit n: its markers appear in network games of type n
    uint8_t unused_16[12];
    int16_t instance_count; // run time
    int16_t definition;     // run time; NONE: not resolved
};
static_assert(sizeof(marker_palette_entry) == 32 && offsetof(marker_palette_entry, definition) == 30);

struct marker_data {
    uint32_t flags; // meant for the type's module
    int16_t type;
    int16_t palette_index; // among the entries of its type
    uint16_t identifier;   // unique within its type; 0 in the file: assigned from 1000
    int16_t minimum_difficulty;
    world_point3d location; // from here as object_location
    world_vector3d velocity;
    int16_t height_above_ground;
    angle facing;
    angle elevation;
    int16_t user_data[8];
    uint8_t unused_52[8];
    int16_t instance; // run time: index of what was created; NONE
    uint16_t instance_identifier;
};
static_assert(sizeof(marker_data) == 64 && offsetof(marker_data, location) == 12 && offsetof(marker_data, user_data) == 36 &&
    offsetof(marker_data, instance) == 60);

void initialize_markers();
void reset_map_markers(); // before placement
void assign_marker_identifiers();
void place_map_markers();
int16_t create_marker_instance(marker_data *marker); // NONE: nothing made
void delete_marker_instance(marker_data *marker);

// The loaded map's markers. NONE matches everything.
struct marker_iterator {
    int16_t type, palette_index, instance;
    int32_t index; // of the last match
    int32_t next;
};
void initialize_marker_iterator(marker_iterator *iterator, int16_t type, int16_t palette_index, int16_t instance);
marker_data *marker_iterator_next(marker_iterator *iterator); // null at the end

struct marker_palette_iterator {
    int16_t type;
    tag definition_tag;
    int32_t index;
    int16_t index_in_type;
    int32_t next;
};
void initialize_marker_palette_iterator(marker_palette_iterator *iterator, int16_t type, tag definition_tag);
marker_palette_entry *marker_palette_iterator_next(marker_palette_iterator *iterator);

bool palette_entry_takes_part(const marker_palette_entry &entry); // network games leave out what is not for their type
marker_palette_entry *get_marker_palette_entry(int16_t type, int16_t index); // the index-th of its type; null
marker_data *find_marker(int16_t type, uint16_t identifier);                 // the first; null
marker_data *find_marker_by_instance(int16_t type, int16_t instance);
std::span<marker_data> get_marker_list();
int16_t count_markers_of_type(int16_t type);
int16_t count_palette_entries_of_type(int16_t type);
tag get_marker_type_group(int16_t type); // no_tag: none
const char *get_marker_type_name(int16_t type);

// For the map file.
void byte_swap_markers_from_file(marker_data *markers, int32_t count);
void byte_swap_markers_to_file(marker_data *markers, int32_t count);
void byte_swap_marker_palette(marker_palette_entry *palette, int32_t count);
void sort_markers_by_type(marker_data *markers, int32_t count); // highest type first

} // namespace vask
