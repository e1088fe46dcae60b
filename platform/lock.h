// One program at a time works on a game folder.
//
// The lock is on the open file, not in its existence: what a crashed program left behind locks nobody
// out. Only the holder deletes the file.
#pragma once

namespace platform {

bool try_lock(const char *file_name); // makes the file when missing; false while another program holds it
void release_lock();                  // nothing when this program holds none

} // namespace platform
