// Looking at what a dialog draws.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "images/collections.h"
#include "tests/support/tag_store.h"

constexpr vask::rgb_color paper = {32768, 32768, 32768, 0}, red = {65535, 0, 0, 0}, blue = {0, 0, 65535, 0};

// The whole dialog, on grey paper.
struct dialog_picture {
    vask::owned_bitmap image = vask::new_bitmap(200, 200, 0, vask::pixel_format_565);

    explicit dialog_picture(vask::dialog *owner)
    {
        vask::set_dialog_background(owner, int16_t{vask::NONE}, 0);
        vask::set_dialog_fill_color(owner, paper);
        vask::draw_dialog(image, owner);
    }

    uint16_t at(int32_t x, int32_t y) const { return *reinterpret_cast<uint16_t *>(get_bitmap_pixel_address(image, x, y)); }
    bool shows(int32_t x, int32_t y, const vask::rgb_color &color) const
    {
        return at(x, y) == encode_pixel(color, vask::pixel_format_565);
    }
    int32_t get_redness(int32_t x, int32_t y) const { return (at(x, y) >> 11) - (at(x, y) & 31); } // below 0: blue
};

// Sequences of squares of 20 pixels, in which red and blue take turns from view to view and from frame to frame.
inline void make_red_and_blue_pictures(vask::tag code, int16_t sequences, int16_t views, int16_t frames)
{
    using namespace vask;
    collection_contents pictures;
    pictures.color_tables.push_back({.color_count = 256});
    int16_t squares[2];
    for (uint8_t color : {1, 2}) {
        pictures.color_tables[0].colors[color] = color == 1 ? red : blue;
        owned_bitmap square = new_bitmap(20, 20, 20, pixel_format_8_bit);
        std::fill_n(square.pixels, 20 * 20, color);
        squares[color - 1] =
            add_bitmap_instance(pictures, add_collection_bitmap(pictures, "square", std::move(square)), 10, 10);
    }
    sequence_header header;
    header.view_count = views;
    header.frame_count = frames;
    std::vector<int16_t> instances;
    for (int32_t i = 0; i < views * frames; ++i)
        instances.push_back(squares[(i / views + i % views) % 2]);
    for (int16_t sequence = 0; sequence < sequences; ++sequence)
        add_collection_sequence(pictures, "squares", header, instances);
    make_collection_tag(code, pictures);
}
