// Cuts triangles at the edges of the view, for the hardware back ends.
#pragma once

#include "render/view.h"

namespace vask {

// New corners lie in the record itself, so it can't be copied.
struct clipped_polygon {
    static constexpr int32_t maximum_corners = 7;
    clipped_polygon() = default;
    clipped_polygon(const clipped_polygon &) = delete;

    vertex_entry corners[maximum_corners];
    view_vertex new_vertices[8]; // two an edge
};

// The number of corners, in the triangle's own winding; 0 when nothing is left. Rounding may leave a
// corner a pixel outside.
int32_t clip_polygon_to_screen(const view_data &view, const render_item &triangle, clipped_polygon &polygon);

} // namespace vask
