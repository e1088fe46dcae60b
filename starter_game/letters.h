// The starter game's fonts.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

bool write_fonts(); // and the interface tag that names them
extern const vask::tag interface_art; // the collection that it names

} // namespace starter_game
