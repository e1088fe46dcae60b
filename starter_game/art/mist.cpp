#include "starter_game/art/mist.h"

#include <cmath>

namespace starter_game {

using namespace vask;

mist::mist(int32_t mist_width, int32_t mist_height, int32_t x, int32_t y)
    : width(mist_width), height(mist_height), origin_x(x), origin_y(y), pixels(static_cast<size_t>(mist_width * mist_height))
{
}

void mist::add(int32_t column, int32_t row, const paint &color, double opacity)
{
    if (column < 0 || row < 0 || column >= width || row >= height || opacity <= 0)
        return;
    layer &pixel = pixels[static_cast<size_t>(row * width + column)];
    const double added = std::min(opacity, 1.0), total = added + pixel.opacity * (1 - added);
    pixel.color = mix(pixel.color, color, added / total);
    pixel.opacity = total;
}

void mist::add_blot(double x, double y, double radius, const paint &color, double opacity)
{
    for (int32_t row = static_cast<int32_t>(origin_y - y - radius) - 1; row <= origin_y - y + radius; ++row)
        for (int32_t column = static_cast<int32_t>(origin_x + x - radius) - 1; column <= origin_x + x + radius; ++column) {
            const double dx = column + 0.5 - origin_x - x, dy = origin_y - row - 0.5 - y,
                         part = 1 - (dx * dx + dy * dy) / (radius * radius);
            if (part > 0)
                add(column, row, color, opacity * part * part * (3 - 2 * part));
        }
}

void mist::add_drop(double x, double y, double radius, const paint &color, double opacity)
{
    for (int32_t row = static_cast<int32_t>(origin_y - y - radius) - 1; row <= origin_y - y + radius + 1; ++row)
        for (int32_t column = static_cast<int32_t>(origin_x + x - radius) - 1; column <= origin_x + x + radius + 1; ++column) {
            const double dx = column + 0.5 - origin_x - x, dy = origin_y - row - 0.5 - y;
            add(column, row, color, opacity * std::clamp(radius + 0.5 - std::sqrt(dx * dx + dy * dy), 0.0, 1.0));
        }
}

owned_bitmap mist::make_bitmap(color_finder &find) const
{
    constexpr int32_t levels = 15;   // this one is invisible
    constexpr int32_t thinnest = 13; // layers of still thinner paint only discolour what is behind them
    owned_bitmap image =
        new_bitmap(static_cast<int16_t>(width), static_cast<int16_t>(height), 0, pixel_format_565, bitmap_has_alpha_index);
    for (int32_t row = 0; row < height; ++row)
        for (int32_t column = 0; column < width; ++column) {
            const layer &pixel = pixels[static_cast<size_t>(row * width + column)];
            const auto exact = static_cast<int32_t>(levels * (1 - pixel.opacity) + 0.5),
                       level = exact > thinnest ? levels : exact;
            reinterpret_cast<uint16_t *>(get_bitmap_row(image, row))[column] =
                static_cast<uint16_t>(level << 8 | (level < levels ? find(to_sample(pixel.color)) : 0));
        }
    return image;
}

} // namespace starter_game
