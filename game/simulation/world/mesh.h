// The terrain: a grid of cells, 512 world units wide, and what simulation and renderer ask of it.
//
// A cell stores the two heights of the vertex at its lowest x and y, so its four corners are stored
// in four cells. Two triangles make a cell; the diagonal alternates like a chequerboard. The queries
// check no bounds: callers keep their points on the map.
//
// Today's programs don't call get_cell_coordinates, get_triangle_vertices, get_cell_vertices,
// rebuild_mesh_cells and reset_terrain_types.
#pragma once

#include "cseries/world_math.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace vask {

enum mesh_cell_flags : uint16_t {
    cell_second_terrain_type_mask = 0x000F,
    cell_first_terrain_type_mask = 0x00F0,
    cell_vertex_at_media_height = 0x0100, // derived: the surface around the vertex is media
    cell_is_burning = 0x0200,
    cell_vertex_moves_with_waves = 0x0400, // derived: media on all eight triangles around the vertex
    cell_first_triangle_has_media = 0x0800,
    cell_second_triangle_has_media = 0x1000,
    cell_has_media_mask = 0x1800,
    cell_is_reflective = 0x2000,
    cell_is_under_model = 0x4000, // a solid footprint: no height here
};

enum terrain_type : int16_t {
    terrain_dwarf_depth_media,
    terrain_human_depth_media,
    terrain_giant_depth_media,
    terrain_really_deep_media,
    terrain_sloped,
    terrain_steep,
    terrain_grass,
    terrain_desert,
    terrain_rocky,
    terrain_marsh,
    terrain_snow,
    terrain_unused_0,
    terrain_unused_1,
    terrain_unused_2,
    terrain_walking_impassable,
    terrain_flying_impassable,
    number_of_terrain_types,

    terrain_default = terrain_grass,                 // new maps, removed obstacles
    terrain_impassable = terrain_walking_impassable, // under obstacles
};

struct mesh_cell {
    int16_t height;
    uint16_t normals; // normal indices: first triangle in the high byte
    uint16_t flags;
    int16_t first_object; // NONE: empty
    int16_t media_height;
    int16_t model; // NONE: no model stands here
};
static_assert(sizeof(mesh_cell) == 12 && offsetof(mesh_cell, media_height) == 8);

// The loaded map's grid. Behind the last cell lie zeroed spare ones for the vertices of its far edge.
struct mesh_grid {
    mesh_cell *cells; // null: no map
    int32_t columns, rows;
    int32_t submesh_width, submesh_height; // of 32 x 32 cells

    int32_t width() const { return columns * world_one; } // in world units
    int32_t height() const { return rows * world_one; }
};
extern mesh_grid loaded_mesh;

constexpr int32_t submesh_cells = 32;
constexpr int16_t no_height = -4096; // under a model

enum mesh_surface : int16_t {
    surface_top, // media where there is any, else ground
    surface_ground,
    surface_media,
};

enum triangle_kind : int16_t { // 0 and 2 are the first triangle of their cell
    triangle_even_first,
    triangle_even_second,
    triangle_odd_first,
    triangle_odd_second,
};

struct mesh_normal {
    int16_t x, y, z; // 16384 is 1.0
    angle azimuth;
    angle slope; // 0: straight up
    uint8_t unused[6];
};
static_assert(sizeof(mesh_normal) == 16);
extern mesh_normal mesh_normals[256];

// Cells.
inline mesh_cell *get_mesh_cell(int32_t x, int32_t y) { return loaded_mesh.cells + y * loaded_mesh.columns + x; }
inline mesh_cell *get_cell_at_point(int32_t world_x, int32_t world_y)
{
    return get_mesh_cell(world_x >> world_one_bits, world_y >> world_one_bits);
}
inline bool cell_is_on_mesh(int32_t x, int32_t y)
{
    return static_cast<uint32_t>(x) < static_cast<uint32_t>(loaded_mesh.columns) &&
        static_cast<uint32_t>(y) < static_cast<uint32_t>(loaded_mesh.rows);
}
inline bool point_is_on_mesh(int32_t world_x, int32_t world_y)
{
    return cell_is_on_mesh(world_x >> world_one_bits, world_y >> world_one_bits);
}
inline world_point2d clamp_to_mesh(const world_point2d &point, int32_t margin = 1) // at the far edges
{
    return {std::clamp(point.x, 0, loaded_mesh.width() - margin), std::clamp(point.y, 0, loaded_mesh.height() - margin)};
}
inline void keep_on_mesh(world_point3d &point) { as_point2d(point) = clamp_to_mesh(as_point2d(point)); }
inline bool cell_has_media(const mesh_cell &cell) { return cell.flags & cell_has_media_mask; }
inline int16_t get_first_terrain_type(const mesh_cell &cell) { return cell.flags >> 4 & 15; } // of the first triangle
inline int16_t get_second_terrain_type(const mesh_cell &cell) { return cell.flags & 15; }
inline bool cell_has_terrain_of(const mesh_cell &cell, uint16_t types) // a bit a type; one triangle is enough
{
    return (types >> get_first_terrain_type(cell) | types >> get_second_terrain_type(cell)) & 1;
}
inline void set_cell_terrain_type(mesh_cell &cell, int32_t type) // of both triangles
{
    cell.flags = static_cast<uint16_t>((cell.flags & 0xFF00) | type << 4 | type);
}
void get_cell_coordinates(const mesh_cell *cell, int16_t *x, int16_t *y);

