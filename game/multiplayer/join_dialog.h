// The dialog in which the player joins a game, found on the local network or at an address that he types, or
// gathers one himself.
#pragma once

#include "networking/modules/network_modules.h"
#include "networking/transport/transport_members.h"

namespace vask {

// Of the request only the player counts. Name and password are those of a game that is gathered. True: this
// machine is in a game, as its host or as a client.
bool run_join_gather_dialog(
    tag module, network_transport &transport, join_request player, char (&game_name)[32], char (&game_password)[32]);

} // namespace vask
