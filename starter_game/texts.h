// All that the starter game says.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;
constexpr vask::tag crossing_story = "cros"_tag, salt_road_story = "sto2"_tag, quarry_story = "sto3"_tag;

bool write_texts();
bool write_string_list(vask::tag code, const char *name, const char *lines); // no empty lines: they would not count

} // namespace starter_game
