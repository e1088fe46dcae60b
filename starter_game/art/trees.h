// Trees, rocks and small things that stand about, as one sprite collection.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/solids.h"

namespace starter_game {

// Map makers' scenery holds these numbers, so none goes: not even the two ruins that nothing of ours leaves.
enum scenery_sequence : int16_t {
    oak_stands,
    oak_falls, // stays on the ground at its end, as all trees do
    old_oak_stands,
    old_oak_falls,
    birch_stands,
    birch_falls,
    pine_stands,
    pine_falls,
    spruce_stands,
    spruce_falls,
    young_tree_stands,
    young_spruce_stands,
    bush_stands,
    low_bush_stands,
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
    grass_stands,
    tall_grass_stands,
    fern_stands,
    daisies_stand,
    buttercups_stand,
    heather_stands,
    pebbles_lie,
    log_lies,
    stump_stands,
    number_of_scenery_sequences,
};

constexpr int16_t scenery_views = 8;

vask::collection_contents make_scenery_collection();
int32_t get_scenery_radius(scenery_sequence sequence);         // in world units
picture draw_scenery(scenery_sequence sequence, int32_t view); // at rest; oaks, pines and bushes need no other palette

} // namespace starter_game
