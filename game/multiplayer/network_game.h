// A network game from its beginning to its end: finding the others, the games played with them, leaving.
//
// The shell enters here. The steps are modules of their own: network_setup_dialog and join_dialog lead to a
// connection, pregame_dialog to a setup, synchronization into the game and out of it, lock_step through it,
// and postgame_dialog to the next one.
#pragma once

#include "networking/game_description.h"
#include "networking/network_game_hooks.h"

namespace vask {

enum network_setup_result : int32_t { network_setup_was_left, network_game_is_ready, network_setup_ends_program };
network_setup_result setup_network_game(bool through_service, game_setup &setup);

void exchange_network_commands(); // in a battle, once a tick

// Quitting leaves at once; else the results are shown. True: the setup is that of another game.
bool end_network_game(game_setup &setup, int16_t end_state, bool quits);
void dispose_network_game(bool logs_out_of_lobby);

// The way from the lobby.
enum connect_mode : uint16_t { connect_by_dialog, connect_as_client, connect_as_host };
struct lobby_game {
    int32_t player_id;
    uint32_t game_id; // no_lobby_id when hosting
    int16_t icon;
};

// Connects and gathers. True: the setup is filled. The description becomes the game's. A client needs its
// address, port and password; a failure to get in has been shown to the player.
bool start_network_game_connection(game_setup &setup, game_description &description, player_information &player,
    connect_mode mode, tag transport_choice, const lobby_game *lobby, bool &join_failed);
uint32_t get_lobby_game_id();

} // namespace vask
