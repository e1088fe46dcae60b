#include "render/render_list_debug.h"

#include "images/drawing.h"
#include "render/renderer.h"
#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

namespace {

constexpr rgb_color line_color = {65535, 0, 0, 0};

point2d get_corner(const render_item &item, int32_t corner)
{
    const view_vertex &vertex = *item.corners[corner].vertex;
    return {vertex.screen_x, vertex.screen_y};
}

void draw_edge(bitmap &destination, const render_item &item, int32_t from, int32_t to)
{
    draw_line(destination, line_color, get_corner(item, from), get_corner(item, to), nullptr);
}

void draw_edges(bitmap &destination, const render_item &item)
{
    draw_edge(destination, item, 0, 1);
    draw_edge(destination, item, 1, 2);
    draw_edge(destination, item, 2, 0);
}

bool edge_is_between_submeshes(const view_vertex &a, const view_vertex &b)
{
    const auto is_on_boundary = [](const view_vertex &vertex) {
        return vertex.source_x % submesh_cells == 0 || vertex.source_y % submesh_cells == 0;
    };
    return is_on_boundary(a) && is_on_boundary(b);
}

bool triangle_is_special_terrain(const render_item &item)
{
    int32_t x = 0, y = 0;
    for (const vertex_entry &corner : item.corners) {
        if (!cell_is_on_mesh(corner.vertex->source_x, corner.vertex->source_y))
            return false;
        x += corner.vertex->source_x * world_one;
        y += corner.vertex->source_y * world_one;
    }
    return get_terrain_type(x / 3, y / 3) != terrain_grass;
}

void draw_item(bitmap &destination, const render_item &item, int16_t mode)
{
    const bool is_landscape = item.kind == landscape_triangle_item;
    switch (mode) {
    case wireframe_everything: return draw_edges(destination, item);
    case wireframe_landscape_grid:
        if (is_landscape) {
            draw_edge(destination, item, 0, 1);
            draw_edge(destination, item, 1, 2);
        }
        return;
    case wireframe_submesh_edges:
        for (int32_t from = 0; is_landscape && from < 3; ++from)
            if (const int32_t to = (from + 1) % 3;
                edge_is_between_submeshes(*item.corners[from].vertex, *item.corners[to].vertex))
                draw_edge(destination, item, from, to);
        return;
    case wireframe_terrain_types:
        if (is_landscape && triangle_is_special_terrain(item)) {
            const point2d corners[] = {get_corner(item, 0), get_corner(item, 1), get_corner(item, 2)};
            fill_polygon(destination, line_color, corners, nullptr, 32768);
        }
        [[fallthrough]];
    case wireframe_landscape:
        if (is_landscape)
            draw_edges(destination, item);
        return;
    case wireframe_models:
        if (item.kind == model_triangle_item)
            draw_edges(destination, item);
        return;
    default: return;
    }
}

} // namespace

void draw_render_list_wireframe(bitmap &destination, uint32_t excluded_flags, int16_t mode)
{
    const render_list *list = get_current_render_list();
    if (!list)
        return;
    excluded_flags |= render_item_is_culled | render_item_is_in_second_pass;
    for (const render_item *item : *list)
        if (is_triangle(*item) && !(item->flags & excluded_flags))
            draw_item(destination, *item, mode);
}

} // namespace vask
