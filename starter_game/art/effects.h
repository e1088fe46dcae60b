// What flies, bursts, burns and stains, as one sprite collection.
#pragma once

#include "images/collection_format.h"

namespace starter_game {

enum effect_sequence : int16_t {
    arrow_flies,
    arrow_sticks, // in the ground
    bomb_flies,
    explosion_bursts,
    smoke_rises,
    grass_smoke_rises,
    spark_glows,
    blood_sprays,
    blood_drops,
    dust_rises,
    healing_light_shines,
    grass_burns,
    splinter_flies,
    stone_flies,
    water_splashes,
    rain_ripples,
    flame_turns_to_smoke,
    mist_drifts,
    drop_falls, // these four are strips that are laid along a line
    bolt_trunk,
    bolt_fork,
    ground_ring, // round an explosion
    scorch_mark, // these four are painted into the ground; each frame is another one
    burnt_grass,
    singed_line,
    blood_stain,
    number_of_effect_sequences,
};

vask::collection_contents make_effect_collection();

} // namespace starter_game
