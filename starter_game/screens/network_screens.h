// The screens of a network game: their layouts, texts and pictures.
#pragma once

#include "starter_game/screens/panorama.h"

namespace starter_game {

bool write_network_screens(const panoramas &valley);

} // namespace starter_game
