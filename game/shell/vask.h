// The main module: four fixed sequences that drive all others.
//
// vask.cpp holds them as tables of calls. Their order is part of the program: later modules rely on
// what earlier ones set up.
#pragma once

#include "interface/game_flow.h"

#include <vector>

namespace vask {

void initialize_vask(); // once a process

// Without a setup every module is brought to its state without a world. False: the map can't start;
// the caller disposes it and falls back.
bool initialize_vask_for_new_map(game_setup *setup);

// The plug-ins that a game names, and the tag store with them. False: the log says which are missing or damaged.
bool find_plugins_of_game(const game_setup &setup, std::vector<int16_t> &plugins);
bool open_tag_files_for_game(const game_setup &setup);

} // namespace vask
