// The story before a map: a picture, then a narrator beside a text that scrolls while it is read aloud.
#pragma once

#include "cseries/codes.h"

namespace vask {

// Until it is over or the player has had enough; then the map's movie. A map without a story has none.
void run_pregame_narration(tag map);

} // namespace vask
