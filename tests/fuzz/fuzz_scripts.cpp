// A damaged script must be refused or do something harmless, never end in a crash or a hang.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_scripts game_data
//     build/fuzz/fuzz_scripts -close_fd_mask=2 -max_total_time=1800 -timeout=20 -max_len=1200 -len_control=0 -detect_leaks=0

#include "tests/simulation/map_actions/busy_map.h"
#include "tests/support/without_test.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static without_test<busy_map> map;
    map.start();
    map.damage_script({data, size});
    return 0;
}
