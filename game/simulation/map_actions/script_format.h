// A script as the map's tag holds it: the actions' records, then all their parameters.
#pragma once

#include "simulation/map_actions/map_actions.h"

#include <span>
#include <vector>

namespace vask {

struct script_contents { // in this machine's byte order
    std::vector<map_action> actions;
    std::vector<uint8_t> parameters;
};

std::vector<uint8_t> encode_script(script_contents script);

// False unless it fits a map, all parameters are whole, and each action has its own of them.
bool decode_script(int32_t action_count, std::span<const uint8_t> data, script_contents &script);

} // namespace vask
