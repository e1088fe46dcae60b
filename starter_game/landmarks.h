// What stands about on the starter game's maps, and the water.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

enum landmark {
    standing_oak,
    standing_pine,
    number_of_landmarks,
};

constexpr vask::tag landmark_tags[number_of_landmarks] = {"oak "_tag, "pine"_tag};

bool write_landmark_tags();

} // namespace starter_game
