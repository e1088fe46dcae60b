// The list of keys that is shown while F8 is down.
#pragma once

#include "images/bitmaps.h"

namespace vask {

void draw_key_help(bitmap &view); // after each frame, above all else; nothing while F8 is up

} // namespace vask
