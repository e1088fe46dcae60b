// The dialog in which the host describes his game, and the one in which he picks its plug-ins.
#pragma once

#include "networking/game_description.h"

namespace vask {

enum network_pump : int16_t { pump_lobby, pump_network_game }; // what is kept moving meanwhile

bool run_game_settings_dialog(game_description &description, network_pump pump); // false: cancelled, and nothing changed
void run_plugin_chooser_dialog(new_game_parameters &parameters, network_pump pump);

bool name_has_visible_character(const char *text);

} // namespace vask
