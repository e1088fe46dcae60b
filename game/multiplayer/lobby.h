// The online lobby, where players meet in rooms and find games: what the network game asks of it.
//
// The connection lives from the login to the logout, through all the games that are played meanwhile.
#pragma once

#include "networking/game_description.h"

#include <span>

namespace vask {

struct dialog;

enum login_result : int16_t {
    login_was_left,
    login_succeeded,
    login_has_bad_password,
    login_ends_program,    // the player has followed the server to a web page
    login_can_be_repeated, // under another name, or at the host that the server has named
};

// A failure has been shown to the player. The server may change how he looks.
login_result log_in_to_lobby(player_information &player, const char *user_name, const char *password);
void log_out_of_lobby();
bool lobby_is_connected();
void keep_lobby_alive(); // while the network game runs
bool lobby_is_lost();    // meanwhile. The player learns it at the latest when he comes back

// Until the player has a game and the setup is filled (true), leaves, or is told that the connection has ended.
bool run_lobby(
    game_setup &setup, game_description &description, player_information &player, tag transport_choice, bool is_first_visit);

// Enters that room or, when it doesn't let the player in, the next that does; those that don't are forgotten. The
// screen, which may be null, is emptied for it. no_room: the lobby ends.
uint16_t connect_to_room(dialog *screen, uint16_t first_room, int32_t direction);

enum lobby_announcement : int16_t { lobby_creates_game, lobby_updates_game, lobby_removes_game };
void announce_game_to_lobby(lobby_announcement operation, const game_description &description, uint16_t flags);
void report_game_start_to_lobby(
    uint32_t game_id, std::span<const player_information> players, int32_t seconds); // NONE: endless
void report_game_result_to_lobby(uint32_t game_id);

} // namespace vask
