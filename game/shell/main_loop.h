// The program's entry and its main loop.
//
// Each input sample is one tick of real time, 30 a second. A pass takes the samples that are
// waiting, advances the world by them and shows one frame; without a sample it only sleeps.
#pragma once

#include <cstdint>

namespace vask {

struct input_sample;

[[noreturn]] void game_main(const char *command_line);
[[noreturn]] void quit_program();

const char *get_command_line();

void run_main_loop_pass(); // also run by modal dialogs
void process_input_action(const input_sample &sample);
void advance_game(int16_t ticks);
void run_game_frame(int16_t ticks, bool redraw_only);
bool game_world_is_live(); // a world is loaded and no dialog stops it

bool application_is_inactive();
void set_application_inactive(bool is_inactive);

} // namespace vask
