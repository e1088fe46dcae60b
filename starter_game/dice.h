// Chance that falls the same way in every build.
#pragma once

#include <cstdint>

namespace starter_game {

// Two draws never stand among the arguments of one call or around one operator: compilers differ in
// which of them comes first. Braces have an order.
struct dice {
    uint32_t seed;
    double operator()(double low, double high)
    {
        seed = seed * 1664525 + 1013904223;
        return low + (high - low) * (seed >> 16) / 65536;
    }
};

} // namespace starter_game
