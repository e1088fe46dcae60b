// What the mouse and the keys do during play: they select units and give them orders.
//
// A click selects a unit, sends the selected ones somewhere or at an enemy. A drag draws a box around units
// to select; with the right button, or quickly where none of them stands, it says which way the selected
// will face. Shift gathers waypoints, or adds.
#pragma once

#include "cseries/world_math.h"
#include "images/rectangles.h"

#include <cstdint>

namespace vask {

struct input_sample;

void initialize_selection(); // at start-up
bool initialize_selection_for_new_map();
void dispose_selection_for_map();

void process_selection_input(const input_sample &sample); // once a sample that nothing else has used

// What is being dragged. False: nothing of the kind.
bool get_selection_drag_box(rectangle &box); // from the press to the mouse, in any direction
struct selection_order_drag {
    bool is_on_object;
    world_point3d start, end;
};
bool get_selection_order_drag(selection_order_drag &drag);

int16_t get_unit_of_object(int16_t object); // NONE: it isn't a unit's

} // namespace vask
