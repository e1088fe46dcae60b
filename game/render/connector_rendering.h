// Draws what is strung between posts, as textured ribbons.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

namespace vask {

void render_connectors(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
