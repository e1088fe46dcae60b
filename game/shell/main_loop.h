// The program's start, its main loop, and its frames.
//
// Each input sample is one tick of real time, 30 a second. A pass takes the samples that are
// waiting, advances the world by them and shows one frame; without a sample it sleeps.
#pragma once

#include "bitmap_dialogs/main_loop_pass.h" // a single pass, which dialogs ask for too

#include <cstdint>

namespace vask {

void start_program(const char *command_line); // all modules, and the first state
void run_main_loop();
[[noreturn]] void game_main(const char *command_line);
[[noreturn]] void quit_program();

void run_game_frame(int16_t ticks, bool redraw_only);
bool game_world_is_live(); // a world is loaded and no dialog stops it

// The message pump tells when the player turns to another program.
void set_application_inactive(bool is_inactive);
void pause_screen(bool is_paused);

// How long the parts of the last frame took, for the benchmarks.
struct frame_times {
    double world_milliseconds;
    double drawing_milliseconds;
};
const frame_times &get_last_frame_times();
void set_drawing_enabled(bool is_enabled); // without it the world goes on just the same

} // namespace vask
