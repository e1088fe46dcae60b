#include "simulation/world/models.h"

#include "simulation/units/movement.h"
#include "simulation/world/marker_instances.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "simulation/world/model_definitions.h"

#include <algorithm>

namespace vask {

data_array_of<model> models{"model", 128};

namespace {

constexpr int32_t flat_normal_z = 16184; // a surface that is flatter than this holds what lands on it
constexpr int32_t trajectory_piece = 2048;

world_vector3d model_normals[number_of_model_normals];

void build_model_normals()
{
    constexpr int32_t latitude_step = 728; // 4 degrees
    int32_t count = 0;
    for (int32_t latitude = quarter_circle + 32; latitude > -quarter_circle - 1; latitude -= latitude_step) {
        const int32_t index = latitude >> 6 & 1023;
        const int32_t points = 4 * world_trig.cosine[index] / latitude_step + 1;
        for (int32_t j = 0; j < points && count < number_of_model_normals; ++j) {
            const int32_t azimuth = (32 + j * (full_circle / points)) >> 6 & 1023;
            model_normals[count++] = {
                static_cast<int16_t>(world_trig.cosine[azimuth] * world_trig.cosine[index] >> 14),
                static_cast<int16_t>(world_trig.sine[azimuth] * world_trig.cosine[index] >> 14),
                world_trig.sine[index],
            };
        }
    }
}

const geometry_definition &get_geometry_of(const model &it)
{
    return *geometry_definitions.get(model_definitions.get(it.definition)->geometry);
}

const geometry_data &get_geometry_data_of(const model &it)
{
    return *geometry_definitions.get_run_time(model_definitions.get(it.definition)->geometry);
}

world_point3d get_world_point(const model &it, const world_vector3d &point)
{
    world_point3d result;
    transform_model_point_to_world(it.location, get_geometry_of(it).origin, point, it.matrix, &result);
    return result;
}

} // namespace

void initialize_models()
{
    allocate_data_array(models);
    initialize_model_definitions();
    initialize_geometry_definitions();
    build_model_normals();
}

void initialize_models_for_new_map()
{
    initialize_data_array(models);
    initialize_model_definitions_for_new_map();
    initialize_geometry_definitions_for_new_map();
}

// The mesh may be gone by now.
void dispose_models()
{
    dispose_data_array(models);
    dispose_model_definitions();
    dispose_geometry_definitions();
}

const world_vector3d &get_model_normal(int32_t index) { return model_normals[index]; }

int32_t find_nearest_model_normal(const world_vector3d &vector)
{
    int32_t nearest = 0;
    int64_t least = INT64_MAX;
    for (int32_t i = 0; i < number_of_model_normals; ++i) {
        const int64_t dx = model_normals[i].i - vector.i, dy = model_normals[i].j - vector.j,
                      dz = model_normals[i].k - vector.k;
        if (const int64_t distance = dx * dx + dy * dy + dz * dz; distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

// On the mesh.

namespace {

cell_rectangle get_cells_between(const world_point3d &a, const world_point3d &b)
{
    return {std::min(a.x, b.x) >> world_one_bits, std::min(a.y, b.y) >> world_one_bits,
        ((std::max(a.x, b.x) - 1) >> world_one_bits) + 1, ((std::max(a.y, b.y) - 1) >> world_one_bits) + 1};
}

cell_rectangle get_cells_under(const model &it) { return get_cells_between(it.lowest, it.highest); }

// The cells that no other model may need. The rest of those under a slanted model yields to its neighbours.
cell_rectangle get_own_cells(const model &it)
{
    const geometry_definition &geometry = get_geometry_of(it);
    world_point3d a, b;
    transform_model_point_to_world(it.placed_location, geometry.origin, geometry.lowest, it.placed_matrix, &a);
    transform_model_point_to_world(it.placed_location, geometry.origin, geometry.highest, it.placed_matrix, &b);
    return get_cells_between(a, b);
}

bool has_free_place(const model &it)
{
    bool is_free = true;
    for_each_cell(get_own_cells(it), [&](const mesh_cell &cell, int32_t x, int32_t y) {
        if (cell.model == NONE)
            return;
        const cell_rectangle taken = get_own_cells(models[cell.model]);
        is_free &= x < taken.x0 || x >= taken.x1 || y < taken.y0 || y >= taken.y1;
    });
    return is_free;
}

void take_free_cells(int16_t index)
{
    for_each_cell(get_cells_under(models[index]), [&](mesh_cell &cell, int32_t, int32_t) {
        if (cell.model == NONE)
            cell.model = index;
    });
}

void set_footprint_cell(const model_cell &footprint, mesh_cell &cell, bool place)
{
    if (footprint.flags & model_cell_is_solid) {
        set_cell_terrain_type(cell, place ? terrain_impassable : terrain_default);
        cell.flags = static_cast<uint16_t>(place ? cell.flags | cell_is_under_model : cell.flags & ~cell_is_under_model);
    }
    if (footprint.flags & (model_cell_is_impassable | model_cell_stops_flyers)) {
        const terrain_type placed = footprint.flags & model_cell_stops_flyers ? terrain_flying_impassable : terrain_impassable;
        set_cell_terrain_type(cell, place ? placed : terrain_default);
    }
}

void set_footprint(model &it, bool place)
{
    int32_t width = 1, height = 1;
    for (const model_cell &footprint : model_definitions.get_run_time(it.definition)->cells) {
        width = std::max<int32_t>(width, footprint.x);
        height = std::max<int32_t>(height, footprint.y);
        const world_vector3d middle = {
            static_cast<int16_t>(footprint.x * world_one + 256), static_cast<int16_t>(footprint.y * world_one + 256), 0};
        world_point3d point;
        transform_model_point_to_world(it.placed_location, get_geometry_of(it).origin, middle, it.placed_matrix, &point);
        if (!point_is_on_mesh(point.x, point.y))
            continue;
        mesh_cell &cell = *get_cell_at_point(point.x, point.y);
        const uint16_t old_flags = cell.flags;
        set_footprint_cell(footprint, cell, place);
        if (cell.flags != old_flags)
            invalidate_monsters_near_cell(
                static_cast<int16_t>(point.x >> world_one_bits), static_cast<int16_t>(point.y >> world_one_bits));
    }
    it.first_column = it.location.x >> world_one_bits;
    it.first_row = it.location.y >> world_one_bits;
    it.end_column = it.first_column + width;
    it.end_row = it.first_row + height;
}

void place_model_on_mesh(int16_t index, bool place)
{
    model &it = models[index];
    set_footprint(it, place);
    bool is_reflective = false;
    for_each_cell(get_cells_under(it), [&](mesh_cell &cell, int32_t, int32_t) {
        is_reflective |= (cell.flags & cell_is_reflective) != 0;
        if (cell.model == index)
            cell.model = NONE;
    });
    if (place) {
        for_each_cell(get_own_cells(it), [&](mesh_cell &cell, int32_t, int32_t) { cell.model = index; });
        take_free_cells(index);
    }
    for (const geometry_surface &surface : get_geometry_data_of(it).surfaces)
        is_reflective |= (surface.flags & surface_is_reflective) != 0;
    it.flags = static_cast<uint16_t>(is_reflective ? it.flags | model_is_reflective : it.flags & ~model_is_reflective);
}

// The ground rises or falls to the model's marked corners.
void pull_terrain(const model &it)
{
    const std::vector<world_vector3d> &vertices = get_geometry_data_of(it).vertices;
    const std::vector<uint32_t> &flags = model_definitions.get_run_time(it.definition)->vertex_flags;
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (!(flags[i] & model_vertex_pulls_terrain))
            continue;
        const world_point3d point = get_world_point(it, vertices[i]);
        if ((point.x & 511) == 0 && (point.y & 511) == 0 && point_is_on_mesh(point.x, point.y))
            get_cell_at_point(point.x, point.y)->height = static_cast<int16_t>(point.z);
    }
}

void find_bounds(model &it)
{
    const world_vector3d &a = get_geometry_of(it).lowest, &b = get_geometry_of(it).highest;
    it.lowest = it.highest = get_world_point(it, a);
    for (int corner = 1; corner < 8; ++corner) {
        const world_point3d point =
            get_world_point(it, {corner & 1 ? b.i : a.i, corner & 2 ? b.j : a.j, corner & 4 ? b.k : a.k});
        it.lowest = {std::min(it.lowest.x, point.x), std::min(it.lowest.y, point.y), std::min(it.lowest.z, point.z)};
        it.highest = {std::max(it.highest.x, point.x), std::max(it.highest.y, point.y), std::max(it.highest.z, point.z)};
    }
}

} // namespace

void rebuild_model_transform(int16_t index)
{
    model &it = models[index];
    if (build_model_transform(it.forward, it.up, it.scale, &it.matrix, &it.inverse))
        it.flags &= static_cast<uint16_t>(~model_has_no_inverse);
    else
        it.flags |= model_has_no_inverse;
}

void set_model_angles(int16_t index, angle facing, angle elevation)
{
    model &it = models[index];
    it.facing = facing;
    it.elevation = elevation;
    world_matrix rotation;
    build_rotation_matrix(rotation, facing, elevation);
    it.forward = {rotation.rows[0].i, rotation.rows[1].i, rotation.rows[2].i};
    it.up = {rotation.rows[0].k, rotation.rows[1].k, rotation.rows[2].k};
    rebuild_model_transform(index);
}

int16_t new_model(const model_placement &placement)
{
    if (!model_definitions.is_usable(placement.definition))
        return NONE;
    const int16_t index = new_datum(models);
    if (index == NONE)
        return NONE;
    model &it = models[index];
    const int16_t permutation_count = model_definitions.get(placement.definition)->permutation_count;
    it.definition = placement.definition;
    it.permutation = it.target_permutation =
        std::clamp<int16_t>(placement.permutation, 0, static_cast<int16_t>(permutation_count - 1));
    it.transparency = 0;
    it.animation = placement.animation;
    it.location = placement.location;
    std::fill(std::begin(it.scale), std::end(it.scale), static_cast<int16_t>(512));
    set_model_angles(index, placement.facing, placement.elevation);
    it.placed_matrix = it.matrix;
    it.placed_location = it.location;
    find_bounds(it);

    // Looked at first: what stands there keeps its ground.
    if (!has_free_place(it)) {
        delete_datum(models, index);
        return NONE;
    }
    place_model_on_mesh(index, true);
    pull_terrain(it);
    return index;
}

void delete_model(int16_t index)
{
    place_model_on_mesh(index, false);
    delete_datum(models, index);
    for (int16_t neighbour = 0; neighbour < models.high_water_count; ++neighbour)
        if (models.get(neighbour))
            take_free_cells(neighbour);
}

void prepare_model_palette_entry(marker_palette_entry *entry)
{
    if (entry->team == 0)
        entry->team = NONE;
    entry->definition = load_model_definition(entry->definition_tag);
}

int16_t new_model_from_marker(marker_data *marker)
{
    marker_palette_entry *entry = get_marker_palette_entry(marker_model, marker->palette_index);
    if (!entry)
        return NONE;
    const int16_t index = new_model({
        .definition = entry->definition,
        .permutation = marker->user_data[0],
        .location = marker->location,
        .facing = marker->facing,
        .elevation = marker->elevation,
    });
    return bind_marker_instance(models, index, *marker, *entry);
}

int16_t find_model(uint16_t identifier) { return find_marker_instance(models, identifier); }

int16_t find_models(const uint16_t *identifiers, int16_t *indices, int16_t count)
{
    return find_marker_instances(models, identifiers, indices, count);
}

int16_t get_cell_model(int16_t cell_x, int16_t cell_y) { return get_mesh_cell(cell_x, cell_y)->model; }

void get_model_center(int16_t index, world_point2d *center)
{
    const model &it = models[index];
    const world_vector3d &origin = get_geometry_of(it).origin;
    *center = {it.location.x + origin.i, it.location.y + origin.j};
}

// Collisions.

bool clip_parameter(int32_t p, int32_t q, int32_t *t0, int32_t *t1)
{
    if (p == 0)
        return q <= 0;
    if (std::abs(q) > 32768) {
        p /= 256;
        q /= 256;
    }
    const int32_t t = p == 0 ? INT32_MAX : wrap_divide(wrap_multiply(q, fixed_one), p);
    if (p < 0) {
        if (t < *t0)
            return false;
        *t1 = std::min(*t1, t);
    } else {
        if (t > *t1)
            return false;
        *t0 = std::max(*t0, t);
    }
    return true;
}

namespace {

bool clip_to_range(int32_t start, int32_t delta, int32_t lowest, int32_t highest, int32_t *t0, int32_t *t1)
{
    return clip_parameter(delta, lowest - start, t0, t1) && clip_parameter(-delta, start - highest, t0, t1);
}

bool segment_meets_bounds(const model &it, const world_point3d &from, const world_point3d &to)
{
    int32_t t0 = 0, t1 = fixed_one;
    return clip_to_range(from.x, to.x - from.x, it.lowest.x, it.highest.x, &t0, &t1) &&
        clip_to_range(from.y, to.y - from.y, it.lowest.y, it.highest.y, &t0, &t1) &&
        clip_to_range(from.z, to.z - from.z, it.lowest.z, it.highest.z, &t0, &t1) && t0 <= t1;
}

int sign_of(int32_t value) { return value > 0 ? 1 : value < 0 ? -1 : 0; }

struct offset3d {
    int32_t x, y, z;
};

bool point_is_in_triangle(const offset3d &point, const geometry_surface &surface, const std::vector<world_vector3d> &vertices)
{
    for (int i = 0; i < 3; ++i) {
        const world_vector3d &corner = vertices[static_cast<size_t>(surface.corners[i].vertex)];
        const world_vector3d &next = vertices[static_cast<size_t>(surface.corners[i == 2 ? 0 : i + 1].vertex)];
        const int64_t ax = point.x - corner.i, ay = point.y - corner.j, az = point.z - corner.k;
        const int64_t bx = next.i - corner.i, by = next.j - corner.j, bz = next.k - corner.k;
        const int64_t side = ((ay * bz - az * by) >> 9) * surface.normal.i + ((az * bx - ax * bz) >> 9) * surface.normal.j +
            ((ax * by - ay * bx) >> 9) * surface.normal.k;
        if (side < 0)
            return false;
    }
    return true;
}

struct surface_hit {
    const geometry_surface *surface = nullptr;
    int32_t t = 512 + 1; // part of 512 of the segment
    offset3d point{};
};

void hit_surface(surface_hit &hit, const geometry_surface &surface, const std::vector<world_vector3d> &vertices,
    const world_vector3d &start, const world_vector3d &end)
{
    int32_t before = evaluate_plane(surface.normal, surface.plane_constant, start);
    const int32_t after = evaluate_plane(surface.normal, surface.plane_constant, end);
    if (sign_of(before) == sign_of(after))
        return;
    const offset3d delta = {end.i - start.i, end.j - start.j, end.k - start.k};
    int64_t approach =
        int64_t{surface.normal.i} * delta.x + int64_t{surface.normal.j} * delta.y + int64_t{surface.normal.k} * delta.z;
    if (std::abs(int64_t{before}) > 0x400000) {
        before /= 256;
        approach /= 256;
    }
    if (approach == 0)
        return;
    const int64_t part = wrap_multiply(wrap_negate(before), 512) / approach;
    if (part < 0 || part >= hit.t)
        return;
    const int32_t t = static_cast<int32_t>(part);
    const offset3d point = {start.i + (t * delta.x >> 9), start.j + (t * delta.y >> 9), start.k + (t * delta.z >> 9)};
    if (point_is_in_triangle(point, surface, vertices))
        hit = {&surface, t, point};
}

} // namespace

bool model_intersect_segment(int16_t index, const world_point3d &from, world_point3d *to, world_vector3d *normal, int32_t push)
{
    const model &it = models[index];
    if (it.flags & model_has_no_inverse || !segment_meets_bounds(it, from, *to))
        return false;

    const world_vector3d &origin = get_geometry_of(it).origin;
    const geometry_data &geometry = get_geometry_data_of(it);
    world_vector3d start, end;
    transform_world_point_to_model(it.location, origin, from, it.inverse, &start);
    transform_world_point_to_model(it.location, origin, *to, it.inverse, &end);
    surface_hit hit;
    for (const geometry_surface &surface : geometry.surfaces)
        if (!(surface.flags & surface_is_not_solid))
            hit_surface(hit, surface, geometry.vertices, start, end);
    if (!hit.surface)
        return false;

    const world_vector3d &facing = hit.surface->normal;
    rotate_model_vector(normal, it.matrix, facing);
    if (push && normal->k < flat_normal_z) {
        hit.point.x += push * facing.i >> 14;
        hit.point.y += push * facing.j >> 14;
        hit.point.z += push * facing.k >> 14;
    }
    *to = get_world_point(
        it, {static_cast<int16_t>(hit.point.x), static_cast<int16_t>(hit.point.y), static_cast<int16_t>(hit.point.z)});
    return true;
}

bool models_collide_with_segment(
    const world_point3d &from, world_point3d *to, world_vector3d *normal, int16_t *model, int32_t push)
{
    auto get_model_at = [](const world_point3d &point) {
        return point_is_on_mesh(point.x, point.y) ? get_cell_at_point(point.x, point.y)->model : NONE;
    };
    const int16_t first = get_model_at(from), second = get_model_at(*to);
    for (const int16_t candidate : {first, second == first ? static_cast<int16_t>(NONE) : second})
        if (candidate != NONE && model_intersect_segment(candidate, from, to, normal, push)) {
            *model = candidate;
            return true;
        }
    return false;
}

namespace {

bool segment_is_obstructed(const world_point3d &from, const world_point3d &to)
{
    return walk_cells_along_line({from.x, from.y}, {to.x, to.y}, [&](int16_t x, int16_t y) {
        const int16_t index = get_cell_model(x, y);
        world_point3d end = to;
        world_vector3d normal;
        return index != NONE && model_intersect_segment(index, from, &end, &normal, 0);
    });
}

} // namespace

bool models_obstruct_trajectory(
    const world_point3d &from, const world_point3d &to, int32_t elevation, bool *near_start, bool *near_end)
{
    const int32_t distance = distance3d(from, to);
    if (distance < trajectory_piece)
        return *near_start = *near_end = segment_is_obstructed(from, to);

    // Of a long way only its two ends are looked at, as if the curve were straight there.
    const int32_t scale = trajectory_piece * fixed_one / distance;
    const int32_t step_x = static_cast<int32_t>(int64_t{to.x - from.x} * scale >> 16);
    const int32_t step_y = static_cast<int32_t>(int64_t{to.y - from.y} * scale >> 16);
    const int32_t length =
        integer_square_root(static_cast<uint32_t>(wrap_add(wrap_multiply(step_x, step_x), wrap_multiply(step_y, step_y))));
    const int32_t half = static_cast<int16_t>(elevation) / 2;
    const int32_t cosine = cosine_of(half);
    const int32_t rise = cosine ? wrap_multiply(length, sine_of(half)) / cosine : trajectory_piece;
    *near_start = segment_is_obstructed(from, {from.x + step_x, from.y + step_y, from.z + rise});
    *near_end = segment_is_obstructed({to.x - step_x, to.y - step_y, to.z + rise}, to);
    return *near_end;
}

int16_t intersect_segment_with_rectangle(
    int32_t x0, int32_t x1, int32_t y0, int32_t y1, const world_point2d &start, const world_point2d &end, world_point2d *point)
{
    const int32_t dx = end.x - start.x, dy = end.y - start.y;
    int32_t t0 = 0, t1 = fixed_one;
    if (!clip_to_range(start.x, dx, x0, x1, &t0, &t1) || !clip_to_range(start.y, dy, y0, y1, &t0, &t1) || t0 > t1)
        return NONE;
    point->x = start.x + static_cast<int32_t>(int64_t{dx} * t0 >> 16);
    point->y = start.y + static_cast<int32_t>(int64_t{dy} * t0 >> 16);
    auto is_near = [](int32_t a, int32_t b) { return std::abs(a - b) <= 1; };
    if (is_near(point->y, y0) || is_near(point->y, y1))
        return 1;
    return is_near(point->x, x0) || is_near(point->x, x1) ? 0 : NONE;
}

} // namespace vask
