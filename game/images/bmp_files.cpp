#include "images/bmp_files.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

constexpr int64_t file_header_size = 14, shortest_info_size = 40, palette_entry_size = 4;

// Of the numbers in the two headers, which are little-endian.
enum bmp_offset {
    pixels_offset = 10,
    info_size_offset = 14,
    width_offset = 18,
    height_offset = 22, // negative: the top row comes first
    planes_offset = 26,
    depth_offset = 28,
    compression_offset = 30,
    color_count_offset = 46,
};

uint32_t read_number(std::span<const uint8_t> file, bmp_offset offset, int32_t size)
{
    uint32_t number = 0;
    while (size-- > 0)
        number = number << 8 | file[offset + size];
    return number;
}

void color_table_from_palette(std::span<const uint8_t> entries, color_table &palette)
{
    palette.color_count = maximum_colors;
    for (rgb_color *color = palette.colors; !entries.empty(); entries = entries.subspan(palette_entry_size))
        *color++ = {static_cast<uint16_t>(entries[2] << 8), static_cast<uint16_t>(entries[1] << 8),
            static_cast<uint16_t>(entries[0] << 8), 0};
}

} // namespace

bmp_fault decode_bmp_file(std::span<const uint8_t> file, bmp_picture &picture)
{
    picture = {};
    if (file.size() < 2 || file[0] != 'B' || file[1] != 'M')
        return bmp_fault::no_bitmap;
    if (std::ssize(file) < file_header_size + shortest_info_size || read_number(file, info_size_offset, 4) < shortest_info_size)
        return bmp_fault::damaged;

    const int64_t stated_height = static_cast<int32_t>(read_number(file, height_offset, 4));
    picture.width = static_cast<int32_t>(read_number(file, width_offset, 4));
    picture.height = static_cast<int32_t>(std::min<int64_t>(std::abs(stated_height), INT32_MAX));
    picture.bits_per_pixel = static_cast<int32_t>(read_number(file, depth_offset, 2));
    picture.stated_color_count = read_number(file, color_count_offset, 4);
    if (read_number(file, compression_offset, 4) != 0)
        return bmp_fault::compressed;
    if (picture.bits_per_pixel != 8)
        return bmp_fault::other_depth;

    const int64_t colors =
        picture.stated_color_count ? std::min<int64_t>(picture.stated_color_count, maximum_colors) : maximum_colors;
    const int64_t palette = file_header_size + read_number(file, info_size_offset, 4),
                  palette_size = colors * palette_entry_size;
    // Some programs forget the palette in their offset, or give none.
    const int64_t pixels = std::max<int64_t>(read_number(file, pixels_offset, 4), palette + palette_size),
                  stride = (int64_t{picture.width} + 3) & ~3;
    if (picture.width <= 0 || picture.height == 0 || pixels + stride * picture.height > std::ssize(file))
        return bmp_fault::damaged;

    color_table_from_palette(file.subspan(palette, palette_size), picture.palette);
    for (int32_t y = 0; y < picture.height; ++y) {
        const uint8_t *row = &file[pixels + stride * (stated_height < 0 ? y : picture.height - 1 - y)];
        picture.pixels.insert(picture.pixels.end(), row, row + picture.width);
    }
    return read_number(file, planes_offset, 2) == 1 ? bmp_fault::none : bmp_fault::other_planes;
}

} // namespace vask
