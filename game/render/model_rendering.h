// Draws geometries: the buildings, walls and bridges of the map, and objects that are solid bodies.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"
#include "simulation/world/geometry_definitions.h"

#include <cstdint>

namespace vask {

void render_visible_models(const view_data &view, const visible_cell_rows &rows);
void render_model(
    const view_data &view, const visible_cell_rows &rows, int16_t model, int16_t permutation, uint16_t transparency);

// What a material shows in a frame.
struct material_texture {
    int16_t collection = -1, shading_table = -1, bitmap = -1; // -1: its triangles aren't drawn
};

struct placed_geometry {
    int16_t geometry;
    world_point3d location;
    model_matrix matrix, inverse;
    material_texture textures[maximum_geometry_materials];
    int16_t model = -1; // for the mouse; -1: none
};
void render_geometry(const view_data &view, const visible_cell_rows &rows, const placed_geometry &placed, bool is_reflected,
    uint16_t transparency);

// A body with its geometry's own colouring.
void render_object_geometry(const view_data &view, const visible_cell_rows &rows, int16_t geometry,
    const world_point3d &location, angle facing, angle elevation, bool is_reflected);

} // namespace vask
