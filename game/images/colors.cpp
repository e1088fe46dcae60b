#include "images/colors.h"

#include "cseries/byte_swapping.h"

#include <algorithm>
#include <limits>

namespace vask {

namespace {

// clang-format off
constexpr int16_t color_table_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _4byte, 20,
    _begin_bs_array, maximum_colors, _2byte, _2byte, _2byte, _2byte, _end_bs_array,
    _end_bs_array,
};
// clang-format on
const registered_byte_swap_definition color_table_byte_order("color table", sizeof(color_table), color_table_codes);

} // namespace

void byte_swap_color_table(color_table &table) { byte_swap_data(color_table_byte_order, &table); }

void set_rgb_color(rgb_color &color, uint16_t red, uint16_t green, uint16_t blue) { color = {red, green, blue, 0}; }

void set_hsv_color(hsv_color &color, uint16_t hue, uint16_t saturation, uint16_t value) { color = {hue, saturation, value, 0}; }

void rgb_to_hsv(const rgb_color &source, hsv_color &result)
{
    double red = source.red / 65535.0, green = source.green / 65535.0, blue = source.blue / 65535.0;
    double value = std::max({red, green, blue});
    double range = value - std::min({red, green, blue});
    double saturation = value > 0 ? range / value : 0;
    double hue = 0;
    if (saturation > 0) {
        if (red == value)
            hue = (green - blue) / range;
        else if (green == value)
            hue = 2 + (blue - red) / range;
        else
            hue = 4 + (red - green) / range;
        hue /= 6;
        if (hue < 0)
            hue += 1;
    }
    result.hue = static_cast<uint16_t>(hue * 65536);
    result.saturation = static_cast<uint16_t>(saturation * 65535);
    result.value = static_cast<uint16_t>(value * 65535);
    result.flags = source.flags;
}

void hsv_to_rgb(const hsv_color &source, rgb_color &result)
{
    double saturation = source.saturation / 65535.0, value = source.value / 65535.0;
    double red = value, green = value, blue = value;
    if (source.saturation) {
        double turn = source.hue / 65536.0 * 6;
        int sector = static_cast<int>(turn);
        double part = turn - sector;
        double p = value * (1 - saturation), q = value * (1 - saturation * part), t = value * (1 - saturation * (1 - part));
        const double sectors[6][3] = {{value, t, p}, {q, value, p}, {p, value, t}, {p, q, value}, {t, p, value}, {value, p, q}};
        red = sectors[sector][0];
        green = sectors[sector][1];
        blue = sectors[sector][2];
    }
    result.red = static_cast<uint16_t>(red * 65535);
    result.green = static_cast<uint16_t>(green * 65535);
    result.blue = static_cast<uint16_t>(blue * 65535);
    result.flags = source.flags;
}

void translate_bytes(std::span<uint8_t> bytes, const uint8_t table[256])
{
    for (uint8_t &byte : bytes)
        byte = table[byte];
}

int16_t find_nearest_color(const color_table &table, const rgb_color &color)
{
    int16_t nearest = -1;
    int32_t smallest = std::numeric_limits<int32_t>::max();
    int32_t count = std::min(table.color_count, maximum_colors);
    for (int16_t i = 0; i < count; ++i) {
        int32_t red = (color.red - table.colors[i].red) >> 4;
        int32_t green = (color.green - table.colors[i].green) >> 4;
        int32_t blue = (color.blue - table.colors[i].blue) >> 4;
        int32_t distance = 2 * red * red + 5 * green * green + blue * blue;
        if (distance < smallest) {
            smallest = distance;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace vask
