// The pictures of what players contest: a flag, a ball and sheep, all in their holder's colours.
#pragma once

#include "images/collection_format.h"

namespace starter_game {

enum pennant_sequence : int16_t { flag_waves, ball_lies, ball_rolls, sheep_grazes, sheep_walks, sheep_portrait };

vask::collection_contents make_pennant_collection();

} // namespace starter_game
