// Flat pictures for the interface, painted in the palette of the figures and in their light.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/solids.h"

#include <initializer_list>
#include <span>
#include <vector>

namespace starter_game {

struct area {
    int32_t left, top, right, bottom;
};

class canvas {
public:
    canvas(int32_t width, int32_t height) : width(width), height(height), pixels(static_cast<size_t>(width * height)) {}

    int32_t width, height;
    int32_t origin_x = 0, origin_y = 0;
    std::vector<uint8_t> pixels; // palette indexes; 0 is transparent

    area whole() const { return {0, 0, width, height}; }
    void set(int32_t x, int32_t y, uint8_t color);
    void fill(const area &a, material m, int32_t shade);
    void cover(const area &a, material m, int32_t shade, int32_t contrast, int32_t seed = 0); // with the material's own grain
    void cover_as_tile(const area &a, material m, int32_t shade, int32_t contrast);           // its edges fit together
    void frame(const area &a, material m, int32_t light_shade, int32_t dark_shade);           // light from the upper left
    void raise(const area &a, int32_t by); // edges lit as of something that stands out, or lies deep
    void shade(const area &a, int32_t by);
    void draw(int32_t x, int32_t y, const canvas &other);
    void draw(int32_t x, int32_t y, const picture &other); // its middle there
    void put_origin_in_the_middle() { origin_x = width / 2, origin_y = height / 2; }
};

constexpr uint8_t get_color(material m, int32_t shade) // never the transparent one
{
    const int32_t held = shade < 0 ? 0 : shade > 15 ? 15 : shade;
    return static_cast<uint8_t>(m == ink && held == 0 ? 1 : m * shades_per_material + held);
}

// An interface collection: the palette, and bitmap 0, whose first row holds the colours that code asks
// for by number.
vask::collection_contents make_interface_collection(std::span<const vask::rgb_color> numbered_colors = {});

// One view a state; in each, the frames. Every view has the same number of them.
using canvas_view = std::vector<canvas>;
void add_canvas_sequence(
    vask::collection_contents &contents, const char *name, const std::vector<canvas_view> &views, int32_t ticks_per_frame = 1);
void add_color_sequence(vask::collection_contents &contents);                  // shows bitmap 0
void add_unused_sequences(vask::collection_contents &contents, int32_t until); // up to that number

} // namespace starter_game
