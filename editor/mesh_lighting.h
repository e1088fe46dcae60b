// How a map's height field is shaded: the 'meli' tag, which only map makers' tools read.
#pragma once

#include "cseries/byte_swapping.h"
#include "cseries/world_math.h"

#include <array>
#include <cstddef>
#include <span>

namespace vask::editor {

struct mesh_lighting_definition {
    fixed light_i, light_j, light_k; // the way that the light travels
    fixed ambient_intensity;
    fixed maximum_diffuse_intensity;
    fixed model_diffuse_intensity;
    fixed maximum_total_intensity;
    int16_t maximum_shadow_distance; // steps of the march
    int16_t filter_width;
    float gaussian_width;
    uint8_t unused_36[28];
};
static_assert(sizeof(mesh_lighting_definition) == 64 && offsetof(mesh_lighting_definition, gaussian_width) == 32);

extern const registered_byte_swap_definition mesh_lighting_byte_order;
const mesh_lighting_definition &get_mesh_lighting_default();
uint32_t mesh_lighting_user_data(const void *definition);

struct cell_normal { // 16384 long
    int16_t x, y, z;
};

// The cell offsets that a shadow can come from: top, left, bottom, right.
std::array<int16_t, 4> get_shadow_reach(const mesh_lighting_definition &lighting);

// Light values: 32768 where the light grazes the cell, more where it faces the light.
int32_t shade_cell(const mesh_lighting_definition &lighting, const cell_normal &normal);
int32_t shade_cell_with_shadow(const mesh_lighting_definition &lighting, int32_t cells_per_row,
    std::span<const int16_t> heights, std::span<const cell_normal> normals, int32_t cell);

} // namespace vask::editor
