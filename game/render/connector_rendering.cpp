#include "render/connector_rendering.h"

#include "images/collections.h"
#include "render/sprites.h"
#include "simulation/world/connectors.h"
#include "simulation/world/mesh.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

struct ribbon {
    const connector &source;
    const bitmap_instance &instance;
};

world_point3d get_fastening(const object &post, const connector_definition &definition)
{
    world_point3d point = post.location;
    point.z += (post.lowest + post.highest) * definition.height_fraction >> 8;
    return point;
}

void render_piece(
    const view_data &view, const ribbon &drawn, const world_point3d &from, const world_point3d &to, bool is_reflected)
{
    const int32_t lift = is_reflected ? 2 * get_cell_at_point(from.x, from.y)->media_height : 0;
    const struct {
        const world_point3d &point;
        int32_t height;
    } places[4] = {
        {to, drawn.instance.top}, {to, drawn.instance.bottom}, {from, drawn.instance.bottom}, {from, drawn.instance.top}};
    sprite_quad quad;
    int32_t depth = 0;
    for (int i = 0; i < 4; ++i) {
        view_vertex *corner = quad.corners[i] = new_view_vertex();
        if (!corner)
            return;
        const world_point3d point = {places[i].point.x, places[i].point.y, places[i].point.z + places[i].height - lift};
        corner->position = transform_world_point_to_view(view, point, is_reflected);
        if (corner->position.z >= nearest_depth)
            return;
        depth += corner->position.z;
    }
    quad.flags = render_item_shows_nothing;
    if (is_reflected)
        quad.flags |= render_item_is_in_second_pass;
    quad.is_reflected = is_reflected;
    quad.collection = connector_definitions.get(drawn.source.definition)->collection;
    quad.shading_table = static_cast<uint8_t>(drawn.source.shading_table);
    quad.instance = &drawn.instance;
    quad.depth = depth / 4;
    add_sprite_quad_to_render_list(view, quad);
}

bool stands_on_reflective_cell(const world_point3d &point)
{
    return point_is_on_mesh(point.x, point.y) && get_cell_at_point(point.x, point.y)->flags & cell_is_reflective;
}

void render_segment(const view_data &view, const visible_cell_rows &rows, const ribbon &drawn, const world_point3d &from,
    const world_point3d &to)
{
    const int32_t piece_length = std::max<int32_t>(connector_definitions.get(drawn.source.definition)->piece_length, 1);
    const int32_t count = std::clamp(distance3d(from, to) / piece_length, 1, 256);
    const bool is_reflected =
        !(view.flags & view_has_no_reflections) && (stands_on_reflective_cell(from) || stands_on_reflective_cell(to));
    world_point3d start = from;
    for (int32_t piece = 1; piece <= count; ++piece) {
        const int32_t part = 256 * piece / count;
        const world_point3d end = {from.x + ((to.x - from.x) * part >> 8), from.y + ((to.y - from.y) * part >> 8),
            from.z + ((to.z - from.z) * part >> 8)};
        if (point_in_visible_region({start.x, start.y}, rows) || point_in_visible_region({end.x, end.y}, rows)) {
            render_piece(view, drawn, start, end, false);
            if (is_reflected)
                render_piece(view, drawn, start, end, true);
        }
        start = end;
    }
}

} // namespace

void render_connectors(const view_data &view, const visible_cell_rows &rows)
{
    for (int16_t index = 0; index < connectors.high_water_count; ++index) {
        const connector *it = connectors.get(index);
        if (!it)
            continue;
        const connector_definition &definition = *connector_definitions.get(it->definition);
        const bitmap_instance *instance = get_sequence_instance(definition.collection, definition.normal_sequence, 0, 0);
        if (!instance || instance->bitmap == NONE)
            continue;
        for (int16_t i = 0; i < it->count; ++i) {
            const connector_point &point = it->points[i], &next = it->points[i + 1 < it->count ? i + 1 : 0];
            const object *from = objects.get(point.object, point.object_identifier);
            const object *to = objects.get(next.object, next.object_identifier);
            if (point.is_linked && from && to)
                render_segment(view, rows, {*it, *instance}, get_fastening(*from, definition), get_fastening(*to, definition));
        }
    }
}

} // namespace vask
