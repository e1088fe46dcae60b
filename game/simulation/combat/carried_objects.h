// What units pick up: ammunition, and one object to throw or to use.
#pragma once

#include <cstdint>

namespace vask {

enum take_answer : uint16_t {
    may_take = 0x1,
    may_take_unseen = 0x2, // without a look at its definition
    may_take_as_ammunition = 0x4,
    may_take_when_promoted = 0x8,
};

uint16_t monster_may_take_object(int16_t monster, int16_t object, uint16_t object_identifier);
uint16_t monster_pick_up_object(int16_t monster, int16_t object);
bool some_unit_takes_projectile(int16_t definition); // any kind of unit on the map, also what it is promoted to
bool object_within_reach(int16_t monster, int16_t object);

} // namespace vask
