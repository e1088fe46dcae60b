// Ticks of the whole world as a benchmark's iterations, in processor time. `worst` is the longest, in milliseconds.
#pragma once

#include "tests/support/soldiers.h"
#include "tests/support/without_test.h"

#include <benchmark/benchmark.h>
#include <ctime>

// On 256 x 256 cells.
inline void start_timed_battle(std::vector<placed_soldier> soldiers, void (*land)(vask::mesh_file &mesh))
{
    static without_test<battlefield> field;
    battlefield::map_submeshes = 8;
    battlefield::start_battle(std::move(soldiers), 1, land);
}

inline void time_next_tick(benchmark::State &state)
{
    const int32_t before = vask::game_data->game_time;
    const std::clock_t start = std::clock();
    battlefield::run_to(before + 1);
    const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / (vask::game_data->game_time - before);
    state.SetIterationTime(seconds);
    state.counters["worst"] = std::max<double>(state.counters["worst"], seconds * 1000);
}
