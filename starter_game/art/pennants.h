// The pictures of what players contest: a flag, a ball and sheep, all in their holder's colours.
#pragma once

#include "images/collection_format.h"

namespace starter_game {

constexpr int16_t numbered_flags = 4; // for games in which all flags, or balls, are to be visited

enum pennant_sequence : int16_t {
    flag_waves,
    ball_lies,
    ball_rolls,
    sheep_grazes,
    sheep_walks,
    sheep_portrait,
    numbered_pennants, // each number's flag, ball and rolling ball
};
constexpr int16_t get_pennant_sequence(pennant_sequence plain, int16_t number) // from 0; NONE
{
    return static_cast<int16_t>(number == vask::NONE ? plain : numbered_pennants + 3 * number + plain);
}

vask::collection_contents make_pennant_collection();

} // namespace starter_game
