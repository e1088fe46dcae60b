// The view over the river that stands behind the main menu, and how it looks when the battle is over.
#pragma once

#include "starter_game/art/palettes.h"

#include <vector>

namespace starter_game {

class land;

enum occasion { evening_before, morning_of_victory, night_of_defeat, number_of_occasions };

struct panoramas {
    std::vector<color_sample> pixels[number_of_occasions];
};
panoramas draw_panoramas(const land &valley, int32_t width, int32_t height);

} // namespace starter_game
