#include "render/rasterizers.h"

#include "images/collections.h"
#include "images/drawing.h"
#include "images/pixel_blending.h"
#include "render/view.h"
#include "render/volatile_maps.h"
#include "world/mesh.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace vask {

namespace {

// Texture coordinates are 32-bit parts of a repeat: they wrap by themselves.
struct texture_position { uint32_t u, v; };

struct texture_row { texture_position start, step; };

// A texture lies in perspective: where each row of pixels starts and ends it is exact, between them even.
// So the ground keeps still under what stands on it.
struct screen_triangle {
    struct corner { int32_t x, y; };

    screen_triangle(const render_item &item, int coordinate_bits)
        : origin_texture{static_cast<uint32_t>(item.corners[0].u) << (32 - coordinate_bits), static_cast<uint32_t>(item.corners[0].v) << (32 - coordinate_bits)}
    {
        const auto scale = static_cast<float>(int64_t{1} << (32 - coordinate_bits - spare_bits));
        four_floats values[3];
        for (int i = 0; i < 3; ++i) {
            const vertex_entry &entry = item.corners[i];
            corners[i] = {entry.vertex->screen_x, entry.vertex->screen_y};
            const float near = 1 / static_cast<float>(std::max(-entry.vertex->position.z, 1));
            values[i] = four_floats{1, static_cast<float>(entry.u - item.corners[0].u) * scale, static_cast<float>(entry.v - item.corners[0].v) * scale} * near;
        }
        const auto [a, b, c] = corners;
        const auto bx = static_cast<float>(b.x - a.x), by = static_cast<float>(b.y - a.y);
        const auto cx = static_cast<float>(c.x - a.x), cy = static_cast<float>(c.y - a.y);
        if (const float area = bx * cy - cx * by; area != 0) {
            const four_floats to_b = values[1] - values[0], to_c = values[2] - values[0];
            per_column = (to_b * cy - to_c * by) / area;
            per_row = (to_c * bx - to_b * cx) / area;
        }
        at_origin = values[0] - static_cast<float>(a.x) * per_column - static_cast<float>(a.y) * per_row;
        farthest = std::min({values[0][0], values[1][0], values[2][0]});
        std::sort(std::begin(corners), std::end(corners), [](const corner &p, const corner &q) { return p.y < q.y; });
    }

    texture_row get_row(int32_t y, int32_t x, int32_t end) const
    {
        const auto columns = static_cast<float>(end - x);
        const four_floats first = at_origin + static_cast<float>(x) * per_column + static_cast<float>(y) * per_row;
        const four_floats last = first + columns * per_column;
        const float first_near = std::max(first[0], farthest), last_near = std::max(last[0], farthest);
        const float inverse = 1 / (first_near * last_near * columns); // one division for all three
        const four_floats start = first * (inverse * last_near * columns);
        const four_floats step = (last * (inverse * first_near * columns) - start) * (inverse * first_near * last_near);
        const four_integers starts = __builtin_convertvector(start, four_integers) << spare_bits;
        const four_integers steps = __builtin_convertvector(step * (1 << spare_bits), four_integers);
        return {{origin_texture.u + static_cast<uint32_t>(starts[1]), origin_texture.v + static_cast<uint32_t>(starts[2])},
            {static_cast<uint32_t>(steps[1]), static_cast<uint32_t>(steps[2])}};
    }

    corner corners[3]; // from top to bottom

private:
    using four_floats = float __attribute__((vector_size(16)));
    using four_integers = int32_t __attribute__((vector_size(16)));
    static constexpr int spare_bits = 2; // a whole texture's width must fit

