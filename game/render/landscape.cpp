#include "render/landscape.h"

#include "simulation/world/media.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>
#include <bitset>

namespace vask {

namespace {

constexpr int32_t window = visible_window_cells;
constexpr int32_t filled_part = window - 2; // triangles reach two vertices further
constexpr int32_t window_distance = 27;     // cells from the camera to the window's middle: the ground below it is inside
constexpr int32_t start_distance = 3072;
constexpr int32_t cell_in_tile = fixed_one / (hardware_tile_cells + 2);
constexpr int32_t steps_without_sight = 512; // then there is nothing to see

struct {
    visible_cell_rows rows;
    cell_span spans[window];
    view_vertex *grid[window * window];
    view_vertex vertices[window * window];
} region;

struct fill_step {
    uint8_t x, y;
    bool came_from_outside;
};

int32_t get_window_origin(int32_t camera, int32_t backwards, int32_t mesh_cells)
{
    const int32_t origin = (camera >> world_one_bits) - (backwards * window_distance >> 14) - window / 2;
    return std::min(origin < 1 ? 0 : origin & ~1, mesh_cells - window);
}

view_vertex *place_vertex(const view_data &view, int32_t window_index, int32_t x, int32_t y, const world_point3d &point)
{
    view_vertex &vertex = region.vertices[window_index];
    vertex = {0, static_cast<uint16_t>(x), static_cast<uint16_t>(y), transform_world_point_to_view(view, point), 0, 0};
    project_view_vertex(view, vertex);
    return region.grid[window_index] = &vertex;
}

view_vertex *make_surface_vertex(const view_data &view, int32_t window_index, int32_t x, int32_t y)
{
    const mesh_cell &cell = *get_mesh_cell(x, y);
    world_point3d point = {x * world_one, y * world_one, cell.height};
    if (cell.flags & cell_vertex_at_media_height) {
        point.z = cell.media_height;
        if (cell.flags & cell_vertex_moves_with_waves) {
            const world_vector3d wave = get_media_wave(view, x, y);
            point = {point.x + wave.i, point.y + wave.j, point.z + wave.k};
        }
    }
    return place_vertex(view, window_index, x, y, point);
}

// Spreads from a cell in front of the camera over all that is on screen, and two cells further.
void fill_visible_cells(const view_data &view, int32_t origin_x, int32_t origin_y)
{
    static fill_step steps[window * window * 9]; // a cell is reached once from each neighbour outside, and once more
    std::bitset<window * window> visited;
    const bool models_do_not_limit = get_mesh_header()->flags & map_models_do_not_limit_rendering;
    auto start = [&](int32_t camera, int32_t direction, int32_t origin) {
        const int32_t cell = (camera + (direction * start_distance >> 14)) >> world_one_bits;
        return static_cast<uint8_t>(std::clamp(cell - origin, 0, filled_part - 1));
    };

    int32_t next = 0, count = 0;
    steps[count++] = {
        start(view.camera.x, cosine_of(view.yaw), origin_x), start(view.camera.y, sine_of(view.yaw), origin_y), false};
    visited.set(static_cast<size_t>(steps[0].y * window + steps[0].x));
    bool has_seen_any = false;
    while (next < count) {
        if (next == steps_without_sight && !has_seen_any)
            return;
        const fill_step step = steps[next++];
        const int32_t x = origin_x + step.x, y = origin_y + step.y, index = step.y * window + step.x;
        cell_span &span = region.spans[step.y];
        span.first = std::min(span.first, static_cast<int16_t>(x));
        span.end = std::max(span.end, static_cast<int16_t>(x));

        bool is_outside = false;
        if (!models_do_not_limit || get_mesh_cell(x, y)->model == NONE) {
            const view_vertex *vertex = region.grid[index] ? region.grid[index] : make_surface_vertex(view, index, x, y);
            constexpr uint16_t unseen = vertex_is_left | vertex_is_right | vertex_is_above | vertex_cannot_be_projected;
            if (!(vertex->flags & unseen))
                has_seen_any = true;
            else
                is_outside = has_seen_any;
        }
        if (is_outside && step.came_from_outside)
            continue;
        constexpr struct {
            int8_t x, y;
        } neighbours[8] = {{1, 1}, {1, -1}, {-1, -1}, {-1, 1}, {0, 1}, {1, 0}, {0, -1}, {-1, 0}};
        for (const auto [dx, dy] : neighbours) {
            const uint32_t nx = static_cast<uint32_t>(step.x + dx), ny = static_cast<uint32_t>(step.y + dy);
            if (nx >= filled_part || ny >= filled_part || visited[ny * window + nx])
                continue;
            steps[count++] = {static_cast<uint8_t>(nx), static_cast<uint8_t>(ny), is_outside};
            if (!is_outside)
                visited.set(ny * window + nx);
        }
    }
}

struct block {
    int32_t column, row;
    view_vertex **vertices; // of the window, from the block's first on
    uint32_t flags;
};

class triangle_maker {
public:
    triangle_maker(const view_data &view) : view(view) {}

