// The camera's flights on a scripted map: it glides to a place and turns on the way, a step a tick.
#pragma once

namespace vask {

void initialize_scripted_camera_for_new_map();
void update_action_camera(); // each tick; while the camera is scripted, the next of these
void update_scripted_camera_motion();
bool camera_is_flying(); // what the player aims at is gone when he clicks

} // namespace vask
