#include "render/picking.h"

#include "render/renderer.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vask {

namespace {

constexpr int32_t sprite_tolerance = 15, vertex_tolerance = 5; // pixels

struct screen_box {
    int32_t left, top, right, bottom;
};

// How much the second and the third corner have of a point seen on a triangle.
struct triangle_parts {
    float b, c;
};

std::optional<triangle_parts> find_in_triangle(const render_item &item, const point2d &point)
{
    const view_vertex &a = *item.corners[0].vertex, &b = *item.corners[1].vertex, &c = *item.corners[2].vertex;
    const auto cross = [](int64_t x1, int64_t y1, int64_t x2, int64_t y2) { return x1 * y2 - x2 * y1; };
    const int64_t area =
        cross(b.screen_x - a.screen_x, b.screen_y - a.screen_y, c.screen_x - a.screen_x, c.screen_y - a.screen_y);
    const int64_t of_b = cross(point.x - a.screen_x, point.y - a.screen_y, c.screen_x - a.screen_x, c.screen_y - a.screen_y);
    const int64_t of_c = cross(b.screen_x - a.screen_x, b.screen_y - a.screen_y, point.x - a.screen_x, point.y - a.screen_y);
    if (area <= 0 || of_b < 0 || of_c < 0 || of_b + of_c > area)
        return std::nullopt;
    // On screen, what is far away takes less room.
    const float part_a = static_cast<float>(area - of_b - of_c) / a.position.z;
    const float part_b = static_cast<float>(of_b) / b.position.z, part_c = static_cast<float>(of_c) / c.position.z;
    const float sum = part_a + part_b + part_c;
    return triangle_parts{part_b / sum, part_c / sum};
}

template <class getter> float blend_corners(const render_item &item, const triangle_parts &parts, getter get)
{
    const auto a = static_cast<float>(get(*item.corners[0].vertex));
    return a + parts.b * (static_cast<float>(get(*item.corners[1].vertex)) - a) +
        parts.c * (static_cast<float>(get(*item.corners[2].vertex)) - a);
}

bool find_vertex(pick_query &query, const render_item &item)
{
    for (; query.next_vertex < 3; ++query.next_vertex) {
        const view_vertex &vertex = *item.corners[query.next_vertex].vertex;
        const bool is_hit = query.is_point ? std::abs(vertex.screen_x - query.point.x) <= vertex_tolerance &&
                std::abs(vertex.screen_y - query.point.y) <= vertex_tolerance
                                           : vertex.screen_x >= query.box.left && vertex.screen_x <= query.box.right &&
                vertex.screen_y >= query.box.top && vertex.screen_y < query.box.bottom;
        if (!is_hit)
            continue;
        query.vertex_x = vertex.source_x;
        query.vertex_y = vertex.source_y;
        ++query.next_vertex;
        return true;
    }
    query.next_vertex = 0;
    return false;
}

bool shows_model(const render_item &item)
{
    return item.kind == model_triangle_item && !(item.flags & render_item_is_not_pickable);
}

pick_result get_vertex_result(const render_item &item)
{
    if (item.kind == landscape_triangle_item)
        return picked_ground_vertex;
    return shows_model(item) ? picked_model_vertex : picked_nothing;
}

void find_ground_point(pick_query &query, const render_item &item, const triangle_parts &parts)
{
    query.ground_point.x =
        static_cast<int32_t>(blend_corners(item, parts, [](const view_vertex &vertex) { return vertex.source_x * world_one; }));
    query.ground_point.y =
        static_cast<int32_t>(blend_corners(item, parts, [](const view_vertex &vertex) { return vertex.source_y * world_one; }));
}

void find_model_point(pick_query &query, const render_item &item, const triangle_parts &parts, const view_data &view)
{
    const uint32_t identifier = item.flags >> render_item_identifier_shift;
    query.model = identifier & 127;
    query.model_triangle = static_cast<int16_t>(identifier >> 7);
    const float seen[3] = {
        blend_corners(item, parts, [](const view_vertex &vertex) { return vertex.position.x; }),
        blend_corners(item, parts, [](const view_vertex &vertex) { return vertex.position.y; }),
        blend_corners(item, parts, [](const view_vertex &vertex) { return vertex.position.z; }),
    };
    // The view's rotation the other way round.
    const auto turn_back = [&](const world_vector3d &row) {
        return static_cast<int32_t>((row.i * seen[0] + row.j * seen[1] + row.k * seen[2]) / trig_one);
    };
    const world_matrix &matrix = view.matrix;
    query.model_point = {view.camera.x + turn_back(matrix.rows[0]), view.camera.y + turn_back(matrix.rows[1]),
        view.camera.z + turn_back(matrix.rows[2])};
}

pick_result find_triangle_hit(pick_query &query, const render_item &item, const view_data &view)
{
    const bool is_ground = item.kind == landscape_triangle_item;
    if (!(is_ground && query.flags & pick_ground_point) && !(shows_model(item) && query.flags & pick_model_point))
        return picked_nothing;
    const std::optional<triangle_parts> parts = query.is_point ? find_in_triangle(item, query.point) : triangle_parts{};
    if (!parts)
        return picked_nothing;
    if (is_ground) {
        find_ground_point(query, item, *parts);
        return picked_ground_point;
    }
    find_model_point(query, item, *parts, view);
    return picked_model_point;
}

// 0 or less: the box is hit; else how far away it is.
int32_t get_distance_to_box(const pick_query &query, const screen_box &box)
{
    if (query.is_point)
        return std::max(
            {box.left - query.point.x, query.point.x - box.right, box.top - query.point.y, query.point.y - box.bottom});
    const bool overlaps =
        box.left < query.box.right && query.box.left < box.right && box.top < query.box.bottom && query.box.top < box.bottom;
    return overlaps ? 0 : INT16_MAX;
}

// A sprite's picture has empty margins, and grows with each swing of a sword.
screen_box get_body_box(const object &it, const view_data &view)
{
    const view_point seen = transform_world_point_to_view(view, it.location);
    if (seen.z >= 0)
        return {0, 0, -1, -1};
    const auto scale = [&](int32_t length, int32_t focal_length) { return length * focal_length / -seen.z; };
    const int32_t x = view.center_x + scale(seen.x, view.horizontal_focal_length);
    const int32_t y = view.center_y - scale(seen.y, view.vertical_focal_length);
    const int32_t half_width = scale(it.radius, view.horizontal_focal_length);
    return {x - half_width, y - scale(it.highest, view.vertical_focal_length), x + half_width,
        y - scale(it.lowest, view.vertical_focal_length)};
}

int32_t get_distance_to_object(const pick_query &query, const render_item &item, const view_data &view, int32_t tolerance)
{
    const uint32_t index = item.flags >> render_item_identifier_shift;
    const object *it = index == 0xFFFF ? nullptr : objects.get(static_cast<int32_t>(index));
    if (!it || (query.flags & pick_solid_objects_only && !(it->flags & object_is_solid)) ||
        (query.is_wanted && !query.is_wanted(static_cast<int16_t>(index))))
        return INT16_MAX;
    const item_rectangle &sprite = item.rectangle;
    const int32_t distance = get_distance_to_box(query, {sprite.left, sprite.top, sprite.right, sprite.bottom});
    return distance <= tolerance && it->flags & object_is_solid ? get_distance_to_box(query, get_body_box(*it, view))
                                                                : distance;
}

bool query_is_valid(const pick_query &query, const view_data &view)
{
    if (query.is_point)
        return query.point.x >= 0 && query.point.x <= view.width && query.point.y >= 0 && query.point.y <= view.height;
    return query.box.right > query.box.left && query.box.bottom > query.box.top;
}

} // namespace

