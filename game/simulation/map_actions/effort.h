// How much a script may do in one tick.
//
// Actions that trigger and link each other multiply their work without ever forming a circle: a
// script that fits a map could take hours for one pass. So work is counted, and when a tick's share
// is spent, the procedures under way finish and nothing more is triggered, activated or deactivated
// in that tick. No script that was meant to be played comes near the limits.
//
// All machines must stop at the same place: nothing is counted that only one of them does.
#pragma once

#include <cstdint>

namespace vask {

void renew_script_effort(); // at the start of each tick's map actions

bool take_script_step();                 // a trigger, an activation or a deactivation; false: not in this tick
void spend_script_effort(int64_t looks); // at a parameter, a listed value, a point or a cell
bool script_is_exhausted();

// Each listed thing is searched for among all of its kind, and then perhaps compared with all others.
constexpr int32_t looks_for_a_listed_thing = 1024;

} // namespace vask
