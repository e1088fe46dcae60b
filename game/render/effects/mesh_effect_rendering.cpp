#include "images/collections.h"
#include "render/effects/effect_rendering.h"
#include "render/sprites.h"
#include "render/visible_cells.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/world/mesh.h"

#include <algorithm>
#include <array>

namespace vask {

namespace {

constexpr int32_t maximum_ring_points = 256;

struct ring {
    int32_t inner_radius, outer_radius, height;
    world_point2d center;
};

// The outer point at an angle, then the inner one; null when there is no room.
std::array<view_vertex *, 2> make_corners(const view_data &view, const ring &shown, int32_t direction)
{
    std::array<view_vertex *, 2> corners = {new_view_vertex(), new_view_vertex()};
    const int32_t radii[2] = {shown.outer_radius, shown.inner_radius};
    for (size_t i = 0; i < corners.size(); ++i) {
        if (!corners[i])
            return {};
        world_point3d corner = {shown.center.x + (radii[i] * cosine_of(direction) >> 14),
            shown.center.y + (radii[i] * sine_of(direction) >> 14), shown.height};
        keep_on_mesh(corner);
        corners[i]->position = transform_world_point_to_view(view, corner);
    }
    return corners;
}

void render_shockwave(const view_data &view, const mesh_effect &it, const mesh_effect_definition &definition)
{
    const bitmap_instance *instance = get_sequence_instance(definition.collection, definition.sequence, 0, it.frame);
    if (!instance || instance->bitmap == NONE || definition.cutoff_radius < 1)
        return;
    const int32_t radius = get_mesh_effect_radius(it);
    const ring shown = {radius, radius + definition.thickness, it.ground_height + definition.height_offset,
        {it.cell_x * world_one, it.cell_y * world_one}};
    sprite_quad quad;
    quad.flags = render_item_shows_nothing | render_item_is_translucent;
    quad.collection = definition.collection;
    quad.shading_table = static_cast<uint8_t>(definition.color_table);
    quad.transparency = static_cast<uint16_t>(std::clamp(32768 + radius * 256 / definition.cutoff_radius * 128, 0, 65535));
    quad.instance = instance;

    const int32_t count = std::min<int32_t>(definition.point_count, maximum_ring_points);
    std::array<view_vertex *, 2> last = {};
    for (int32_t i = 0; i <= count && count > 0; ++i) {
        const std::array<view_vertex *, 2> next = make_corners(view, shown, i * full_circle / count);
        if (i > 0 && last[0] && next[0]) {
            quad.corners[0] = next[0];
            quad.corners[1] = next[1];
            quad.corners[2] = last[1];
            quad.corners[3] = last[0];
            quad.depth = (last[0]->position.z + last[1]->position.z + next[0]->position.z + next[1]->position.z) / 4;
            add_sprite_quad_to_render_list(view, quad);
        }
        last = next;
    }
}

} // namespace

void render_mesh_effects(const view_data &view, const visible_cell_rows &rows)
{
    for (int16_t index = 0; index < mesh_effects.high_water_count; ++index) {
        const mesh_effect *it = mesh_effects.get(index);
        const mesh_effect_definition *definition = it ? mesh_effect_definitions.get(it->definition) : nullptr;
        if (definition && definition->flags & mesh_effect_has_shockwave && cell_in_visible_region(it->cell_x, it->cell_y, rows))
            render_shockwave(view, *it, *definition);
    }
}

} // namespace vask
