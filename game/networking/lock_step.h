// Lock-step: every machine carries out the same commands at the same game time.
//
// No machine carries out its own commands as they are given. They go to the server, which stamps them by its
// clock and sends them to everyone, the sender too. A world runs only up to the latest stamp that has come,
// so the server sends an empty command when four ticks have passed without any.
#pragma once

#include "networking/game_packets.h"

namespace vask {

void reset_lock_step(); // before a game: the clock stands, and no command of the last game waits
void idle_lock_step();  // before each pass of the transport

void send_server_command(server_verb verb);

void handle_server_command(const network_packet_header &packet); // any packet for server_address
void handle_command_packet(const network_packet_header &packet);

bool server_is_silent(); // for some seconds, and not because it has finished: the world may never go on

// Tells the player, and on the server has all machines give his units away at one tick.
void give_up_departed_player(const player_information &player);

} // namespace vask