void start_pick_at_point(pick_query &query, const point2d &point, uint32_t flags)
{
    query = {};
    query.flags = flags;
    query.is_point = true;
    if (const view_data *view = get_current_view())
        query.point = {std::clamp<int16_t>(point.x, 0, view->width), std::clamp<int16_t>(point.y, 0, view->height)};
}

void start_pick_in_rect(pick_query &query, const rectangle &box, uint32_t flags)
{
    query = {};
    query.flags = flags;
    if (const view_data *view = get_current_view())
        query.box = {std::max<int16_t>(box.top, 0), std::max<int16_t>(box.left, 0), std::min(box.bottom, view->height),
            std::min(box.right, view->width)};
}

pick_result pick_next_object(pick_query &query)
{
    query.result = picked_nothing;
    const view_data *view = get_current_view();
    const render_list *list = get_current_render_list();
    if (!view || !list || !query_is_valid(query, *view))
        return picked_nothing;

    int32_t tolerance = query.flags & pick_is_tolerant ? sprite_tolerance : 0;
    if (view->flags & view_has_low_resolution)
        tolerance /= 2;
    int32_t nearest = tolerance + 1;
    int16_t near_object = NONE;
    for (; query.next_item < list->size(); ++query.next_item) {
        const render_item &item = *(*list)[query.next_item];
        if (item.flags & (render_item_is_culled | render_item_is_in_second_pass))
            continue;
        if (is_triangle(item)) {
            const pick_result vertex = get_vertex_result(item);
            if (query.flags & vertex && find_vertex(query, item))
                return query.result = vertex; // further corners of this triangle may follow
            query.result = find_triangle_hit(query, item, *view);
            if (query.result && near_object != NONE)
                break; // what is behind is for the next call
        } else if (query.flags & pick_objects && item.kind != filled_rectangle_item) {
            const int32_t distance = get_distance_to_object(query, item, *view, tolerance);
            const auto index = static_cast<int16_t>(item.flags >> render_item_identifier_shift);
            if (distance <= 0) {
                query.object = index;
                query.is_near_miss = false;
                query.result = picked_object;
            } else if (distance < nearest) {
                nearest = distance;
                near_object = index;
            }
        }
        if (query.result) {
            ++query.next_item;
            return query.result;
        }
    }
    if (near_object != NONE) {
        query.object = near_object;
        query.is_near_miss = true;
        query.result = picked_object;
    }
    return query.result;
}

} // namespace vask
