// What this machine's processor can do for drawing. The pixels are the same whatever it can.
#pragma once

namespace vask {

#if defined(__x86_64__)
// A function of plain loops over arrays, compiled for each width of vectors; the widest that can run is called.
#define FOR_ANY_VECTORS __attribute__((optimize("O3"), target_clones("avx512f", "avx2", "default")))
#else
#define FOR_ANY_VECTORS __attribute__((optimize("O3")))
#endif

// Whether the loops of wide_pixels.h are used, which draw 32 pixels a step.
bool has_wide_pixels();
void allow_wide_pixels(bool is_allowed); // so that tests and benchmarks reach the plain loops too; their vectors stay as wide

} // namespace vask