struct cell_rectangle { // the cells x0 to x1 - 1 of the rows y0 to y1 - 1
    int32_t x0, y0, x1, y1;
};
inline cell_rectangle get_cells_around(int32_t x, int32_t y, int32_t reach)
{
    return {x - reach, y - reach, x + reach + 1, y + reach + 1};
}

// Calls visit(cell, x, y), row by row, for the part of the rectangle that lies on the map.
template <class visitor> void for_each_cell(const cell_rectangle &area, visitor &&visit)
{
    const int32_t x1 = std::min(area.x1, loaded_mesh.columns), y1 = std::min(area.y1, loaded_mesh.rows);
    for (int32_t y = std::max(area.y0, 0); y < y1; ++y)
        for (int32_t x = std::max(area.x0, 0); x < x1; ++x)
            visit(*get_mesh_cell(x, y), x, y);
}

// Points.
inline triangle_kind get_cell_triangle(int32_t world_x, int32_t world_y)
{
    int32_t fx = world_x & 511, fy = world_y & 511;
    if ((world_x ^ world_y) & 512)
        return fy < 512 - fx ? triangle_odd_first : triangle_odd_second;
    return fy > fx ? triangle_even_first : triangle_even_second;
}
inline bool is_second_triangle(triangle_kind kind) { return kind & 1; }

inline int32_t get_vertex_height(const mesh_cell &vertex, mesh_surface surface)
{
    bool is_media = surface == surface_media || (surface == surface_top && cell_has_media(vertex));
    return is_media ? vertex.media_height : vertex.height;
}

inline world_distance get_mesh_height(int32_t world_x, int32_t world_y, mesh_surface surface)
{
    const mesh_cell *cell = get_cell_at_point(world_x, world_y);
    if (cell->flags & cell_is_under_model)
        return no_height;

    int32_t fx = world_x & 511, fy = world_y & 511;
    int32_t h10 = get_vertex_height(cell[1], surface);
    int32_t h01 = get_vertex_height(cell[loaded_mesh.columns], surface);
    if ((world_x ^ world_y) & 512) {
        if (fy < 512 - fx) {
            int32_t h00 = get_vertex_height(cell[0], surface);
            return h00 + (((h10 - h00) * fx + (h01 - h00) * fy) >> 9);
        }
        int32_t h11 = get_vertex_height(cell[loaded_mesh.columns + 1], surface);
        return h11 + (((h01 - h11) * (512 - fx) + (h10 - h11) * (512 - fy)) >> 9);
    }
    int32_t h00 = get_vertex_height(cell[0], surface);
    int32_t h11 = get_vertex_height(cell[loaded_mesh.columns + 1], surface);
    if (fy > fx)
        return h01 + (((h11 - h01) * fx + (h00 - h01) * (512 - fy)) >> 9);
    return h10 + (((h00 - h10) * (512 - fx) + (h11 - h10) * fy) >> 9);
}
inline world_distance get_mesh_height(const world_point2d &point, mesh_surface surface)
{
    return get_mesh_height(point.x, point.y, surface);
}
inline world_distance get_mesh_height(const world_point3d &point, mesh_surface surface)
{
    return get_mesh_height(point.x, point.y, surface);
}

inline int16_t get_terrain_type(int32_t world_x, int32_t world_y) // 0 to 15
{
    const mesh_cell &cell = *get_cell_at_point(world_x, world_y);
    return is_second_triangle(get_cell_triangle(world_x, world_y)) ? get_second_terrain_type(cell)
                                                                   : get_first_terrain_type(cell);
}
inline int16_t get_terrain_type(const world_point2d &point) { return get_terrain_type(point.x, point.y); }
inline int16_t get_terrain_type(const world_point3d &point) { return get_terrain_type(point.x, point.y); }

inline bool point_in_media(int32_t world_x, int32_t world_y)
{
    uint16_t flags = get_cell_at_point(world_x, world_y)->flags;
    bool second = is_second_triangle(get_cell_triangle(world_x, world_y));
    return flags & (second ? cell_second_triangle_has_media : cell_first_triangle_has_media);
}
inline bool point_in_media(const world_point2d &point) { return point_in_media(point.x, point.y); }
inline bool point_in_media(const world_point3d &point) { return point_in_media(point.x, point.y); }

