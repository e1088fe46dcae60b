// The shell: what the program shows between its start and its end.
//
// A state is asked for with set_next_game_state and taken at the start of the next pass of the main
// loop: the old state's screen goes, the new one's comes.
//
// Today's programs don't call get_startup_flags.
#pragma once

#include "interface/game_flow.h"

namespace vask {

struct input_sample;

enum startup_flags : uint16_t {
    startup_in_map = 0x01,          // -mesh NAME
    startup_through_service = 0x02, // -ten NUMBER
    startup_is_parsed = 0x40,
};

void initialize_shell(const char *command_line); // chooses the first state
void run_state_transitions();

uint16_t get_startup_flags();
bool was_launched_from_command_line();
bool was_map_named_on_command_line();

void end_of_game(); // after the world has stopped

bool process_shell_action(const input_sample &sample); // true: the sample is used up

} // namespace vask
