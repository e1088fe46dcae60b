#include "images/collections.h"
#include "render/effects/effect_rendering.h"
#include "render/effects/effect_sprites.h"
#include "render/sprites.h"
#include "render/visible_cells.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/world/mesh.h"

#include <algorithm>
#include <cstdlib>

namespace vask {

namespace {

constexpr uint16_t fork_chance = 16384;                            // of 65536, at each bend
constexpr int32_t maximum_copies = 16, maximum_fork_segments = 32; // whatever a tag asks for: they multiply

struct drawn_bolt {
    const view_data &view;
    const visible_cell_rows &rows;
    const lightning_bolt &it;
    const lightning_definition &definition;
    uint16_t transparency;
};

struct segment {
    world_point3d from, to;
};

bool point_is_on_screen(const view_data &view, const view_point &place)
{
    view_vertex vertex = {0, 0, 0, place, 0, 0};
    project_view_vertex(view, vertex);
    return !(vertex.flags & (vertex_outside_mask | vertex_cannot_be_projected));
}

void add_bitmap(const drawn_bolt &drawn, const segment &piece, const bitmap_instance &instance, bool is_fork, bool is_reflected)
{
    const view_point from = transform_world_point_to_view(drawn.view, piece.from),
                     to = transform_world_point_to_view(drawn.view, piece.to);
    if (from.z >= nearest_depth || (!point_is_on_screen(drawn.view, from) && !point_is_on_screen(drawn.view, to)))
        return;
    oriented_bitmap parameters;
    parameters.is_reflected = is_reflected;
    parameters.collection = drawn.definition.collection;
    parameters.shading_table = static_cast<uint8_t>(drawn.it.color_table);
    parameters.transparency = is_reflected ? get_reflected_transparency(drawn.transparency) : drawn.transparency;
    parameters.width_scale = is_fork ? 256 : 128;
    parameters.extra_length = is_fork ? drawn.definition.fork_overlap : drawn.definition.main_overlap;
    const world_vector3d direction = {static_cast<int16_t>(piece.from.x - piece.to.x),
        static_cast<int16_t>(piece.from.y - piece.to.y), static_cast<int16_t>(piece.from.z - piece.to.z)};
    render_oriented_bitmap(drawn.view, instance, from, direction, parameters);
}

const mesh_cell *find_reflective_cell(const world_point3d &point)
{
    const mesh_cell *cell = point_is_on_mesh(point.x, point.y) ? get_cell_at_point(point.x, point.y) : nullptr;
    return cell && cell->flags & cell_is_reflective ? cell : nullptr;
}

void render_segment(const drawn_bolt &drawn, const segment &piece, bool is_fork)
{
    const int16_t sequence = is_fork ? drawn.definition.fork_sequence : drawn.definition.main_sequence;
    const bitmap_instance *instance = get_sequence_instance(drawn.definition.collection, sequence, 0, 0);
    if (!instance || instance->bitmap == NONE)
        return;
    add_bitmap(drawn, piece, *instance, is_fork, false);
    const mesh_cell *water = find_reflective_cell(piece.from);
    if (!water)
        water = find_reflective_cell(piece.to);
    if (!water || drawn.view.flags & view_has_no_reflections)
        return;
    const int32_t surface = 2 * water->media_height;
    add_bitmap(drawn, {{piece.from.x, piece.from.y, surface - piece.from.z}, {piece.to.x, piece.to.y, surface - piece.to.z}},
        *instance, is_fork, true);
}

// It stays at the height of the bend where it starts.
void render_fork(const drawn_bolt &drawn, const segment &trunk)
{
    const lightning_definition &definition = drawn.definition;
    const int32_t length = distance3d(trunk.from, trunk.to) / 2;
    int32_t direction = arctangent(trunk.to.x - trunk.from.x, trunk.to.y - trunk.from.y);
    segment piece = {trunk.to, trunk.to};
    for (int32_t i = 0; i < std::min(draw_local(definition.fork_segments), maximum_fork_segments); ++i) {
        direction += local_random_below(2 * definition.fork_angle) - definition.fork_angle;
        translate_point2d(piece.to, length, static_cast<angle>(direction));
        render_segment(drawn, piece, true);
        piece.from = piece.to;
    }
}

void render_bolt(const drawn_bolt &drawn)
{
    const lightning_bolt &it = drawn.it;
    const int64_t seen_end = int64_t{it.age} * drawn.definition.velocity;
    const int64_t seen_start =
        drawn.definition.flags & lightning_duration_follows_length ? seen_end - drawn.definition.tail_length : 0;
    auto is_seen = [&](const world_point3d &point) {
        const int32_t distance = distance3d(it.origin, point);
        return distance > seen_start && distance < seen_end && point_in_visible_region({point.x, point.y}, drawn.rows);
    };

    const int32_t extent =
        std::max({std::abs(it.end.x - it.origin.x), std::abs(it.end.y - it.origin.y), std::abs(it.end.z - it.origin.z)});
    const int32_t jitter = 2 * extent / (3 * it.segment_count);
    segment piece = {it.origin, it.origin};
    for (int32_t k = 1; k < it.segment_count; ++k) {
        piece.to = get_point_on_lightning(it, 256 * k / it.segment_count);
        piece.to.x += local_random_below(jitter) - jitter / 2;
        piece.to.y += local_random_below(jitter) - jitter / 2;
        piece.to.z += local_random_below(jitter) - jitter / 2;
        if (is_seen(piece.to)) {
            render_segment(drawn, piece, false);
            if (local_random() < fork_chance)
                render_fork(drawn, piece);
        }
        piece.from = piece.to;
    }
    piece.to = it.end;
    if (is_seen(it.end))
        render_segment(drawn, piece, false);
}

} // namespace

void render_lightning(const view_data &view, const visible_cell_rows &rows)
{
    for (int16_t index = 0; index < lightning_bolts.high_water_count; ++index) {
        const lightning_bolt *it = lightning_bolts.get(index);
        if (!it || it->segment_count < 1)
            continue;
        const lightning_definition &definition = *lightning_definitions.get(it->definition);
        for (int32_t copy = 0; copy < std::min<int32_t>(definition.copies, maximum_copies); ++copy)
            render_bolt({view, rows, *it, definition, local_random()});
    }
}

} // namespace vask
