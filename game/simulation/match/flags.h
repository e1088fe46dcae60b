// The flags and balls that flag games fight over.
#pragma once

#include "cseries/data_arrays.h"

#include <cstdint>

namespace vask {

struct marker_data;

struct flag {
    uint16_t identifier;
    uint16_t is_movable; // units can push it
    uint32_t flags;
    int16_t object;
    int16_t projectile_definition; // of a movable one
    int16_t holder;                // team; NONE: nobody
    int16_t last_holder;
    int16_t home_team;  // its first holder
    int16_t owner_team; // NONE: a neutral flag
    marker_data *marker;
    uint32_t held_time;
};
extern data_array_of<flag> flags;

} // namespace vask
