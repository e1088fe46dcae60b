// Burning ground: it hurts, spreads, drives units away, and burns out once a map.
#pragma once

#include <cstdint>

namespace vask {

void initialize_fire();
void initialize_fire_for_new_map();
void dispose_fire();
void update_fire(); // once a tick

void try_ignite_cell(int16_t owner_unit_type, int16_t owner, uint16_t owner_identifier, int16_t cell_x, int16_t cell_y);
void extinguish_fire_cell(int16_t cell_x, int16_t cell_y);
bool fire_at_cell(int16_t cell_x, int16_t cell_y); // burns now

} // namespace vask
