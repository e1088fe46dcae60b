// The starter game's fonts.
#pragma once

#include "images/fonts.h"

namespace starter_game {

vask::font_source get_letters(const char *face); // "emblem" has only those of the game's name

bool write_fonts();                   // and the interface tag that names them
extern const vask::tag interface_art; // the collection that it names

} // namespace starter_game
