// The landscape's own pictures, and what leaves its traces on them: stains, blood, footprints, moving gates.
//
// Each submesh has a picture of colours and one of shadows: 256 x 256 texels, 8 a cell, 64 world units each.
// The simulation says where the traces go, through its presentation.h.
//
// Today's programs don't call get_landscape_shading_table, get_landscape_texel and
// get_landscape_shadow_texel.
#pragma once

#include "render/visible_cells.h"
#include "simulation/world/mesh.h"

#include <cstdint>

namespace vask {

constexpr int32_t texels_per_cell = 8, submesh_texels = submesh_cells * texels_per_cell;

uint8_t *get_landscape_texture(int32_t submesh);
uint8_t *get_landscape_shadow_map(int32_t submesh);
const void *get_landscape_shading_table();
const uint8_t *get_landscape_blend_table();        // null: none
uint8_t get_landscape_texel(int32_t x, int32_t y); // in texels of the whole map
uint8_t get_landscape_shadow_texel(int32_t x, int32_t y);
uint8_t *find_landscape_shadow_texel(int32_t x, int32_t y); // null beside the map

void render_model_animation_shadows(const visible_cell_rows &rows); // of those in sight, once a frame

} // namespace vask
