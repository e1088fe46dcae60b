// One program at a time works on a game folder.
//
// The lock is on the open file, not in its existence: what a crashed program left behind locks nobody
// out. Only the holder deletes the file.
#pragma once

namespace platform {

bool try_lock(const char *file_name); // makes the file when missing; false while another program holds it
void release_lock();                  // nothing when this program holds none

// Tells a second game from an editor, which holds only the lock above. It lasts until the process ends.
bool claim_game_folder(); // false while another game runs on it

} // namespace platform
