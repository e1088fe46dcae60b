#include "simulation/units/monster_visibility.h"

#include "simulation/match/game_data.h"
#include "simulation/world/mesh.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

constexpr int32_t cells_per_word = 16;
constexpr uint32_t all_seen = 0xFFFFFFFF, all_at_edge_of_sight = 0x55555555;

struct circle_row {
    int32_t half_width;
    int32_t inner_half_width; // fully seen; -1: none
};

struct circle_stamp {
    int32_t inner_radius, radius;
    std::vector<circle_row> rows; // from the lowest y
};

struct {
    bool is_ready = false;
    bool back_is_all_seen = false;                      // no stamp can add to it
    std::vector<world_point2d> back_lookouts, lookouts; // the cells from which it is seen
    int32_t words_per_row = 0;
    std::vector<uint32_t> back, front, permanent;
    circle_stamp circles[3] = {{20, 22, {}}, {26, 28, {}}, {10, 12, {}}};
} visibility;

void build_visibility_stamp(circle_stamp &circle)
{
    auto half_width = [](int32_t radius, int32_t dy) {
        return std::min(radius, integer_square_root(static_cast<uint32_t>((radius + 1) * (radius + 1) - dy * dy)));
    };
    circle.rows.clear();
    for (int32_t dy = -circle.radius; dy <= circle.radius; ++dy)
        circle.rows.push_back(
            {half_width(circle.radius, dy), std::abs(dy) < circle.inner_radius ? half_width(circle.inner_radius, dy) : -1});
}

void build_visibility_stamps() { std::ranges::for_each(visibility.circles, build_visibility_stamp); }

// Adds the value to the cells first to last of a row, in whole words.
void stamp_row(uint32_t *row, int32_t first, int32_t last, uint32_t pattern)
{
    first = std::max(first, 0);
    last = std::min(last, visibility.words_per_row * cells_per_word - 1);
    if (first > last)
        return;
    uint32_t mask = all_seen << 2 * (first % cells_per_word);
    for (int32_t word = first / cells_per_word; word < last / cells_per_word; ++word, mask = all_seen)
        row[word] |= pattern & mask;
    row[last / cells_per_word] |= pattern & mask & all_seen >> 2 * (cells_per_word - 1 - last % cells_per_word);
}

int32_t read_cell(const std::vector<uint32_t> &buffer, int32_t cell_x, int32_t cell_y)
{
    if (!visibility.is_ready)
        return 3;
    return buffer[cell_y * visibility.words_per_row + cell_x / cells_per_word] >> 2 * (cell_x % cells_per_word) & 3;
}

} // namespace

void initialize_visibility()
{
    visibility.is_ready = false;
    build_visibility_stamps();
}

void initialize_visibility_for_new_map()
{
    visibility.words_per_row = loaded_mesh.columns / cells_per_word;
    const size_t words = static_cast<size_t>(visibility.words_per_row) * loaded_mesh.rows;
    for (std::vector<uint32_t> *buffer : {&visibility.back, &visibility.front, &visibility.permanent})
        buffer->assign(words, 0);
    visibility.back_is_all_seen = false;
    visibility.back_lookouts.clear();
    visibility.lookouts.clear();
    visibility.is_ready = true;
}

void dispose_visibility() { visibility.is_ready = false; }

void stamp_visibility(int16_t kind, int16_t cell_x, int16_t cell_y)
{
    if (!visibility.is_ready || kind < visibility_nearsighted || kind > visibility_submerged)
        return;
    visibility.back_lookouts.push_back({cell_x, cell_y});
    if (visibility.back_is_all_seen)
        return;

    const circle_stamp &circle = visibility.circles[kind];
    for (int32_t i = 0; i <= 2 * circle.radius; ++i) {
        const int32_t y = cell_y - circle.radius + i;
        if (y < 0 || y >= loaded_mesh.rows)
            continue;
        uint32_t *row = &visibility.back[y * visibility.words_per_row];
        const circle_row &shape = circle.rows[i];
        stamp_row(row, cell_x - shape.half_width, cell_x + shape.half_width, all_at_edge_of_sight);
        if (shape.inner_half_width >= 0)
            stamp_row(row, cell_x - shape.inner_half_width, cell_x + shape.inner_half_width, all_seen);
    }
}

void swap_visibility_buffers()
{
    if (!visibility.is_ready)
        return;
    const bool has_fog = game_has_option(option_units_need_visible_cells);
    const bool has_lookouts = !visibility.back_lookouts.empty();
    if (has_lookouts)
        visibility.lookouts.swap(visibility.back_lookouts);
    visibility.back_lookouts.clear();
    if (has_lookouts || !has_fog) {
        for (size_t i = 0; i < visibility.back.size(); ++i)
            visibility.permanent[i] |= visibility.back[i];
        visibility.back.swap(visibility.front);
        std::fill(visibility.back.begin(), visibility.back.end(), has_fog ? 0 : all_seen);
        visibility.back_is_all_seen = !has_fog;
    }
}

void get_visibility_centre(uint32_t *centre)
{
    int32_t x = 0, y = 0;
    for (const world_point2d &cell : visibility.lookouts)
        x += cell.x, y += cell.y;
    const int32_t count = std::max(static_cast<int32_t>(visibility.lookouts.size()), 1);
    *centre = static_cast<uint32_t>(x / count | y / count << 16);
}

bool visibility_centre_known() { return !visibility.lookouts.empty(); }

int64_t get_squared_distance_to_lookout(const world_point2d &from)
{
    int64_t nearest = INT64_MAX;
    for (const world_point2d &cell : visibility.lookouts)
        nearest = std::min(nearest, squared_distance2d(from, {cell.x * world_one, cell.y * world_one}));
    return nearest;
}

int32_t get_cell_visibility(int32_t cell_x, int32_t cell_y) { return read_cell(visibility.front, cell_x, cell_y); }
int32_t get_permanent_cell_visibility(int32_t cell_x, int32_t cell_y)
{
    return read_cell(visibility.permanent, cell_x, cell_y);
}

} // namespace vask
