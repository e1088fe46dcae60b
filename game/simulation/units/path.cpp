#include "simulation/units/path.h"

#include "simulation/effects/fire.h"
#include "simulation/match/alliances.h"
#include "simulation/units/cell_squares.h"
#include "simulation/units/monsters.h"
#include "simulation/units/movement.h"
#include "simulation/world/mesh.h"
#include "simulation/world/models.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace vask {

// Diagonal steps first; fire spreads and cells look at their neighbours through the same table.
constexpr cell_step steps[9] = {{1, 1}, {1, -1}, {-1, -1}, {-1, 1}, {0, 1}, {1, 0}, {0, -1}, {-1, 0}, {0, 0}};
const cell_step cell_steps[9] = {steps[0], steps[1], steps[2], steps[3], steps[4], steps[5], steps[6], steps[7], steps[8]};

data_array_of<path> paths{"path", maximum_monsters};

namespace {

constexpr int32_t window_size = 128; // cells searched, along each side
constexpr int32_t maximum_nodes = 4096;
constexpr int32_t maximum_corners = 23;
constexpr int32_t maximum_path_obstacles = 64;
constexpr int32_t maximum_detour_depth = 20;
constexpr int32_t longest_look_ahead = 16 * world_one;
constexpr int32_t longest_line_piece = 60 * world_one;
constexpr int32_t straight_step_cost = 16, diagonal_step_cost = 22;
constexpr int32_t number_of_estimates = INT16_MAX + 1; // of what a whole route costs
constexpr int16_t no_direction = -1;
constexpr int16_t first_straight_direction = 4;

// Between a unit and an obstacle.
constexpr int32_t touching_distance = 95;
constexpr int32_t wide_spacing = 255;         // where there is room
constexpr int32_t detour_length = 256;        // past the obstacle
constexpr int32_t overtaking_distance = 1024; // only nearer, a slower friend ahead is an obstacle

// Nearer to its goal on both axes, a unit has arrived.
constexpr int32_t arrival_distance = 128, arrival_distance_at_target = 512;

constexpr int32_t cells_looked_at = 16; // for obstacles, along each side

struct path_node {
    uint16_t parent;
    int16_t cost;     // from the start
    uint8_t x, y;     // in the window, counted from 1
    int8_t direction; // it was entered by
};

// The cheapest node is expanded first, of equal ones the newest: a pile for each estimate.
class open_nodes {
public:
    void clear()
    {
        std::memset(has_pile, 0, sizeof(has_pile));
        lowest = number_of_words;
        count = 0;
    }
    bool is_empty() const { return count == 0; }
    void insert(int32_t estimate, uint16_t node)
    {
        const int32_t word = estimate >> 6;
        const uint64_t bit = uint64_t{1} << (estimate & 63);
        below[node] = has_pile[word] & bit ? top[estimate] : bottom;
        top[estimate] = node;
        has_pile[word] |= bit;
        lowest = std::min(lowest, word);
        ++count;
    }
    uint16_t take()
    {
        while (!has_pile[lowest])
            ++lowest;
        const int32_t estimate = lowest * 64 + std::countr_zero(has_pile[lowest]);
        const uint16_t node = top[estimate];
        top[estimate] = below[node];
        if (below[node] == bottom)
            has_pile[lowest] &= has_pile[lowest] - 1;
        --count;
        return node;
    }

private:
    static constexpr int32_t number_of_words = number_of_estimates / 64;
    static constexpr uint16_t bottom = 0xFFFF;
    uint64_t has_pile[number_of_words];
    uint16_t top[number_of_estimates];
    uint16_t below[maximum_nodes];
    int32_t lowest, count;
};

// The cells of the window, and one more on each side, that the search has been to.
class closed_cells {
public:
    void clear() { std::memset(bits, 0, sizeof(bits)); }
    void close(uint32_t x, uint32_t y) { bits[y][x / 8] |= 1 << x % 8; }
    uint8_t get_open_neighbors(int32_t x, int32_t y) const // a bit a direction
    {
        return open_directions[get_three(x, y - 1) | get_three(x, y) << 3 | get_three(x, y + 1) << 6];
    }

private:
    uint32_t get_three(int32_t x, int32_t y) const // the cells x - 1 to x + 1
    {
        const uint32_t first = static_cast<uint32_t>(x - 1);
        const uint8_t *byte = &bits[y][first / 8];
        return static_cast<uint32_t>(byte[0] | byte[1] << 8) >> first % 8 & 7;
    }

