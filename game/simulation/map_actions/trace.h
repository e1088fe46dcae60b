// What actions say about their work, for whoever debugs a script. It goes to the log, and only while
// debugging is switched on: a script's mistakes never keep its map from starting.
//
// A line begins with the tick and the action's index, type and name: "64 #2 tuni wait: test action successful". What its
// type does stands in action_types.cpp. What it says at one check after the other is written once.
#pragma once

#include <cstdint>

namespace vask {

enum map_action_debugging_mode : int16_t { debugging_on, debugging_off, debugging_toggled };
void set_map_action_debugging(int16_t mode);

void trace_map_action(int16_t action, const char *format, ...) __attribute__((format(printf, 2, 3)));
void trace_map_action_error(int16_t action, const char *format, ...) __attribute__((format(printf, 2, 3)));
void trace_check(int16_t action); // as it begins; NONE: all checks are over
void trace_activation(int16_t action);
void trace_unread_parameters(); // when a map starts

} // namespace vask
