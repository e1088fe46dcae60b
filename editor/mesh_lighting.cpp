#include "editor/mesh_lighting.h"

#include <algorithm>

namespace vask::editor {

namespace {

constexpr int16_t mesh_lighting_codes[] = {
    _begin_bs_array, 1, _begin_bs_array, 7, _4byte, _end_bs_array, _2byte, _2byte, _4byte, 28, _end_bs_array};

constexpr int32_t grazing_light = 32768;

} // namespace

const registered_byte_swap_definition mesh_lighting_byte_order(
    "mesh lighting", sizeof(mesh_lighting_definition), mesh_lighting_codes);

const mesh_lighting_definition &get_mesh_lighting_default()
{
    static constexpr mesh_lighting_definition lighting = {.light_i = 65536,
        .light_j = 65536,
        .light_k = -39321,
        .ambient_intensity = 6553,
        .maximum_diffuse_intensity = 65536,
        .model_diffuse_intensity = 19660,
        .maximum_total_intensity = 62259,
        .maximum_shadow_distance = 64,
        .filter_width = 3,
        .gaussian_width = 2};
    return lighting;
}

uint32_t mesh_lighting_user_data(const void *) { return 0xFFFFFFFF; }

std::array<int16_t, 4> get_shadow_reach(const mesh_lighting_definition &lighting)
{
    const auto reach = [&](int64_t light) {
        return static_cast<int16_t>(
            std::clamp<int64_t>(-((lighting.maximum_shadow_distance + 2) * light >> 16), INT16_MIN, INT16_MAX));
    };
    const int16_t x = reach(lighting.light_i), y = reach(lighting.light_j), none = 0;
    return {std::min(y, none), std::min(x, none), std::max(y, none), std::max(x, none)};
}

int32_t shade_cell(const mesh_lighting_definition &lighting, const cell_normal &normal)
{
    const auto coarse = [](fixed light) -> int64_t { return light & ~0xFF; };
    const int64_t along =
        coarse(lighting.light_i) * normal.x + coarse(lighting.light_j) * normal.y + coarse(lighting.light_k) * normal.z;
    return static_cast<int32_t>(std::clamp<int64_t>((65536 - along / 16384) / 2, INT32_MIN, INT32_MAX));
}

int32_t shade_cell_with_shadow(const mesh_lighting_definition &lighting, int32_t cells_per_row,
    std::span<const int16_t> heights, std::span<const cell_normal> normals, int32_t cell)
{
    const int32_t light = shade_cell(lighting, normals[cell]);
    if (light <= grazing_light)
        return light;
    int64_t x = 0, y = 0, height = int64_t{heights[cell]} * 65536;
    for (int32_t step = 0; step < lighting.maximum_shadow_distance; ++step) {
        x -= lighting.light_i;
        y -= lighting.light_j;
        height -= int64_t{64} * lighting.light_k;
        const int64_t column = cell % cells_per_row + (x >> 16), other = cell + (x >> 16) + (y >> 16) * cells_per_row;
        if (column < 0 || column >= cells_per_row || other < 0 || other >= std::ssize(heights))
            break;
        if (heights[other] > height >> 16)
            return shade_cell(lighting, normals[other]);
    }
    return light;
}

} // namespace vask::editor
