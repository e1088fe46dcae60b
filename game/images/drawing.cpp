#include "images/drawing.h"

#include "images/hardware_drawing.h"
#include "images/pixel_blending.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace vask {

namespace {

// A colour on its way into one bitmap.
struct pen {
    bitmap &destination;
    uint32_t pixel;
    bool is_opaque;
    int16_t table;
    int32_t level;

    pen(bitmap &target, const rgb_color &color, uint16_t transparency, int16_t transparency_table)
        : destination(target), pixel(target.bits_per_pixel == 8 ? color.red : encode_pixel(color, target.pixel_format)),
          is_opaque(transparency == 0 || target.bits_per_pixel == 8), table(transparency_table),
          level(transparency_level(transparency))
    {
    }

    void draw(int32_t x, int32_t y) const
    {
        uint8_t *address = get_bitmap_pixel_address(destination, x, y);
        switch (destination.bits_per_pixel) {
        case 8: *address = static_cast<uint8_t>(pixel); break;
        case 16: {
            uint16_t &old = *reinterpret_cast<uint16_t *>(address);
            old = is_opaque ? static_cast<uint16_t>(pixel)
                : destination.pixel_format == pixel_format_555
                ? blend_pixel<pixel_format_555>(get_transparency_level(table, level), old, pixel)
                : blend_pixel<pixel_format_565>(get_transparency_level(table, level), old, pixel);
            break;
        }
        default: {
            uint32_t &old = *reinterpret_cast<uint32_t *>(address);
            old = is_opaque ? pixel : blend_pixel<pixel_format_8888>(get_transparency_level(table, level), old, pixel);
        }
        }
    }

    void fill_row(int32_t left, int32_t right, int32_t y) const // of 16-bit bitmaps
    {
        uint16_t *row = reinterpret_cast<uint16_t *>(get_bitmap_row(destination, y));
        uint16_t value = static_cast<uint16_t>(pixel);
        if (is_opaque) {
            fill_run(row + left, right - left, value);
            return;
        }
        std::array<uint16_t, 64> source;
        source.fill(value);
        for (int32_t x = left; x < right; x += 64)
            blend_run(row + x, source.data(), std::min(right - x, 64), destination.pixel_format, table, level);
    }
};

bool can_be_filled(const bitmap &destination)
{
    return destination.bits_per_pixel == 16 && !(destination.flags & bitmap_undrawable_flags);
}

// The part of the bitmap that may be drawn on; false when there is none.
bool get_drawable_area(const bitmap &destination, const rectangle *clip, rectangle &area)
{
    area = get_bitmap_bounds(destination);
    return !rect_is_empty(area) && (!clip || intersect_rect(area, *clip, area));
}

struct polygon_edge {
    int32_t top, bottom;
    int64_t x, slope; // 16.16, x at the top
};

} // namespace

void draw_line(bitmap &destination, const rgb_color &color, const point2d &a, const point2d &b, const rectangle *clip,
    uint16_t transparency, int16_t transparency_table)
{
    rectangle area;
    if (destination.flags & bitmap_undrawable_flags || !get_drawable_area(destination, clip, area))
        return;
    const point2d &start = b.y < a.y ? b : a, &end = b.y < a.y ? a : b;
    if (is_hardware_pixel_format(destination.pixel_format)) {
        draw_hardware_line(destination, encode_hardware_color(color, transparency), start, end);
        return;
    }
    pen line(destination, color, transparency, transparency_table);
    int32_t dx = end.x - start.x, dy = end.y - start.y;
    int32_t step_x = (dx > 0) - (dx < 0), step_y = (dy > 0) - (dy < 0);
    int32_t ax = 2 * std::abs(dx), ay = 2 * std::abs(dy);
    bool is_steep = ax <= ay;
    int32_t error = is_steep ? ax - ay / 2 : ay - ax / 2;
    int32_t x = start.x, y = start.y;
    for (int32_t steps = std::max(ax, ay) / 2;; --steps) {
        if (x >= area.left && x < area.right && y >= area.top && y < area.bottom)
            line.draw(x, y);
        if (steps == 0)
            return;
        if (is_steep) {
            if (error >= 0) {
                x += step_x;
                error -= ay;
            }
            y += step_y;
            error += ax;
        } else {
            if (error >= 0) {
                y += step_y;
                error -= ax;
            }
            x += step_x;
            error += ay;
        }
    }
}

