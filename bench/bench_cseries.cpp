// The base library's hot paths. The counts of items are those of a full map.

#include "cseries/byte_swapping.h"
#include "cseries/data_arrays.h"
#include "cseries/memory.h"
#include "cseries/world_math.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <vector>

using namespace vask;

namespace {

constexpr int32_t million = 1000000;

std::vector<world_point2d> make_points()
{
    initialize_world_math();
    std::vector<world_point2d> points(4096);
    for (world_point2d &point : points) {
        point.x = local_random() - 32768;
        point.y = local_random() - 32768;
    }
    return points;
}

void arctangent_call(benchmark::State &state)
{
    const std::vector<world_point2d> points = make_points();
    uint32_t i = 0;
    for (auto _ : state) {
        const world_point2d &point = points[i++ & 4095];
        benchmark::DoNotOptimize(arctangent(point.x, point.y));
    }
}
BENCHMARK(arctangent_call);

void distance2d_call(benchmark::State &state)
{
    const std::vector<world_point2d> points = make_points();
    uint32_t i = 0;
    for (auto _ : state) {
        const uint32_t index = i++ & 4095;
        benchmark::DoNotOptimize(distance2d(points[index], points[index ^ 1]));
    }
}
BENCHMARK(distance2d_call);

void game_random_call(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(game_random());
}
BENCHMARK(game_random_call);

struct object_record {
    uint16_t identifier;
    uint8_t rest[70];
};

struct full_array : data_array_of<object_record> {
    full_array() : data_array_of{"object", 4096}
    {
        allocate_data_array(*this);
        initialize_data_array(*this);
        while (new_datum(*this) != NONE) {
        }
    }
    ~full_array()
    {
        dispose_data_array(*this);
        dispose_pointer(elements);
    }
};

void create_and_delete_in_a_full_array(benchmark::State &state)
{
    full_array array;
    uint32_t i = 0;
    for (auto _ : state) {
        i = i * 1664525 + 1013904223;
        delete_datum(array, static_cast<int16_t>(i >> 20));
        benchmark::DoNotOptimize(new_datum(array));
    }
}
BENCHMARK(create_and_delete_in_a_full_array);

void walk_a_full_array(benchmark::State &state)
{
    full_array array;
    for (auto _ : state)
        for (int16_t i = 0; i < array.high_water_count; ++i)
            benchmark::DoNotOptimize(array.get(i));
    state.SetItemsProcessed(state.iterations() * 4096);
}
BENCHMARK(walk_a_full_array);

constexpr int32_t cell_size = 12;
constexpr int16_t cell_codes[] = {_begin_bs_array, 1, _2byte, _2byte, 2, _2byte, _2byte, 2, _end_bs_array};

void swap_a_million_mesh_cells(benchmark::State &state)
{
    std::vector<uint8_t> cells(million * cell_size, 1);
    for (auto _ : state)
        byte_swap_data("mesh cell", cells.data(), cell_size, million, cell_codes);
    state.SetBytesProcessed(state.iterations() * million * cell_size);
}
BENCHMARK(swap_a_million_mesh_cells)->Unit(benchmark::kMicrosecond);

void copy_a_million_mesh_cells(benchmark::State &state)
{
    std::vector<uint8_t> cells(million * cell_size, 1), copies(million * cell_size, 2);
    for (auto _ : state) {
        std::memcpy(copies.data(), cells.data(), cells.size());
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * million * cell_size);
}
BENCHMARK(copy_a_million_mesh_cells)->Unit(benchmark::kMicrosecond);

} // namespace
