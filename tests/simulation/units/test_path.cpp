#include "tests/support/soldiers.h"

#include "simulation/units/path.h"
#include "simulation/world/mesh.h"

#include <cstdlib>

using namespace vask;

namespace {

constexpr uint16_t mask = 1 << terrain_walking_impassable | 1 << terrain_flying_impassable;

// A third of the land is broken by blocked cells and halves of cells.
void build_rough_land(mesh_file &mesh)
{
    random_stream dice{5};
    for (mesh_cell &cell : mesh.cells)
        if (const int32_t draw = dice.draw() % 12; draw < 4)
            cell.flags = static_cast<uint16_t>((cell.flags & 0xFF00) | (draw & 1 ? 0xE0 : 0x60) | (draw & 2 ? 0x0E : 0x06));
}

void leave_land_open(mesh_file &) {}

// Whether a step may be taken, from the cells alone.
bool step_is_allowed(int32_t x, int32_t y, int32_t direction)
{
    auto half_is_closed = [](int32_t cell_x, int32_t cell_y, bool is_first) {
        const mesh_cell &cell = *get_mesh_cell(cell_x, cell_y);
        return (mask >> (is_first ? get_first_terrain_type(cell) : get_second_terrain_type(cell)) & 1) != 0;
    };
    constexpr int32_t barred[2][2][3] = {{{1, 5, 6}, {3, 4, 7}}, {{0, 4, 5}, {2, 6, 7}}}; // by parity and half
    for (const bool is_first : {false, true})
        if (half_is_closed(x, y, is_first) && std::ranges::count(barred[(x + y) & 1][is_first], direction))
            return false;
    const int32_t to_x = x + cell_steps[direction].x, to_y = y + cell_steps[direction].y;
    if (!cell_is_on_mesh(to_x, to_y) || half_is_closed(to_x, to_y, true) || half_is_closed(to_x, to_y, false))
        return false;
    const int32_t cx = std::clamp(to_x, 1, loaded_mesh.columns - 2), cy = std::clamp(to_y, 1, loaded_mesh.rows - 2);
    const bool is_odd = (to_x + to_y) & 1;
    const bool is_walled_in = half_is_closed(cx, cy - 1, !is_odd) && half_is_closed(cx, cy + 1, is_odd) &&
        half_is_closed(cx - 1, cy, false) && half_is_closed(cx + 1, cy, true);
    return !(is_walled_in && direction < 4 && cell_has_terrain_of(*get_mesh_cell(to_x, y), mask) &&
        cell_has_terrain_of(*get_mesh_cell(x, to_y), mask));
}

// The search as one would write it first: a sorted list, and nothing known in advance.
struct plain_search {
    struct node {
        int32_t x, y, parent, direction, cost, estimate;
    };
    std::vector<node> nodes;
    bool is_partial = false;

    // The cells from the start to the end; empty when there is no way.
    std::vector<world_point2d> find(world_point2d start, world_point2d goal)
    {
        auto estimate = [&](int32_t x, int32_t y) {
            const int32_t dx = std::abs(x - goal.x), dy = std::abs(y - goal.y);
            return 16 * std::max(dx, dy) + 8 * std::min(dx, dy);
        };
        auto origin = [](int32_t cell, int32_t size) { return cell < 64 ? 0 : std::min(cell - 64, size - 128); };
        const int32_t left = origin(start.x, loaded_mesh.columns), top = origin(start.y, loaded_mesh.rows);
        std::vector<bool> visited(128 * 128);
        std::vector<int32_t> open{0};
        nodes = {{start.x, start.y, -1, -1, 0, estimate(start.x, start.y)}};
        while (!open.empty()) {
            const int32_t from = open.front();
            open.erase(open.begin());
            const node here = nodes[from];
            for (int32_t direction = 0; direction < 8; ++direction) {
                if (!step_is_allowed(here.x, here.y, direction))
                    continue;
                const int32_t x = here.x + cell_steps[direction].x, y = here.y + cell_steps[direction].y;
                if (x < left || x >= left + 128 || y < top || y >= top + 128) {
                    is_partial = true;
                    return get_way(from);
                }
                if (visited[(y - top) * 128 + x - left])
                    continue;
                visited[(y - top) * 128 + x - left] = true;
                if (nodes.size() == 4096)
                    continue;
                const int32_t cost = here.cost + (here.direction >= 4 ? 16 : 22);
                nodes.push_back({x, y, from, direction, cost, cost + estimate(x, y)});
                const int32_t added = static_cast<int32_t>(nodes.size() - 1);
                if (x == goal.x && y == goal.y)
                    return get_way(added);
                open.insert(std::find_if(open.begin(), open.end(),
                                [&](int32_t it) { return nodes[it].estimate >= nodes[added].estimate; }),
                    added);
            }
        }
        is_partial = true;
        return get_way(static_cast<int32_t>(std::min_element(nodes.begin(), nodes.end(), [](const node &a, const node &b) {
            return a.estimate - a.cost < b.estimate - b.cost;
        }) - nodes.begin()));
    }

