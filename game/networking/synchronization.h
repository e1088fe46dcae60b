// The meeting of all machines before a game's first tick and after its last.
//
// The server sends a start packet; each player answers with a block; when the server has all of them it sends
// them to everyone. Each wait shows the progress dialog after a second, and gives up after three minutes, on
// Cancel, or when the connection is lost. But when the host waits for answers, two minutes or his Cancel put out
// those who gave none, and the others go on. Nobody waits for a player who has left.
#pragma once

#include "networking/game_packets.h"

namespace vask {

void reset_network_synchronization(); // for a new session

bool synchronize_network_game_start(); // after the map was loaded
bool synchronize_network_game_end();

bool network_game_is_starting();      // the first of these runs
bool server_awaits_synchronization(); // its start packet has come, and is not answered yet
bool network_game_start_failed();     // the last time

void handle_start_packet(const network_packet_header &packet);
void handle_player_data_packet(const network_packet_header &packet);
void note_departure_during_start(const player_information &player); // he is given up when the game has begun

} // namespace vask
