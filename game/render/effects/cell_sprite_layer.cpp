#include "render/effects/cell_sprite_layer.h"

#include "images/collections.h"
#include "render/effects/effect_sprites.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/units/monster_visibility.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh.h"

#include <algorithm>

namespace vask {

int16_t cell_sprite_layer_group = NONE;

namespace {

constexpr int32_t layer_height = 1024;

void render_layer_sprite(const view_data &view, const local_projectile_group_definition &definition, const world_point3d &point,
    uint16_t transparency, bool is_reflected)
{
    const view_point place = transform_world_point_to_view(view, point);
    if (place.z > nearest_depth || distance2d(point, view.camera) >= farthest_effect)
        return;
    const int32_t frame =
        local_random_below(get_sequence_frame_count(definition.collection, definition.flight_sequence, count_frames));
    const int32_t shown_view =
        local_random_below(get_sequence_frame_count(definition.collection, definition.flight_sequence, count_views));
    const bitmap_instance *instance =
        get_sequence_instance(definition.collection, definition.flight_sequence, shown_view, frame);
    if (!instance || instance->bitmap == NONE)
        return;
    const collection_reference_definition &colors = *collection_reference_definitions.get(definition.collection_reference);
    const int16_t color_table =
        colors.shading_tables[local_random_below(std::min(colors.permutation_count, maximum_color_permutations))];
    const int32_t scale = draw_local(definition.scale);
    add_effect_sprite(view, {*instance, place, definition.collection, color_table, transparency, scale, scale, is_reflected});
}

} // namespace

void clear_cell_sprite_layer() { cell_sprite_layer_group = NONE; }
bool cell_sprite_layer_is_on() { return cell_sprite_layer_group != NONE; }

void render_cell_sprite_layer(const view_data &view, const visible_cell_rows &rows)
{
    constexpr int32_t is_partly_seen = 1, is_seen = 2, half = world_one / 2;
    const local_projectile_group_definition *definition =
        local_projectile_group_definitions.get_usable(cell_sprite_layer_group);
    for (int32_t y = rows.first_row; definition && y < rows.end_row; ++y)
        for (int32_t x = rows.spans[y - rows.first_row].first; x < rows.spans[y - rows.first_row].end; ++x) {
            const int32_t visibility = get_cell_visibility(x, y);
            if (visibility & is_seen)
                continue;
            const uint16_t transparency = visibility & is_partly_seen ? 32768 : 0;
            for (const world_point2d &part : {world_point2d{0, 0}, {half, 0}, {0, half}, {half, half}}) {
                const world_point3d point = {x * world_one + part.x, y * world_one + part.y, layer_height};
                render_layer_sprite(view, *definition, point, transparency, false);
                if (get_mesh_cell(x, y)->flags & cell_is_reflective)
                    render_layer_sprite(view, *definition, {point.x, point.y, -layer_height}, transparency, true);
            }
        }
}

} // namespace vask