void frame_rect(bitmap &destination, const rgb_color &color, const rectangle &r, const rectangle *clip, uint16_t transparency,
    int16_t transparency_table)
{
    int16_t right = static_cast<int16_t>(r.right - 1), bottom = static_cast<int16_t>(r.bottom - 1);
    const point2d corners[] = {{r.left, r.top}, {right, r.top}, {right, bottom}, {r.left, bottom}};
    frame_polygon(destination, color, corners, clip, transparency, transparency_table);
}

void frame_polygon(bitmap &destination, const rgb_color &color, std::span<const point2d> corners, const rectangle *clip,
    uint16_t transparency, int16_t transparency_table)
{
    for (size_t i = 0; i < corners.size(); ++i)
        draw_line(destination, color, corners[i], corners[(i + 1) % corners.size()], clip, transparency, transparency_table);
}

void fill_rect(bitmap &destination, const rgb_color &color, const rectangle &r, const rectangle *clip, uint16_t transparency,
    int16_t transparency_table)
{
    rectangle area;
    if (!can_be_filled(destination) || !get_drawable_area(destination, clip, area) || !intersect_rect(area, r, area))
        return;
    if (is_hardware_pixel_format(destination.pixel_format)) {
        fill_hardware_rect(
            destination, encode_hardware_color(color, transparency), area.left, area.right, area.top, area.bottom);
        return;
    }
    pen fill(destination, color, transparency, transparency_table);
    for (int32_t y = area.top; y < area.bottom; ++y)
        fill.fill_row(area.left, area.right, y);
}

void fill_polygon(bitmap &destination, const rgb_color &color, std::span<const point2d> corners, const rectangle *clip,
    uint16_t transparency, int16_t transparency_table)
{
    rectangle area;
    if (!can_be_filled(destination) || !get_drawable_area(destination, clip, area))
        return;
    if (is_hardware_pixel_format(destination.pixel_format)) {
        fill_hardware_polygon(destination, encode_hardware_color(color, transparency), corners);
        return;
    }

    // Kept between calls, so that drawing a frame allocates nothing.
    static thread_local std::vector<polygon_edge> edges;
    static thread_local std::vector<int64_t> crossings;
    edges.clear();
    int32_t first_row = area.bottom, last_row = area.top;
    for (size_t i = 0; i < corners.size(); ++i) {
        const point2d &a = corners[i], &b = corners[(i + 1) % corners.size()];
        if (a.y == b.y)
            continue;
        const point2d &upper = a.y < b.y ? a : b, &lower = a.y < b.y ? b : a;
        edges.push_back(
            {upper.y, lower.y, upper.x * int64_t{65536}, (lower.x - upper.x) * int64_t{65536} / (lower.y - upper.y)});
        first_row = std::min<int32_t>(first_row, upper.y);
        last_row = std::max<int32_t>(last_row, lower.y);
    }

    pen fill(destination, color, transparency, transparency_table);
    for (int32_t y = std::max<int32_t>(first_row, area.top); y < std::min<int32_t>(last_row, area.bottom); ++y) {
        crossings.clear();
        for (const polygon_edge &edge : edges)
            if (edge.top <= y && y < edge.bottom)
                crossings.push_back(edge.x + edge.slope * (y - edge.top));
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            int32_t left = std::max<int32_t>(static_cast<int32_t>(crossings[i] >> 16), area.left);
            int32_t right = std::min<int32_t>(static_cast<int32_t>((crossings[i + 1] + 65535) >> 16), area.right);
            if (left < right)
                fill.fill_row(left, right, y);
        }
    }
}

} // namespace vask
