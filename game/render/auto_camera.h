// Who moves the camera: the player, a map action, or by itself.
//
// By itself it follows the most interesting thing in sight, circles it now and then, and glides from
// one subject to the next.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>

namespace vask {

enum camera_mode_flags : uint16_t { // 0: the player moves it
    camera_is_scripted = 0x2,
    camera_is_automatic = 0x4,
};
uint16_t get_camera_mode();
void set_camera_mode(uint16_t mode);

void initialize_camera_for_new_map();
void dispose_camera_for_map();
void update_auto_camera();       // each tick
void update_auto_camera_frame(); // before each frame

// Offers something with a camera interest, when it appears or begins to matter.

// At the distance from the first point toward the second, at the second's height.
world_point3d move_point_toward(const world_point3d &from, int32_t distance, const world_point3d &to);

} // namespace vask
