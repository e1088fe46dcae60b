#include "images/pixel_blending.h"

#include "images/processor.h"
#include "images/wide_pixels.h"

#include <algorithm>

namespace vask {

namespace {

// The formulas of the transparency tables, with each division as a multiplication that is exact for
// all 5-bit components. The compiler turns the loops around them into vector instructions.
template <int16_t table> inline __attribute__((always_inline)) uint16_t blend_component(uint16_t a, uint16_t b, uint16_t level)
{
    const int opacity = 15 - level;
    if constexpr (table == plain_transparency) {
        uint16_t sum = static_cast<uint16_t>(a * level + b * opacity + 7);
        return static_cast<uint16_t>(sum * 4370u >> 16); // by 15
    } else {
        uint16_t sum = static_cast<uint16_t>(465 * a + opacity * b * (b - a) + 232);
        return static_cast<uint16_t>(static_cast<uint16_t>(sum * 36081u >> 16) >> 8); // by 465
    }
}

// get_level answers a pixel's level by its place in the run.
template <int16_t format, int16_t table, class level_source>
inline __attribute__((always_inline)) void blend_pixels(
    uint16_t *__restrict destination, const uint16_t *__restrict source, int32_t count, level_source get_level)
{
    constexpr int red = format == pixel_format_565 ? 11 : 10, green = format == pixel_format_565 ? 6 : 5;
    for (int32_t i = 0; i < count; ++i) {
        const uint16_t a = destination[i], b = source[i], level = get_level(i);
        const uint16_t blended = static_cast<uint16_t>(blend_component<table>(a >> red & 31, b >> red & 31, level) << red |
            blend_component<table>(a >> green & 31, b >> green & 31, level) << green |
            blend_component<table>(a & 31, b & 31, level));
        destination[i] = level == level_of_holes ? a : blended;
    }
}

template <class level_source>
inline __attribute__((always_inline)) void blend_pixels(
    uint16_t *destination, const uint16_t *source, int32_t count, int16_t format, int16_t table, level_source get_level)
{
    if (format == pixel_format_555 && table == glow_transparency)
        blend_pixels<pixel_format_555, glow_transparency>(destination, source, count, get_level);
    else if (format == pixel_format_555)
        blend_pixels<pixel_format_555, plain_transparency>(destination, source, count, get_level);
    else if (table == glow_transparency)
        blend_pixels<pixel_format_565, glow_transparency>(destination, source, count, get_level);
    else
        blend_pixels<pixel_format_565, plain_transparency>(destination, source, count, get_level);
}

FOR_ANY_VECTORS void blend_evenly(uint16_t *destination, const uint16_t *source, int32_t count, int16_t format, int16_t table,
    uint16_t level, const uint8_t *indexes)
{
    level &= transparency_levels - 1;
    if (indexes)
        blend_pixels(destination, source, count, format, table, [=](int32_t i) { return indexes[i] ? level : level_of_holes; });
    else
        blend_pixels(destination, source, count, format, table, [=](int32_t) { return level; });
}

FOR_ANY_VECTORS void blend_by_levels(
    uint16_t *destination, const uint16_t *source, const uint16_t *levels, int32_t count, int16_t format, int16_t table)
{
    blend_pixels(destination, source, count, format, table, [=](int32_t i) { return levels[i]; });
}

FOR_ANY_VECTORS void fill_pixels(uint16_t *destination, int32_t count, uint16_t pixel)
{
    std::fill_n(destination, count, pixel);
}

#if defined(__x86_64__)

WIDE_LOOP void blend_widely(uint16_t *destination, const uint16_t *source, int32_t count, int16_t format, int16_t table,
    int32_t level, const uint8_t *indexes)
{
    const wide_blender blender(format, table);
    const __m512i levels = spread(level);
    for (int32_t x = 0; x < count; x += wide_pixel_count) {
        __mmask32 drawn = get_first_pixels(count - x);
        if (indexes) {
            const __m256i index = _mm256_maskz_loadu_epi8(drawn, indexes + x);
            drawn = _mm256_test_epi8_mask(index, index);
        }
        blender.blend(destination + x, drawn, _mm512_maskz_loadu_epi16(drawn, source + x), levels);
    }
}

WIDE_LOOP void shade_widely(
    uint16_t *destination, const uint8_t *indexes, int32_t count, const uint16_t *shading, bool leaves_out_0)
{
    const wide_table colors(shading);
    for (int32_t x = 0; x < count; x += wide_pixel_count) {
        const __mmask32 in_run = get_first_pixels(count - x);
        const __m512i index = _mm512_cvtepu8_epi16(_mm256_maskz_loadu_epi8(in_run, indexes + x));
        _mm512_mask_storeu_epi16(
            destination + x, leaves_out_0 ? _mm512_test_epi16_mask(index, index) : in_run, colors.look_up(index));
    }
}

#endif

} // namespace

void fill_run(uint16_t *destination, int32_t count, uint16_t pixel) { fill_pixels(destination, count, pixel); }

void shade_run(uint16_t *destination, const uint8_t *indexes, int32_t count, const uint16_t *shading, bool leaves_out_0)
{
#if defined(__x86_64__)
    constexpr int32_t worth_filling_registers = 12;
    if (count >= worth_filling_registers && has_wide_pixels())
        return shade_widely(destination, indexes, count, shading, leaves_out_0);
#endif
    if (leaves_out_0) {
        for (int32_t i = 0; i < count; ++i)
            if (indexes[i])
                destination[i] = shading[indexes[i]];
    } else {
        for (int32_t i = 0; i < count; ++i)
            destination[i] = shading[indexes[i]];
    }
}

void blend_run(uint16_t *destination, const uint16_t *source, int32_t count, int16_t pixel_format, int16_t table, int32_t level,
    const uint8_t *indexes)
{
#if defined(__x86_64__)
    if (has_wide_pixels())
        return blend_widely(destination, source, count, pixel_format, table, level, indexes);
#endif
    blend_evenly(destination, source, count, pixel_format, table, static_cast<uint16_t>(level), indexes);
}

void blend_run_by_levels(
    uint16_t *destination, const uint16_t *source, const uint16_t *levels, int32_t count, int16_t pixel_format, int16_t table)
{
    blend_by_levels(destination, source, levels, count, pixel_format, table);
}

} // namespace vask
