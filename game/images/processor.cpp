#include "images/processor.h"

namespace vask {

namespace {

bool processor_has_wide_pixels()
{
#if defined(__x86_64__)
    __builtin_cpu_init();
    return __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("bmi2");
#else
    return false;
#endif
}

bool uses_wide_pixels = processor_has_wide_pixels();

} // namespace

bool has_wide_pixels() { return uses_wide_pixels; }
void allow_wide_pixels(bool is_allowed) { uses_wide_pixels = is_allowed && processor_has_wide_pixels(); }

} // namespace vask