    texture_position origin_texture;
    float farthest;
    // These grow evenly over the screen: nearness, and by it the way from the first corner's texture coordinates.
    four_floats at_origin, per_column{}, per_row{};
};

struct triangle_edge {
    triangle_edge(const screen_triangle::corner &from, const screen_triangle::corner &to)
        : x(static_cast<uint32_t>(from.x) << 16), y(from.y)
    {
        if (to.y != from.y)
            step = static_cast<uint32_t>(int64_t{to.x - from.x} * 65536 / (to.y - from.y));
    }
    uint32_t at(int32_t row) const { return x + static_cast<uint32_t>(row - y) * step; }

    uint32_t x;
    int32_t y;
    uint32_t step = 0;
};

// Calls draw_row(y, first column, end column) for the triangle's rows on the bitmap.
template <class row_drawer>
inline void scan_triangle(const bitmap &destination, const screen_triangle &triangle, row_drawer &&draw_row)
{
    const auto &[top, middle, bottom] = triangle.corners;
    const int64_t side = int64_t{middle.x - top.x} * (bottom.y - top.y) - int64_t{bottom.x - top.x} * (middle.y - top.y);
    const triangle_edge long_edge(top, bottom);
    for (const auto &[from, to] : {std::pair{&top, &middle}, std::pair{&middle, &bottom}}) {
        const int32_t first = std::max(from->y, 0), end = std::min<int32_t>(to->y, destination.height);
        if (first >= end)
            continue;
        const triangle_edge short_edge(*from, *to);
        const triangle_edge &left_edge = side > 0 ? long_edge : short_edge, &right_edge = side > 0 ? short_edge : long_edge;
        uint32_t left = left_edge.at(first), right = right_edge.at(first);
        for (int32_t y = first; y < end; ++y, left += left_edge.step, right += right_edge.step) {
            const int32_t first_x = std::max(static_cast<int32_t>(left) >> 16, 0);
            const int32_t end_x = std::min<int32_t>(static_cast<int32_t>(right) >> 16, destination.width);
            if (first_x < end_x)
                draw_row(y, first_x, end_x);
        }
    }
}

uint16_t *get_pixels(const bitmap &destination, int32_t y) { return reinterpret_cast<uint16_t *>(get_bitmap_row(destination, y)); }

// Landscape. Two pixels share a sample. Pairs start at even columns, so that they stay where they are
// from row to row.

constexpr int cell_bits = 6; // 64 cells are a repeat

// Where in its texel a sample lies decides which neighbour it is blended with, in colour and in light.
constexpr int32_t neighbours[16] = {-1, -512, -511, -512, -513, 0, 0, 1, -1, 0, 0, 513, 512, 511, 512, 1};

inline uint32_t get_texel_index(texture_position p) { return (p.v >> 14 & 0x3FE00) | p.u >> 23; }

inline uint32_t blend_texels(uint32_t texel, uint32_t neighbour, const uint8_t *color_blending)
{
    constexpr uint32_t light = 0xFF00;
    return (((texel & light) + (neighbour & light)) >> 1 & light) | color_blending[(neighbour & 255) << 8 | (texel & 255)];
}

struct land_colors {
    const uint16_t *texels, *shading;
    const uint8_t *blending; // null: samples are not filtered

