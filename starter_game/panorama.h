// The view over the river that stands behind the main menu, at the evening before the battle.
#pragma once

#include "starter_game/palettes.h"

#include <vector>

namespace starter_game {

class land;

std::vector<color_sample> draw_panorama(const land &valley, int32_t width, int32_t height);

} // namespace starter_game
