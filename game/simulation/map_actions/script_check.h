// Finds the parameters of a script that nobody reads: misspelt ones, and those of another kind than their action takes.
//
// A script plays on with them. Our own maps aren't written with one, and the trace tells of them when a map starts.
#pragma once

#include "simulation/map_actions/map_actions.h"

#include <span>
#include <string>
#include <vector>

namespace vask {

struct script_fault {
    int16_t action; // its index
    std::string text;
};

// Behind a fault follow the parameters that may have been meant, a line each. After 200 lines it gives up.
std::vector<script_fault> find_unread_parameters(std::span<const map_action> actions, std::span<const uint8_t> parameters);

} // namespace vask
