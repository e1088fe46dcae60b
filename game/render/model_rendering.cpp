#include "render/model_rendering.h"

#include "images/collections.h"
#include "render/landscape.h"
#include "render/sprites.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh.h"
#include "simulation/world/model_definitions.h"
#include "simulation/world/models.h"

#include <algorithm>
#include <bitset>

namespace vask {

namespace {

constexpr int32_t pushed_back_distance = 512;

// A vertex is placed once for all triangles that use it.
struct placed_vertex {
    view_point position;
    bool is_seen;
    view_vertex *vertex;
};

struct {
    placed_vertex vertices[maximum_geometry_vertices];
    render_item *items[maximum_geometry_surfaces];
} scratch;

// Beside the map the media go on as at its edge.
int32_t get_mirror_height(world_point3d point)
{
    keep_on_mesh(point);
    return get_cell_at_point(point.x, point.y)->media_height;
}

bool place_vertex(
    const view_data &view, const visible_cell_rows &rows, world_point3d point, bool is_reflected, view_point &position)
{
    const int32_t x = point.x >> world_one_bits, y = point.y >> world_one_bits;
    if (is_reflected) {
        const int32_t surface = get_mirror_height(point);
        const bool was_above = point.z > surface;
        point.z = 2 * surface - point.z;
        if (was_above) {
            const world_vector3d wave = get_media_wave(view, x, y);
            point = {point.x + wave.i, point.y + wave.j, point.z + wave.k};
        }
    }
    return transform_nearby_point_to_view(view, point, position) && position.z < nearest_depth &&
        cell_in_visible_region(x, y, rows);
}

void transform_geometry_vertices(const view_data &view, const visible_cell_rows &rows, const placed_geometry &placed,
    const world_vector3d &origin, const std::vector<world_vector3d> &vertices, bool is_reflected)
{
    for (size_t i = 0; i < vertices.size(); ++i) {
        world_point3d point;
        transform_model_point_to_world(placed.location, origin, vertices[i], placed.matrix, &point);
        placed_vertex &vertex = scratch.vertices[i];
        vertex.vertex = nullptr;
        vertex.is_seen = place_vertex(view, rows, point, is_reflected, vertex.position);
    }
}

world_vector3d get_camera_in_model(
    const view_data &view, const placed_geometry &placed, const world_vector3d &origin, bool is_reflected)
{
    world_point3d camera = view.camera;
    if (is_reflected)
        camera.z = 2 * get_mirror_height(camera) - camera.z;
    world_vector3d result;
    transform_world_point_to_model(placed.location, origin, camera, placed.inverse, &result);
    return result;
}

view_vertex *get_view_vertex(int16_t index)
{
    placed_vertex &vertex = scratch.vertices[index];
    if (!vertex.vertex && (vertex.vertex = new_view_vertex())) {
        vertex.vertex->source_y = static_cast<uint16_t>(index);
        vertex.vertex->position = vertex.position;
    }
    return vertex.vertex;
}

render_item *make_geometry_triangle_item(const placed_geometry &placed, const geometry_surface &surface, int32_t index,
    bool shows_back, bool is_reflected, uint16_t transparency)
{
    view_vertex *vertices[3];
    for (int i = 0; i < 3; ++i)
        if (!(vertices[i] = get_view_vertex(surface.corners[i].vertex)))
            return nullptr;
    const int32_t z[3] = {vertices[0]->position.z, vertices[1]->position.z, vertices[2]->position.z};
    int32_t depth =
        surface.flags & surface_is_sorted_by_nearest_corner ? std::max({z[0], z[1], z[2]}) : std::min({z[0], z[1], z[2]});
    if (surface.flags & surface_is_pushed_back)
        depth -= pushed_back_distance;
    if (depth >= 0)
        return nullptr;

    render_item *item = new_render_item(model_triangle_item);
    if (!item)
        return nullptr;
    item->transparency = std::max(transparency, surface.transparency);
    item->flags = placed.model == NONE
        ? render_item_shows_nothing | render_item_is_not_pickable
        : static_cast<uint32_t>((placed.model & 127) | index << 7) << render_item_identifier_shift;
    if (surface.flags & surface_is_not_solid)
        item->flags |= render_item_is_not_pickable;
    if (is_reflected)
        item->flags |= render_item_is_in_second_pass;
    else if (surface.flags & surface_is_reflective)
        item->flags |= render_item_is_in_first_pass;
    if (item->transparency || surface.flags & surface_is_translucent)
        item->flags |= render_item_is_translucent;
    const material_texture &texture = placed.textures[surface.material];
    item->depth = depth;
    item->collection = texture.collection;
    item->bitmap = texture.bitmap;
    item->shading_table = static_cast<uint8_t>(texture.shading_table);
    item->shade_level = is_reflected ? reflected_shade_level : 0;
    // On screen the corners always run clockwise.
    for (int i = 0; i < 3; ++i) {
        const int from = shows_back != is_reflected ? 2 - i : i;
        item->corners[i] = {vertices[from], surface.corners[from].u, surface.corners[from].v};
    }
    return item;
}

// Surfaces that the geometry wants behind others come nearer than them.
void apply_geometry_draw_order(const geometry_data &geometry)
{
    for (size_t i = 0; i < geometry.surfaces.size(); ++i) {
        render_item *item = scratch.items[i];
        const int16_t list = geometry.surfaces[i].drawn_after;
        if (!item || list < 0)
            continue;
        for (size_t at = static_cast<size_t>(list);
             at < geometry.dependencies.size() && geometry.dependencies[at] != end_of_surface_list; ++at) {
            const uint16_t other = geometry.dependencies[at];
            if (other < geometry.surfaces.size() && scratch.items[other] && scratch.items[other]->depth >= item->depth)
                item->depth = scratch.items[other]->depth + 1;
        }
    }
}

bool is_drawn(const placed_geometry &placed, int16_t material)
{
    if (material < 0 || material >= maximum_geometry_materials)
        return false;
    const material_texture &texture = placed.textures[material];
    return texture.collection != NONE && texture.shading_table != NONE && texture.bitmap != NONE;
}

void choose_textures(placed_geometry &placed, const geometry_data &geometry, int16_t collection, int16_t shading_table,
    const uint8_t *views, uint32_t time)
{
    constexpr uint8_t no_view = 255;
    for (size_t i = 0; i < geometry.materials.size() && i < maximum_geometry_materials; ++i) {
        const int16_t sequence = geometry.materials[i].sequence;
        const sequence_header *data = sequence == NONE ? nullptr : get_sequence_data(collection, sequence);
        const uint8_t view = views ? views[i] : 0;
        if (!data || view == no_view)
            continue;
        const uint32_t frame =
            (time + static_cast<uint32_t>(i)) / static_cast<uint32_t>(std::max<int16_t>(data->ticks_per_frame, 1));
        placed.textures[i] = {collection, shading_table,
            get_sequence_bitmap_index(collection, sequence, view, static_cast<int32_t>(frame & INT32_MAX))};
    }
}

} // namespace

void render_geometry(const view_data &view, const visible_cell_rows &rows, const placed_geometry &placed, bool is_reflected,
    uint16_t transparency)
{
    const geometry_definition *definition = geometry_definitions.get_usable(placed.geometry);
    if (!definition || !view.buckets)
        return;
    const geometry_data &geometry = *geometry_definitions.get_run_time(placed.geometry);
    if (geometry.vertices.size() > maximum_geometry_vertices || geometry.surfaces.size() > maximum_geometry_surfaces)
        return;
    transform_geometry_vertices(view, rows, placed, definition->origin, geometry.vertices, is_reflected);
    const world_vector3d camera = get_camera_in_model(view, placed, definition->origin, is_reflected);

    for (size_t i = 0; i < geometry.surfaces.size(); ++i) {
        const geometry_surface &surface = geometry.surfaces[i];
        scratch.items[i] = nullptr;
        if (!is_drawn(placed, surface.material))
            continue;
        const bool shows_front = evaluate_plane(surface.normal, surface.plane_constant, camera) > 0;
        auto is_seen = [](const geometry_corner &corner) { return scratch.vertices[corner.vertex].is_seen; };
        if ((shows_front || surface.flags & surface_has_two_sides) &&
            std::any_of(surface.corners, surface.corners + 3, is_seen))
            scratch.items[i] =
                make_geometry_triangle_item(placed, surface, static_cast<int32_t>(i), !shows_front, is_reflected, transparency);
    }
    apply_geometry_draw_order(geometry);
    for (size_t i = 0; i < geometry.surfaces.size(); ++i)
        insert_render_item_by_depth(*view.buckets, scratch.items[i]);
}

void render_model(
    const view_data &view, const visible_cell_rows &rows, int16_t index, int16_t permutation, uint16_t transparency)
{
    const model &it = models[index];
    const model_definition *definition = model_definitions.get_usable(it.definition);
    if (!definition || !geometry_definitions.is_usable(definition->geometry))
        return;
    const std::vector<model_permutation> &permutations = model_definitions.get_run_time(it.definition)->permutations;
    if (permutations.empty())
        return;
    const model_permutation &look = permutations[static_cast<uint16_t>(permutation) % permutations.size()];

    placed_geometry placed = {definition->geometry, it.location, it.matrix, it.inverse, {}, index};
    choose_textures(placed, *geometry_definitions.get_run_time(definition->geometry), look.collection, look.shading_table,
        look.material_views, view.time + static_cast<uint32_t>(index));
    render_geometry(view, rows, placed, false, transparency);

    if (!(view.flags & view_has_no_reflections) && it.flags & model_is_reflective)
        render_geometry(view, rows, placed, true, get_reflected_transparency(transparency));
}

void render_object_geometry(const view_data &view, const visible_cell_rows &rows, int16_t geometry,
    const world_point3d &location, angle facing, angle elevation, bool is_reflected)
{
    const geometry_definition *definition = geometry_definitions.get_usable(geometry);
    const collection_reference_definition *colors =
        definition ? collection_reference_definitions.get_usable(definition->collection_reference) : nullptr;
    if (!colors)
        return;
    world_matrix rotation;
    build_rotation_matrix(rotation, facing, elevation);
    const int16_t scale[3] = {512, 512, 512};
    placed_geometry placed = {geometry, location, {}, {}, {}, NONE};
    build_model_transform({rotation.rows[0].i, rotation.rows[1].i, rotation.rows[2].i},
        {rotation.rows[0].k, rotation.rows[1].k, rotation.rows[2].k}, scale, &placed.matrix, &placed.inverse);
    choose_textures(placed, *geometry_definitions.get_run_time(geometry), colors->collection, colors->shading_tables[0],
        nullptr, view.time);
    render_geometry(view, rows, placed, is_reflected, 0);
}

void render_visible_models(const view_data &view, const visible_cell_rows &rows)
{
    std::bitset<128> drawn;
    for (int32_t y = rows.first_row; y < rows.end_row; ++y) {
        const cell_span &span = rows.spans[y - rows.first_row];
        for (int32_t x = span.first; x < span.end; ++x) {
            const int16_t index = get_mesh_cell(x, y)->model;
            if (index == NONE || static_cast<size_t>(index) >= drawn.size() || drawn[static_cast<size_t>(index)])
                continue;
            const model *it = models.get(index);
            if (!it)
                continue;
            drawn.set(static_cast<size_t>(index));
            render_model(view, rows, index, it->target_permutation, it->transparency);
            if (it->permutation != it->target_permutation)
                render_model(view, rows, index, it->permutation, it->progress);
        }
    }
}

} // namespace vask
