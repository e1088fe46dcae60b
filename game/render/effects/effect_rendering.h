// Draws the simulation's effects into the scene that is being collected.
#pragma once

#include "cseries/world_math.h"
#include "render/view.h"
#include "render/visible_cells.h"

namespace vask {

struct local_projectile_group;

// What rises from the media: bubbles, steam.
void initialize_media_surface_effects(int16_t media); // once the map is loaded
void update_media_surface_effects(int16_t elapsed_ticks, const visible_cell_rows &rows);

void render_lightning(const view_data &view, const visible_cell_rows &rows);
void render_mesh_effects(const view_data &view, const visible_cell_rows &rows);
void render_local_projectiles(const view_data &view, const visible_cell_rows &rows); // advances them too
void render_mirror_groups(const view_data &view, const visible_cell_rows &rows);

// Around the group's own centre, or where a mirror group shows it.
void render_local_projectile_group(const view_data &view, const visible_cell_rows &rows, const local_projectile_group &group,
    const world_point3d &center, uint16_t opacity);

} // namespace vask
