#include "tools/cyrel/texture_colors.h"

#include <algorithm>

using namespace vask;

namespace cyrel {

namespace {

constexpr rgb_color pure_red = {65535, 0, 0, 0};

rgb_color mix(const rgb_color &a, const rgb_color &b)
{
    const auto average = [](int32_t one, int32_t other) { return static_cast<uint16_t>((one + other) >> 1); };
    return {average(a.red, b.red), average(a.green, b.green), average(a.blue, b.blue), a.flags};
}

void clear_palette_histogram(palette_histogram &histogram)
{
    for (int32_t index = 0; index < maximum_colors; ++index)
        histogram[index] = {index, 0};
}

void sort_palette_histogram(palette_histogram &histogram)
{
    // Stable: the same picture gives the same file everywhere.
    std::ranges::stable_sort(histogram, std::greater{}, &color_use::count);
}

int64_t palette_histogram_total(const palette_histogram &histogram)
{
    int64_t total = 0;
    for (const color_use &use : histogram)
        total += use.count;
    return total;
}

std::vector<uint8_t> list_places_for_blood(const palette_histogram &histogram)
{
    std::vector<uint8_t> places;
    for (const color_use &use : histogram)
        if (use.index != 0 && use.count == 0)
            places.push_back(static_cast<uint8_t>(use.index));
    return places;
}

} // namespace

palette_histogram count_palette_use(const bmp_picture &image)
{
    palette_histogram histogram;
    clear_palette_histogram(histogram);
    for (const uint8_t pixel : image.pixels)
        ++histogram[pixel].count;
    return histogram;
}

int32_t count_unused_colors(const palette_histogram &histogram)
{
    return static_cast<int32_t>(std::ranges::count(histogram, 0, &color_use::count));
}

bool has_room_for_blood(const palette_histogram &histogram)
{
    return count_unused_colors(histogram) > (histogram[0].count == 0 ? 1 : 0);
}

std::vector<uint8_t> build_blend_table(const color_table &table)
{
    std::vector<uint8_t> blends;
    for (int32_t first = 0; first < maximum_colors; ++first)
        for (int32_t second = 0; second < maximum_colors; ++second) {
            const bool has_no_color = first == 0 || second == 0;
            blends.push_back(static_cast<uint8_t>(
                has_no_color ? first + second : find_nearest_color(table, mix(table.colors[first], table.colors[second]))));
        }
    return blends;
}

std::vector<uint8_t> build_blood_colors(color_table &table, palette_histogram histogram)
{
    const std::vector<uint8_t> places = list_places_for_blood(histogram);
    histogram[0].count = 0;
    sort_palette_histogram(histogram);

    // The colours that get a shade of their own lie at about equal steps of the ground that they cover.
    const int64_t step = palette_histogram_total(histogram) / (std::ssize(places) + 1);
    color_table shades{};
    size_t position = 0;
    int64_t carry = 0;
    for (const uint8_t place : places) {
        const color_use &source = histogram[std::min(position, histogram.size() - 1)];
        table.colors[place] = shades.colors[shades.color_count++] = mix(table.colors[source.index], pure_red);
        while (position < histogram.size() && (carry += histogram[position++].count) < step) {
        }
        carry -= step;
    }

    std::vector<uint8_t> blood_table;
    for (const rgb_color &color : table.colors)
        blood_table.push_back(places[static_cast<size_t>(find_nearest_color(shades, mix(color, pure_red)))]);
    return blood_table;
}

} // namespace cyrel
