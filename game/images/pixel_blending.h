// Colouring and blending runs of pixels.
//
// Blending goes through one level of a transparency table. Components have 5 bits there: the lowest
// bit of a 6-bit green is lost, and so are the lower three of an 8-bit component.
#pragma once

#include "images/colors.h"
#include "images/shading_tables.h"

#include <cstdint>
#include <type_traits>

namespace vask {

inline const uint8_t *get_transparency_level(int16_t table, int32_t level)
{
    return get_transparency_table(table) + (level & 15) * transparency_level_size;
}
constexpr int32_t transparency_level(uint16_t transparency) { return transparency >> 12; }

// 8-8-8-8 with the opacity on top: hardware blends by itself.
inline uint32_t encode_hardware_color(const rgb_color &color, uint16_t transparency)
{
    return (255u - (transparency >> 8)) << 24 | (encode_pixel(color, pixel_format_8888) & 0xFFFFFF);
}

template <int16_t format> using pixel_of = std::conditional_t<format == pixel_format_8888, uint32_t, uint16_t>;

template <int16_t format> inline pixel_of<format> blend_pixel(const uint8_t *level, uint32_t destination, uint32_t source)
{
    auto blend = [&](int shift) { return uint32_t{level[(destination >> shift & 31) * 32 + (source >> shift & 31)]} << shift; };
    if constexpr (format == pixel_format_555)
        return static_cast<uint16_t>(blend(10) | blend(5) | blend(0));
    else if constexpr (format == pixel_format_565)
        return static_cast<uint16_t>(blend(11) | blend(6) | blend(0));
    else
        return 0xFF000000 | blend(19) | blend(11) | blend(3);
}

// Runs of 16-bit pixels, as many at once as the processor can. The results are those of the tables.

void fill_run(uint16_t *destination, int32_t count, uint16_t pixel);

// The shading table's pixel for each index; index 0 may leave its pixel as it is.
void shade_run(
    uint16_t *destination, const uint8_t *indexes, int32_t count, const uint16_t *shading, bool leaves_out_0 = false);

// Where indexes are given, pixels with index 0 stay as they are.
void blend_run(uint16_t *destination, const uint16_t *source, int32_t count, int16_t pixel_format, int16_t table, int32_t level,
    const uint8_t *indexes = nullptr);

// Each pixel has a level of its own. Pixels behind the last whole group take long.
constexpr uint16_t level_of_holes = transparency_levels; // the pixel stays as it is
constexpr int32_t blended_group_size = 16;
void blend_run_by_levels(
    uint16_t *destination, const uint16_t *source, const uint16_t *levels, int32_t count, int16_t pixel_format, int16_t table);

} // namespace vask
