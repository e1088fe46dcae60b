// One program at a time works on the tag folders: game and editors share them. Also the kinds of
// files that they have in common.
#pragma once

#include "cseries/codes.h"

namespace vask {

bool create_lock_file(); // false: another program holds the lock
void delete_lock_file(); // exit procedure; only the holder deletes

void get_file_type_filter(tag file_type, const char **filter, const char **default_extension);
tag get_file_kind_code(int16_t kind);

// A name in the game folder; else, but for preferences, the system's path in the folder of the installed game.
int16_t find_file_location(char *path, int16_t kind); // 0 found, 2 not found

} // namespace vask
