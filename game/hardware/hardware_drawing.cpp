// 2D drawing on the graphics card's frame, and the states and quads that all drawing is made of.

#include "images/hardware_drawing.h"

#include "hardware/back_end.h"
#include "hardware/bitmap_textures.h"
#include "hardware/interface_tiles.h"
#include "images/shading_tables.h"

#include <algorithm>

namespace vask {

namespace {

using platform::gpu_blending;

// Null when the bitmap is no part of the frame.
const back_end *get_back_end(const bitmap &destination)
{
    const back_end *device = get_running_back_end();
    return device && device->pixel_format == destination.pixel_format ? device : nullptr;
}

platform::gpu_vertex make_flat_vertex(const bitmap &destination, const point2d &point, uint32_t color)
{
    return {static_cast<float>(destination.screen_left + point.x), static_cast<float>(destination.screen_top + point.y), 1, 0,
        0, color};
}

const drawing_style &get_style(const back_end &device, drawing_kind kind)
{
    const bool is_world =
        kind == ground_drawing || kind == thing_drawing || (kind == glyph_drawing && device.draws_glyphs_as_world);
    return is_world ? device.world_style : device.flat_style;
}

} // namespace

uint32_t get_vertex_color(const rgb_color &color, uint16_t transparency)
{
    return uint32_t{get_running_back_end()->get_alpha(transparency)} << 24 |
        (encode_pixel(color, pixel_format_8888) & 0xFFFFFF);
}

platform::gpu_state get_drawing_state(drawing_kind kind, const bitmap &destination, platform::gpu_texture texture)
{
    const drawing_style &style = get_style(*get_running_back_end(), kind);
    return {texture, kind == ground_drawing || kind == bar_drawing ? gpu_blending::opaque : gpu_blending::blended,
        style.is_filtered, style.is_fogged, style.is_dithered, get_screen_area(destination)};
}

platform::gpu_state get_drawing_state(
    drawing_kind kind, const bitmap &destination, const bitmap_texture &texture, uint16_t transparency)
{
    platform::gpu_state state = get_drawing_state(kind, destination, texture.texture);
    if (texture.is_cut_out && !transparency)
        state.blending = gpu_blending::cut_out;
    return state;
}

void draw_quad(
    const bitmap &destination, const rectangle &area, uint32_t color, const texture_area &texels, float inverse_depth)
{
    const auto get_corner = [&](int16_t x, int16_t y, float u, float v) {
        const platform::gpu_vertex flat = make_flat_vertex(destination, {x, y}, color);
        return platform::gpu_vertex{flat.x, flat.y, inverse_depth, u, v, color};
    };
    platform::draw_gpu_polygon(
        {{get_corner(area.left, area.top, texels.left, texels.top), get_corner(area.right, area.top, texels.right, texels.top),
            get_corner(area.right, area.bottom, texels.right, texels.bottom),
            get_corner(area.left, area.bottom, texels.left, texels.bottom)}});
}

void draw_hardware_line(bitmap &destination, uint32_t color, const point2d &a, const point2d &b)
{
    if (!get_back_end(destination))
        return;
    platform::set_gpu_state(get_drawing_state(color_drawing, destination));
    platform::draw_gpu_line(make_flat_vertex(destination, a, color), make_flat_vertex(destination, b, color));
}

void fill_hardware_rect(bitmap &destination, uint32_t color, int32_t left, int32_t right, int32_t top, int32_t bottom)
{
    if (!get_back_end(destination))
        return;
    platform::set_gpu_state(get_drawing_state(color_drawing, destination));
    draw_quad(destination, make_rect(left, top, right - left, bottom - top), color);
}

// As a fan around its middle: one from a corner would fill the notches of a star.
void fill_hardware_polygon(bitmap &destination, uint32_t color, std::span<const point2d> corners)
{
    const back_end *device = get_back_end(destination);
    const auto is_outside = [&](const point2d &corner) {
        return corner.x < 0 || corner.x > destination.width || corner.y < 0 || corner.y > destination.height;
    };
    if (!device || (!device->cuts_polygons && std::ranges::any_of(corners, is_outside)))
        return;
    platform::gpu_vertex middle = make_flat_vertex(destination, {0, 0}, color);
    for (const point2d &corner : corners) {
        middle.x += static_cast<float>(corner.x) / static_cast<float>(corners.size());
        middle.y += static_cast<float>(corner.y) / static_cast<float>(corners.size());
    }
    platform::set_gpu_state(get_drawing_state(color_drawing, destination));
    for (size_t i = 0; i < corners.size(); ++i)
        platform::draw_gpu_polygon({{middle, make_flat_vertex(destination, corners[i], color),
            make_flat_vertex(destination, corners[(i + 1) % corners.size()], color)}});
}

void draw_hardware_bitmap(bitmap &destination, const bitmap &source, const void *shading_table, const rectangle &area,
    const point2d &position, uint16_t transparency)
{
    const back_end *device = get_back_end(destination);
    const bitmap_texture *texture = device && shading_table ? device->prepare_texture(source, shading_table, false) : nullptr;
    if (!texture)
        return;
    const auto get_u = [&](int32_t x) { return static_cast<float>(x - position.x) / static_cast<float>(texture->width); };
    const auto get_v = [&](int32_t y) { return static_cast<float>(y - position.y) / static_cast<float>(texture->height); };
    platform::set_gpu_state(get_drawing_state(bitmap_drawing, destination, *texture, transparency));
    draw_quad(destination, area, get_vertex_color(white_color, transparency),
        {get_u(area.left), get_v(area.top), get_u(area.right), get_v(area.bottom)});
}

void draw_hardware_character(bitmap &destination, const font_character &character, uint32_t color, int32_t x, int32_t y,
    int32_t first_column, int32_t first_row, int32_t width, int32_t height)
{
    if (!get_back_end(destination))
        return;
    const interface_tile glyph = get_glyph_tile(character, make_rect(first_column, first_row, width, height));
    platform::set_gpu_state(get_drawing_state(glyph_drawing, destination, glyph.texture));
    draw_quad(destination, make_rect(x, y, width, height), color, glyph.area);
}

} // namespace vask