    std::vector<world_point2d> get_way(int32_t end) const
    {
        std::vector<world_point2d> way;
        for (; end > 0; end = nodes[end].parent)
            way.insert(way.begin(), {nodes[end].x, nodes[end].y});
        return way;
    }
};

world_point2d get_middle(const world_point2d &cell) { return {cell.x * world_one + 256, cell.y * world_one + 256}; }

// The first corner of the way that can't be skipped.
world_point2d choose_first_corner(
    const std::vector<world_point2d> &way, bool is_partial, const world_point2d &start, const world_point2d &goal)
{
    std::vector<world_point2d> corners;
    for (size_t i = 0; i < way.size(); ++i) {
        const world_point2d before = i > 1 ? way[i - 2] : world_point2d{start.x >> 9, start.y >> 9};
        if (i > 0 && way[i].x - way[i - 1].x == way[i - 1].x - before.x && way[i].y - way[i - 1].y == way[i - 1].y - before.y)
            corners.pop_back();
        if (corners.size() < 23)
            corners.push_back(get_middle(way[i]));
    }
    for (size_t i = 0; i < corners.size(); ++i) {
        const bool is_last = i + 1 == corners.size();
        if ((is_last && is_partial) || !line_is_passable(start, is_last ? goal : corners[i + 1], 0, mask))
            return corners[i];
    }
    return goal;
}

struct path_finding : battlefield {
    static void compare_with_plain_search(int32_t searches)
    {
        random_stream dice{77};
        auto draw_point = [&] {
            const int32_t x = dice.draw() % (loaded_mesh.columns * world_one);
            return world_point2d{x, static_cast<int32_t>(dice.draw() % (loaded_mesh.rows * world_one))};
        };
        int32_t complete = 0;
        for (int32_t i = 0; i < searches; ++i) {
            const world_point2d start = draw_point(), goal = draw_point();
            const world_point2d start_cell{start.x >> 9, start.y >> 9}, goal_cell{goal.x >> 9, goal.y >> 9};
            if (start_cell.x == goal_cell.x && start_cell.y == goal_cell.y)
                continue;
            plain_search plain;
            const std::vector<world_point2d> way = plain.find(start_cell, goal_cell);
            path_request request{0, mask, monsters[0].object, start, goal, 0, 0, 0, 0};
            int16_t found = new_path(0, &request);
            if (found == path_try_again) {
                EXPECT_TRUE(way.empty());
                continue;
            }
            const world_point2d expected = way.empty() ? start : choose_first_corner(way, plain.is_partial, start, goal);
            ASSERT_EQ(monsters[0].goal.x, expected.x) << i;
            ASSERT_EQ(monsters[0].goal.y, expected.y) << i;
            ASSERT_EQ((request.flags & path_is_partial) != 0, plain.is_partial) << i;
            complete += !plain.is_partial;
            delete_path(&found);
        }
        EXPECT_GT(complete, searches / 20);
    }
};

} // namespace

TEST_F(path_finding, takes_the_way_of_a_plain_search_with_a_sorted_list)
{
    start_battle({{swordsman, 0, 20, 70}}, 1, build_rough_land);
    compare_with_plain_search(600);
    map_submeshes = 8;
    start_battle({{swordsman, 0, 20, 70}}, 1, build_rough_land);
    compare_with_plain_search(300);
    start_battle({{swordsman, 0, 20, 70}}, 1, leave_land_open);
    compare_with_plain_search(100);
    map_submeshes = 2; // narrower than what a search looks at
    start_battle({{swordsman, 0, 20, 30}}, 1, build_rough_land);
    compare_with_plain_search(300);
    map_submeshes = 4;
}
