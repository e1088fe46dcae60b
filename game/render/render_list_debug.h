// Draws the last frame's triangles over the picture, as lines.
#pragma once

#include <cstdint>

namespace vask {

struct bitmap;

enum wireframe_mode : int16_t {
    wireframe_everything,
    wireframe_landscape_grid, // two edges a triangle
    wireframe_submesh_edges,
    wireframe_terrain_types, // all but grass is filled
    wireframe_landscape,
    wireframe_models,
    wireframe_nothing, // and 7
};

// Items with any of the flags are left out, and so are culled ones and reflections.
void draw_render_list_wireframe(bitmap &destination, uint32_t excluded_flags, int16_t mode);

} // namespace vask
