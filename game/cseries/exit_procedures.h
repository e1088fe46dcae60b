// Cleaning up at the program's end.
#pragma once

#include <cstdint>

namespace vask {

void register_atexit_function(const char *source_file, int32_t line, void (*procedure)());
void call_atexit_functions(); // last registered first

// The one way the program ends. exit_code_player_quit ends the process with 0.
constexpr int32_t exit_code_player_quit = -1;
[[noreturn]] void exit_program(int32_t exit_code);

} // namespace vask
