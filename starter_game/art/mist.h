// Pictures that one can see through: smoke, flames, spray.
//
// Soft blots of paint are laid over each other; each pixel ends as the nearest colour of a palette and
// one of 16 levels of opacity.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/palettes.h"

#include <cstdint>
#include <vector>

namespace starter_game {

class mist {
public:
    mist(int32_t width, int32_t height, int32_t origin_x, int32_t origin_y);

    int32_t width, height, origin_x, origin_y; // x runs to the right and y up from the origin

    void add(int32_t column, int32_t row, const paint &color, double opacity);            // over what is there
    void add_blot(double x, double y, double radius, const paint &color, double opacity); // thinner toward its edge
    void add_drop(double x, double y, double radius, const paint &color, double opacity); // sharp

    // Calls get(x, y) for every pixel: the paint and opacity there.
    struct layer {
        paint color;
        double opacity;
    };
    template <class source> void cover(source &&get)
    {
        for (int32_t row = 0; row < height; ++row)
            for (int32_t column = 0; column < width; ++column) {
                const layer here = get(column + 0.5 - origin_x, origin_y - row - 0.5);
                add(column, row, here.color, here.opacity);
            }
    }

    // What get(x, y) leaves of the opacity, 0 to 1.
    template <class source> void thin(source &&get)
    {
        for (int32_t row = 0; row < height; ++row)
            for (int32_t column = 0; column < width; ++column)
                if (layer &pixel = pixels[static_cast<size_t>(row * width + column)]; pixel.opacity > 0)
                    pixel.opacity *= get(column + 0.5 - origin_x, origin_y - row - 0.5);
    }

    // With the opacity in each pixel.
    vask::owned_bitmap make_bitmap(color_finder &find) const;

private:
    std::vector<layer> pixels;
};

} // namespace starter_game
