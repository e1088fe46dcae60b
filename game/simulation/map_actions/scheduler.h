// When map actions run, and what their outcomes set off.
//
// Every 32 ticks each active action whose time has come is triggered: unless its lists refuse that,
// its procedure is executed. Then it is deactivated or waits for its next check. An action chains
// others to itself by lists of its own, which action_types.cpp describes before all types; those of
// linked actions do not count.
//
// Only a check turns a procedure's result into success; an action that another one triggers hands
// its result to that one.
#pragma once

#include "cseries/codes.h"

#include <cstdint>
#include <span>

namespace vask {

constexpr int32_t ticks_between_passes = 32;

enum map_action_result : uint32_t { // 0: it ran without success, or was refused
    result_executed = 0x1,          // added by the trigger
    result_succeeded = 0x2,
    result_deactivates = 0x4, // whatever its deactivation kind
};

void initialize_scheduler_for_new_map();
void update_map_actions(); // at the end of a map's start, and once a tick
void activate_initial_map_actions();

uint32_t trigger_map_action(int16_t action);
uint32_t execute_map_action(int16_t action);
void activate_map_action(int16_t action);
void deactivate_map_action(int16_t action);
void schedule_map_action(int16_t action, bool on_activation);

// Outcomes. Units, model effects and the tutorial report theirs long after the procedure has run.
void map_action_succeeded(int16_t action);
void map_action_did_not_succeed(int16_t action);
void map_action_failed(int16_t action);

// Lists of actions. Only the first 30 of a list are acted on.
using map_action_operation = void (*)(int16_t action);
void for_each_listed_map_action(map_action_operation operation, std::span<const uint16_t> identifiers);
bool for_each_map_action_in_parameter(map_action_operation operation, int16_t action, tag name); // the first; false: none
bool test_listed_map_actions_succeeded(std::span<const uint16_t> identifiers, bool requires_all);

} // namespace vask
