// How the things of the starter game sound. Each call gives another one of its kind, at any level.
#pragma once

#include "starter_game/sounds/waves.h"

namespace starter_game {

// Weapons.
wave make_swing(dice &roll);
wave make_hit(dice &roll);
wave make_clang(dice &roll);
wave make_bowstring(dice &roll);
wave make_arrow_flight(dice &roll);
wave make_arrow_landing(dice &roll);
wave make_fuse(dice &roll);
wave make_bump(dice &roll);
wave make_fall(dice &roll);
wave make_blast(dice &roll);
wave make_spark(dice &roll);
wave make_splinters(dice &roll);
wave make_splash(dice &roll);
wave make_chimes(dice &roll);
wave make_thunder(dice &roll);
wave make_bird(dice &roll);

// Loops.
wave make_wind(dice &roll);
wave make_rain(dice &roll);
wave make_river(dice &roll);
wave make_fire(dice &roll);
wave make_storm(dice &roll);
wave make_morning(dice &roll);
wave make_night(dice &roll);

// Men say no words, only calls: a vowel that may turn into another one, on a tune.
struct vowel {
    double first, second; // its resonances
};
struct call {
    double seconds;
    double breath; // before the voice sets in
    vowel from, to;
    curve tune; // times the pitch of his voice
    curve loudness;
};
wave make_call(const call &said, double pitch, dice &roll);

} // namespace starter_game
