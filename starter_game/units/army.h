// The people of the starter game as units: the soldiers of both armies, and the folk around them.
#pragma once

#include "simulation/units/monster_definitions.h"
#include "simulation/world/objects.h"
#include "starter_game/art/art.h"

namespace starter_game {

// The unit of each kind in each army.
constexpr vask::tag unit_tags[number_of_soldier_kinds][2] = {
    {"swo1"_tag, "swo2"_tag},
    {"bow1"_tag, "bow2"_tag},
    {"bom1"_tag, "bom2"_tag},
    {"hea1"_tag, "hea2"_tag},
};

// Swordsmen too, but of a kind of their own, so that no captain pays for those who come by themselves.
constexpr vask::tag latecomer_units[2] = {"lat1"_tag, "lat2"_tag};

// What all that walk have in common. The code names its body and its spelling.
vask::monster_definition make_walker(vask::tag code, vask::tag collection);

// One that has no names, and looks the same in every army: its body, kind, unit and spelling have one code.
bool write_simple_unit(const named_code &it, const char *spelling, const vask::object_definition &body,
    vask::monster_definition monster, vask::tag colors);

bool write_army_tags();

} // namespace starter_game