    uint16_t get_plain(texture_position p) const { return shading[texels[get_texel_index(p)]]; }
    uint16_t get_filtered(texture_position p) const
    {
        const uint16_t *texel = texels + get_texel_index(p);
        return shading[blend_texels(*texel, texel[neighbours[(p.u >> 21 & 3) | (p.v >> 19 & 12)]], blending)];
    }
};

using pair_drawer = void (*)(uint16_t *pixels, int32_t pairs, texture_position p, texture_position step, const land_colors &colors);

template <bool is_filtered>
void draw_pairs(uint16_t *pixels, int32_t pairs, texture_position p, texture_position step, const land_colors &from)
{
    const land_colors colors = from;
    for (int32_t i = 0; i < pairs; ++i) {
        const uint32_t pair = (is_filtered ? colors.get_filtered(p) : colors.get_plain(p)) * 0x10001u;
        std::memcpy(pixels + 2 * i, &pair, sizeof(pair));
        p = {p.u + step.u, p.v + step.v};
    }
}

#if defined(__x86_64__)

// Both coordinates in one register, and one instruction to pick each part of them.
template <bool is_filtered>
__attribute__((target("bmi2")))
void draw_pairs_with_bit_extraction(uint16_t *pixels, int32_t pairs, texture_position p, texture_position step, const land_colors &from)
{
    constexpr uint64_t texel_bits = 0xFF800000'FF800000, part_bits = 0x00600000'00600000;
    const land_colors colors = from;
    uint64_t both = uint64_t{p.v} << 32 | p.u;
    const uint64_t both_steps = (uint64_t{step.v} << 32) + static_cast<uint64_t>(int64_t{static_cast<int32_t>(step.u)});
    for (int32_t i = 0; i < pairs; ++i, both += both_steps) {
        const uint16_t *texel = colors.texels + _pext_u64(both, texel_bits);
        uint32_t shaded = *texel;
        if constexpr (is_filtered)
            shaded = blend_texels(shaded, texel[neighbours[_pext_u64(both, part_bits)]], colors.blending);
        const uint32_t pair = colors.shading[shaded] * 0x10001u;
        std::memcpy(pixels + 2 * i, &pair, sizeof(pair));
    }
}

const bool has_fast_bit_extraction = __builtin_cpu_supports("bmi2") && !__builtin_cpu_is("znver1") && !__builtin_cpu_is("znver2");
template <bool is_filtered>
pair_drawer choose_pair_drawer() { return has_fast_bit_extraction ? draw_pairs_with_bit_extraction<is_filtered> : draw_pairs<is_filtered>; }

#else

constexpr bool has_fast_bit_extraction = false;
template <bool is_filtered>
pair_drawer choose_pair_drawer() { return draw_pairs<is_filtered>; }

#endif

inline void draw_landscape_row(uint16_t *pixels, int32_t x, int32_t end, const texture_row &row, const land_colors &colors, pair_drawer draw)
{
    auto [p, step] = row;
    if (x & 1 || x + 1 == end) {
        pixels[x++] = colors.get_plain(p);
        p = {p.u + step.u, p.v + step.v};
    }
    const int32_t pairs = (end - x) >> 1;
    draw(pixels + x, pairs, p, {2 * step.u, 2 * step.v}, colors);
    if ((end - x) & 1)
        pixels[end - 1] = pixels[end - 2];
}

// Textures of models and effects.

int32_t get_log2(int32_t power_of_two) { return std::countr_zero(static_cast<uint32_t>(power_of_two)); }

// In 64 bits a texture one texel wide needs no case of its own.
inline size_t get_texel_index(texture_position p, int32_t log2_width, int32_t log2_height)
{
    return static_cast<size_t>((uint64_t{p.v} << log2_height >> 32) << log2_width | uint64_t{p.u} << log2_width >> 32);
}

bool is_usable_texture(const bitmap *texture)
{
    return texture && texture->pixels && !texture->is_run_length() && texture->width > 0 && texture->height > 0 &&
        std::has_single_bit(static_cast<uint32_t>(texture->width)) && std::has_single_bit(static_cast<uint32_t>(texture->height)) &&
        texture->bits_per_pixel == 8 << texture->pixel_shift && texture->pixel_shift <= 1 &&
        texture->bytes_per_row == texture->width << texture->pixel_shift;
}

// One row of a textured triangle, at most so many pixels of it. Rows are short and of every length, so
// they are read in whole groups: what is read beyond the end is not used.
constexpr int32_t row_part_size = 128, texel_group_size = 8;
struct texel_row {
    uint8_t indexes[row_part_size];
    uint16_t colors[row_part_size];
};
// What all rows of a triangle share.
struct texel_source {
    texel_source(const bitmap &texture, const uint16_t *colors)
        : texels(texture.pixels), shading(colors), log2_width(get_log2(texture.width)), log2_height(get_log2(texture.height))
    {
    }
    const uint8_t *texels;
    const uint16_t *shading;
    int32_t log2_width, log2_height;
    uint64_t texel_bits = get_texel_bits(log2_height) << 32 | get_texel_bits(log2_width);

private:
    static uint64_t get_texel_bits(int32_t log2_size) { return static_cast<uint32_t>(~uint64_t{0} << (32 - log2_size)); }
};
using texel_sampler = void (*)(texel_row &row, int32_t count, const texture_row &place, const texel_source &source);

void sample_texels(texel_row &row, int32_t count, const texture_row &place, const texel_source &source)
{
    const texel_source from = source;
    auto [p, step] = place;
    for (int32_t i = 0; i < count; ++i, p = {p.u + step.u, p.v + step.v})
        row.colors[i] = from.shading[row.indexes[i] = from.texels[get_texel_index(p, from.log2_width, from.log2_height)]];
}

#if defined(__x86_64__)

__attribute__((target("bmi2")))
void sample_texels_with_bit_extraction(texel_row &row, int32_t count, const texture_row &place, const texel_source &source)
{
    const texel_source from = source;
    const auto [p, step] = place;
    uint64_t both = uint64_t{p.v} << 32 | p.u;
    const uint64_t both_steps = (uint64_t{step.v} << 32) + static_cast<uint64_t>(int64_t{static_cast<int32_t>(step.u)});
    uint8_t *indexes = row.indexes;
    uint16_t *colors = row.colors;
    for (; count > 0; count -= texel_group_size, indexes += texel_group_size, colors += texel_group_size)
#pragma GCC unroll 8
        for (size_t i = 0; i < texel_group_size; ++i, both += both_steps)
            colors[i] = from.shading[indexes[i] = from.texels[_pext_u64(both, from.texel_bits)]];
}
const texel_sampler sample_texture_row = has_fast_bit_extraction ? sample_texels_with_bit_extraction : sample_texels;

#else

constexpr texel_sampler sample_texture_row = sample_texels;

#endif

// How the pixels of a textured triangle or of a sprite get to the screen.
struct pixel_writer {
    pixel_writer(const bitmap &destination, const render_item &item, const bitmap &source)
        : shading(static_cast<const uint16_t *>(get_collection_shading_table(item.collection, item.shading_table, item.shade_level))),
          format(destination.pixel_format)
    {
        const bool has_alpha_index = source.flags & bitmap_has_alpha_index;
        is_blended = item.transparency != 0 || item.flags & render_item_is_translucent;
        table = is_blended && item.flags & render_item_glows && !has_alpha_index ? glow_transparency : plain_transparency;
        item_level = transparency_level(item.transparency);
        base_level = has_alpha_index || !is_blended ? 0 : item_level;
    }

