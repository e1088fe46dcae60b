// The maps of the starter game.
#pragma once

#include "starter_game/maps/map_maker.h"

namespace starter_game {

bool write_map_tags();

// For the files that make them.
constexpr vask::tag crossing_map = "l1"_tag, salt_road_map = "l2"_tag, quarry_map = "l3"_tag;
constexpr vask::tag plain_landscape = "plai"_tag, woods_landscape = "wood"_tag, quarry_landscape = "quar"_tag;
constexpr army_row full_army[] = {
    {swordsman, 7, 0}, {swordsman, 7, 1.3}, {bowman, 9, 2.8}, {bomb_thrower, 4, 4.3}, {healer, 3, 5.6}};

const land_plan &get_woods();
const land_plan &get_quarry();

bool write_tutorial(const land &valley);
bool write_crossing(const land &valley);
bool write_salt_road(const land &woods);
bool write_quarry(const land &quarry);
bool write_network_maps(const land &valley);

} // namespace starter_game
