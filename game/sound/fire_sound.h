// What burning ground sounds like.
#pragma once

#include "cseries/world_math.h"

namespace vask {

using add_ambient_sound_procedure = void (*)(
    void *context, const world_point3d *location, int16_t ambient_sound, int16_t volume);

// The one fire that is heard at the listener's place, if there is room for one more contribution.
void add_fire_ambient_sound(void *context, uint16_t &source_count, add_ambient_sound_procedure add);

} // namespace vask
