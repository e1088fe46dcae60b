// One program at a time works on the tag folders: game and editors share them.
#pragma once

namespace vask {

bool create_lock_file(); // false: another program holds the lock
void delete_lock_file(); // exit procedure; only the holder deletes

} // namespace vask
