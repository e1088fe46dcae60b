// Houses, a tower, a bridge and the works of a fort: solid shapes, and the collection of pictures on their sides.
//
// The first two looks of a building are whole and burnt. They stand with their middle on a cell's corner, and as
// they are modelled when their marker's facing is 16384 and its elevation 49152.
#pragma once

#include "images/collection_format.h"

#include <vector>

namespace starter_game {

enum building_kind {
    cottage,    // 2 x 2 cells
    long_house, // 4 x 2
    tower,      // 2 x 2
    bridge,     // 6 x 2, along x, its deck at the height of its place; lifts the ground under it
    gate_post,  // 2 x 2; its fifth look glows
    beacon,     // 2 x 2; its second look is lit
    stockade,   // 2 x 2, along x
    number_of_building_kinds,
};

enum building_look { whole_building, burnt_building, glowing_building, number_of_building_looks };

constexpr int16_t beacon_height = 820, tower_height = 1650; // where a fire on them burns

vask::collection_contents make_building_collection();

struct building_tags { // the data of its geometry and of its model
    std::vector<uint8_t> geometry, model;
};
building_tags make_building(building_kind kind, vask::tag geometry_tag, vask::tag collection_reference_tag);

// A gate of 4 x 2 cells in a stockade, from shut to open. It stands along x as the frame of an animation.
constexpr int16_t palisade_frames = 12;
building_tags make_palisade(int16_t frame, vask::tag geometry_tag, vask::tag collection_reference_tag);

} // namespace starter_game
