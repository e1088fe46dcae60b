// Saved games: a film of the game so far, with its view and a small picture.
//
// Restoring one plays its commands at full speed; the recorder then goes on from there.
#pragma once

#include "interface/game_flow.h"
#include "render/observer.h"
#include "simulation/match/recording_format.h"

namespace vask {

// What a saved game keeps besides its commands.
struct restored_game {
    int32_t game_time;
    observer_location location;
    int32_t zoom;
    message_history_entry messages[message_history_length];
    uint16_t message_count;
};

// One that can't be restored is refused with a word to the player, and the battle under way goes on.
bool load_saved_game(game_setup &setup, restored_game &restored);        // lets the player choose
bool reload_last_saved_game(game_setup &setup, restored_game &restored); // without one, the first map starts
bool load_saved_game_data(tag_identifier saved_game, game_setup &setup, restored_game &restored);
void forget_last_saved_game();

// The running game under a name. An earlier one of that name is replaced only when all is written.
tag_identifier write_saved_game(const char *name, const game_snapshot &snapshot);
game_snapshot make_snapshot(int16_t width, int16_t height); // of the current view

} // namespace vask
