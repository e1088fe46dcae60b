// The mesh cells that can be seen in a frame.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>

namespace vask {

struct view_vertex;

constexpr int32_t visible_window_cells = 64;

struct cell_span {
    int16_t first, end;
}; // end is the first column that can't be seen

struct visible_cell_rows {
    int16_t origin_x, origin_y; // of the window of 64 x 64 cells that the frame looks at
    int16_t first_row, end_row;
    int16_t smallest_first_column;
    cell_span *spans;       // one a row, from the first row on
    view_vertex **vertices; // of the window's cells, row by row; null: none was made
};

inline bool cell_in_visible_region(int32_t x, int32_t y, const visible_cell_rows &rows)
{
    if (y < rows.first_row || y >= rows.end_row)
        return false;
    const cell_span &span = rows.spans[y - rows.first_row];
    return x >= span.first && x < span.end;
}
inline bool point_in_visible_region(const world_point2d &point, const visible_cell_rows &rows)
{
    return cell_in_visible_region(point.x >> world_one_bits, point.y >> world_one_bits, rows);
}

} // namespace vask
