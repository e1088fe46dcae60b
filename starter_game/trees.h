// Trees, rocks and small things that stand about, as one sprite collection.
#pragma once

#include "images/collection_encoder.h"

namespace starter_game {

enum scenery_sequence : int16_t {
    oak_stands,
    oak_falls, // stays on the ground at its end
    oak_lies,
    oak_is_burnt,
    pine_stands,
    pine_falls,
    pine_lies,
    pine_is_burnt,
    bush_stands,
    rock_lies,
    boulders_lie,
    reeds_stand,
    barrel_stands,
    barrel_is_broken,
    haystack_stands,
    haystack_is_burnt,
    fence_stands,
    fence_is_broken,
    grave_stands,
    signpost_stands,
    number_of_scenery_sequences,
};

constexpr int16_t scenery_views = 8;

vask::collection_contents make_scenery_collection();

} // namespace starter_game
