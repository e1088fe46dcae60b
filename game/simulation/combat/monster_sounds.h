// Units speak.
#pragma once

#include <cstdint>

namespace vask {

void play_monster_sound(int16_t monster, int16_t sound_kind);

} // namespace vask
