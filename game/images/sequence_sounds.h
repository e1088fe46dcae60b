// The frames of a sequence may have sounds. sound/ defines this.
#pragma once

#include "cseries/codes.h"

namespace vask {

int16_t load_sound_definition(tag subgroup); // the index, or NONE after a report

} // namespace vask
