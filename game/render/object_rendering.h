// Draws the world's objects: sprites, cut at the water and mirrored in it, with shadows, selection
// boxes and health bars.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

#include <cstdint>

namespace vask {

struct object_location;

void render_visible_objects(const view_data &view, const visible_cell_rows &rows);

// Boxes around objects: whom the player has selected, just gave an order about, points at.
enum object_highlight : uint8_t {
    highlight_selected = 0x1,
    highlight_targeted = 0x2,
    highlight_under_cursor = 0x4,
    all_highlights = 0x7,
};
void set_object_highlight(int16_t object, uint8_t highlights, bool is_on); // NONE: nothing
bool object_is_highlighted(int16_t object, object_highlight highlight);
void reset_object_highlights();

// The marks where the player's orders point. They are shown for 8 ticks after they were stamped.
void reset_command_markers();
void add_command_marker(const object_location &location, int16_t collection, int16_t sequence);
void show_command_markers(); // stamps them
void drop_unstamped_command_markers();

} // namespace vask
