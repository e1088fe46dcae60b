// Blows, shots and what remains of them.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

constexpr vask::tag sword_blow = "blad"_tag, flying_arrow = "arro"_tag, thrown_bomb = "gren"_tag, carried_bomb = "char"_tag,
                    healing_touch = "cure"_tag, called_lightning = "bolt"_tag, axe_blow = "axe "_tag, knife_stab = "knif"_tag,
                    keg_blast = "keg "_tag;
constexpr int16_t bomb_volume = 1; // of a carried one

// Projectile groups that units start.
constexpr vask::tag wound_group = "woun"_tag, parry_group = "parr"_tag, splash_group = "spla"_tag, burst_group = "expl"_tag;
constexpr vask::tag splinter_group = "spli"_tag;

// By the collection of a figure or a creature.
constexpr vask::tag get_death_group(vask::tag collection) { return "d\0\0\0"_tag | collection >> 8; }
constexpr vask::tag get_violent_death_group(vask::tag collection) { return "v\0\0\0"_tag | collection >> 8; }

bool write_weapon_tags();

} // namespace starter_game
