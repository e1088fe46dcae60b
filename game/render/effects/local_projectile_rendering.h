// Draws a group's projectiles: around its own centre, or where a mirror group shows it.
#pragma once

#include "cseries/world_math.h"
#include "render/view.h"
#include "simulation/world/visible_cells.h"

namespace vask {

struct local_projectile_group;

void render_local_projectile_group(const view_data &view, const visible_cell_rows &rows, const local_projectile_group &group,
    const world_point3d &center, uint16_t opacity);

} // namespace vask
