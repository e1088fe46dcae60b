// The tables that the game needs to draw on a texture: the colour between two, and each colour with blood on it.
//
// The shades of blood are new colours. They take the places in the palette that the texture doesn't use.
#pragma once

#include "images/bmp_files.h"

#include <array>

namespace cyrel {

struct color_use {
    int32_t index;
    int64_t count;
};
using palette_histogram = std::array<color_use, vask::maximum_colors>; // by index, until it is sorted

palette_histogram count_palette_use(const vask::bmp_picture &image);
int32_t count_unused_colors(const palette_histogram &histogram);
bool has_room_for_blood(const palette_histogram &histogram); // colour 0 is no place for it

std::vector<uint8_t> build_blend_table(const vask::color_table &table);

// There must be room for them. Answers the blood table.
std::vector<uint8_t> build_blood_colors(vask::color_table &table, palette_histogram histogram);

} // namespace cyrel