    // Index 0 of a texture is a hole.
    void write_texels(uint16_t *pixels, const texel_row &row, int32_t count) const
    {
        if (is_opaque())
            shade_run(pixels, row.indexes, count, shading, true);
        else
            blend_run(pixels, row.colors, count, format, table, item_level, row.indexes);
    }

    // next_index gives the colour index of one pixel after the other.
    template <class index_source>
    void write(uint16_t *pixels, int32_t count, index_source &&next_index) const
    {
        if (is_opaque()) {
            const uint16_t *const colors = shading;
#pragma GCC unroll 4
            for (int32_t i = 0; i < count; ++i)
                pixels[i] = colors[next_index()];
            return;
        }
        uint16_t source[row_part_size];
        for (int32_t x = 0; x < count; x += row_part_size) {
            const int32_t part = std::min(count - x, row_part_size);
            for (int32_t i = 0; i < part; ++i)
                source[i] = shading[next_index()];
            blend_run(pixels + x, source, part, format, table, item_level);
        }
    }

    // A colour index, and above it a level of its own.
    void write_alpha_pixel(uint16_t &pixel, uint16_t texel) const
    {
        const int32_t level = std::min(base_level + std::max(item_level, texel >> 8 & 15), transparency_levels - 1);
        const uint8_t *blend = get_transparency_level(table, level);
        const uint16_t source = shading[texel & 255];
        pixel = format == pixel_format_555 ? blend_pixel<pixel_format_555>(blend, pixel, source)
                                           : blend_pixel<pixel_format_565>(blend, pixel, source);
    }

