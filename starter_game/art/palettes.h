// Free colours, and the palettes that show them.
#pragma once

#include "images/colors.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace starter_game {

struct paint {
    double red, green, blue;
};
constexpr paint operator+(const paint &a, const paint &b) { return {a.red + b.red, a.green + b.green, a.blue + b.blue}; }
constexpr paint operator*(const paint &a, double s) { return {a.red * s, a.green * s, a.blue * s}; }
constexpr paint mix(const paint &a, const paint &b, double t) { return a * (1 - t) + b * t; }

using color_sample = std::array<uint8_t, 3>;
inline color_sample to_sample(const paint &color)
{
    const auto cut = [](double value) { return static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)); };
    return {cut(color.red), cut(color.green), cut(color.blue)};
}
constexpr paint get_paint(const color_sample &color) { return {double(color[0]), double(color[1]), double(color[2])}; }
constexpr paint get_paint(const vask::rgb_color &color) { return {color.red / 257.0, color.green / 257.0, color.blue / 257.0}; }
constexpr vask::rgb_color get_rgb(const color_sample &color)
{
    return {
        static_cast<uint16_t>(color[0] * 257), static_cast<uint16_t>(color[1] * 257), static_cast<uint16_t>(color[2] * 257), 0};
}

// Fills entries of the palette so that each serves about as many of the samples, which are reordered.
void fill_palette(std::vector<color_sample> &samples, vask::color_table &palette, size_t first, size_t count);

// The nearest palette entry, never 0, for each colour of 5 bits a channel.
class color_finder {
public:
    explicit color_finder(const vask::color_table &colors) : palette(colors), found(32768) {}
    uint8_t operator()(const color_sample &color);

private:
    const vask::color_table &palette;
    std::vector<uint8_t> found;
};

} // namespace starter_game
