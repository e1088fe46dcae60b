#include "images/shading_tables.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

struct transparency_tables {
    std::array<uint8_t, 2 * transparency_table_size> bytes;
    transparency_tables()
    {
        build_transparency_table(plain_transparency, bytes.data());
        build_transparency_table(glow_transparency, bytes.data() + transparency_table_size);
    }
};

// Components of a colour on the way into a table; tints may push them over the limit.
struct components {
    int32_t red, green, blue;
};

components mix(const components &color, const rgb_color &other, int32_t other_amount, int32_t amount)
{
    return {(other.red * other_amount + color.red * amount) >> 8, (other.green * other_amount + color.green * amount) >> 8,
        (other.blue * other_amount + color.blue * amount) >> 8};
}

components tint_by_brightness(const components &color, int32_t amount, const rgb_color &tint)
{
    if (!amount)
        return color;
    int32_t luminance = (2 * color.red + 3 * color.green + color.blue) / 5;
    return mix(color, tint, luminance * amount >> 16, 256 - amount);
}

void write_entry(int16_t bits_per_pixel, int16_t pixel_format, void *table, int32_t row, int32_t index, const components &color)
{
    auto limit = [](int32_t value) { return static_cast<uint16_t>(std::clamp(value, 0, 65535)); };
    uint32_t pixel = encode_pixel({limit(color.red), limit(color.green), limit(color.blue), 0}, pixel_format);
    if (bits_per_pixel == 32)
        static_cast<uint32_t *>(table)[row * 256 + index] = pixel;
    else
        static_cast<uint16_t *>(table)[row * 256 + index] = static_cast<uint16_t>(pixel);
}

} // namespace

const uint8_t *get_transparency_table(int16_t number)
{
    static const transparency_tables tables;
    return tables.bytes.data() + (number == glow_transparency ? transparency_table_size : 0);
}

void build_transparency_table(int16_t number, uint8_t *table)
{
    for (int32_t level = 0; level < transparency_levels; ++level)
        for (int32_t a = 0; a < 32; ++a)
            for (int32_t b = 0; b < 32; ++b)
                *table++ = static_cast<uint8_t>(number == glow_transparency ? (465 * a + (15 - level) * b * (b - a) + 232) / 465
                                                                            : (7 + a * level + b * (15 - level)) / 15);
}

uint32_t encode_pixel(const rgb_color &color, int16_t pixel_format)
{
    switch (pixel_format) {
    case pixel_format_555: return (color.red >> 1 & 0x7C00) | (color.green >> 6 & 0x3E0) | color.blue >> 11;
    case pixel_format_565: return (color.red & 0xF800) | (color.green >> 5 & 0x7E0) | color.blue >> 11;
    default: return 0xFF000000u | (color.red >> 8) << 16 | (color.green >> 8) << 8 | color.blue >> 8;
    }
}

void build_shading_table(int16_t bits_per_pixel, int16_t pixel_format, int16_t row_count, const color_table &colors,
    void *table, const shading_light &light)
{
    int32_t last = row_count - 1;
    int32_t middle = static_cast<int32_t>(static_cast<int64_t>(last) * light.middle >> 16);
    int32_t color_count = std::clamp(colors.color_count, 0, maximum_colors);
    int32_t dark_amount = std::min<int32_t>(light.dark_amount, 256), light_amount = std::min<int32_t>(light.light_amount, 256);
    for (int32_t row = 0; row < row_count; ++row) {
        const rgb_color *toward = &light.dark_color;
        int32_t amount = 0;
        if (row > middle) {
            toward = &light.light_color;
            amount = (row - middle) * light_amount / (last - middle);
        } else if (middle > 0) {
            amount = (middle - row) * dark_amount / middle;
        }
        for (int32_t i = 0; i < color_count; ++i) {
            components color = {colors.colors[i].red, colors.colors[i].green, colors.colors[i].blue};
            if (last > 0)
                color = mix(color, *toward, amount, 256 - amount);
            write_entry(bits_per_pixel, pixel_format, table, row, i, color);
        }
    }
}

void build_brightness_shading_table(int16_t bits_per_pixel, int16_t pixel_format, int16_t row_count, const color_table &colors,
    void *table, const shading_tint &tint, uint16_t second_amount, const rgb_color &second_color)
{
    int32_t last = row_count - 1;
    int32_t color_count = std::clamp(colors.color_count, 0, maximum_colors);
    int32_t amount = std::min<int32_t>(tint.amount, 256), more = std::min<int32_t>(second_amount, 256);
    for (int32_t row = 0; row < row_count; ++row) {
        for (int32_t i = 0; i < color_count; ++i) {
            components color = {colors.colors[i].red, colors.colors[i].green, colors.colors[i].blue};
            if (last > 0) {
                auto dim = [&](int32_t value) { return (value * row + last / 2) / last; };
                color = {dim(color.red), dim(color.green), dim(color.blue)};
            }
            if (tint.mode == tint_flat && amount)
                color = mix(color, tint.color, amount, 256 - amount);
            else if (tint.mode == tint_by_luminance)
                color = tint_by_brightness(color, amount, tint.color);
            color = tint_by_brightness(color, more, second_color);
            write_entry(bits_per_pixel, pixel_format, table, row, i, color);
        }
    }
}

} // namespace vask
