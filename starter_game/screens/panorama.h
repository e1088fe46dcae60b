// Views over a land, as they stand behind the menus and a map's story, and how they look when the battle is over.
#pragma once

#include "starter_game/art/figures.h"
#include "starter_game/art/palettes.h"

#include <vector>

namespace starter_game {

class land;

enum occasion { evening_before, morning_of_victory, night_of_defeat, number_of_occasions };
enum weather { evening_sun, clear_morning, red_night, morning_mist, thunderstorm, last_light };

struct posed_figure {
    figure_kind kind;
    figure_sequence does;
    double ahead, aside; // of the watcher, in cells
    double turned;       // from looking at us
    bool is_enemy = false;
};

struct outlook {
    vector3 eye, target; // in cells; the eye's height is above the ground
    weather before;
    std::vector<posed_figure> waiting; // before the battle
    std::vector<posed_figure> saved;   // beside the soldiers who have won it
    double clearing = 30;              // how far ahead no tree hides the view
};

struct panoramas {
    std::vector<color_sample> pixels[number_of_occasions];
};
panoramas draw_panoramas(const land &ground, const outlook &seen);

} // namespace starter_game
