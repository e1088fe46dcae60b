#include "images/pixel_blending.h"
#include "render/texel_drawing.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

template <class texel> texel read_texel(const uint8_t *texels, ptrdiff_t index)
{
    texel value;
    std::memcpy(&value, texels + index * static_cast<ptrdiff_t>(sizeof(texel)), sizeof(texel));
    return value;
}

// next_texel gives the texel of one pixel after the other.
template <bool has_holes, class texel_source>
inline void paint_run(
    const bitmap &destination, int32_t x, int32_t y, int32_t count, const texel_paint &paint, texel_source next_texel)
{
    constexpr bool has_levels = sizeof(next_texel()) == 2;
    const uint16_t *const shading = paint.shading, level = paint.level, added_level = paint.added_level;
    uint16_t *pixels = get_pixels(destination, y);
    if (!has_levels && paint.is_opaque) {
#pragma GCC unroll 4
        for (int32_t i = x; i < x + count; ++i)
            if (const uint16_t index = next_texel(); index || !has_holes)
                pixels[i] = shading[index];
        return;
    }
    constexpr int32_t longest_part = 128;
    uint16_t colors[longest_part + blended_group_size], levels[longest_part + blended_group_size];
    for (const int32_t end = x + count; x < end; x += longest_part) {
        const int32_t part = std::min(end - x, longest_part);
#pragma GCC unroll 4
        for (int32_t i = 0; i < part; ++i) {
            const uint16_t texel = next_texel();
            colors[i] = shading[texel & 255];
            if constexpr (has_levels)
                levels[i] = static_cast<uint16_t>(
                    std::min(added_level + std::max<int32_t>(level, texel >> 8 & 15), transparency_levels - 1));
            else
                levels[i] = texel || !has_holes ? level : level_of_holes;
        }
        // Holes fill the last group.
        std::fill_n(colors + part, blended_group_size, 0);
        std::fill_n(levels + part, blended_group_size, level_of_holes);
        const int32_t whole_groups = (part + blended_group_size - 1) & -blended_group_size;
        blend_run_by_levels(
            pixels + x, colors, levels, std::min(whole_groups, destination.width - x), destination.pixel_format, paint.table);
    }
}

template <class texel>
void draw_texture(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint)
{
    const uint8_t *const texels = texture.pixels;
    const int32_t log2_width = log2_floor(texture.width), log2_height = log2_floor(texture.height);
    // Coordinates count the texels of the whole texture in their upper 32 bits.
    const uint64_t u_bits = static_cast<uint64_t>(texture.width - 1) << 32,
                   v_bits = static_cast<uint64_t>(texture.height - 1) << 32 << log2_width;
    for (const triangle_rows &rows = scan.rows; scan.find_next_rows();)
        for (int32_t row = 0; row < rows.count; ++row) {
            uint64_t u = uint64_t{rows.u[row]} << log2_width, v = uint64_t{rows.v[row]} << log2_height << log2_width;
            const uint64_t u_step = uint64_t{rows.u_steps[row]} << log2_width,
                           v_step = uint64_t{rows.v_steps[row]} << log2_height << log2_width;
            paint_run<true>(destination, rows.first_x[row], rows.first_y + row, rows.widths[row], paint, [=]() mutable {
                const uint64_t index = ((u & u_bits) | (v & v_bits)) >> 32;
                u += u_step;
                v += v_step;
                return read_texel<texel>(texels, static_cast<ptrdiff_t>(index));
            });
        }
}

// Where a sprite's columns fall on the screen.
struct {
    std::vector<int16_t> sources; // of each drawn screen column
    // For each source column in drawing order, and one behind: the first that shows it or a later one.
    std::vector<int16_t> first_columns;
} column_map;

void map_columns(const stretched_sprite &sprite)
{
    const int32_t width = sprite.image.width;
    const bool is_mirrored = sprite.columns.step < 0;
    column_map.sources.resize(static_cast<size_t>(sprite.columns.end - sprite.columns.first));
    column_map.first_columns.resize(static_cast<size_t>(width) + 1);
    int32_t next = 0;
    for (int32_t x = sprite.columns.first; x < sprite.columns.end; ++x) {
        const int32_t source = sprite.columns.get_source(x);
        column_map.sources[static_cast<size_t>(x - sprite.columns.first)] = static_cast<int16_t>(source);
        while (next <= (is_mirrored ? width - 1 - source : source))
            column_map.first_columns[static_cast<size_t>(next++)] = static_cast<int16_t>(x);
    }
    std::fill(
        column_map.first_columns.begin() + next, column_map.first_columns.end(), static_cast<int16_t>(sprite.columns.end));
}

template <class texel> void draw_sprite(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint)
{
    map_columns(sprite);
    const int32_t width = sprite.image.width;
    const bool is_mirrored = sprite.columns.step < 0;
    for (int32_t y = sprite.rows.first; y < sprite.rows.end; ++y)
        for (span_reader spans(get_bitmap_row(sprite.image, sprite.rows.get_source(y))); spans.has_more();) {
            encoded_span span;
            const uint8_t *texels = spans.read(span, sizeof(texel));
            // In drawing order the columns of a mirrored sprite run backwards.
            const int32_t x = column_map.first_columns[static_cast<size_t>(is_mirrored ? width - span.end : span.first)];
            const int32_t end = column_map.first_columns[static_cast<size_t>(is_mirrored ? width - span.first : span.end)];
            const int16_t *columns = column_map.sources.data() + (x - sprite.columns.first);
            const ptrdiff_t first = span.first;
            paint_run<false>(
                destination, x, y, end - x, paint, [=]() mutable { return read_texel<texel>(texels, *columns++ - first); });
        }
}

} // namespace

void draw_texture_plainly(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint)
{
    (texture.pixel_shift == 0 ? draw_texture<uint8_t> : draw_texture<uint16_t>)(destination, scan, texture, paint);
}

void draw_sprite_plainly(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint)
{
    (sprite.image.pixel_shift == 0 ? draw_sprite<uint8_t> : draw_sprite<uint16_t>)(destination, sprite, paint);
}

} // namespace vask
