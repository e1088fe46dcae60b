// The built-in behaviours of creatures that live on their own, by the type of their map action.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct ambient_behaviour {
    tag kind;
    int16_t state_size;
    void (*initialize)(int16_t monster); // fills get_ambient_state(monster)
};
const ambient_behaviour *find_ambient_behaviour(tag kind); // null: one without a state

} // namespace vask
