// What is special about a network game through the online service, which names call "ten". It knows nothing of the lobby.
//
// The service has put the players together already. Nobody hosts: each machine makes up the same first
// description, the players' records come from what the service knows of them, and the service is told the result.
#pragma once

#include "networking/game_description.h"

namespace vask {

constexpr tag first_service_map = "thhi"_tag;

void set_ten_game_name(const char *name);
void build_ten_game_description(game_description &description);
player_information build_ten_player_information(const char *parameters, uint16_t id, char (&name)[32]); // in wire order
void report_ten_game_results(const game_setup &setup); // also when the connection is gone

// The way from the game to the service's own client program.
bool ten_button_available();
void launch_ten_client();         // ends the game when it succeeds
const char *get_ten_setup_path(); // on the game's disc; "" without one

} // namespace vask
