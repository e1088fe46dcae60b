// Squares of cells that units search: round a point, or mostly ahead of it.
//
// A square never leaves the map: it is moved inside, and cut to the map's size first when it is larger.
#pragma once

#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

// The offsets say which part of the side, of 65536, lies below the point's cell.
inline cell_rectangle place_cell_square(int32_t world_x, int32_t world_y, int32_t side, int32_t offset_x, int32_t offset_y)
{
    const int32_t columns = std::min(side, loaded_mesh.columns), rows = std::min(side, loaded_mesh.rows);
    const int32_t x = std::clamp(world_x / world_one - offset_x * side / 65536, 0, loaded_mesh.columns - columns);
    const int32_t y = std::clamp(world_y / world_one - offset_y * side / 65536, 0, loaded_mesh.rows - rows);
    return {x, y, x + columns, y + rows};
}

inline cell_rectangle get_cell_square_around(int32_t world_x, int32_t world_y, int32_t side)
{
    return place_cell_square(world_x, world_y, side, 32768, 32768);
}

// Three quarters of the side lie in the direction of the facing.
inline cell_rectangle get_cell_square_ahead(int32_t world_x, int32_t world_y, int32_t side, angle facing)
{
    const angle turned = static_cast<angle>(facing + quarter_circle / 2);
    const int32_t slide = (turned & 16383) * 2 + 16384;
    switch (turned >> 14) {
    case 0: return place_cell_square(world_x, world_y, side, 16384, 65536 - slide);
    case 1: return place_cell_square(world_x, world_y, side, slide, 16384);
    case 2: return place_cell_square(world_x, world_y, side, 49152, slide);
    default: return place_cell_square(world_x, world_y, side, 65536 - slide, 49152);
    }
}

} // namespace vask
