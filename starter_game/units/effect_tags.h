// What the effects of a battle do: clouds of sparks and smoke, burning grass, waves in the ground,
// lightning, wind and rain.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

constexpr vask::tag spark_burst = "burs"_tag;      // local projectile group
constexpr vask::tag evening_mist = "mist"_tag;     // and another, for markers
constexpr vask::tag explosion_wave = "wave"_tag;   // mesh effect
constexpr vask::tag lightning_strike = "bolt"_tag; // lightning
constexpr vask::tag showers = "rain"_tag;          // particle system
constexpr vask::tag downpour = "pour"_tag;         // and one that is dry until a script starts it, for good
constexpr vask::tag breeze = "bree"_tag;           // wind

bool write_effect_tags();

} // namespace starter_game