    bool can_be_seen() const { return shading && (!is_blended || item_level < transparency_levels - 1); }
    bool is_opaque() const { return !is_blended || (item_level == 0 && table == plain_transparency); }

    const uint16_t *shading;
    int16_t format, table;
    bool is_blended;
    int32_t item_level, base_level;
};

void rasterize_textured_triangle(bitmap &destination, const render_item &item, const bitmap &texture)
{
    const pixel_writer writer(destination, item, texture);
    if (!writer.can_be_seen())
        return;
    const screen_triangle triangle(item, 16);
    if (texture.pixel_shift == 1) {
        const int32_t log2_width = get_log2(texture.width), log2_height = get_log2(texture.height);
        const auto *texels = reinterpret_cast<const uint16_t *>(texture.pixels);
        scan_triangle(destination, triangle, [&](int32_t y, int32_t x, int32_t end) {
            uint16_t *pixels = get_pixels(destination, y);
            for (auto [p, step] = triangle.get_row(y, x, end); x < end; ++x, p = {p.u + step.u, p.v + step.v})
                writer.write_alpha_pixel(pixels[x], texels[get_texel_index(p, log2_width, log2_height)]);
        });
        return;
    }
    const texel_source source(texture, writer.shading);
    texel_row row;
    scan_triangle(destination, triangle, [&](int32_t y, int32_t x, int32_t end) {
        uint16_t *pixels = get_pixels(destination, y);
        for (; x < end; x += row_part_size) {
            const int32_t count = std::min(end - x, row_part_size);
            sample_texture_row(row, count, triangle.get_row(y, x, x + count), source);
            writer.write_texels(pixels + x, row, count);
        }
    });
}

// Sprites.

// Where a sprite's columns fall on the screen.
struct column_map {
    std::vector<int16_t> sources;       // of each drawn screen column
    std::vector<int16_t> first_columns; // for each source column in drawing order, and one behind: the first that shows it or a later one
};

void map_columns(column_map &map, int32_t first, int32_t end, int32_t left, int32_t step, int32_t width, bool is_mirrored)
{
    map.sources.resize(static_cast<size_t>(end - first));
    map.first_columns.resize(static_cast<size_t>(width) + 1);
    int32_t next = 0;
    int64_t position = int64_t{first - left} * step;
    for (int32_t x = first; x < end; ++x, position += step) {
        const int32_t source = std::min(static_cast<int32_t>(position >> 16), width - 1);
        map.sources[static_cast<size_t>(x - first)] = static_cast<int16_t>(is_mirrored ? width - 1 - source : source);
        while (next <= source)
            map.first_columns[static_cast<size_t>(next++)] = static_cast<int16_t>(x);
    }
    while (next <= width)
        map.first_columns[static_cast<size_t>(next++)] = static_cast<int16_t>(end);
}

} // namespace

void rasterize_landscape_triangle(bitmap &destination, const render_item &item)
{
    const uint8_t *blending = item.flags & render_item_is_filtered ? get_landscape_blend_table() : nullptr;
    const land_colors colors = {get_volatile_texels(), get_volatile_texel_shading(), blending};
    if (!colors.shading)
        return;
    const pair_drawer draw = blending ? choose_pair_drawer<true>() : choose_pair_drawer<false>();
    const screen_triangle triangle(item, cell_bits);
    scan_triangle(destination, triangle, [&](int32_t y, int32_t x, int32_t end) {
        draw_landscape_row(get_pixels(destination, y), x, end, triangle.get_row(y, x, end), colors, draw);
    });
}

