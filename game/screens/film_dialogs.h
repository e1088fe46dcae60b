// The screens in which the player chooses films and saved games, and names them.
#pragma once

#include "simulation/match/recording_format.h"

namespace vask {

bool run_save_dialog(const game_snapshot &snapshot, char (&name)[32]); // false: cancelled. Comes with the name offered
tag_identifier run_saved_game_list_dialog();                           // no_tag_identifier: cancelled
bool run_film_dialog(game_setup &setup);                               // true: the film is opened for playback

bool save_last_recording_as(const char *title, const char *name); // as a film. Asks for its name; null offers the usual one

} // namespace vask
