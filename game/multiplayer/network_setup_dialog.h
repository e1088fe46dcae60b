// The first dialog of network play: how the player looks to the others, and by which way he meets them.
#pragma once

#include "metaserver/lobby_account.h"
#include "simulation/match/players.h"

namespace vask {

// The options are the lobby's. False: cancelled; else the chosen module has been started.
bool run_network_setup_dialog(player_appearance &appearance, tag &module, uint16_t &options, char (&login_name)[32],
    char (&password)[lobby_password_size]);

} // namespace vask
