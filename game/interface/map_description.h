// The pages that tell what the map is about, shown in the status bar for a while.
#pragma once

#include <cstdint>

namespace vask {

void initialize_map_description_for_new_map();
void dispose_map_description_for_map();

void set_map_description_page(int16_t page);
void turn_map_description_page(bool forward);
void show_map_description(bool is_shown); // hiding takes half a second
int16_t get_map_description_page();
bool map_description_is_shown();
const char *get_map_description_text(); // of a network game: its rules

bool map_description_has_changed();
void set_map_description_changed(bool has_changed);

} // namespace vask