    static constexpr std::array<uint8_t, 512> open_directions = [] {
        std::array<uint8_t, 512> result{};
        for (int32_t closed = 0; closed < 512; ++closed)
            for (int32_t direction = 0; direction < 8; ++direction)
                if (!(closed >> ((steps[direction].y + 1) * 3 + steps[direction].x + 1) & 1))
                    result[closed] |= 1 << direction;
        return result;
    }();
    uint8_t bits[window_size + 2][window_size / 8 + 2];
};

enum obstacle_flags : uint16_t {
    obstacle_uses_pathfinding_radius = 0x1,
    obstacle_moves = 0x2,
};

struct path_obstacle {
    uint16_t flags;
    int32_t radius;
    world_point2d position;
};

// Scratch space of one search or one refresh. Nothing in it survives the call.
struct {
    path_node nodes[maximum_nodes];
    open_nodes open;
    closed_cells closed;

    path_obstacle obstacles[maximum_path_obstacles];
    int32_t obstacle_count;
    int32_t object_radius;
    int32_t pathfinding_radius;
    world_point2d origin;
    int32_t detour_depth;
} scratch;

int16_t saturate(int32_t value) { return static_cast<int16_t>(std::min(value, INT16_MAX)); }

bool is_blocked(uint16_t impassable_mask, int32_t terrain) { return impassable_mask >> terrain & 1; }

int32_t get_fire_modifier(int16_t monster)
{
    const object_definition *definition = object_definitions.get(get_body(monsters[monster]).definition);
    return definition ? definition->effect_modifiers[fire_modifier] : 0;
}

bool is_at_window_edge(const path_node &it) { return it.x == 1 || it.x == window_size || it.y == 1 || it.y == window_size; }

int32_t get_window_origin(int32_t start_cell, int32_t map_size)
{
    const int32_t origin = start_cell - window_size / 2;
    return origin < 0 ? 0 : std::min(origin, map_size - window_size);
}

// The directions that a cell's own halves leave: which neighbours they lie towards depends on the diagonal.
uint8_t get_ways_out(int32_t cell_x, int32_t cell_y, uint16_t impassable_mask)
{
    const mesh_cell &cell = *get_mesh_cell(cell_x, cell_y);
    constexpr uint8_t high_half[2] = {1 << 3 | 1 << 4 | 1 << 7, 1 << 2 | 1 << 6 | 1 << 7};
    constexpr uint8_t low_half[2] = {1 << 1 | 1 << 5 | 1 << 6, 1 << 0 | 1 << 4 | 1 << 5};
    const int32_t parity = (cell_x + cell_y) & 1;
    return static_cast<uint8_t>(~((is_blocked(impassable_mask, get_first_terrain_type(cell)) ? high_half[parity] : 0) |
        (is_blocked(impassable_mask, get_second_terrain_type(cell)) ? low_half[parity] : 0)));
}

bool can_be_entered(int32_t cell_x, int32_t cell_y, uint16_t impassable_mask)
{
    return cell_is_on_mesh(cell_x, cell_y) && !cell_has_terrain_of(*get_mesh_cell(cell_x, cell_y), impassable_mask);
}

// A cell with closed ground on all four sides. Steps into it are refused, though its corners are open.
bool is_walled_in(int32_t cell_x, int32_t cell_y, uint16_t impassable_mask)
{
    constexpr uint8_t all_sides = 0xF0;
    return (get_impassable_neighbourhood(impassable_mask, {cell_x * world_one, cell_y * world_one}) & all_sides) == all_sides;
}

// Whether the step leads there: past a corner, a cell can be walled in.
bool step_is_possible(int32_t from_x, int32_t from_y, int32_t direction, uint16_t impassable_mask)
{
    const int32_t x = from_x + steps[direction].x, y = from_y + steps[direction].y;
    if (!can_be_entered(x, y, impassable_mask))
        return false;
    const bool passes_corner = direction < first_straight_direction &&
        cell_has_terrain_of(*get_mesh_cell(x, from_y), impassable_mask) &&
        cell_has_terrain_of(*get_mesh_cell(from_x, y), impassable_mask);
    return !passes_corner || !is_walled_in(x, y, impassable_mask);
}

// Best first over the eight neighbours of each cell. NONE: no route at all.
int32_t search_path(int16_t monster, path_request &request)
{
    const int32_t fire_cost = get_fire_modifier(monster);
    const uint16_t mask = request.impassable_mask;
    // Window coordinates count from 1.
    const int32_t origin_x = get_window_origin(request.start_cell_x, loaded_mesh.columns) - 1;
    const int32_t origin_y = get_window_origin(request.start_cell_y, loaded_mesh.rows) - 1;
    path_node *nodes = scratch.nodes;

    scratch.open.clear();
    scratch.closed.clear();
    nodes[0] = {0, 0, static_cast<uint8_t>(request.start_cell_x - origin_x),
        static_cast<uint8_t>(request.start_cell_y - origin_y), no_direction};
    int32_t count = 1, nearest = 0;
    int32_t shortest_way_left =
        path_distance_estimate(request.start_cell_x - request.goal_cell_x, request.start_cell_y - request.goal_cell_y);
    scratch.open.insert(shortest_way_left, 0);

    // Without room for nodes the search only goes on to see whether it leaves the window.
    bool can_leave_window = true;
    while (!scratch.open.is_empty() && (count < maximum_nodes || can_leave_window)) {
        const uint16_t from = scratch.open.take();
        const path_node node = nodes[from];
        // What a step costs depends on how its first cell was entered.
        const int32_t step_cost = node.direction >= first_straight_direction ? straight_step_cost : diagonal_step_cost;
        uint32_t ways =
            cell_neighbor_mask(origin_x + node.x, origin_y + node.y, mask, scratch.closed.get_open_neighbors(node.x, node.y));

        for (; ways; ways &= ways - 1) {
            const int32_t direction = std::countr_zero(ways);
            const int32_t x = node.x + steps[direction].x, y = node.y + steps[direction].y;
            const int32_t cell_x = origin_x + x, cell_y = origin_y + y;
            scratch.closed.close(x, y);
            if (x < 1 || x > window_size || y < 1 || y > window_size) {
                request.flags |= path_is_partial;
                return from;
            }
            if (count == maximum_nodes)
                continue;

            const uint16_t flags = get_mesh_cell(cell_x, cell_y)->flags;
            int32_t cost = step_cost;
            if (flags & cell_is_burning && fire_cost &&
                fire_at_cell(static_cast<int16_t>(cell_x), static_cast<int16_t>(cell_y)))
                cost += fire_cost * cost * 5 >> 8;
            cost = saturate(std::max(node.cost + cost, 0));
            nodes[count] = {from, static_cast<int16_t>(cost), static_cast<uint8_t>(x), static_cast<uint8_t>(y),
                static_cast<int8_t>(direction)};

            const int32_t way_left = path_distance_estimate(cell_x - request.goal_cell_x, cell_y - request.goal_cell_y);
            if (way_left == 0)
                return count;
            if (way_left < shortest_way_left) {
                shortest_way_left = way_left;
                nearest = count;
            }
            scratch.open.insert(saturate(cost + way_left), static_cast<uint16_t>(count));
            ++count;
        }
        if (count == maximum_nodes && can_leave_window)
            can_leave_window = std::any_of(nodes, nodes + count, [](const path_node &it) { return is_at_window_edge(it); });
    }

    request.flags |= path_is_partial;
    return nearest ? nearest : NONE; // the start is no route
}

// The cells where the route turns, its end among them.
int32_t collect_corners(int32_t node, const path_request &request, world_point2d *corners)
{
    static int8_t directions[maximum_nodes]; // the last step first
    int32_t length = 0;
    for (; node; node = scratch.nodes[node].parent)
        directions[length++] = scratch.nodes[node].direction;

    int32_t count = 0;
    int32_t x = request.start_cell_x, y = request.start_cell_y;
    for (int32_t step = length - 1; step >= 0; --step) {
        x += steps[directions[step]].x;
        y += steps[directions[step]].y;
        if (step < length - 1 && directions[step] == directions[step + 1])
            --count;
        if (count < maximum_corners)
            corners[count++] = {x * world_one + world_one / 2, y * world_one + world_one / 2};
    }
    return count;
}

// A straight way to a building ends where its footprint begins.
world_point2d stop_at_models(int16_t monster, const path_request &request)
{
    obstacle_rectangle rectangles[4];
    const int16_t radius = get_body(monsters[monster]).radius;
    const int16_t count = collect_model_obstacles(request.goal_cell_x, request.goal_cell_y, radius, rectangles);
    world_point2d goal = request.goal;
    for (int16_t i = 0; i < count; ++i) {
        world_point2d entry = goal;
        const int16_t side = intersect_segment_with_rectangle(
            rectangles[i].x0, rectangles[i].x1, rectangles[i].y0, rectangles[i].y1, request.start, goal, &entry);
        if (side != NONE)
            goal = entry;
    }
    return goal;
}

// The first point to walk to: each corner that a straight walk can skip is skipped.
world_point2d choose_next_point(int16_t monster, int32_t node, path_request &request)
{
    world_point2d corners[maximum_corners];
    const int32_t count = collect_corners(node, request, corners);
    const bool is_partial = request.flags & path_is_partial;
    // A walk past a closed corner leads from middle to middle of the cells. From elsewhere it can end in that corner.
    const world_point2d middle{
        request.start_cell_x * world_one + world_one / 2, request.start_cell_y * world_one + world_one / 2};
    if (monsters[monster].pacing_ticks >= ticks_until_new_plan && distance2d(request.start, middle) > arrival_distance) {
        request.flags |= path_turns;
        return middle;
    }
    for (int32_t i = 0; i < count; ++i) {
        const bool is_last = i == count - 1;
        if (is_last && is_partial)
            return corners[i];
        if (!line_is_passable(request.start, is_last ? request.goal : corners[i + 1], monster, request.impassable_mask)) {
            request.flags |= path_turns;
            return corners[i];
        }
    }
    return is_partial ? request.start : stop_at_models(monster, request);
}

int32_t get_obstacle_distance(const path_obstacle &obstacle)
{
    return (obstacle.flags & obstacle_uses_pathfinding_radius ? scratch.pathfinding_radius : scratch.object_radius) +
        obstacle.radius;
}

// Whether another unit stands in the way of this one.
bool describe_monster_obstacle(const monster &self, const monster &other, path_obstacle &obstacle)
{
    const monster_definition *definition = get_definition_of(other);
    if ((get_definition_of(self)->size == monster_is_small) != (definition->size == monster_is_small))
        return false;

    const object &own_object = get_body(self);
    const object &other_object = get_body(other);
    const bool is_pausing = other_object.flags & object_is_pausing;
    const bool is_allied = monsters_are_allied(self, other);
    if (is_pausing || other.status_flags & monster_is_invisible)
        return false;
    if (other.action == action_moving && is_allied &&
        angle_difference(own_object.facing, other_object.facing) < quarter_circle &&
        (self.base_speed <= other.base_speed || distance2d(own_object.location, other_object.location) > overtaking_distance))
        return false;
    if (other.action == action_idle && other.flags & monster_plans_movement)
        return false;
    if (self.flags & monster_attacks_target && !is_allied) {
        const monster *target = monsters.get(self.target);
        if (target && target->definition == other.definition)
            return false;
    }

    if (monsters_use_pathfinding_spacing(
            static_cast<int16_t>(&self - &monsters[0]), static_cast<int16_t>(&other - &monsters[0]))) {
        obstacle.radius = definition->pathfinding_radius;
        obstacle.flags |= obstacle_uses_pathfinding_radius;
    }
    if (other.action == action_moving || other.action == action_turning || other.flags & monster_plans_movement)
        obstacle.flags |= obstacle_moves;
    return true;
}

void collect_path_obstacles(const monster &self)
{
    const object &own_object = get_body(self);
    scratch.obstacle_count = 0;
    scratch.origin = without_height(own_object.location);
    scratch.object_radius = own_object.radius;
    scratch.pathfinding_radius = get_definition_of(self)->pathfinding_radius;

    for_each_cell(get_cell_square_ahead(own_object.location.x, own_object.location.y, cells_looked_at, self.facing_goal),
        [&](const mesh_cell &cell, int32_t, int32_t) {
            for (int16_t index = cell.first_object; index != NONE; index = objects[index].next_object) {
                const object &other = objects[index];
                if (scratch.obstacle_count == maximum_path_obstacles || other.flags & object_is_hidden ||
                    !(other.flags & object_is_solid) || index == self.object)
                    continue;
                path_obstacle obstacle{0, other.radius, without_height(other.location)};
                if (other.owner_kind == owner_monster) {
                    const monster *owner = monsters.get(other.owner);
                    if (!owner || !describe_monster_obstacle(self, *owner, obstacle))
                        continue;
                } else if (self.flags & monster_fetches_object && self.fetch_object == index &&
                    self.fetch_object_identifier == other.identifier) {
                    continue;
                }
                scratch.obstacles[scratch.obstacle_count++] = obstacle;
            }
        });
}

// A goal that is occupied comes nearer in tenths, in the end to the unit itself.
void push_goal_out_of_obstacles(const monster &self, world_point2d &goal)
{
    if (self.flags & monster_attacks_target)
        return;
    auto is_occupied = [&goal] {
        return std::any_of(
            scratch.obstacles, scratch.obstacles + scratch.obstacle_count, [&goal](const path_obstacle &obstacle) {
                return !(obstacle.flags & obstacle_moves) &&
                    distance2d(goal, obstacle.position) < get_obstacle_distance(obstacle) + touching_distance;
            });
    };
    const world_point2d wanted = goal;
    for (int32_t tenths = 9; tenths >= 0 && is_occupied(); --tenths)
        goal = {scratch.origin.x + (wanted.x - scratch.origin.x) * tenths / 10,
            scratch.origin.y + (wanted.y - scratch.origin.y) * tenths / 10};
}

int64_t get_squared_length(int64_t x, int64_t y) { return x * x + y * y; }
int32_t get_length(int64_t x, int64_t y)
{
    return integer_square_root(static_cast<uint32_t>(std::min<int64_t>(get_squared_length(x, y), UINT32_MAX)));
}

struct obstacle_tangents {
    world_point2d first, second;
};

// The obstacle on the way to the point that takes up the widest angle, and the points beside it.
bool find_first_obstacle(const world_point2d &point, obstacle_tangents &tangents)
{
    const world_point2d &origin = scratch.origin;
    const int32_t length = get_length(point.x - origin.x, point.y - origin.y);

    path_obstacle *widest = nullptr;
    int32_t widest_angle = -1, widest_distance = 0;
    bool is_touched = false;
    for (int32_t i = 0; i < scratch.obstacle_count; ++i) {
        path_obstacle &obstacle = scratch.obstacles[i];
        const int32_t radius = get_obstacle_distance(obstacle);
        world_point2d end = origin;
        if (length) {
            const int64_t factor = (int64_t{length + radius + unit_spacing} << 16) / length;
            end = {origin.x + static_cast<int32_t>((point.x - origin.x) * factor >> 16),
                origin.y + static_cast<int32_t>((point.y - origin.y) * factor >> 16)};
        }
        world_point2d foot;
        if (!nearest_point_on_segment2d(obstacle.position, origin, end, &foot) ||
            distance2d(foot, obstacle.position) >= radius + unit_spacing)
            continue;

        const int32_t distance = distance2d(origin, obstacle.position);
        if (distance < radius + touching_distance) { // touched: nothing can be more in the way
            widest = &obstacle;
            widest_angle = quarter_circle;
            widest_distance = distance;
            is_touched = true;
            break;
        }
        const int32_t reach = distance < radius + wide_spacing ? radius + touching_distance : radius + wide_spacing;
        const int32_t half_angle = arcsine(static_cast<int16_t>(std::min(reach * trig_one / distance, trig_one)));
        if (half_angle > widest_angle) {
            widest = &obstacle;
            widest_angle = half_angle;
            widest_distance = distance;
        }
    }
    if (!widest)
        return false;

    const int32_t radius = get_obstacle_distance(*widest);
    int32_t reach;
    if (widest_distance <= radius + unit_spacing) {
        reach = radius - widest->radius + detour_length;
    } else {
        const int64_t side = widest_distance < radius + wide_spacing ? radius + unit_spacing : radius + wide_spacing;
        const int64_t squared = int64_t{widest_distance} * widest_distance - side * side;
        reach = integer_square_root(static_cast<uint32_t>(std::max<int64_t>(squared, 0))) + detour_length;
    }
    if (is_touched)
        widest->radius = 0;

    const angle direction = get_direction(origin, widest->position);
    auto point_at = [&](int32_t a) {
        return world_point2d{origin.x + (reach * cosine_of(static_cast<angle>(a)) >> 14),
            origin.y + (reach * sine_of(static_cast<angle>(a)) >> 14)};
    };
    tangents = {point_at(direction + widest_angle), point_at(direction - widest_angle)};
    return true;
}

enum detour_side { detour_left, detour_right };

struct detour {
    bool is_found = false;
    world_point2d point{};
};

// Whether an obstacle was met on the way to the point.
bool find_detour(const world_point2d &point, detour_side side, detour &result)
{
    if (scratch.detour_depth++ > maximum_detour_depth)
        return false;
    obstacle_tangents tangents;
    if (!find_first_obstacle(point, tangents)) {
        result = {true, point};
        return false;
    }
    const world_point2d &origin = scratch.origin;
    const int64_t cross = int64_t{tangents.first.x - origin.x} * (point.y - origin.y) -
        int64_t{tangents.first.y - origin.y} * (point.x - origin.x);
    const bool takes_first = (cross <= 0) == (side == detour_left);
    find_detour(takes_first ? tangents.first : tangents.second, side, result);
    return true;
}

void steer_around_obstacles(monster &self, world_point2d &goal)
{
    const world_point2d &origin = scratch.origin;
    const int32_t dx = goal.x - origin.x, dy = goal.y - origin.y;
    const int32_t distance = get_length(dx, dy);
    if (distance > longest_look_ahead)
        goal = {origin.x + static_cast<int32_t>(int64_t{dx} * longest_look_ahead / distance),
            origin.y + static_cast<int32_t>(int64_t{dy} * longest_look_ahead / distance)};
    if (!scratch.obstacle_count)
        return;

    detour left, right;
    scratch.detour_depth = 0;
    if (!find_detour(goal, detour_left, left)) {
        self.flags &= ~monster_keeps_going;
        return;
    }
    scratch.detour_depth = 0;
    const bool met_obstacle = find_detour(goal, detour_right, right);
    if (!left.is_found || !right.is_found)
        return;

    auto is_usable = [&self](detour &side) {
        side.point = clamp_to_mesh(side.point);
        return !cell_has_terrain_of(*get_cell_at_point(side.point.x, side.point.y), self.impassable_mask);
    };
    const bool left_is_usable = is_usable(left), right_is_usable = is_usable(right);
    if (!left_is_usable && !right_is_usable) {
        self.flags |= monster_keeps_going;
        return;
    }
    auto turn_to = [&](const world_point2d &point) {
        return angle_difference(get_direction(origin, point), get_direction(origin, goal));
    };
    const bool takes_left = left_is_usable && (!right_is_usable || turn_to(left.point) < turn_to(right.point));
    goal = takes_left ? left.point : right.point;
    if (met_obstacle)
        self.flags |= monster_keeps_going;
    else
        self.flags &= ~monster_keeps_going;
}

} // namespace

