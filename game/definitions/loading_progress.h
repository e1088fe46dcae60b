// The progress dialog, for three jobs: an update's download, setting up a map, restoring a game.
//
// How many steps a map takes is not known before, so the bar of each set-up expects what the last
// one took.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

// A task of known size.
void open_progress_bar(const char *text, uint32_t total);
bool update_progress_bar(uint32_t done, const char *text); // true: cancelled
void close_progress_bar();

// Setting up a map. Steps without an open dialog are ignored.
void begin_loading_progress(const char *map_name, bool is_copying); // null: the map can't be read
void reset_loading_progress();
void step_loading_progress();
void end_loading_progress();    // the next set-up expects as many steps
void cancel_loading_progress(); // the set-up failed: its steps say nothing

// Restoring a saved game by replaying it.
void begin_saved_game_progress(int16_t steps, const char *recording_name);
void step_saved_game_progress();
void end_saved_game_progress();

} // namespace vask
