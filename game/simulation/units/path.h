// Finding the way over the cells, and round what stands in it.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

struct path {
    uint16_t identifier;
    uint16_t flags;
    world_point2d next_point;
    int32_t monster;
};
extern data_array_of<path> paths;

enum path_flags : uint16_t {
    path_is_partial = 0x1, // ends at the cell nearest to the goal
    path_turns = 0x2,      // at its next point
};

struct path_request {
    uint16_t flags;
    uint16_t impassable_mask;
    int32_t object;
    world_point2d start, goal;
    int16_t start_cell_x, start_cell_y, goal_cell_x, goal_cell_y;
};

constexpr int16_t path_try_again = -2;

void initialize_paths();
void initialize_paths_for_new_map();
void dispose_paths();

int16_t new_path(int16_t monster, path_request *request); // NONE when full; path_try_again: ask once more
void delete_path(int16_t *path_index);
void update_path_goal(int16_t monster);

bool line_is_passable(const world_point2d &from, const world_point2d &to, int16_t monster, uint16_t impassable_mask);
bool cell_is_passable(uint16_t impassable_mask, bool ignores_fire, int16_t cell_x, int16_t cell_y);
// Those of the directions, a bit for each of cell_steps, in which the cell can be left.
uint8_t cell_neighbor_mask(int32_t cell_x, int32_t cell_y, uint16_t impassable_mask, uint8_t directions = 0xFF);
int16_t path_distance_estimate(int32_t dx, int32_t dy);

struct cell_step {
    int8_t x, y;
};
extern const cell_step cell_steps[9]; // four diagonal, four straight, none

} // namespace vask
