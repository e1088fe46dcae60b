#include "cseries/world_math.h"
#include "images/wide_pixels.h"
#include "render/texel_drawing.h"

#include <cstdlib>
#include <limits>

#if defined(__x86_64__)

namespace vask {

namespace {

// Runs of up to 32 pixels side by side, and the texels that they show. Finding many and then painting
// them all is faster than doing both for each: either loop keeps its tables in registers.
struct texel_runs {
    static constexpr int32_t maximum = triangle_rows::maximum * widest_textured_row / wide_pixel_count;

    // Answers the new count: a run of nothing but holes is not kept.
    WIDE_STEP ptrdiff_t add(ptrdiff_t count, uint8_t *first_pixel, __mmask32 drawn_pixels, __m512i shown)
    {
        texels[count] = shown;
        pixels[count] = reinterpret_cast<uint16_t *>(first_pixel);
        drawn[count] = drawn_pixels;
        return count + (drawn_pixels != 0);
    }

    __m512i texels[maximum];
    uint16_t *pixels[maximum];
    __mmask32 drawn[maximum];
};

template <class texel>
WIDE_LOOP void paint_runs(const texel_runs &runs, ptrdiff_t count, int16_t pixel_format, const texel_paint &paint)
{
    const wide_table shading(paint.shading);
    const wide_blender blender(pixel_format, paint.table);
    const __m512i level = spread(paint.level), added_level = spread(paint.added_level);
    if (sizeof(texel) == 1 && paint.is_opaque) {
        for (ptrdiff_t i = 0; i < count; ++i)
            _mm512_mask_storeu_epi16(runs.pixels[i], runs.drawn[i], shading.look_up(runs.texels[i]));
        return;
    }
    for (ptrdiff_t i = 0; i < count; ++i) {
        const __m512i texels = runs.texels[i];
        __m512i levels = level;
        if constexpr (sizeof(texel) == 2) {
            const __m512i own_levels = _mm512_max_epu16(level, _mm512_srli_epi16(texels, 8) & spread(15));
            levels = _mm512_min_epu16(_mm512_add_epi16(added_level, own_levels), spread(transparency_levels - 1));
        }
        blender.blend(runs.pixels[i], runs.drawn[i], shading.look_up(texels), levels);
    }
}

// The texels that the mask names, each widened to 16 bits; 0 for the others. The first may lie before the memory.
template <class texel> WIDE_STEP __m512i load_texels(const uint8_t *texels, int32_t first, __mmask32 loaded)
{
    const auto *address = reinterpret_cast<const void *>(reinterpret_cast<intptr_t>(texels) + first * intptr_t{sizeof(texel)});
    if constexpr (sizeof(texel) == 2)
        return _mm512_maskz_loadu_epi16(loaded, address);
    else
        return _mm512_cvtepu8_epi16(_mm256_maskz_loadu_epi8(loaded, address));
}

using sixteen_integers = uint32_t __attribute__((vector_size(64)));
constexpr sixteen_integers first_half = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};

// The upper 16 bits of start + n * step, for each pixel n of a step.
WIDE_STEP __m512i count_in_steps(uint32_t start, uint32_t step)
{
    const sixteen_integers first = start + first_half * step, second = first + 16 * step;
    const sixteen_integers upper_words = first_half * 0x00040004 + 0x00030001;
    return _mm512_permutex2var_epi16(
        reinterpret_cast<__m512i>(first), reinterpret_cast<__m512i>(upper_words), reinterpret_cast<__m512i>(second));
}

constexpr int32_t hole = 0x8000; // no texel has this bit

// 32 texels of a run-length row, from a column on.
template <class texel> WIDE_STEP __m512i unpack_texels(const uint8_t *row, int32_t first_column, __m512i columns)
{
    __m512i texels = spread(hole);
    for (span_reader spans(row); spans.has_more();) {
        encoded_span span;
        const uint8_t *source = spans.read(span, sizeof(texel));
        const __mmask32 in_span =
            _mm512_cmplt_epu16_mask(_mm512_sub_epi16(columns, spread(span.first)), spread(span.end - span.first));
        const __m512i loaded = load_texels<texel>(source, first_column - span.first, in_span);
        texels = _mm512_mask_mov_epi16(texels, in_span, sizeof(texel) == 2 ? loaded & spread(hole - 1) : loaded);
    }
    return texels;
}

// Sprites are drawn in upright strips, so narrow that a row of one shows no more than 32 texels.
template <class texel>
WIDE_LOOP void draw_sprite(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint)
{
    texel_runs runs;
    const stretched_range columns = sprite.columns, rows = sprite.rows;
    const uint8_t *const image = sprite.image.pixels;
    const uint32_t *const row_offsets = sprite.image.row_offsets;
    const ptrdiff_t bytes_per_row = destination.bytes_per_row;
    const int32_t strip_width = (wide_pixel_count - 1) * fixed_one / std::max<int32_t>(std::abs(columns.step), fixed_one) + 1;
    for (int32_t x = columns.first; x < columns.end; x += strip_width) {
        const int32_t width = std::min(strip_width, columns.end - x);
        const int32_t first_column = std::min(columns.get_source(x), columns.get_source(x + width - 1));
        const __m512i unpacked_columns = count_in_steps(static_cast<uint32_t>(first_column << 16), fixed_one);
        const int32_t first_place = columns.position + (x - columns.first) * columns.step - (first_column << 16);
        const __m512i places = count_in_steps(static_cast<uint32_t>(first_place), static_cast<uint32_t>(columns.step));
        const __mmask32 in_strip = get_first_pixels(width);

        uint8_t *pixels = get_bitmap_pixel_address(destination, x, rows.first);
        int64_t position = rows.position;
        for (int32_t y = rows.first; y < rows.end; y += texel_runs::maximum) {
            ptrdiff_t count = 0;
            for (int32_t rest = std::min(rows.end - y, texel_runs::maximum); rest > 0;
                 --rest, position += rows.step, pixels += bytes_per_row) {
                const __m512i unpacked =
                    unpack_texels<texel>(image + row_offsets[position >> 16], first_column, unpacked_columns);
                const __m512i texels = _mm512_permutexvar_epi16(places, unpacked);
                count = runs.add(count, pixels, _mm512_mask_testn_epi16_mask(in_strip, texels, spread(hole)), texels);
            }
            paint_runs<texel>(runs, count, destination.pixel_format, paint);
        }
    }
}

// A texture of up to 256 texels, such as that of a raindrop, fits into registers.
template <class texel> struct small_texture {
    WIDE_STEP explicit small_texture(const bitmap &texture)
        : texels(load(texture)), width(spread(texture.width)), height(spread(texture.height))
    {
    }

    WIDE_STEP __m512i sample(uint32_t u, uint32_t v, uint32_t u_step, uint32_t v_step, int32_t) const
    {
        const __m512i columns = _mm512_mulhi_epu16(count_in_steps(u, u_step), width),
                      rows = _mm512_mulhi_epu16(count_in_steps(v, v_step), height);
        return texels.look_up(_mm512_mullo_epi16(rows, width) | columns);
    }

private:
    WIDE_STEP static wide_table load(const bitmap &texture)
    {
        wide_table table;
#pragma GCC unroll 8
        for (int32_t i = 0; i < 8; ++i)
            table.parts[i] = load_texels<texel>(texture.pixels, i * wide_pixel_count,
                get_first_pixels(std::max(texture.width * texture.height - i * wide_pixel_count, 0)));
        return table;
    }

    wide_table texels;
    __m512i width, height;
};

template <class texel> struct large_texture {
    WIDE_STEP explicit large_texture(const bitmap &texture)
        : texels(texture.pixels), log2_width(log2_floor(texture.width)), log2_height(log2_floor(texture.height))
    {
    }

    WIDE_STEP __m512i sample(uint32_t u, uint32_t v, uint32_t u_step, uint32_t v_step, int32_t count) const
    {
        const __m512i first = _mm512_castsi256_si512(sample_half(u, v, u_step, v_step));
        return count <= 16 ? first
                           : _mm512_inserti64x4(first, sample_half(u + 16 * u_step, v + 16 * v_step, u_step, v_step), 1);
    }

private:
    // Texels are read four bytes at a time; so that none lies behind the texture, at multiples of four.
    WIDE_STEP __m256i sample_half(uint32_t u, uint32_t v, uint32_t u_step, uint32_t v_step) const
    {
        const sixteen_integers columns = (u + first_half * u_step) >> 1 >> (31 - log2_width),
                               rows = (v + first_half * v_step) >> 1 >> (31 - log2_height);
        const sixteen_integers bytes = (rows << log2_width | columns) * uint32_t{sizeof(texel)};
        const auto fours =
            reinterpret_cast<sixteen_integers>(_mm512_i32gather_epi32(reinterpret_cast<__m512i>(bytes >> 2), texels, 4));
        return _mm512_cvtepi32_epi16(reinterpret_cast<__m512i>(fours >> 8 * (bytes & 3) & std::numeric_limits<texel>::max()));
    }

    const uint8_t *texels;
    int32_t log2_width, log2_height;
};

template <class texel, class texture_kind>
WIDE_STEP ptrdiff_t find_runs(
    texel_runs &runs, const bitmap &destination, const triangle_rows &rows, const texture_kind &texture)
{
    ptrdiff_t count = 0;
    const ptrdiff_t row_count = rows.count, bytes_per_row = destination.bytes_per_row;
    uint8_t *row_start = get_bitmap_row(destination, rows.first_y);
    for (ptrdiff_t row = 0; row < row_count; ++row, row_start += bytes_per_row) {
        uint8_t *pixels = row_start + 2 * rows.first_x[row];
        const uint32_t u_step = rows.u_steps[row], v_step = rows.v_steps[row];
        uint32_t u = rows.u[row], v = rows.v[row];
        for (int32_t rest = rows.widths[row];; rest -= wide_pixel_count, pixels += 2 * wide_pixel_count) {
            const __m512i texels = texture.sample(u, v, u_step, v_step, rest);
            const __mmask32 in_row = get_first_pixels(rest);
            count = runs.add(
                count, pixels, sizeof(texel) == 2 ? in_row : _mm512_mask_test_epi16_mask(in_row, texels, texels), texels);
            if (rest <= wide_pixel_count)
                break;
            u += wide_pixel_count * u_step;
            v += wide_pixel_count * v_step;
        }
    }
    return count;
}

template <class texel, template <class> class texture_kind>
WIDE_LOOP void draw_texture(const bitmap &destination, triangle_scan &scan, const bitmap &image, const texel_paint &paint)
{
    texel_runs runs;
    const texture_kind<texel> texture(image);
    while (scan.find_next_rows())
        paint_runs<texel>(runs, find_runs<texel>(runs, destination, scan.rows, texture), destination.pixel_format, paint);
}

template <class texel>
void draw_texture(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint)
{
    const bool is_small = texture.width * texture.height <= wide_table::size;
    (is_small ? draw_texture<texel, small_texture> : draw_texture<texel, large_texture>)(destination, scan, texture, paint);
}

} // namespace

void draw_texture_widely(const bitmap &destination, triangle_scan &scan, const bitmap &texture, const texel_paint &paint)
{
    if (texture.pixel_shift == 0)
        draw_texture<uint8_t>(destination, scan, texture, paint);
    else
        draw_texture<uint16_t>(destination, scan, texture, paint);
}

void draw_sprite_widely(const bitmap &destination, const stretched_sprite &sprite, const texel_paint &paint)
{
    constexpr int32_t widest_in_strips = 256; // each strip walks all spans of a row
    if (sprite.image.width > widest_in_strips)
        return draw_sprite_plainly(destination, sprite, paint);
    (sprite.image.pixel_shift == 0 ? draw_sprite<uint8_t> : draw_sprite<uint16_t>)(destination, sprite, paint);
}

} // namespace vask

#endif
