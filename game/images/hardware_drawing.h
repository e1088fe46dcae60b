// 2D drawing on a hardware frame buffer: what images ask of the back ends, which define these.
//
// A bitmap of a hardware pixel format has no pixels: the drawing operations pass what they were asked
// to these. Coordinates are the bitmap's own. Colours are 8-8-8-8 with 255 for opaque.
//
// Today's programs don't call set_screen_palette.
#pragma once

#include "images/bitmaps.h"
#include "images/fonts.h"

#include <cstdint>
#include <span>

namespace vask {

bool device_needs_square_textures();
bool device_shows_system_cursor();           // else the game draws its own
int16_t get_hardware_shading_pixel_format(); // of the shading tables that it draws with; 5-6-5 in software

void forget_hardware_textures(int16_t collection);  // before it is unloaded
void set_screen_palette(const color_table &colors); // shown at once by a screen of 256 colours

void draw_hardware_line(bitmap &destination, uint32_t color, const point2d &a, const point2d &b);
void fill_hardware_rect(bitmap &destination, uint32_t color, int32_t left, int32_t right, int32_t top, int32_t bottom);
void fill_hardware_polygon(bitmap &destination, uint32_t color, std::span<const point2d> corners);

// The part of the source that falls into the area; the shading table is that of draw_bitmap.
void draw_hardware_bitmap(bitmap &destination, const bitmap &source, const void *shading_table, const rectangle &area,
    const point2d &position, uint16_t transparency);

// The visible part of a glyph, from the given column and row of it.
void draw_hardware_character(bitmap &destination, const font_character &character, uint32_t color, int32_t x, int32_t y,
    int32_t first_column, int32_t first_row, int32_t width, int32_t height);

} // namespace vask
