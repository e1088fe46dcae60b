// The kinds of files that game and editors have in common.
//
// Today's programs call none of it.
#pragma once

#include "cseries/codes.h"

namespace vask {

void get_file_type_filter(tag file_type, const char **filter, const char **default_extension);
tag get_file_kind_code(int16_t kind);

// A name in the game folder; else, but for preferences, the system's path in the folder of the installed game.
int16_t find_file_location(char *path, int16_t kind); // 0 found, 2 not found

} // namespace vask
