#include "starter_game/screens/canvas.h"

#include "starter_game/maps/land.h"

#include <algorithm>

namespace starter_game {

using namespace vask;

void canvas::set(int32_t x, int32_t y, uint8_t color)
{
    if (x >= 0 && y >= 0 && x < width && y < height)
        pixels[static_cast<size_t>(y * width + x)] = color;
}

void canvas::fill(const area &a, material m, int32_t shade)
{
    for (int32_t y = a.top; y < a.bottom; ++y)
        for (int32_t x = a.left; x < a.right; ++x)
            set(x, y, get_color(m, shade));
}

namespace {

// Wood and cloth run along, all else lies in patches.
double get_grain(material m, double x, double y, int32_t seed)
{
    const double along = m == wood || m == linen ? 0.03 : 0.14, across = m == wood ? 0.55 : 0.14;
    return rough_noise(x * along, y * across, 50 + static_cast<uint32_t>(seed)) - 0.5 +
        0.12 * (noise(x * 0.9, y * 0.9, 60) - 0.5);
}

uint8_t get_grained_color(material m, int32_t shade, double change, int32_t x, int32_t y)
{
    const double here = shade + 2.4 * change + ((x ^ y) & 1 ? 0.25 : -0.25); // half shades are mixed like a chequerboard
    return get_color(m, static_cast<int32_t>(std::clamp(here + 0.5, 0.0, 15.0)));
}

} // namespace

void canvas::cover(const area &a, material m, int32_t shade, int32_t contrast, int32_t seed)
{
    for (int32_t y = a.top; y < a.bottom; ++y)
        for (int32_t x = a.left; x < a.right; ++x)
            set(x, y, get_grained_color(m, shade, contrast * get_grain(m, x, y, seed), x, y));
}

void canvas::cover_as_tile(const area &a, material m, int32_t shade, int32_t contrast)
{
    const int32_t tile_width = a.right - a.left, tile_height = a.bottom - a.top;
    for (int32_t y = 0; y < tile_height; ++y)
        for (int32_t x = 0; x < tile_width; ++x) {
            const double right = static_cast<double>(x) / tile_width, down = static_cast<double>(y) / tile_height;
            const double upper = get_grain(m, x, y, 0) * (1 - right) + get_grain(m, x - tile_width, y, 0) * right;
            const double lower =
                get_grain(m, x, y - tile_height, 0) * (1 - right) + get_grain(m, x - tile_width, y - tile_height, 0) * right;
            set(a.left + x, a.top + y, get_grained_color(m, shade, 1.5 * contrast * (upper * (1 - down) + lower * down), x, y));
        }
}

void canvas::frame(const area &a, material m, int32_t light_shade, int32_t dark_shade)
{
    for (int32_t x = a.left; x < a.right; ++x) {
        set(x, a.top, get_color(m, light_shade));
        set(x, a.bottom - 1, get_color(m, dark_shade));
    }
    for (int32_t y = a.top; y < a.bottom; ++y) {
        set(a.left, y, get_color(m, light_shade));
        set(a.right - 1, y, get_color(m, y == a.top ? light_shade : dark_shade));
    }
}

void canvas::shade(const area &a, int32_t by)
{
    for (int32_t y = std::max(a.top, 0); y < std::min(a.bottom, height); ++y)
        for (int32_t x = std::max(a.left, 0); x < std::min(a.right, width); ++x) {
            uint8_t &pixel = pixels[static_cast<size_t>(y * width + x)];
            if (pixel)
                pixel = get_color(static_cast<material>(pixel / shades_per_material), pixel % shades_per_material + by);
        }
}

void canvas::raise(const area &a, int32_t by)
{
    shade({a.left, a.top, a.right, a.top + 1}, by);
    shade({a.left, a.top + 1, a.left + 1, a.bottom}, by);
    shade({a.left + 1, a.bottom - 1, a.right, a.bottom}, -by);
    shade({a.right - 1, a.top + 1, a.right, a.bottom - 1}, -by);
}

void canvas::draw(int32_t x, int32_t y, const canvas &other)
{
    for (int32_t row = 0; row < other.height; ++row)
        for (int32_t column = 0; column < other.width; ++column)
            if (const uint8_t pixel = other.pixels[static_cast<size_t>(row * other.width + column)])
                set(x + column, y + row, pixel);
}

void canvas::draw(int32_t x, int32_t y, const picture &other)
{
    for (int32_t row = 0; row < other.height; ++row)
        for (int32_t column = 0; column < other.width; ++column)
            if (const uint8_t pixel = other.pixels[static_cast<size_t>(row * other.width + column)])
                set(x - other.width / 2 + column, y - other.height / 2 + row, pixel);
}

collection_contents make_interface_collection(std::span<const rgb_color> numbered_colors)
{
    // No interface art is made of these, so their colours serve for the numbered ones.
    constexpr material free_rows[] = {skin, hair, primary_cloth, secondary_cloth, bark};
    collection_contents contents;
    color_table &palette = contents.color_tables.emplace_back(make_palette());
    canvas numbers(std::max(static_cast<int32_t>(numbered_colors.size()), 1), 1);
    for (size_t i = 0; i < numbered_colors.size(); ++i) {
        const uint8_t index = static_cast<uint8_t>(free_rows[i / 16] * shades_per_material + i % 16);
        palette.colors[index] = numbered_colors[i];
        numbers.set(static_cast<int32_t>(i), 0, index);
    }
    owned_bitmap colors = new_bitmap(static_cast<int16_t>(numbers.width), 1, 0, pixel_format_8_bit);
    std::ranges::copy(numbers.pixels, colors.pixels);
    add_collection_bitmap(contents, "colors", std::move(colors));
    return contents;
}

void add_canvas_sequence(
    collection_contents &contents, const char *name, const std::vector<canvas_view> &views, int32_t ticks_per_frame)
{
    std::vector<int16_t> instances;
    for (size_t frame = 0; frame < views[0].size(); ++frame)
        for (const canvas_view &view : views) {
            const canvas &drawn = view[frame];
            owned_bitmap image =
                new_bitmap(static_cast<int16_t>(drawn.width), static_cast<int16_t>(drawn.height), 0, pixel_format_8_bit);
            for (int32_t y = 0; y < drawn.height; ++y)
                std::copy_n(drawn.pixels.begin() + y * drawn.width, drawn.width, get_bitmap_row(image, y));
            if (std::ranges::find(drawn.pixels, 0) != drawn.pixels.end())
                image = run_length_encode_bitmap(image);
            const int16_t bitmap = add_collection_bitmap(contents, name, std::move(image));
            instances.push_back(add_bitmap_instance(
                contents, bitmap, static_cast<int16_t>(drawn.origin_x), static_cast<int16_t>(drawn.origin_y)));
        }
    sequence_header header;
    header.view_count = static_cast<int16_t>(views.size());
    header.frame_count = static_cast<int16_t>(views[0].size());
    header.ticks_per_frame = static_cast<int16_t>(ticks_per_frame);
    add_collection_sequence(contents, name, header, instances);
}

void add_color_sequence(collection_contents &contents)
{
    sequence_header header;
    header.view_count = header.frame_count = 1;
    add_collection_sequence(contents, "colors", header, std::array{add_bitmap_instance(contents, 0, 0, 0)});
}

void add_unused_sequences(collection_contents &contents, int32_t until)
{
    while (static_cast<int32_t>(contents.sequences.size()) < until)
        add_color_sequence(contents);
}

} // namespace starter_game
