// The advance of the world: how many ticks a pass runs, where their commands come from, and which
// modules each tick updates, in one fixed order.
#pragma once

#include <cstdint>

namespace vask {

void update_world(int16_t real_time_ticks); // since the last call
void gather_tick_commands(int16_t ticks);

void expect_first_tick(); // of the next map

} // namespace vask
