// Drawing the sprites of a collection, one by one or as a frame of nine pieces.

#include "images/collections.h"
#include "images/drawing.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

bool has_16_bit_pixels(const bitmap &destination)
{
    return destination.bits_per_pixel == 16 && !is_hardware_pixel_format(destination.pixel_format);
}

// The shading table for interface art on this bitmap.
const void *get_colors(const bitmap &destination, int16_t collection, std::span<const rgb_color> hue_values)
{
    return get_collection_color_lookup(collection, hue_values, has_16_bit_pixels(destination));
}

// A collection's own tables are in the device's format, but dialogs are always drawn in 5-6-5.
const void *adapt_shading_table(const bitmap &destination, const void *table, std::array<uint16_t, maximum_colors> &adapted)
{
    const int16_t format = get_shapes_pixel_format();
    if (!table || !has_16_bit_pixels(destination) || format == pixel_format_565)
        return table;
    const auto from_8888 = [](uint32_t it) {
        return static_cast<uint16_t>((it >> 8 & 0xF800) | (it >> 5 & 0x7E0) | (it >> 3 & 0x1F));
    };
    const auto from_555 = [](uint16_t it) { return static_cast<uint16_t>((it << 1 & 0xFFC0) | (it & 0x1F)); };
    for (size_t i = 0; i < adapted.size(); ++i)
        adapted[i] = format == pixel_format_8888 ? from_8888(static_cast<const uint32_t *>(table)[i])
                                                 : from_555(static_cast<const uint16_t *>(table)[i]);
    return adapted.data();
}

int32_t place_shape(
    uint32_t placement, uint32_t at_start, uint32_t at_end, int32_t start, int32_t end, int32_t size, int32_t offset)
{
    if (placement & at_start)
        return start + offset;
    if (placement & at_end)
        return end - size - offset;
    return start + (end - start) / 2 - size / 2;
}

// Nine-piece boxes.

struct box_piece {
    enum : uint8_t { left = 1, right = 2, top = 4, bottom = 8 }; // no side: the whole length
    uint8_t sides;
    bool is_corner, keeps_off_corners;
};
constexpr box_piece box_pieces[] = {
    {0, false, false}, // the centre, behind all others
    {box_piece::left | box_piece::top, true, true},
    {box_piece::right | box_piece::top, true, true},
    {box_piece::left | box_piece::bottom, true, true},
    {box_piece::right | box_piece::bottom, true, true},
    {box_piece::top, false, true},
    {box_piece::left, false, true},
    {box_piece::bottom, false, true},
    {box_piece::right, false, true},
};

struct corner {
    uint8_t sides;
    rectangle area;
};

rectangle get_piece_area(const box_piece &piece, const rectangle &box, const bitmap &frame)
{
    rectangle area = box;
    if (piece.sides & box_piece::left)
        area.right = static_cast<int16_t>(box.left + frame.width);
    if (piece.sides & box_piece::right)
        area.left = static_cast<int16_t>(box.right - frame.width);
    if (piece.sides & box_piece::top)
        area.bottom = static_cast<int16_t>(box.top + frame.height);
    if (piece.sides & box_piece::bottom)
        area.top = static_cast<int16_t>(box.bottom - frame.height);
    return area;
}

// A corner on another side than the piece pushes the piece's edge away from that side.
void keep_off_corner(const box_piece &piece, const corner &taken, rectangle &area)
{
    rectangle common;
    if (!intersect_rect(area, taken.area, common))
        return;
    uint8_t other_sides = taken.sides & static_cast<uint8_t>(~piece.sides);
    if (other_sides & box_piece::left)
        area.left = taken.area.right;
    else if (other_sides & box_piece::right)
        area.right = taken.area.left;
    else if (other_sides & box_piece::top)
        area.top = taken.area.bottom;
    else if (other_sides & box_piece::bottom)
        area.bottom = taken.area.top;
}

} // namespace

void draw_shape(bitmap &destination, int16_t collection, int16_t sequence, int16_t view, int16_t frame, rectangle &r,
    const rectangle *clip, const shape_colors &colors, uint16_t transparency, int16_t transparency_table, uint32_t placement,
    int16_t offset)
{
    point2d origin = {0, 0};
    const bitmap *image = get_sequence_bitmap(collection, sequence, view, frame, &origin);
    if (!image)
        return;
    int32_t x = placement & shape_at_right ? r.right - image->width - offset
                                           : place_shape(placement, shape_at_left, 0, r.left, r.right, image->width, offset);
    int32_t y = place_shape(placement, shape_at_top, shape_at_bottom, r.top, r.bottom, image->height, offset);
    if (placement & shape_by_origin) {
        x += image->width / 2 - origin.x;
        y += image->height / 2 - origin.y;
    }
    point2d position = {static_cast<int16_t>(x), static_cast<int16_t>(y)};
    std::array<uint16_t, maximum_colors> adapted;
    const void *shading_table = placement & shape_has_shading_table
        ? adapt_shading_table(destination, colors.shading_table, adapted)
        : get_colors(destination, collection, colors.hue_values);
    draw_bitmap(destination, position, *image, clip, shading_table, transparency, transparency_table);
    if (placement & shape_returns_area)
        set_rect(r, position.x, position.y, static_cast<int16_t>(x + image->width), static_cast<int16_t>(y + image->height));
}

void draw_tiled_shape_box(bitmap &destination, int16_t collection, int16_t sequence, int16_t view, const rectangle &r,
    const rectangle *clip, std::span<const rgb_color> hue_values, uint16_t transparency, int16_t transparency_table)
{
    rectangle visible = r;
    if (rect_is_empty(r) || (clip && !intersect_rect(r, *clip, visible)))
        return;
    const void *shading_table = get_colors(destination, collection, hue_values);
    int32_t frame_count = get_sequence_frame_count(collection, sequence, count_frames);
    corner corners[4];
    int32_t corner_count = 0;
    for (int16_t i = 0; i < std::min<int32_t>(frame_count, std::size(box_pieces)); ++i) {
        const bitmap *frame = get_sequence_bitmap(collection, sequence, view, i);
        if (!frame || frame->width <= 0 || frame->height <= 0)
            continue;
        const box_piece &piece = box_pieces[i];
        const rectangle whole_area = get_piece_area(piece, r, *frame);
        rectangle area = whole_area;
        if (piece.keeps_off_corners)
            for (int32_t c = 0; c < corner_count; ++c)
                keep_off_corner(piece, corners[c], area);
        if (piece.is_corner)
            corners[corner_count++] = {piece.sides, area};
        rectangle piece_clip;
        if (!intersect_rect(area, visible, piece_clip))
            continue;
        // A piece at a side stays there, however much of it the corners take.
        int32_t left = piece.sides & (box_piece::left | box_piece::right) ? whole_area.left : area.left;
        int32_t top = piece.sides & (box_piece::top | box_piece::bottom) ? whole_area.top : area.top;
        for (int32_t y = top; y < area.bottom; y += frame->height)
            for (int32_t x = left; x < area.right; x += frame->width)
                draw_bitmap(destination, {static_cast<int16_t>(x), static_cast<int16_t>(y)}, *frame, &piece_clip, shading_table,
                    transparency, transparency_table);
    }
}

} // namespace vask
