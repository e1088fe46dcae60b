// The ground's texture in a frame: colours and shadows of the visible cells, side by side.
//
// A map of 512 x 512 texels, 8 a cell, begins at the view's first column and row. It is made of the
// submeshes' own textures in each frame, and then darkened and lightened under the frame's units.
//
// Today's programs don't call volatile_maps_rebuilt.
#pragma once

#include "render/view.h"
#include "render/visible_cells.h"

#include <cstdint>

namespace vask {

constexpr int32_t volatile_map_size = 512;

// A texel: 5 bits of light above the colour's index, which is also its place in the shading.
const uint16_t *get_volatile_texels();        // texels up to 513 before and behind the map may be read
const uint16_t *get_volatile_texel_shading(); // a screen pixel for each texel; null: no map

void refresh_volatile_maps(const view_data &view, const visible_cell_rows &rows);

enum splat_mode { splats_darken, splats_lighten };
void stamp_splats_into_shadow_map(const shadow_splats &splats, splat_mode mode);
void pack_volatile_texels(const visible_cell_rows &rows); // last

void invalidate_volatile_maps(); // the ground's colours have changed
bool volatile_maps_rebuilt();    // they differ from the last frame's

// For hardware: 6 x 6 cells and a border, as screen pixels.
void fill_hardware_landscape_tile(uint16_t tile, uint16_t (&texels)[64 * 64]);

} // namespace vask
