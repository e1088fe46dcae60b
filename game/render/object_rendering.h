// Draws the world's objects: sprites, cut at the water and mirrored in it, with shadows, selection
// boxes and health bars.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

#include <cstdint>

namespace vask {

struct object_location;

void render_visible_objects(const view_data &view, const visible_cell_rows &rows);

// The marks where the player's orders point. They are shown for 8 ticks after they were stamped.
void reset_command_markers();
void add_command_marker(const object_location &location, int16_t collection, int16_t sequence);
void show_command_markers(); // stamps them
void drop_unstamped_command_markers();

} // namespace vask
