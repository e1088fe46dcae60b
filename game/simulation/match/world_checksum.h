// One number for the state of the simulated world: equal on all machines of a game, in its recording,
// and with and without drawing.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vask {

uint32_t checksum_world();

// One for each data array and what else the world consists of: they tell where two worlds differ.
struct part_checksum {
    const char *name;
    uint32_t checksum;
};
std::vector<part_checksum> checksum_parts_of_world(); // the random seed stands for itself, as in the log

// A line for each part, as in "358 object 28C9708B", to be compared with another machine's.
std::string list_checksums_of_world();

} // namespace vask
