// The mesh cells that can be seen in a frame.
#pragma once

#include <cstdint>

namespace vask {

struct view_vertex;

struct cell_span { int16_t first, end; }; // end is the first column that can't be seen

struct visible_cell_rows {
    int16_t origin_x, origin_y; // of the window of 64 x 64 cells that the frame looks at
    int16_t first_row, end_row;
    int16_t smallest_first_column;
    cell_span *spans;       // one a row, from the first row on
    view_vertex **vertices; // of the window's cells, row by row; null: none was made
};

} // namespace vask
