// The local player's selected units, and the orders that clicks, drags and keys give them.
#pragma once

namespace vask {

struct input_sample;

void process_selection_input(const input_sample &sample); // once a sample during play

} // namespace vask
