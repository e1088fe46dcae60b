// What follows the mouse over the view: the box that selects units, and the arrow that says which way
// ordered units will face.
#pragma once

#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstdint>

namespace vask {

struct view_data;

void initialize_drag_display(); // at start-up, after the renderer
void draw_facing_arrow(const view_data &view, const world_point3d &start, angle facing);

// The box as up to five rectangles: a frame, and where it is asked for a dark inside; solid when it is
// too thin for a frame.
struct box_part {
    rectangle area;
    bool is_inside;
};
int32_t split_selection_box(
    const rectangle &box, int16_t view_width, int16_t view_height, int16_t border, bool has_inside, box_part (&parts)[5]);

} // namespace vask
