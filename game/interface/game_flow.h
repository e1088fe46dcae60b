// Where the program goes next: what dialogs and screens ask of the shell, which defines these.
#pragma once

#include "simulation/match/game_data.h"

namespace vask {

void set_next_game_state(int32_t state);
game_setup *get_game_setup();

bool start_single_player_map(tag map, bool restart); // no_tag: the player chooses
void restart_map();
void quit_game();

// Saved games.
bool can_save_game();
bool save_game(); // asks for a name; true also when the player cancels
void load_game(); // one that the player picks
bool has_last_saved_game();
void reload_game(); // the last saved game
bool is_restoring_saved_game();

// All modules without a world, for a movie or before the data is read anew.
void dispose_vask_map();           // harmless without a map, and twice in a row
bool restart_vask_without_world(); // from the tags as they are now. False: no dialog can be shown

} // namespace vask
