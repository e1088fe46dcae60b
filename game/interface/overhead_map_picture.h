// The picture of the battlefield that the overhead map shows: the map's own, with a dot for each unit,
// a symbol for each flag and the lines that players draw.
//
// It is seen from above with x growing to the left. Some of its 256 colours, those that it needs least,
// are given to dots and lines; this happens on a copy.
#pragma once

#include "cseries/world_math.h"
#include "images/bitmaps.h"

#include <cstdint>
#include <span>

namespace vask {

enum overhead_colors : uint16_t { // what dots stand for
    overhead_shows_sides,         // own, allied, enemies
    overhead_shows_teams,         // each in its captain's colour
};

struct drawing_point {
    uint8_t x, y;
}; // sent; of the whole picture, as others may see another part. 0, 0 ends a stroke
constexpr int32_t maximum_drawing_points = 200;

struct overhead_picture_state {
    uint16_t colors;
    bool is_drawn_on; // the player's own drawing mode
    bool blinks;      // the other half of a flag symbol's period
    std::span<const drawing_point> drawing;
};

bool prepare_overhead_picture(); // per map; false: it has none
void dispose_overhead_picture();

void compose_overhead_picture(const overhead_picture_state &state);
drawing_point get_drawing_point(const point2d &pixel); // of the composed picture
void draw_overhead_stroke(const drawing_point &from, const drawing_point &to);

const bitmap &get_overhead_picture();
const void *get_overhead_shading(uint16_t colors, const bitmap &destination);

// Between the world and the composed picture's pixels.
point2d get_overhead_point(const world_point2d &point);
world_point2d get_point_under_overhead_pixel(int32_t x, int32_t y);
bool overhead_pixel_is_seen(int32_t x, int32_t y);

// What is explored lies in the middle of the room that the whole picture would take.
point2d get_overhead_centering();

} // namespace vask
