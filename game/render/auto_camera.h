// Who moves the camera: the player, a map action, or by itself.
//
// By itself it follows the most interesting thing in sight, circles it now and then, and glides from
// one subject to the next.
//
// Today's programs don't call place_observer_looking_at, face_observer_toward, keep_point_in_view,
// observer_near_point, observer_facing_near, steer_observer_toward and turn_observer_toward.
#pragma once

#include "cseries/world_math.h"
#include "simulation/presentation.h"

#include <cstdint>

namespace vask {

struct input_sample;

uint16_t get_camera_mode(); // camera_mode_flags

void initialize_camera_for_new_map();
void dispose_camera_for_map();
void reset_auto_camera();        // it forgets all its subjects
void update_auto_camera();       // each tick
void update_auto_camera_frame(); // before each frame

// At the distance from the first point toward the second, at the second's height.
world_point3d move_point_toward(const world_point3d &from, int32_t distance, const world_point3d &to);

// Placing the observer.
angle place_observer_looking_at(const world_point3d &target); // from the side on which it stands; the new facing
void face_observer_toward(const world_point3d &point);
bool keep_point_in_view(const world_point3d &point); // true: the observer had to be placed anew
bool observer_near_point(const world_point3d &point);
bool observer_facing_near(angle facing);

// These press the player's keys in a sample.
void steer_observer_toward(input_sample &sample, const world_point3d &point);
void turn_observer_toward(input_sample &sample, angle facing);

} // namespace vask
