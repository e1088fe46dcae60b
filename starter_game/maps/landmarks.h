// What stands about on the starter game's maps, and the water.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

enum landmark {
    oak,
    old_oak,
    birch,
    pine,
    spruce,
    young_tree,
    young_spruce,
    bush,
    low_bush,
    rock,
    boulders,
    reeds,
    barrel,
    haystack,
    fence,
    grave,
    signpost,
    grass,
    tall_grass,
    fern,
    daisies,
    buttercups,
    heather,
    pebbles,
    fallen_log,
    stump,
    number_of_landmarks,
};

constexpr vask::tag landmark_tags[number_of_landmarks] = {"oak "_tag, "oldo"_tag, "birc"_tag, "pine"_tag, "spru"_tag,
    "youn"_tag, "yspr"_tag, "bush"_tag, "lowb"_tag, "rock"_tag, "boul"_tag, "reed"_tag, "barr"_tag, "hays"_tag, "fenc"_tag,
    "grav"_tag, "sign"_tag, "gras"_tag, "tall"_tag, "fern"_tag, "dais"_tag, "butt"_tag, "heat"_tag, "pebb"_tag, "log "_tag,
    "stum"_tag};

int32_t get_blocked_radius(landmark kind); // in world units; 0: it closes no ground

bool write_landmark_tags();

} // namespace starter_game
