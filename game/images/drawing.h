// 2D drawing: lines, rectangles, polygons, bitmaps and sprites.
//
// All operations draw on any bitmap that they can handle and do nothing on others. A null clip
// rectangle is the whole bitmap. Transparency is 0 (opaque) to 65535; any other value than 0 blends
// at one of 16 levels through a transparency table (see shading_tables.h).
//
// Today's programs don't call mirror_bitmap.
#pragma once

#include "images/bitmaps.h"
#include "images/colors.h"
#include "images/rectangles.h"
#include "images/shading_tables.h"

#include <cstdint>
#include <span>

namespace vask {

void draw_line(bitmap &destination, const rgb_color &color, const point2d &a, const point2d &b, const rectangle *clip,
    uint16_t transparency = 0, int16_t transparency_table = plain_transparency);
void frame_rect(bitmap &destination, const rgb_color &color, const rectangle &r, const rectangle *clip,
    uint16_t transparency = 0, int16_t transparency_table = plain_transparency);
void frame_polygon(bitmap &destination, const rgb_color &color, std::span<const point2d> corners, const rectangle *clip,
    uint16_t transparency = 0, int16_t transparency_table = plain_transparency);

// These fill 16-bit and hardware bitmaps only.
void fill_rect(bitmap &destination, const rgb_color &color, const rectangle &r, const rectangle *clip,
    uint16_t transparency = 0, int16_t transparency_table = plain_transparency);
void fill_polygon(bitmap &destination, const rgb_color &color, std::span<const point2d> corners, const rectangle *clip,
    uint16_t transparency = 0, int16_t transparency_table = plain_transparency);

// The shading table gives the destination's pixel for each colour index of an 8-bit source.
void draw_bitmap(bitmap &destination, const point2d &position, const bitmap &source, const rectangle *clip,
    const void *shading_table, uint16_t transparency = 0, int16_t transparency_table = plain_transparency);

void double_bitmap(const bitmap &source, bitmap &destination); // 16-bit, to twice the width and height
void mirror_bitmap(bitmap &image);

// Sprites of a collection.

enum shape_placement : uint32_t { // centred where no side is given
    shape_at_left = 1,
    shape_at_right = 2, // before the left
    shape_at_top = 4,   // before the bottom
    shape_at_bottom = 8,
    shape_by_origin = 16, // then its origin lies where its middle would
    shape_has_shading_table = 32,
    shape_returns_area = 64, // in the rectangle
};

// How a shape is coloured: its collection's own colours, hue values for it, or a ready shading table.
struct shape_colors {
    std::span<const rgb_color> hue_values;
    const void *shading_table = nullptr; // with shape_has_shading_table
};

void draw_shape(bitmap &destination, int16_t collection, int16_t sequence, int16_t view, int16_t frame, rectangle &r,
    const rectangle *clip, const shape_colors &colors, uint16_t transparency = 0,
    int16_t transparency_table = plain_transparency, uint32_t placement = 0, int16_t offset = 0);

// Nine frames of a sequence as a frame of any size: centre, corners, edges.
void draw_tiled_shape_box(bitmap &destination, int16_t collection, int16_t sequence, int16_t view, const rectangle &r,
    const rectangle *clip, std::span<const rgb_color> hue_values, uint16_t transparency = 0,
    int16_t transparency_table = plain_transparency);

} // namespace vask