inline const mesh_normal *get_cell_normal(const mesh_cell *cell, int16_t triangle) // 0: the first
{
    return &mesh_normals[triangle ? cell->normals & 255 : cell->normals >> 8];
}
inline const mesh_normal *get_mesh_normal(int32_t world_x, int32_t world_y)
{
    return get_cell_normal(get_cell_at_point(world_x, world_y), is_second_triangle(get_cell_triangle(world_x, world_y)));
}
inline const mesh_normal *get_mesh_normal(const world_point2d &point) { return get_mesh_normal(point.x, point.y); }
inline const mesh_normal *get_mesh_normal(const world_point3d &point) { return get_mesh_normal(point.x, point.y); }

void get_triangle_vertices(const world_point2d &point, world_point2d vertices[3]); // in cells
void get_cell_vertices(const world_point2d &point, world_point2d vertices[4]);

// Calls visit(cell x, cell y) for each cell that the line touches, the start's first, until one
// answers true; that is then the result. Cells beside the map are left out.
template <class visitor> bool walk_cells_along_line(const world_point2d &from, const world_point2d &to, visitor &&visit);

// Data derived from the stored cells, for the cells x0 to x1 - 1 of the rows y0 to y1 - 1.
void build_normal_table(); // at start-up
void clear_cell_links(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void update_vertex_flags(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void recalculate_mesh_normals(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void rebuild_mesh_cells(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void reset_terrain_types(int32_t x0, int32_t y0, int32_t x1, int32_t y1);

// Level of detail: one word for each block of 2 x 2 cells, columns / 2 in a row. The corners, in
// cells, come in any order and belong to the area.
enum mesh_lod_flags : uint16_t {
    lod_low_y_edge = 0x0001, // has full detail
    lod_high_x_edge = 0x0002,
    lod_high_y_edge = 0x0004,
    lod_low_x_edge = 0x0008,
    lod_full_detail_mask = 0x000F,
    lod_first_cell_is_open = 0x0010, // four bits, clockwise from the lowest x and y: no solid footprint
    lod_open_cells_mask = 0x00F0,
    lod_first_media_triangle = 0x0100, // eight outer triangles, clockwise
};
uint16_t *get_mesh_lod_data(); // null: no map
void rebuild_mesh_lod_data(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void refresh_mesh_lod_open_cells(int32_t x0, int32_t y0, int32_t x1, int32_t y1);
void mark_mesh_lod_full_detail(int32_t x0, int32_t y0, int32_t x1, int32_t y1);

// Traces that stay on the ground.
void new_mesh_stain(int16_t collection, int16_t sequence, const world_point2d &point);       // draws game_random
void new_local_mesh_stain(int16_t collection, int16_t sequence, const world_point2d &point); // only for the eye

template <class visitor> bool walk_cells_along_line(const world_point2d &from, const world_point2d &to, visitor &&visit)
{
    auto call = [&](int32_t x, int32_t y) {
        return cell_is_on_mesh(x, y) && visit(static_cast<int16_t>(x), static_cast<int16_t>(y));
    };
    int32_t x = from.x >> world_one_bits, y = from.y >> world_one_bits;
    const int32_t end_x = to.x >> world_one_bits, end_y = to.y >> world_one_bits;
    if (call(x, y))
        return true;
    if (y == end_y) {
        while (x != end_x)
            if (call(x += x < end_x ? 1 : -1, y))
                return true;
        return false;
    }
    if (x == end_x) {
        while (y != end_y)
            if (call(x, y += y < end_y ? 1 : -1))
                return true;
        return false;
    }

    const int32_t dx = to.x - from.x, dy = to.y - from.y;
    if (wrap_absolute(dx) <= wrap_absolute(dy)) {
        const int32_t slope = wrap_multiply(dx, 256) / dy;
        while (y != end_y) {
            const int32_t next = y + (y < end_y ? 1 : -1);
            const int32_t cross =
                (wrap_add(wrap_multiply(next * 512, slope) >> 8, from.x) - (wrap_multiply(slope, from.y) >> 8)) >> 9;
            if (cross != x) {
                if (dy > 0 ? call(cross, y) : call(x, next))
                    return true;
                x = cross;
            }
            if (call(x, next))
                return true;
            y = next;
        }
    } else {
        const int32_t slope = wrap_multiply(dy, 256) / dx;
        while (x != end_x) {
            const int32_t next = x + (x < end_x ? 1 : -1);
            const int32_t cross =
                (wrap_add(wrap_multiply(next * 512, slope) >> 8, from.y) - (wrap_multiply(slope, from.x) >> 8)) >> 9;
            if (cross != y) {
                if (dx > 0 ? call(x, cross) : call(next, y))
                    return true;
                y = cross;
            }
            if (call(next, y))
                return true;
            x = next;
        }
    }
    return false;
}

} // namespace vask
