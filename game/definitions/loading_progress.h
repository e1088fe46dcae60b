// The progress dialog, for three jobs: an update's download, setting up a map, restoring a game.
//
// How many steps a map takes is not known before, so the bar of each set-up expects what the last
// one took.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

// The dialog itself. Only a poll can answer true: Cancel was hit.
enum progress_operation : int16_t {
    progress_open_with_bar, // with the text
    progress_open,
    progress_close,
    progress_poll,
    progress_set_bar, // to the value, 0 to 256
    progress_set_text,
    progress_redraw,   // when its area needs it
    progress_set_note, // the small text below
    progress_hide_cancel,
};
bool handle_progress_dialog(int16_t operation, const char *text, int32_t value);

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
