#include "render/screen_clipping.h"

#include <algorithm>

namespace vask {

namespace {

struct screen_edge {
    uint16_t is_beyond, is_on; // view_vertex_flags
    int16_t view_point::*coordinate;
    int16_t view_data::*extent, view_data::*focal_length;
    int32_t direction;
};

constexpr screen_edge screen_edges[] = {
    {vertex_is_above, vertex_is_on_top_edge, &view_point::y, &view_data::top_extent, &view_data::vertical_focal_length, 1},
    {vertex_is_below, vertex_is_on_bottom_edge, &view_point::y, &view_data::bottom_extent, &view_data::vertical_focal_length,
        -1},
    {vertex_is_left, vertex_is_on_left_edge, &view_point::x, &view_data::left_extent, &view_data::horizontal_focal_length, -1},
    {vertex_is_right, vertex_is_on_right_edge, &view_point::x, &view_data::right_extent, &view_data::horizontal_focal_length,
        1},
};

int64_t get_distance_from_edge(const view_data &view, const screen_edge &edge, const view_point &point)
{
    const int32_t focal_length = std::max<int32_t>(view.*edge.focal_length, 1);
    return point.*edge.coordinate + edge.direction * (point.z * (view.*edge.extent) / focal_length);
}

// A corner exactly on the edge counts as outside, so both distances can be the same, or on one side.
vertex_entry clip_edge_at_screen_edge(const view_data &view, const screen_edge &edge, const vertex_entry &inside,
    const vertex_entry &outside, view_vertex &vertex)
{
    const view_point &a = inside.vertex->position, &b = outside.vertex->position;
    const int64_t distance = get_distance_from_edge(view, edge, a), way = distance - get_distance_from_edge(view, edge, b);
    const int64_t t = way ? std::clamp<int64_t>(distance * fixed_one / way, 0, fixed_one) : fixed_one;
    const auto between = [t](int16_t from, int16_t to) { return static_cast<int16_t>(from + (t * (to - from) >> 16)); };
    const auto texture_between = [t](int32_t from, int32_t to) {
        return static_cast<int32_t>(from + ((to - from) >> 8) * (t >> 8));
    };

    constexpr uint16_t decided_anew = vertex_outside_mask | vertex_cannot_be_projected;
    vertex = {static_cast<uint16_t>((inside.vertex->flags & outside.vertex->flags & ~decided_anew) | edge.is_on), 0, 0,
        {between(a.x, b.x), between(a.y, b.y), between(a.z, b.z)}, 0, 0};
    project_view_vertex(view, vertex);
    return {&vertex, texture_between(inside.u, outside.u), texture_between(inside.v, outside.v)};
}

} // namespace

int32_t clip_polygon_to_screen(const view_data &view, const render_item &triangle, clipped_polygon &polygon)
{
    vertex_entry *const corners = polygon.corners;
    view_vertex *next_vertex = polygon.new_vertices;
    std::copy_n(triangle.corners, 3, corners);
    int32_t count = 3;
    for (const screen_edge &edge : screen_edges) {
        const auto is_beyond = [&](const vertex_entry &corner) { return (corner.vertex->flags & edge.is_beyond) != 0; };
        vertex_entry *const end = corners + count;
        if (std::none_of(corners, end, is_beyond))
            continue;
        if (std::all_of(corners, end, is_beyond))
            return 0;

        // Turned until the run of corners beyond the edge is at the end.
        while (is_beyond(corners[0]) || !is_beyond(end[-1]))
            std::rotate(corners, corners + 1, end);
        vertex_entry *run = end;
        while (is_beyond(run[-1]))
            --run;
        const vertex_entry leaving = clip_edge_at_screen_edge(view, edge, run[-1], run[0], *next_vertex++);
        const vertex_entry returning = clip_edge_at_screen_edge(view, edge, corners[0], end[-1], *next_vertex++);
        if ((leaving.vertex->flags | returning.vertex->flags) & vertex_cannot_be_projected)
            return 0;
        run[0] = leaving;
        run[1] = returning;
        count = static_cast<int32_t>(run - corners) + 2;
    }
    return count;
}

} // namespace vask
