// Movies: files in the folder "cutscenes" of the game folder or the disc, shown in the middle of a black screen.
//
// Escape, space and the mouse buttons end one. A damaged one is logged, and what would show it goes on.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct rgb_color;

constexpr const char *prologue_movie = "prologue.smk";

bool cutscene_exists(const char *file_name);

// True when it was played. If it exists, the running map is gone afterwards, with its fonts and texts.
bool play_cutscene(const char *file_name, int32_t volume = 256);

// One of the movies that a map names: 0 before it, 1 after a victory, 2 after a defeat.
bool play_map_cutscene(tag map_tag, int16_t slot, int32_t volume = 256);

void fill_screen(const rgb_color &color);

} // namespace vask
