// The small map of the battlefield in the view's top right corner.
//
// It fades in and out, shows where the camera looks, and takes clicks: they move the camera or name the
// goal of an order. Players of a team draw lines on it for each other.
#pragma once

#include "cseries/world_math.h"

#include <cstdint>

namespace vask {

struct input_sample;

void initialize_overhead_map(); // at start-up
void initialize_overhead_map_for_new_map();
void dispose_overhead_map_for_map();

void show_overhead_map(bool is_shown); // the status bar's map button calls it; all others press the button
bool overhead_map_shown();             // and no longer fading in
void cycle_overhead_map_mode();        // friend and foe, or the players' colours

bool handle_overhead_map_input(const input_sample &sample); // true: the sample is used up
const world_point2d *get_overhead_map_move_request();       // where the last sample sent the selected units; null

void set_overhead_map_drawing_mode(bool is_on);

} // namespace vask
