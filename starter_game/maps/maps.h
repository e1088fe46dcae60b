// The maps of the starter game.
#pragma once

#include "starter_game/maps/map_maker.h"

namespace starter_game {

bool write_map_tags();

// For the files that make them.
constexpr vask::tag plain_landscape = "plai"_tag;
constexpr army_row full_army[] = {
    {swordsman, 7, 0}, {swordsman, 7, 1.3}, {bowman, 9, 2.8}, {bomb_thrower, 4, 4.3}, {healer, 3, 5.6}};

bool write_network_maps(const land &valley);

} // namespace starter_game
