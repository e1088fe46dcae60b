// What the local player's side sees of the map.
//
// It differs between machines and never influences the simulation. Two bits a cell: 0 unseen, 1 at
// the edge of sight, 3 fully seen.
//
// Today's programs don't call visibility_centre_known.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>

namespace vask {

enum visibility_kind : int16_t { visibility_nearsighted, visibility_farsighted, visibility_submerged };

void initialize_visibility();
void initialize_visibility_for_new_map();
void dispose_visibility();

void stamp_visibility(int16_t kind, int16_t cell_x, int16_t cell_y);
void swap_visibility_buffers();
void get_visibility_centre(uint32_t *centre); // x in the low half, y in the high
bool visibility_centre_known();
int64_t get_squared_distance_to_lookout(const world_point2d &from); // the nearest of those who see

// Before a map has visibility, everything is seen.
int32_t get_cell_visibility(int32_t cell_x, int32_t cell_y);
int32_t get_permanent_cell_visibility(int32_t cell_x, int32_t cell_y);

} // namespace vask
