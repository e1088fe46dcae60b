// Colours and colour tables.
//
// Today's programs don't call get_color_table_size and set_hsv_color.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace vask {

enum pixel_format : int16_t {
    pixel_format_555, // 16 bits: red in the high bits
    pixel_format_565,
    pixel_format_8888,           // 32 bits: alpha, red, green, blue from the high byte down
    pixel_format_undrawn,        // 2 bytes a pixel that no operation draws
    pixel_format_8_bit,          // an index into a colour table
    first_hardware_pixel_format, // 5 to 8: a part of a hardware frame buffer, without pixels here
    last_hardware_pixel_format = 8,
};

// In a set of hue values, the colours that the parts of a sprite take (see collections.h).
enum rgb_color_flags : uint16_t {
    color_reverses_hue = 0x0001,
    color_leaves_hue_unchanged = 0x0004,
};

struct rgb_color {
    uint16_t red, green, blue; // 0 to 65535
    uint16_t flags;
    bool operator==(const rgb_color &) const = default;
};

struct hsv_color {
    uint16_t hue; // 65536 would be the full turn
    uint16_t saturation, value;
    uint16_t flags;
};

constexpr int32_t maximum_colors = 256;
constexpr rgb_color white_color = {65535, 65535, 65535, 0};
constexpr rgb_color black_color = {0, 0, 0, 0};

struct color_table { // stored
    int32_t color_count;
    int32_t unused_4, unused_8;
    uint8_t unused_12[20];
    rgb_color colors[maximum_colors];
};
static_assert(sizeof(color_table) == 2080 && offsetof(color_table, colors) == 32);

constexpr int32_t get_color_table_size(int32_t color_count) { return 32 + 8 * color_count; }
void byte_swap_color_table(color_table &table); // both ways

void set_rgb_color(rgb_color &color, uint16_t red, uint16_t green, uint16_t blue); // clears the flags
void set_hsv_color(hsv_color &color, uint16_t hue, uint16_t saturation, uint16_t value);
void rgb_to_hsv(const rgb_color &source, hsv_color &result); // the flags go along
void hsv_to_rgb(const hsv_color &source, rgb_color &result);

void translate_bytes(std::span<uint8_t> bytes, const uint8_t table[256]);
int16_t find_nearest_color(const color_table &table, const rgb_color &color); // NONE in an empty table

} // namespace vask