void initialize_paths() { allocate_data_array(paths); }
void initialize_paths_for_new_map() { initialize_data_array(paths); }
void dispose_paths() { dispose_data_array(paths); }

int16_t new_path(int16_t monster_index, path_request *request)
{
    request->start = clamp_to_mesh(request->start);
    request->goal = clamp_to_mesh(request->goal);
    request->start_cell_x = static_cast<int16_t>(request->start.x >> world_one_bits);
    request->start_cell_y = static_cast<int16_t>(request->start.y >> world_one_bits);
    request->goal_cell_x = static_cast<int16_t>(request->goal.x >> world_one_bits);
    request->goal_cell_y = static_cast<int16_t>(request->goal.y >> world_one_bits);

    int16_t index = new_datum(paths);
    if (index == NONE)
        return NONE;
    path &it = paths[index];
    it.monster = monster_index;

    if (request->start_cell_x == request->goal_cell_x && request->start_cell_y == request->goal_cell_y) {
        it.flags = 0;
        it.next_point = request->goal;
    } else {
        const int32_t node = search_path(monster_index, *request);
        if (node == NONE) {
            request->goal = request->start;
            delete_path(&index);
            return path_try_again;
        }
        it.next_point = choose_next_point(monster_index, node, *request);
        it.flags = request->flags;
    }
    monsters[monster_index].goal = it.next_point;
    return index;
}

