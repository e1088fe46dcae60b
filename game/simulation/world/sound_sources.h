// Sound sources: the places of a map that an ambient sound comes from, one for each marker of theirs.
//
// Scripts use their locations, so they exist on every machine, with a sound device or without. Their
// volumes go by real time and are only for the ear.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

struct marker_data;
struct marker_palette_entry;

constexpr uint32_t sound_marker_starts_silent = 0x1;

struct sound_source {
    uint16_t identifier; // its marker's
    int16_t ambient_sound;
    int16_t volume, target_volume; // 0 to 256
    bool is_fading;
    int16_t fade_ticks;
    uint32_t fade_start;
    int32_t marker; // in the map's list
};
extern data_array_of<sound_source> sound_sources;

void initialize_sound_sources();
void initialize_sound_sources_for_new_map();
void dispose_sound_sources();

void prepare_sound_source_palette_entry(marker_palette_entry *entry);
int16_t create_sound_source(marker_data *marker); // NONE: it has no sound, or there is no room

void fade_sound_source_volume(uint16_t identifier, int16_t target_volume, int16_t ticks);
int32_t update_sound_source_volume(sound_source &source); // as it is now; ends a fade that is over

void get_sound_source_location(uint16_t identifier, world_point3d &location); // zero when there is none
const world_point3d &get_sound_source_location(const sound_source &source);

} // namespace vask
