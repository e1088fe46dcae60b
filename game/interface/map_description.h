// The pages that tell what the map is about, each shown over the view for a while.
#pragma once

#include <cstdint>

namespace vask {

constexpr int32_t map_description_fading_ticks = 15;

void initialize_map_description_for_new_map();
void dispose_map_description_for_map();

void set_map_description_page(int16_t page);
void keep_map_description(int32_t ticks); // so much longer: a dialog lies over it
void show_map_description(bool is_shown); // to hide it, it is faded out
int16_t get_map_description_page();
bool map_description_is_shown();
int32_t get_map_description_ticks_left(); // until it is hidden
const char *get_map_description_text();   // of a network game: its rules

bool map_description_changed();
void set_map_description_changed(bool has_changed);

} // namespace vask
