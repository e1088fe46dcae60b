// Units speak.
#pragma once

#include <cstdint>

namespace vask {

void play_monster_sound(int16_t monster, int16_t sound_kind);
void play_unit_response_sound(const int16_t *units, int16_t count, int16_t sound_kind); // the commonest kind answers

} // namespace vask