    // Corners are numbered as in the window: 64 a row.
    void add(const block &place, int32_t a, int32_t b, int32_t c, bool is_media)
    {
        render_item *item = new_render_item(landscape_triangle_item);
        if (!item)
            return;
        item->flags = place.flags | (is_media ? render_item_is_in_first_pass : 0u);
        const int32_t corners[3] = {a, b, c};
        item->depth = INT16_MAX;
        for (int i = 0; i < 3; ++i) {
            const int32_t corner = corners[i];
            view_vertex *vertex = place.vertices[corner];
            item->corners[i] = {vertex, get_texture_place(place.column, corner % window, view.first_column),
                get_texture_place(place.row, corner / window, view.first_row)};
            item->depth = std::min<int32_t>(item->depth, vertex->position.z);
        }
        if (view.device != 0)
            item->hardware_tile = static_cast<uint16_t>(
                (place.row / hardware_tile_cells & 255) << 8 | (place.column / hardware_tile_cells & 255));
        insert_render_item_by_depth(*view.buckets, item);
    }

private:
    // A hardware tile has a border of one cell; all corners of a block lie in the block's own.
    int32_t get_texture_place(int32_t block_cell, int32_t corner, int32_t first_cell) const
    {
        return view.device != 0 ? (block_cell % hardware_tile_cells + corner + 1) * cell_in_tile
                                : block_cell + corner - first_cell;
    }

