// What the network game remembers from one run to the next: the last game hosted, and how the player looks.
#pragma once

#include "networking/game_description.h"

namespace vask {

// Null leaves a part out. Of the parameters only the plug-ins are meant. A game's password is not kept.
void load_network_preferences(
    game_description *description, player_information *player, new_game_parameters *parameters, tag *module);
void save_network_preferences(const game_description *description, const player_information *player,
    const new_game_parameters *parameters, const tag *module);

} // namespace vask
