// BMP files, in which map makers bring their pictures. Only plain ones of 8 bits a pixel are read.
#pragma once

#include "images/colors.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vask {

enum class bmp_fault {
    none,
    no_bitmap, // it doesn't start with "BM"
    damaged,   // it is cut short, or its sizes make no sense
    compressed,
    other_depth,  // the sizes and the depth are known all the same
    other_planes, // the picture is whole
};

struct bmp_picture {
    int32_t width = 0, height = 0;
    int32_t bits_per_pixel = 0;
    uint32_t stated_color_count = 0; // may be more than there is room for
    color_table palette = {};        // always 256; those that the file lacks are black
    std::vector<uint8_t> pixels;     // rows of width, the top one first
};

bmp_fault decode_bmp_file(std::span<const uint8_t> file, bmp_picture &picture);

} // namespace vask
