// The terrain of a frame: which cells can be seen, and their triangles.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

namespace vask {

// On hardware the ground is drawn from tiles of so many cells each way. Their numbers wrap around at 256.
constexpr int32_t hardware_tile_cells = 6;

// Good until the next frame.
const visible_cell_rows &build_visible_cell_rows(const view_data &view);
void build_landscape_triangles(const view_data &view, const visible_cell_rows &rows);

// Triangles are made for blocks of 2 x 2 cells. These are the columns drawn of the block that the row
// belongs to, both even; empty when there are none.
cell_span get_visible_block_columns(const visible_cell_rows &rows, int32_t row);

// How far the media's waves move its surface at a vertex.
world_vector3d get_media_wave(const view_data &view, int32_t cell_x, int32_t cell_y);

} // namespace vask