    const view_data &view;
};

constexpr int32_t center = window + 1;

// Each edge of a block as its corners and the vertex between them, clockwise as seen from the middle.
constexpr struct {
    int32_t from, middle, to;
} block_edges[4] = {
    {2, 1, 0},
    {2 * window + 2, window + 2, 2},
    {2 * window, 2 * window + 1, 2 * window + 2},
    {0, window, 2 * window},
};

void add_detailed_block(triangle_maker &triangles, const block &place, uint32_t lod)
{
    for (int edge = 0; edge < 4; ++edge) {
        const auto [from, middle, to] = block_edges[edge];
        const bool first_is_media = lod & lod_first_media_triangle << (2 * edge + 1);
        const bool second_is_media = lod & lod_first_media_triangle << (2 * edge);
        if (!(lod & 1u << edge)) {
            triangles.add(place, center, from, to, second_is_media);
            continue;
        }
        if (lod & lod_first_cell_is_open << ((edge + 1) & 3))
            triangles.add(place, center, from, middle, first_is_media);
        if (lod & lod_first_cell_is_open << edge)
            triangles.add(place, center, middle, to, second_is_media);
    }
}

void add_flat_block(triangle_maker &triangles, const block &place, uint32_t lod)
{
    constexpr int32_t c00 = 0, c10 = 2, c01 = 2 * window, c11 = 2 * window + 2;
    const bool is_media = lod & lod_first_media_triangle;
    if (((place.row ^ place.column) >> 1 & 1) == 0) {
        triangles.add(place, c11, c10, c00, is_media);
        triangles.add(place, c00, c01, c11, is_media);
    } else {
        triangles.add(place, c10, c00, c01, is_media);
        triangles.add(place, c01, c11, c10, is_media);
    }
}

} // namespace

world_vector3d get_media_wave(const view_data &view, int32_t cell_x, int32_t cell_y)
{
    const media_definition *media = get_map_media();
    if (!media)
        return {};
    const int32_t phase = wrap_add(static_cast<int32_t>(view.time), cell_x * 377 + cell_y * 211);
    auto wave = [&](int axis) {
        return static_cast<int16_t>(
            sine_of(wrap_multiply(media->wobble_phase[axis], phase)) * media->wobble_magnitude[axis] >> 14);
    };
    return {wave(0), wave(1), wave(2)};
}

const visible_cell_rows &build_visible_cell_rows(const view_data &view)
{
    visible_cell_rows &rows = region.rows;
    rows = {0, 0, 0, 0, 0, region.spans, region.grid};
    std::fill(std::begin(region.spans), std::end(region.spans), cell_span{INT16_MAX, INT16_MIN});
    std::fill(std::begin(region.grid), std::end(region.grid), nullptr);
    if (!loaded_mesh.cells || loaded_mesh.columns < window || loaded_mesh.rows < window)
        return rows;

    rows.origin_x =
        static_cast<int16_t>(get_window_origin(view.camera.x, cosine_of(view.yaw + half_circle), loaded_mesh.columns));
    rows.origin_y = static_cast<int16_t>(get_window_origin(view.camera.y, sine_of(view.yaw + half_circle), loaded_mesh.rows));
    fill_visible_cells(view, rows.origin_x, rows.origin_y);

    auto was_reached = [](const cell_span &span) { return span.first <= span.end; };
    int32_t first = 0, end = window;
    while (first < window && !was_reached(region.spans[first]))
        ++first;
    while (end > first && !was_reached(region.spans[end - 1]))
        --end;
    if (first == window)
        return rows;
    rows.first_row = static_cast<int16_t>(rows.origin_y + first);
    rows.end_row = static_cast<int16_t>(rows.origin_y + end - 1);
    rows.spans = region.spans + first;
    rows.smallest_first_column = INT16_MAX;
    for (int32_t i = first; i < end; ++i) {
        if (was_reached(region.spans[i]))
            rows.smallest_first_column = std::min(rows.smallest_first_column, region.spans[i].first);
        else
            region.spans[i] = {0, 0};
    }
    return rows;
}

cell_span get_visible_block_columns(const visible_cell_rows &rows, int32_t row)
{
    row &= ~1;
    cell_span columns = {INT16_MAX, INT16_MIN};
    for (int32_t y = row; y < row + 2; ++y)
        if (y >= rows.first_row && y < rows.end_row &&
            rows.spans[y - rows.first_row].first < rows.spans[y - rows.first_row].end) {
            columns.first = std::min(columns.first, rows.spans[y - rows.first_row].first);
            columns.end = std::max(columns.end, rows.spans[y - rows.first_row].end);
        }
    if (columns.first > columns.end || row < rows.origin_y || row - rows.origin_y + 2 >= window)
        return {0, 0};
    columns.first = static_cast<int16_t>(columns.first & ~1);
    columns.end = static_cast<int16_t>((columns.end | 1) + 1);
    return columns.end - rows.origin_x < window ? columns : cell_span{0, 0};
}

void build_landscape_triangles(const view_data &view, const visible_cell_rows &rows)
{
    const uint16_t *lod_data = get_mesh_lod_data();
    if (!lod_data || !view.buckets)
        return;
    triangle_maker triangles(view);
    const uint32_t flags = view.flags & view_filters_landscape ? render_item_is_filtered : 0u;
    for (int32_t row = rows.first_row & ~1; row < rows.end_row; row += 2) {
        const cell_span columns = get_visible_block_columns(rows, row);
        if (columns.first >= columns.end)
            continue;
        for (int32_t y = row; y <= row + 2; ++y)
            for (int32_t x = columns.first; x <= columns.end; ++x) {
                const int32_t index = (y - rows.origin_y) * window + x - rows.origin_x;
                if (!rows.vertices[index])
                    place_vertex(view, index, x, y, {x * world_one, y * world_one, get_mesh_cell(x, y)->height});
            }
        const uint16_t *words = lod_data + (row >> 1) * (loaded_mesh.columns >> 1);
        for (int32_t column = columns.first; column < columns.end; column += 2) {
            const block place = {column, row, rows.vertices + (row - rows.origin_y) * window + column - rows.origin_x, flags};
            const uint32_t lod = words[column >> 1];
            if (lod & lod_full_detail_mask)
                add_detailed_block(triangles, place, lod);
            else
                add_flat_block(triangles, place, lod);
        }
    }
}

} // namespace vask
