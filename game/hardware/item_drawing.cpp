// Turns render items into polygons of the graphics card. What lacks its bitmap, its shading table or its
// texture draws nothing.

#include "hardware/back_end.h"
#include "hardware/bitmap_textures.h"
#include "hardware/interface_tiles.h"
#include "images/collections.h"
#include "images/drawing.h"
#include "render/scene.h"
#include "render/screen_clipping.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vask {

namespace {

void set_item_state(const render_item &item, platform::gpu_state state)
{
    if (item.flags & render_item_is_not_dithered && get_running_back_end()->spares_items_dithering)
        state.is_dithered = false;
    platform::set_gpu_state(state);
}

// The landscape's table has 16 bits on every device, so it is no palette.
const void *get_item_shading(const render_item &item)
{
    const void *row = get_collection_shading_table(item.collection, item.shading_table, item.shade_level);
    const int32_t row_bytes = maximum_colors * get_pixel_format_bytes(get_shapes_pixel_format());
    return row && get_loaded_collection(item.collection)->shading_tables[item.shading_table].row_bytes == row_bytes ? row
                                                                                                                    : nullptr;
}

// The part of the texture that the item's bitmap fills, less so many last columns and rows.
bool use_item_texture(const view_data &view, const render_item &item, int32_t shortening, texture_area &filled)
{
    const bitmap *image = get_collection_bitmap(item.collection, item.bitmap);
    const void *shading = image ? get_item_shading(item) : nullptr;
    const bitmap_texture *texture =
        shading ? get_running_back_end()->prepare_texture(*image, shading, item.flags & render_item_is_translucent) : nullptr;
    if (!texture)
        return false;
    set_item_state(item, get_drawing_state(thing_drawing, *view.destination, *texture, item.transparency));
    filled = {0, 0, static_cast<float>(image->width - shortening) / static_cast<float>(texture->width),
        static_cast<float>(image->height - shortening) / static_cast<float>(texture->height)};
    return true;
}

// A corner that rounding has left outside does no harm: the card cuts at the view's edges too.
void draw_polygon(const bitmap &destination, std::span<const vertex_entry> corners, const texture_area &texels, uint32_t color)
{
    const float u_step = (texels.right - texels.left) / fixed_one, v_step = (texels.bottom - texels.top) / fixed_one;
    platform::gpu_vertex vertices[clipped_polygon::maximum_corners];
    std::ranges::transform(corners, vertices, [&](const vertex_entry &corner) {
        const view_vertex &vertex = *corner.vertex;
        return platform::gpu_vertex{static_cast<float>(destination.screen_left + vertex.screen_x),
            static_cast<float>(destination.screen_top + vertex.screen_y), -1.0f / vertex.position.z,
            texels.left + static_cast<float>(corner.u) * u_step, texels.top + static_cast<float>(corner.v) * v_step, color};
    });
    platform::draw_gpu_polygon({vertices, corners.size()});
}

void draw_triangle(const view_data &view, const render_item &item)
{
    clipped_polygon polygon;
    const std::span corners(polygon.corners, static_cast<size_t>(clip_polygon_to_screen(view, item, polygon)));
    if (corners.empty())
        return;
    if (item.kind == landscape_triangle_item) {
        const interface_tile tile = get_ground_tile(item.hardware_tile);
        set_item_state(item, get_drawing_state(ground_drawing, *view.destination, tile.texture));
        draw_polygon(*view.destination, corners, tile.area, opaque_white);
    } else if (texture_area filled; use_item_texture(view, item, 0, filled)) {
        draw_polygon(*view.destination, corners, filled, get_vertex_color(white_color, item.transparency));
    }
}

bool get_visible_part(const view_data &view, const item_rectangle &r, rectangle &visible)
{
    visible = {std::max<int16_t>({r.top, r.first_row, 0}), std::max<int16_t>(r.left, 0),
        std::min({r.bottom, r.end_row, view.height}), std::min(r.right, view.width)};
    return !rect_is_empty(visible);
}

void draw_sprite(const view_data &view, const render_item &item)
{
    const item_rectangle &r = item.rectangle;
    rectangle visible;
    texture_area whole;
    if (!get_visible_part(view, r, visible) || !use_item_texture(view, item, get_running_back_end()->sprite_shortening, whole))
        return;
    if (item.flags & render_item_is_mirrored)
        std::swap(whole.left, whole.right);
    if (item.flags & render_item_is_upside_down)
        std::swap(whole.top, whole.bottom);
    const auto get_u = [&](int32_t x) {
        return std::lerp(whole.left, whole.right, static_cast<float>(x - r.left) / static_cast<float>(r.right - r.left));
    };
    const auto get_v = [&](int32_t y) {
        return std::lerp(whole.top, whole.bottom, static_cast<float>(y - r.top) / static_cast<float>(r.bottom - r.top));
    };
    draw_quad(*view.destination, visible, get_vertex_color(white_color, item.transparency),
        {get_u(visible.left), get_v(visible.top), get_u(visible.right), get_v(visible.bottom)},
        item.depth < 0 ? -1 / static_cast<float>(item.depth) : 1);
}

void draw_filled_rectangle(const view_data &view, const render_item &item)
{
    rectangle visible;
    if (!get_visible_part(view, item.rectangle, visible))
        return;
    set_item_state(item, get_drawing_state(color_drawing, *view.destination));
    draw_quad(*view.destination, visible, get_vertex_color(item.rectangle.color, item.transparency));
}

void draw_item(const view_data &view, const render_item &item)
{
    switch (item.kind) {
    case model_triangle_item:
    case landscape_triangle_item:
    case sprite_triangle_item: draw_triangle(view, item); break;
    case bitmap_item: draw_sprite(view, item); break;
    case filled_rectangle_item: draw_filled_rectangle(view, item); break;
    }
}

} // namespace

void draw_frame_on_hardware(const view_data &view, const render_list &list)
{
    const back_end *device = get_running_back_end();
    bitmap &destination = *view.destination;
    if (!device || device->pixel_format != destination.pixel_format)
        return;
    forget_ground_tiles();
    draw_bars();
    fill_rect(destination, black_color, get_bitmap_bounds(destination), nullptr); // past the map's edge nothing is drawn
    for_each_item_in_drawing_order(list, [&](const render_item &item) { draw_item(view, item); });
}

} // namespace vask
