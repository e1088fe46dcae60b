// Layouts of the commands' payloads, for their builders and executors.
#pragma once

#include <cstdint>

namespace vask {

struct command_header;

constexpr int16_t longest_chat_text = 49;

extern const int16_t command_codes_2[]; // one 16-bit word; arrays of identifiers too
extern const int16_t command_codes_2_2[];
extern const int16_t command_codes_synchronization[];
extern const int16_t command_codes_movement[];
extern const int16_t command_codes_attack_location[];
extern const int16_t command_codes_pick_up[];
extern const int16_t command_codes_rotation[];
extern const int16_t command_codes_alliance[];
extern const int16_t command_codes_point[];
extern const int16_t command_codes_raw_2[]; // two bytes as they are

// Runs a finished command on this machine. Its payload is in the file's order before and in ours after.
void execute_command(command_header &command, int16_t issuer);

} // namespace vask
