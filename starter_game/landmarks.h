// What stands about on the starter game's maps, and the water.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

enum landmark { oak, pine, bush, rock, boulders, reeds, barrel, haystack, fence, grave, signpost, number_of_landmarks };

constexpr vask::tag landmark_tags[number_of_landmarks] = {"oak "_tag, "pine"_tag, "bush"_tag, "rock"_tag, "boul"_tag, "reed"_tag, "barr"_tag,
    "hays"_tag, "fenc"_tag, "grav"_tag, "sign"_tag};

bool write_landmark_tags();

} // namespace starter_game
