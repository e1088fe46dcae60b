// The units that fight in the starter game.
#pragma once

#include "simulation/units/monster_definitions.h"
#include "starter_game/art/art.h"

namespace starter_game {

// The unit of each kind in each army.
constexpr vask::tag unit_tags[number_of_figure_kinds][2] = {
    {"swo1"_tag, "swo2"_tag},
    {"bow1"_tag, "bow2"_tag},
    {"bom1"_tag, "bom2"_tag},
    {"hea1"_tag, "hea2"_tag},
};

// What all that walk have in common. The code names its body and its spelling.
vask::monster_definition make_walker(vask::tag code, vask::tag collection);

bool write_army_tags();

} // namespace starter_game