void rasterize_model_triangle(bitmap &destination, const render_item &item)
{
    const bitmap *texture = get_collection_bitmap(item.collection, item.bitmap);
    if (is_usable_texture(texture))
        rasterize_textured_triangle(destination, item, *texture);
}

void rasterize_sprite_triangle(bitmap &destination, const render_item &item)
{
    const bitmap *texture = get_collection_bitmap(item.collection, item.bitmap);
    if (is_usable_texture(texture) && (texture->pixel_shift == 0 || texture->flags & bitmap_has_alpha_index))
        rasterize_textured_triangle(destination, item, *texture);
}

void rasterize_bitmap_rectangle(bitmap &destination, const render_item &item)
{
    const bitmap *image = get_collection_bitmap(item.collection, item.bitmap);
    const item_rectangle &r = item.rectangle;
    const int32_t width = r.right - r.left, height = r.bottom - r.top;
    if (!image || !image->is_run_length() || image->width < 1 || image->height < 1 || width < 1 || height < 1)
        return;
    const int32_t first_x = std::max<int32_t>(r.left, 0), end_x = std::min(r.right, destination.width);
    const int32_t first_y = std::max<int32_t>({r.top, r.first_row, 0}), end_y = std::min({r.bottom, r.end_row, destination.height});
    const pixel_writer writer(destination, item, *image);
    if (first_x >= end_x || first_y >= end_y || !writer.can_be_seen())
        return;

    static column_map map;
    const bool is_mirrored = item.flags & render_item_is_mirrored;
    map_columns(map, first_x, end_x, r.left, (image->width << 16) / width, image->width, is_mirrored);
    const int32_t row_step = (image->height << 16) / height;
    for (int32_t y = first_y; y < end_y; ++y) {
        int32_t source_y = std::min(static_cast<int32_t>(int64_t{y - r.top} * row_step >> 16), image->height - 1);
        if (item.flags & render_item_is_upside_down)
            source_y = image->height - 1 - source_y;
        const uint8_t *row = get_bitmap_row(*image, source_y);
        span_header header;
        std::memcpy(&header, row, sizeof(header));
        const uint8_t *spans = row + sizeof(header), *source = spans + header.span_count * sizeof(encoded_span);
        uint16_t *pixels = get_pixels(destination, y);
        for (int32_t i = 0; i < header.span_count; ++i) {
            encoded_span span;
            std::memcpy(&span, spans + i * sizeof(span), sizeof(span));
            // In drawing order the columns of a mirrored sprite run backwards.
            const int32_t first = is_mirrored ? image->width - span.end : span.first, end = is_mirrored ? image->width - span.first : span.end;
            const int32_t x = map.first_columns[static_cast<size_t>(first)], run_end = map.first_columns[static_cast<size_t>(end)];
            const int16_t *columns = map.sources.data() + (x - first_x);
            if (image->pixel_shift == 1) {
                for (int32_t k = 0; k < run_end - x; ++k) {
                    uint16_t texel;
                    std::memcpy(&texel, source + 2 * (columns[k] - span.first), sizeof(texel));
                    writer.write_alpha_pixel(pixels[x + k], texel);
                }
            } else {
                const uint8_t *const column_0 = source - span.first;
                writer.write(pixels + x, run_end - x, [=]() mutable { return column_0[*columns++]; });
            }
            source += (span.end - span.first) << image->pixel_shift;
        }
    }
}

void rasterize_filled_rectangle(bitmap &destination, const render_item &item)
{
    const item_rectangle &r = item.rectangle;
    const rectangle area = {std::max(r.top, r.first_row), r.left, std::min(r.bottom, r.end_row), r.right};
    if (area.top < area.bottom && area.left < area.right)
        fill_rect(destination, r.color, area, nullptr, item.transparency);
}

} // namespace vask
