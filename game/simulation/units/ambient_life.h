// Ambient life: units that live on their own, as chickens and deer do.
//
// Each of them gets a map action of its own, whose type names the behaviour, and for the built-in
// behaviours a small block of state that lasts until the next map.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

void initialize_ambient_life();
void initialize_ambient_life_for_new_map();
void attach_ambient_life(int16_t monster, tag kind);

void allocate_ambient_state(tag kind, int16_t monster);
int16_t get_ambient_state_size(tag kind); // 0: a behaviour without state
void initialize_ambient_state(tag kind, int16_t monster);
void *get_ambient_state(int16_t monster); // null: none

} // namespace vask
