// For two machines that drift apart: bench/README.md tells how to compare them.
#pragma once

namespace vask {

// Before each tick. With the setting "checksums" on, the file checksums.txt in the game folder lists the checksums of
// the world at every tick; it begins anew with each battle.
void write_checksums();

} // namespace vask
