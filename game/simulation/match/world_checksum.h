// One number for the state of the simulated world: equal on all machines of a game, in its recording,
// and with and without drawing.
#pragma once

#include <cstdint>

namespace vask {

uint32_t checksum_world();

} // namespace vask
