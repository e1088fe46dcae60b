// The tables through which every pixel is coloured.
//
// A shading table turns a colour index into a pixel, with one row of 256 pixels for each light level.
// A transparency table blends 5-bit components: table[level][destination][source], 16 levels.
#pragma once

#include "images/colors.h"

#include <cstdint>

namespace vask {

constexpr int32_t transparency_levels = 16;
constexpr int32_t transparency_level_size = 32 * 32;
constexpr int32_t transparency_table_size = transparency_levels * transparency_level_size;

enum transparency_table_number : int16_t {
    plain_transparency, // level 0 is the source, 15 the destination
    glow_transparency,  // bright parts of the source show, dark ones let the destination through
};

// Both tables exist from the program's start.
const uint8_t *get_transparency_table(int16_t number);
void build_transparency_table(int16_t number, uint8_t *table);

// 16 or 32 bits, 5-5-5, 5-6-5 or 8-8-8-8 (with full alpha).
uint32_t encode_pixel(const rgb_color &color, int16_t pixel_format);

// Rows below the middle darken toward the dark colour, rows above it lighten toward the light one.
// Amounts are 0 to 256, the middle is a 16.16 part of the rows.
struct shading_light {
    uint16_t dark_amount;
    rgb_color dark_color;
    int32_t middle;
    uint16_t light_amount;
    rgb_color light_color;
};
void build_shading_table(int16_t bits_per_pixel, int16_t pixel_format, int16_t row_count, const color_table &colors,
    void *table, const shading_light &light);

enum tint_mode : int16_t { no_tint = -1, tint_by_luminance, tint_flat };
struct shading_tint {
    int16_t mode;
    uint16_t amount; // 0 to 256
    rgb_color color;
};

// From black to the plain colours; one row holds the plain colours. The second tint is by luminance.
void build_brightness_shading_table(int16_t bits_per_pixel, int16_t pixel_format, int16_t row_count, const color_table &colors,
    void *table, const shading_tint &tint, uint16_t second_amount, const rgb_color &second_color);

} // namespace vask
