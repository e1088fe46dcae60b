// Where a unit goes next, and the step it makes.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>

namespace vask {

struct monster;

// Planning.
bool is_on_patrol(const monster &it); // an order without end: the unit fights back, and then goes on
void plan_monster_movement(int16_t monster);
void monster_reached_goal(int16_t monster);
void give_up_monster_goal(int16_t monster); // as if it had arrived, but far from the goal that is no success
void advance_monster_waypoint(int16_t monster);
void sidestep_monster(int16_t monster, int16_t blocking_object);
void step_aside(int16_t monster, const world_point2d &goal); // then it goes on with what it did
bool find_back_away_point(int16_t monster, const world_point2d *flee_from, world_point2d *point, angle *facing);

// The step.
enum move_result : uint32_t { // the other object's index is in the high 16 bits
    move_hit_object = 0x4,
    move_hit_second_object = 0x8,
    move_was_cut = 0x10,
    move_reached_border = 0x20,
    move_hit_soft_object = 0x40,
    move_changed_cell = 0x80,
    move_entered_media = 0x100,
    move_left_media = 0x200,
};

constexpr int32_t unit_spacing = 85;          // that two units keep between them
constexpr int32_t ticks_until_new_plan = 450; // for who gets nowhere

void move_monster(int16_t monster); // each tick of the moving, turning and holding actions
uint32_t move_monster_object(int16_t object);
void compute_object_height(
    world_point3d *point, bool floats, bool keeps_height, int32_t height_above_ground, bool *is_in_media);

// Which halves of a cell and its neighbours a unit with this mask can't enter.
uint8_t get_impassable_neighbourhood(uint16_t impassable_mask, const world_point2d &point);
void invalidate_monsters_near_cell(int16_t cell_x, int16_t cell_y); // after terrain has changed

struct obstacle_rectangle {
    int32_t x0, y0, x1, y1;
};
void add_model_obstacle(int16_t cell_x, int16_t cell_y, obstacle_rectangle *rectangles, int16_t *count, int16_t radius);
int16_t collect_model_obstacles(int32_t cell_x, int32_t cell_y, int16_t radius, obstacle_rectangle rectangles[4]); // beside it
void leave_terrain_marks(int16_t object, int16_t terrain);
int32_t get_monster_ground_velocity(int16_t object, world_vector3d *velocity);
bool monsters_use_pathfinding_spacing(int16_t a, int16_t b);

} // namespace vask
