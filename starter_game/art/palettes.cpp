#include "starter_game/art/palettes.h"

#include <cmath>

namespace starter_game {

using namespace vask;

namespace {

struct color_box {
    size_t first, end;
};

} // namespace

void fill_palette(std::vector<color_sample> &samples, color_table &palette, size_t first, size_t count)
{
    std::vector<color_box> boxes = {{0, samples.size()}};
    const auto get_widest_channel = [&samples](const color_box &box, int32_t &width) {
        size_t widest = 0;
        width = -1;
        for (size_t channel = 0; channel < 3; ++channel) {
            uint8_t low = 255, high = 0;
            for (size_t i = box.first; i < box.end; ++i) {
                low = std::min(low, samples[i][channel]);
                high = std::max(high, samples[i][channel]);
            }
            if (high - low > width) {
                width = high - low;
                widest = channel;
            }
        }
        return widest;
    };
    while (boxes.size() < count) {
        size_t chosen = 0, channel = 0;
        double largest = 0;
        for (size_t i = 0; i < boxes.size(); ++i) {
            int32_t width;
            const size_t widest = get_widest_channel(boxes[i], width);
            const double weight = width * std::sqrt(static_cast<double>(boxes[i].end - boxes[i].first));
            if (weight > largest) {
                largest = weight;
                chosen = i;
                channel = widest;
            }
        }
        if (largest == 0)
            break;
        color_box &box = boxes[chosen];
        const size_t middle = (box.first + box.end) / 2;
        const auto begin = samples.begin() + static_cast<ptrdiff_t>(box.first);
        std::sort(
            begin, samples.begin() + static_cast<ptrdiff_t>(box.end), [channel](const color_sample &a, const color_sample &b) {
                return a[channel] != b[channel] ? a[channel] < b[channel] : a < b;
            });
        boxes.push_back({middle, box.end});
        boxes[chosen].end = middle;
    }

    palette.color_count = maximum_colors;
    for (size_t i = 0; i < boxes.size(); ++i) {
        uint32_t sums[3] = {};
        const auto size = static_cast<uint32_t>(boxes[i].end - boxes[i].first);
        for (size_t j = boxes[i].first; j < boxes[i].end; ++j)
            for (size_t channel = 0; channel < 3; ++channel)
                sums[channel] += samples[j][channel];
        const auto get = [&](size_t channel) { return static_cast<uint16_t>(sums[channel] * 257u / size); };
        palette.colors[first + i] = {get(0), get(1), get(2), 0};
    }
}

uint8_t color_finder::operator()(const color_sample &color)
{
    const int32_t red = color[0], green = color[1], blue = color[2];
    uint8_t &index = found[static_cast<size_t>((red >> 3) << 10 | (green >> 3) << 5 | blue >> 3)];
    if (!index) {
        int32_t nearest = INT32_MAX;
        for (int32_t i = 1; i < maximum_colors; ++i) {
            const rgb_color &entry = palette.colors[i];
            const int32_t dr = (entry.red >> 8) - (red | 4), dg = (entry.green >> 8) - (green | 4),
                          db = (entry.blue >> 8) - (blue | 4);
            const int32_t distance = 3 * dr * dr + 4 * dg * dg + 2 * db * db;
            if (distance < nearest) {
                nearest = distance;
                index = static_cast<uint8_t>(i);
            }
        }
    }
    return index;
}

} // namespace starter_game