void delete_path(int16_t *path_index)
{
    if (paths.get(*path_index))
        delete_datum(paths, *path_index);
    *path_index = NONE;
}

void update_path_goal(int16_t monster_index)
{
    monster &self = monsters[monster_index];
    const world_point2d position = get_position(self);
    const path *way = paths.get(self.path);
    if (!way) {
        self.goal = position;
        return;
    }

    self.goal = way->next_point;
    collect_path_obstacles(self);
    if (!(way->flags & path_turns))
        push_goal_out_of_obstacles(self, self.goal);
    const int32_t reach = self.flags & monster_attacks_target ? arrival_distance_at_target : arrival_distance;
    if (std::abs(self.goal.x - position.x) < reach && std::abs(self.goal.y - position.y) < reach)
        self.flags &= ~monster_keeps_going;
    else
        steer_around_obstacles(self, self.goal);
}

bool cell_is_passable(uint16_t impassable_mask, bool ignores_fire, int16_t cell_x, int16_t cell_y)
{
    const mesh_cell &cell = *get_mesh_cell(cell_x, cell_y);
    return !cell_has_terrain_of(cell, impassable_mask) &&
        (ignores_fire || !(cell.flags & cell_is_burning) || !fire_at_cell(cell_x, cell_y));
}

bool line_is_passable(const world_point2d &from, const world_point2d &to, int16_t monster, uint16_t impassable_mask)
{
    const bool ignores_fire = get_fire_modifier(monster) == 0;
    const int32_t dx = to.x - from.x, dy = to.y - from.y;
    const int32_t longest = std::max(std::abs(dx), std::abs(dy));
    const int32_t pieces = longest <= longest_line_piece ? 1 : longest / longest_line_piece + 1;
    auto point_at = [&](int32_t piece) {
        const int32_t part = 256 * piece / pieces;
        return world_point2d{from.x + (wrap_multiply(dx, part) >> 8), from.y + (wrap_multiply(dy, part) >> 8)};
    };
    for (int32_t piece = 0; piece < pieces; ++piece)
        if (walk_cells_along_line(point_at(piece), point_at(piece + 1),
                [&](int16_t x, int16_t y) { return !cell_is_passable(impassable_mask, ignores_fire, x, y); }))
            return false;
    return true;
}

uint8_t cell_neighbor_mask(int32_t cell_x, int32_t cell_y, uint16_t impassable_mask, uint8_t directions)
{
    uint8_t mask = directions & get_ways_out(cell_x, cell_y, impassable_mask);
    for (uint32_t left = mask; left; left &= left - 1)
        if (const int32_t direction = std::countr_zero(left); !step_is_possible(cell_x, cell_y, direction, impassable_mask))
            mask &= ~(1 << direction);
    return mask;
}

int16_t path_distance_estimate(int32_t dx, int32_t dy)
{
    const int32_t x = std::abs(dx), y = std::abs(dy);
    return saturate(straight_step_cost * std::max(x, y) + straight_step_cost / 2 * std::min(x, y));
}

} // namespace vask
