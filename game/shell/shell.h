// The shell: what the program shows between its start and its end.
//
// A state is asked for with set_next_game_state and taken at the start of the next pass of the main
// loop: the old state's screen goes, the new one's comes.
#pragma once

#include "simulation/match/game_data.h"

namespace vask {

struct input_sample;

constexpr tag first_map = "l1"_tag;
constexpr tag tutorial_map = "mt00"_tag;
constexpr const char *prologue_movie = "prologue.smk";

enum startup_flags : uint16_t {
    startup_in_map = 0x01,          // -mesh NAME
    startup_through_service = 0x02, // -ten NUMBER
    startup_is_parsed = 0x40,
};

void initialize_shell(const char *command_line); // chooses the first state
void set_next_game_state(int32_t state);
void run_state_transitions();

game_setup *get_game_setup();
bool is_restoring_saved_game();
uint16_t get_startup_flags();
uint16_t get_service_identifier(); // the number after -ten; 65535 without
bool was_launched_from_command_line();
bool was_map_named_on_command_line();

bool start_single_player_map(tag map, bool restart); // no_tag: the player chooses
void restart_map();
void reload_game(); // the last saved game
void load_game();   // one that the player picks
void end_of_game(); // after the world has stopped
void quit_game();

bool process_shell_action(const input_sample &sample); // true: the sample is used up

} // namespace vask
