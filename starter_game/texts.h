// All that the starter game says.
//
// The game asks for a text by its list and its number there. Numbers that have a name in the game's headers
// have it here too.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <vector>

namespace starter_game {

using vask::operator""_tag;
constexpr vask::tag crossing_story = "cros"_tag, salt_road_story = "sto2"_tag, quarry_story = "sto3"_tag;

struct numbered_text {
    int32_t number;
    const char *text; // one line; empty when the game shows none
};
struct text_list {
    vask::tag code;
    const char *name;
    std::vector<numbered_text> texts; // 0, 1, 2 and so on: a gap or a repeat is refused
};

bool write_texts();
bool write_text_list(const text_list &list);
bool write_string_list(vask::tag code, const char *name, const char *lines); // no empty lines: they would not count

} // namespace starter_game
