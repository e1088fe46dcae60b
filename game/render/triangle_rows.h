// The rows of pixels that a triangle covers, and where each of them lies in its texture.
//
// Rows run from the top corner's up to, not including, the bottom corner's; neighbours that share an
// edge leave no gap between them. A texture lies in perspective: where a row starts and ends it is
// exact, between them even. So the ground keeps still under what stands on it.
#pragma once

#include "images/bitmaps.h"
#include "render/render_list.h"

#include <cstdint>

namespace vask {

inline uint16_t *get_pixels(const bitmap &destination, int32_t y)
{
    return reinterpret_cast<uint16_t *>(get_bitmap_row(destination, y));
}

// Some rows below each other, found all at once. Texture coordinates are 32-bit parts of a repeat: they
// wrap by themselves.
struct alignas(64) triangle_rows {
    static constexpr int32_t maximum = 16;

    int32_t first_x[maximum], widths[maximum]; // on the bitmap; a width may be 0
    uint32_t u[maximum], v[maximum], u_steps[maximum], v_steps[maximum];
    int32_t first_y, count;
};

struct screen_triangle {
    struct edge { // 16.16, x in row 0
        uint32_t x, step;
    };
    struct plane { // of a value that grows evenly over the screen
        float at_origin, per_column, per_row;
    };

    int32_t first_y, middle_y, end_y, end_x;
    edge left_edges[2], right_edges[2]; // above the middle corner, and from it on
    uint32_t origin_u, origin_v;        // the first corner's
    plane nearness, u, v;               // the way from the origin, by the nearness
    float farthest;
};

// Goes down a triangle. One repeat of its texture is 1 << coordinate_bits in the item's corners. Rows that
// are wider than the widest come in parts.
class triangle_scan {
public:
    triangle_scan(const bitmap &destination, const render_item &item, int coordinate_bits, int32_t widest);

    bool find_next_rows(); // false: there are no more
    triangle_rows rows;

private:
    screen_triangle triangle;
    int32_t widest, next_y, columns_done = 0;
};

} // namespace vask
