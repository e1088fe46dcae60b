// The valley: a river from north to south, with a village on its western bank. A bridge and a ford lead across.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

struct land_plan;
class map_maker;

constexpr vask::tag valley_landscape = "rive"_tag;
constexpr double bridge_x = 64, bridge_y = 46, ford_y = 88;

const land_plan &get_valley();
double get_river_x(double y);
void furnish_valley(map_maker &map); // houses, woods, meadows and their sounds

} // namespace starter_game
