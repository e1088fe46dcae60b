// One number for the state of the simulated world: equal on all machines of a game, in its recording,
// and with and without drawing.
#pragma once

#include <cstdint>
#include <vector>

namespace vask {

uint32_t checksum_world();

// One for each data array and what else the world consists of: they tell where two worlds differ.
struct part_checksum {
    const char *name;
    uint32_t checksum;
};
std::vector<part_checksum> checksum_parts_of_world();

} // namespace vask
