// 400 soldiers on 256 x 256 cells full of blocks that none can enter.

#include "bench/timed_ticks.h"
#include "simulation/units/unit_commands.h"

#include <benchmark/benchmark.h>

using namespace vask;

namespace {

constexpr int32_t block_period = 16, block_size = 7, first_block = 12; // cells

void build_blocks(mesh_file &mesh)
{
    for (int32_t y = first_block; y < mesh.rows() - block_size; ++y)
        for (int32_t x = first_block; x < mesh.columns() - block_size; ++x)
            if ((x - first_block) % block_period < block_size && (y - first_block) % block_period < block_size)
                set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
}

void build_blocks_and_wall(mesh_file &mesh)
{
    build_blocks(mesh);
    for (int32_t y = 0; y < mesh.rows(); ++y)
        set_cell_terrain_type(mesh.cells[y * mesh.columns() + 131], terrain_walking_impassable);
}

// Squads of 30, each in the lane behind a block.
std::vector<placed_soldier> place_soldiers(int16_t team, int32_t count, int32_t x, int32_t y)
{
    std::vector<placed_soldier> soldiers;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t squad = i / 30, member = i % 30;
        soldiers.push_back({swordsman, team, x + member / 6, y + squad * block_period + member % 6, 0});
    }
    return soldiers;
}

void order_march(int32_t cell_x, int32_t cell_y)
{
    for (int16_t first = 0; first < monsters.high_water_count; first += maximum_commanded_monsters) {
        std::vector<int16_t> squad;
        for (int16_t i = first; i < first + maximum_commanded_monsters && i < monsters.high_water_count; ++i)
            squad.push_back(i);
        const world_point2d goal{cell_x * world_one, (cell_y + first / maximum_commanded_monsters * block_period) * world_one};
        issue_movement_command(issued_by_player, {movement_takes_formation, formation_box, 0, 0},
            static_cast<int16_t>(squad.size()), squad.data(), 1, &goal);
    }
}

void run_ticks(benchmark::State &state, int32_t order_period)
{
    battlefield::run_to(10);
    int32_t tick = 0;
    for (auto _ : state) {
        if (order_period && tick % order_period == 0)
            order_march(tick / order_period % 2 ? 24 : 228, 22);
        time_next_tick(state);
        ++tick;
    }
}

void march_round_blocks(benchmark::State &state)
{
    start_timed_battle(place_soldiers(0, 400, 21, 21), build_blocks);
    run_ticks(state, 3000);
}

void all_ordered_each_second_tick(benchmark::State &state)
{
    start_timed_battle(place_soldiers(0, 400, 21, 21), build_blocks);
    run_ticks(state, 2);
}

void enemy_out_of_reach(benchmark::State &state)
{
    std::vector<placed_soldier> soldiers = place_soldiers(0, 200, 124, 21);
    const std::vector<placed_soldier> enemies = place_soldiers(1, 200, 134, 21);
    soldiers.insert(soldiers.end(), enemies.begin(), enemies.end());
    start_timed_battle(soldiers, build_blocks_and_wall);
    run_ticks(state, 0);
}

BENCHMARK(march_round_blocks)->Iterations(6000)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(all_ordered_each_second_tick)->Iterations(6000)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(enemy_out_of_reach)->Iterations(3000)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
