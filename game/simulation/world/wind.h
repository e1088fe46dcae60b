// The wind: one velocity for the whole map, which drifts toward a target that changes now and then.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstdint>

namespace vask {

struct wind_definition {
    uint32_t flags;
    int32_t adjustment_ticks, adjustment_ticks_range; // between two targets
    fixed maximum_adjustment;                         // a tick, of each component
    fixed_vector3d velocity, velocity_range;

    // Run time.
    int32_t ticks_to_adjustment;
    fixed_vector3d current_velocity, target_velocity;
    uint8_t unused_68[60];
};
static_assert(sizeof(wind_definition) == 128);

extern definition_group_of<wind_definition> wind_definitions;
const wind_definition &get_default_wind_definition();

void initialize_wind();                         // at start-up
bool initialize_wind_for_new_map(tag wind_tag); // false: no wind
void dispose_wind();
void update_wind();                        // each tick
const fixed_vector3d *get_wind_velocity(); // null: no wind

} // namespace vask
