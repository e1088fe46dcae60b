// Blows, shots and what remains of them.
#pragma once

#include "starter_game/art/figures.h"

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

constexpr vask::tag sword_blow = "blad"_tag, flying_arrow = "arro"_tag, thrown_bomb = "gren"_tag, carried_bomb = "satc"_tag,
                    healing_touch = "heal"_tag, called_lightning = "bolt"_tag;

// Projectile groups that units start.
constexpr vask::tag wound_group = "woun"_tag, parry_group = "parr"_tag, splash_group = "spla"_tag, burst_group = "expl"_tag;
constexpr vask::tag death_groups[number_of_figure_kinds] = {"dswo"_tag, "dbow"_tag, "dbom"_tag, "dhea"_tag};
constexpr vask::tag violent_death_groups[number_of_figure_kinds] = {"vswo"_tag, "vbow"_tag, "vbom"_tag, "vhea"_tag};

bool write_weapon_tags();

} // namespace starter_game
