// The camera's flights on a scripted map: it glides to a place and turns on the way, a step a tick.
// Some make way for the player: they end once he moves the view himself, who then has it where it was before, at his men.
// No other of them begins, unless it follows one that holds the camera.
#pragma once

namespace vask {

struct observer_camera;

void initialize_scripted_camera_for_new_map();
void update_action_camera(); // each tick; while the camera is scripted, the next of these
void update_scripted_camera_motion();
bool camera_is_flying(); // what the player aims at is gone when he clicks

bool player_may_move_camera();
void note_player_moves_camera();
const observer_camera &get_players_view(); // that he has, or has back when he ends a flight

} // namespace vask
