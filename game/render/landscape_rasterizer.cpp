// The ground. Two pixels share a sample. Pairs start at even columns, so that they stay where they are
// from row to row.
//
// Rows are short and of every length. So the samples of many rows are placed first, in whole groups, and
// then looked up in one long loop that has no end of a row to guess.

#include "images/processor.h"
#include "render/landscape_texels.h"
#include "render/rasterizers.h"
#include "render/triangle_rows.h"
#include "render/volatile_maps.h"
#include "simulation/world/mesh.h"

#include <cstring>

namespace vask {

namespace {

constexpr int cell_bits = 6; // 64 cells are a repeat
constexpr int32_t widest_row = 1024, sample_group_size = 16;
constexpr int32_t maximum_samples = triangle_rows::maximum * widest_row / 2 + sample_group_size;

struct alignas(64) {
    int32_t texels[maximum_samples], neighbours[maximum_samples];
    int32_t places[maximum_samples]; // of their pairs: bytes from the bitmap's first pixel
} samples;

inline int32_t get_texel_index(uint32_t u, uint32_t v) { return static_cast<int32_t>((v >> 14 & 0x3FE00) | u >> 23); }

// Where in its texel a sample lies decides which neighbour it is blended with, in colour and in light.
constexpr int neighbour_columns[16] = {-1, 0, 1, 0, -1, 0, 0, 1, -1, 0, 0, 1, 0, -1, 0, 1};
constexpr int neighbour_rows[16] = {0, -1, -1, -1, -1, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 0};

// In two bits each, such a table is read with a shift, which vectors can do.
constexpr uint32_t pack_steps(const int (&steps)[16])
{
    uint32_t packed = 0;
    for (int i = 0; i < 16; ++i)
        packed |= static_cast<uint32_t>(steps[i] + 1) << 2 * i;
    return packed;
}

inline int32_t get_way_to_neighbour(uint32_t u, uint32_t v)
{
    constexpr uint32_t columns = pack_steps(neighbour_columns), rows = pack_steps(neighbour_rows);
    const uint32_t shift = (u >> 20 & 6) | (v >> 18 & 24);
    return static_cast<int32_t>((rows >> shift & 3) * volatile_map_size + (columns >> shift & 3)) - volatile_map_size - 1;
}

// Answers how many samples the rows' whole pairs have.
FOR_ANY_VECTORS int32_t place_samples(const triangle_rows &rows, int32_t bytes_per_row)
{
    int32_t count = 0;
    for (int32_t row = 0; row < rows.count; ++row) {
        const int32_t lone = rows.first_x[row] & 1, pairs = std::max(rows.widths[row] - lone, 0) >> 1;
        const uint32_t u_step = 2 * rows.u_steps[row], v_step = 2 * rows.v_steps[row];
        const uint32_t first_u = rows.u[row] + static_cast<uint32_t>(lone) * rows.u_steps[row];
        const uint32_t first_v = rows.v[row] + static_cast<uint32_t>(lone) * rows.v_steps[row];
        const int32_t first_place = (rows.first_y + row) * bytes_per_row + 2 * (rows.first_x[row] + lone);
        int32_t first = 0;
        do {
            int32_t *__restrict texels = samples.texels + count + first,
                                *__restrict neighbours = samples.neighbours + count + first;
            int32_t *__restrict places = samples.places + count + first;
#pragma GCC ivdep
#pragma GCC unroll 1
            for (int32_t i = 0; i < sample_group_size; ++i) {
                const uint32_t pair = static_cast<uint32_t>(first + i), u = first_u + pair * u_step,
                               v = first_v + pair * v_step;
                texels[i] = get_texel_index(u, v);
                neighbours[i] = get_texel_index(u, v) + get_way_to_neighbour(u, v);
                places[i] = first_place + 4 * (first + i);
            }
            first += sample_group_size;
        } while (first < pairs);
        count += pairs;
    }
    return count;
}

struct land_colors {
    const uint16_t *texels, *shading;
    const uint8_t *blending; // null: samples are not filtered
};

template <bool is_filtered> void draw_pairs(uint8_t *pixels, int32_t count, land_colors colors)
{
#pragma GCC unroll 4
    for (int32_t i = 0; i < count; ++i) {
        uint32_t texel = colors.texels[samples.texels[i]];
        if constexpr (is_filtered) {
            constexpr uint32_t light = 0xFF00;
            const uint32_t neighbour = colors.texels[samples.neighbours[i]];
            texel = (((texel & light) + neighbour) >> 1 & light) | colors.blending[(neighbour & 255) << 8 | (texel & 255)];
        }
        const uint32_t pair = colors.shading[texel] * 0x10001u;
        std::memcpy(pixels + samples.places[i], &pair, sizeof(pair));
    }
}

// A first pixel that no pair will cover gets a plain sample.
void draw_first_pixels(const bitmap &destination, const triangle_rows &rows, const land_colors &colors)
{
    for (int32_t row = 0; row < rows.count; ++row)
        if (rows.widths[row] > 0)
            get_pixels(destination, rows.first_y + row)[rows.first_x[row]] =
                colors.shading[colors.texels[get_texel_index(rows.u[row], rows.v[row])]];
}

// A last pixel that no pair has covered repeats the one before it.
void draw_last_pixels(const bitmap &destination, const triangle_rows &rows)
{
    for (int32_t row = 0; row < rows.count; ++row)
        if (rows.widths[row] > 1) {
            const int32_t end = rows.first_x[row] + rows.widths[row];
            uint16_t *last = get_pixels(destination, rows.first_y + row) + end - 1;
            *last = last[-(end & 1)];
        }
}

} // namespace

void rasterize_landscape_triangle(bitmap &destination, const render_item &item)
{
    const uint8_t *blending = item.flags & render_item_is_filtered ? get_landscape_blend_table() : nullptr;
    const land_colors colors = {get_volatile_texels(), get_volatile_texel_shading(), blending};
    if (!colors.shading)
        return;
    for (triangle_scan scan(destination, item, cell_bits, widest_row); scan.find_next_rows();) {
        const int32_t count = place_samples(scan.rows, destination.bytes_per_row);
        draw_first_pixels(destination, scan.rows, colors);
        (blending ? draw_pairs<true> : draw_pairs<false>)(destination.pixels, count, colors);
        draw_last_pixels(destination, scan.rows);
    }
}

} // namespace vask
