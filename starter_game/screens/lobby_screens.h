// The screens of the online lobby: their layouts, texts and pictures.
#pragma once

#include "starter_game/screens/panorama.h"

namespace starter_game {

bool write_lobby_screens(const panoramas &valley);

} // namespace starter_game
