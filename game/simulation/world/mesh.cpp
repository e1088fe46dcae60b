#include "simulation/world/mesh.h"

#include "simulation/presentation.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <cmath>

namespace vask {

mesh_grid loaded_mesh;
mesh_normal mesh_normals[256];

void get_cell_coordinates(const mesh_cell *cell, int16_t *x, int16_t *y)
{
    const int32_t index = static_cast<int32_t>(cell - loaded_mesh.cells);
    *x = static_cast<int16_t>(index % loaded_mesh.columns);
    *y = static_cast<int16_t>(index / loaded_mesh.columns);
}

namespace {

struct cell_offset {
    int8_t x, y;
};

// Corners of each triangle, and the two edges from its first corner that give its normal.
struct triangle_shape {
    cell_offset corners[3];
    cell_offset edges[2];
};
constexpr triangle_shape triangle_shapes[4] = {
    {{{0, 1}, {1, 1}, {0, 0}}, {{1, 0}, {0, -1}}},
    {{{1, 0}, {0, 0}, {1, 1}}, {{-1, 0}, {0, 1}}},
    {{{0, 0}, {1, 0}, {0, 1}}, {{0, 1}, {1, 0}}},
    {{{1, 1}, {0, 1}, {1, 0}}, {{0, -1}, {-1, 0}}},
};

int16_t find_nearest_normal(int32_t x, int32_t y, int32_t z)
{
    int16_t nearest = 0;
    int64_t least = INT64_MAX;
    for (int16_t i = 0; i < 256; ++i) {
        const mesh_normal &normal = mesh_normals[i];
        const int64_t dx = normal.x - x, dy = normal.y - y, dz = normal.z - z;
        const int64_t distance = dx * dx + dy * dy + dz * dz;
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

int32_t get_top_height_or_zero(int32_t x, int32_t y)
{
    const int32_t index = y * loaded_mesh.columns + x;
    if (index < 0 || index >= loaded_mesh.columns * loaded_mesh.rows)
        return 0;
    return get_vertex_height(loaded_mesh.cells[index], surface_top);
}

int16_t calculate_triangle_normal(int32_t x, int32_t y, triangle_kind kind)
{
    const triangle_shape &shape = triangle_shapes[kind];
    const int32_t x0 = x + shape.corners[0].x, y0 = y + shape.corners[0].y;
    const int32_t height = get_top_height_or_zero(x0, y0);
    int32_t edge[2][3];
    for (int i = 0; i < 2; ++i) {
        const cell_offset &offset = shape.edges[i];
        edge[i][0] = offset.x * world_one;
        edge[i][1] = offset.y * world_one;
        edge[i][2] = get_top_height_or_zero(x0 + offset.x, y0 + offset.y) - height;
    }
    const int32_t *u = edge[0], *v = edge[1];
    const double nx = v[1] * u[2] - v[2] * u[1];
    const double ny = v[2] * u[0] - v[0] * u[2];
    const double nz = v[0] * u[1] - v[1] * u[0];
    const double scale = trig_one / std::sqrt(nx * nx + ny * ny + nz * nz);
    return find_nearest_normal(
        static_cast<int32_t>(nx * scale), static_cast<int32_t>(ny * scale), static_cast<int32_t>(nz * scale));
}

void calculate_cell_normals(mesh_cell &cell, int32_t x, int32_t y)
{
    const bool is_odd = (x ^ y) & 1;
    const int32_t first = calculate_triangle_normal(x, y, is_odd ? triangle_odd_first : triangle_even_first);
    const int32_t second = calculate_triangle_normal(x, y, is_odd ? triangle_odd_second : triangle_even_second);
    cell.normals = static_cast<uint16_t>(first << 8 | second);
}

} // namespace

void get_triangle_vertices(const world_point2d &point, world_point2d vertices[3])
{
    const triangle_shape &shape = triangle_shapes[get_cell_triangle(point.x, point.y)];
    for (int i = 0; i < 3; ++i)
        vertices[i] = {(point.x >> world_one_bits) + shape.corners[i].x, (point.y >> world_one_bits) + shape.corners[i].y};
}

void get_cell_vertices(const world_point2d &point, world_point2d vertices[4])
{
    for (int i = 0; i < 4; ++i)
        vertices[i] = {(point.x >> world_one_bits) + (i & 1), (point.y >> world_one_bits) + (i >> 1)};
}

// Rings of latitude around straight up.
void build_normal_table()
{
    constexpr int32_t latitude_step = 1092; // 6 degrees
    int32_t count = 0;
    for (int32_t latitude = quarter_circle + 32; count < 256; latitude -= latitude_step) {
        const int32_t index = latitude >> 6 & 1023;
        // Stored normals rely on these ring sizes: 1, 7, 13, 19, 25, 31, 36, 41, 45 and the rest.
        const int32_t points = 4 * world_trig.cosine[(latitude - 32) >> 6 & 1023] / latitude_step + 1;
        for (int32_t j = 0; j < points && count < 256; ++j) {
            const int32_t azimuth = (32 + j * (full_circle / points)) >> 6 & 1023;
            mesh_normal &normal = mesh_normals[count++];
            normal.x = static_cast<int16_t>(world_trig.cosine[azimuth] * world_trig.cosine[index] >> 14);
            normal.y = static_cast<int16_t>(world_trig.sine[azimuth] * world_trig.cosine[index] >> 14);
            normal.z = world_trig.sine[index];
            normal.azimuth = arctangent(normal.x, normal.y);
            const int32_t across = integer_square_root(static_cast<uint32_t>(normal.x * normal.x + normal.y * normal.y));
            normal.slope = across ? arctangent(normal.z, across) : 0;
        }
    }
}

void clear_cell_links(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    for_each_cell({x0, y0, x1, y1}, [](mesh_cell &cell, int32_t, int32_t) { cell.first_object = cell.model = NONE; });
}

void update_vertex_flags(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    // In place and in this order: each cell sees what its neighbours above and to the left have become.
    for_each_cell({std::max(x0, 1), std::max(y0, 1), x1, y1}, [](mesh_cell &cell, int32_t, int32_t) {
        const uint16_t a = cell.flags, b = (&cell)[-1].flags;
        const uint16_t c = (&cell)[-loaded_mesh.columns].flags, d = (&cell)[-loaded_mesh.columns - 1].flags;
        const int32_t any = a | b | c | d, all = a & b & c & d;
        int32_t flags = a & ~(cell_is_burning | cell_is_under_model);
        if (any & cell_has_media_mask && !(any & cell_is_under_model) && cell.model == NONE)
            flags |= cell_vertex_at_media_height;
        if ((all & cell_has_media_mask) == cell_has_media_mask)
            flags |= cell_vertex_moves_with_waves;
        cell.flags = static_cast<uint16_t>(flags);
    });
}

void recalculate_mesh_normals(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    for_each_cell({x0, y0, x1, y1}, calculate_cell_normals);
}

void rebuild_mesh_cells(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    clear_cell_links(x0, y0, x1, y1);
    recalculate_mesh_normals(x0, y0, x1, y1);
    update_vertex_flags(x0, y0, x1, y1);
}

void reset_terrain_types(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    for_each_cell({x0, y0, x1, y1}, [](mesh_cell &cell, int32_t, int32_t) { set_cell_terrain_type(cell, terrain_default); });
}

// Level of detail.

namespace {

struct block_range { // both ends belong to it
    int32_t x0, y0, x1, y1;
};

block_range get_block_range(int32_t x0, int32_t y0, int32_t x1, int32_t y1, int32_t border)
{
    const int32_t width = loaded_mesh.columns / 2, height = loaded_mesh.rows / 2;
    return {
        std::max((std::min(x0, x1) >> 1) - border, 0),
        std::max((std::min(y0, y1) >> 1) - border, 0),
        std::min((std::max(x0, x1) >> 1) + border, width - 1),
        std::min((std::max(y0, y1) >> 1) + border, height - 1),
    };
}

template <class visitor> void for_each_block(const block_range &range, visitor &&visit)
{
    uint16_t *entries = get_mesh_lod_data();
    const int32_t width = loaded_mesh.columns / 2;
    for (int32_t y = range.y0; y <= range.y1; ++y)
        for (int32_t x = range.x0; x <= range.x1; ++x)
            visit(entries[y * width + x], x, y);
}

uint16_t get_open_cells(int32_t bx, int32_t by)
{
    const mesh_cell *upper = get_mesh_cell(2 * bx, 2 * by), *lower = upper + loaded_mesh.columns;
    const mesh_cell *cells[4] = {upper, upper + 1, lower + 1, lower};
    int32_t bits = 0;
    for (int i = 0; i < 4; ++i)
        if (!(cells[i]->flags & cell_is_under_model))
            bits |= lod_first_cell_is_open << i;
    return static_cast<uint16_t>(bits);
}

uint16_t calculate_mesh_lod_entry(int32_t bx, int32_t by)
{
    const int32_t x = 2 * bx, y = 2 * by;
    const int32_t x2 = std::min(x + 2, loaded_mesh.columns - 1), y2 = std::min(y + 2, loaded_mesh.rows - 1);
    auto is_curved = [](int32_t xa, int32_t ya, int32_t xb, int32_t yb, int32_t xc, int32_t yc) {
        const int32_t bend = get_mesh_cell(xa, ya)->height - 2 * get_mesh_cell(xb, yb)->height + get_mesh_cell(xc, yc)->height;
        return std::abs(bend) > 128;
    };
    int32_t entry = 0;
    if (is_curved(x2, y, x + 1, y, x, y))
        entry |= lod_low_y_edge;
    if (is_curved(x2, y2, x2, y + 1, x2, y))
        entry |= lod_high_x_edge;
    if (is_curved(x, y2, x + 1, y2, x2, y2))
        entry |= lod_high_y_edge;
    if (is_curved(x, y2, x, y + 1, x, y))
        entry |= lod_low_x_edge;
    if (is_curved(x + 1, y2, x + 1, y + 1, x + 1, y) || is_curved(x, y + 1, x + 1, y + 1, x2, y + 1))
        entry |= lod_full_detail_mask;

    // Clockwise from the lowest x and y, with the two edges that each cell touches.
    constexpr uint16_t touched_edges[4] = {lod_low_x_edge | lod_low_y_edge, lod_low_y_edge | lod_high_x_edge,
        lod_high_x_edge | lod_high_y_edge, lod_high_y_edge | lod_low_x_edge};
    const mesh_cell *cells[4] = {
        get_mesh_cell(x, y), get_mesh_cell(x + 1, y), get_mesh_cell(x + 1, y + 1), get_mesh_cell(x, y + 1)};
    for (int i = 0; i < 4; ++i)
        if (cells[i]->model != NONE || cells[i]->flags & cell_is_under_model)
            entry |= touched_edges[i];
    entry |= get_open_cells(bx, by);

    const uint16_t outer_triangles[8] = {
        static_cast<uint16_t>(cells[0]->flags & cell_second_triangle_has_media),
        static_cast<uint16_t>(cells[1]->flags & cell_first_triangle_has_media),
        static_cast<uint16_t>(cells[1]->flags & cell_second_triangle_has_media),
        static_cast<uint16_t>(cells[2]->flags & cell_second_triangle_has_media),
        static_cast<uint16_t>(cells[2]->flags & cell_first_triangle_has_media),
        static_cast<uint16_t>(cells[3]->flags & cell_second_triangle_has_media),
        static_cast<uint16_t>(cells[3]->flags & cell_first_triangle_has_media),
        static_cast<uint16_t>(cells[0]->flags & cell_first_triangle_has_media),
    };
    for (int i = 0; i < 8; ++i)
        if (outer_triangles[i])
            entry |= lod_first_media_triangle << i | lod_low_y_edge << (i / 2);

    if ((entry | lod_full_detail_mask) == 0xFFFF)
        entry &= ~lod_full_detail_mask;
    return static_cast<uint16_t>(entry);
}

// An edge has full detail when the block beside it wants it.
void match_neighbouring_edges(const block_range &range)
{
    const uint16_t *entries = get_mesh_lod_data();
    const int32_t width = loaded_mesh.columns / 2, height = loaded_mesh.rows / 2;
    for_each_block(range, [&](uint16_t &entry, int32_t x, int32_t y) {
        const uint16_t *at = entries + y * width + x;
        if (y > 0 && at[-width] & lod_high_y_edge)
            entry |= lod_low_y_edge;
        if (x + 1 < width && at[1] & lod_low_x_edge)
            entry |= lod_high_x_edge;
        if (y + 1 < height && at[width] & lod_low_y_edge)
            entry |= lod_high_y_edge;
        if (x > 0 && at[-1] & lod_high_x_edge)
            entry |= lod_low_x_edge;
    });
}

} // namespace

void rebuild_mesh_lod_data(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    if (!get_mesh_lod_data())
        return;
    const block_range range = get_block_range(x0, y0, x1, y1, 1);
    for_each_block(range, [](uint16_t &entry, int32_t x, int32_t y) { entry = calculate_mesh_lod_entry(x, y); });
    match_neighbouring_edges(range);
}

void refresh_mesh_lod_open_cells(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    if (!get_mesh_lod_data())
        return;
    for_each_block(get_block_range(x0, y0, x1, y1, 0), [](uint16_t &entry, int32_t x, int32_t y) {
        entry = static_cast<uint16_t>((entry & ~lod_open_cells_mask) | get_open_cells(x, y));
    });
}

void mark_mesh_lod_full_detail(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
{
    if (!get_mesh_lod_data())
        return;
    for_each_block(
        get_block_range(x0, y0, x1, y1, 0), [](uint16_t &entry, int32_t, int32_t) { entry |= lod_full_detail_mask; });
    match_neighbouring_edges(get_block_range(x0, y0, x1, y1, 1));
}

// Stains.

void new_mesh_stain(int16_t collection, int16_t sequence, const world_point2d &point)
{
    draw_mesh_stain(
        {collection, sequence, game_random(), static_cast<int16_t>(point.x >> 6), static_cast<int16_t>(point.y >> 6)});
}

void new_local_mesh_stain(int16_t collection, int16_t sequence, const world_point2d &point)
{
    draw_mesh_stain(
        {collection, sequence, local_random(), static_cast<int16_t>(point.x >> 6), static_cast<int16_t>(point.y >> 6)});
}

} // namespace vask
