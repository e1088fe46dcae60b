// A full map: 256 x 256 cells, an army in a crowd of 20 x 20 cells, and a thousand shots in the air.

#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "tests/support/map_modules.h"

#include <benchmark/benchmark.h>
#include <vector>

using namespace vask;

namespace {

constexpr int32_t crowd_corner = 100 * 512, crowd_width = 20 * 512;

int32_t random_below(int32_t range) { return local_random() % range; }

void start_map()
{
    static bool is_allocated = false;
    if (!is_allocated) {
        initialize_world_math();
        allocate_data_array(objects);
        is_allocated = true;
    }
    mesh_file mesh;
    build_new_mesh(mesh, "map "_tag, no_tag, 8, 8);
    for (mesh_cell &cell : mesh.cells)
        cell.height = static_cast<int16_t>(random_below(200));
    set_loaded_mesh(std::move(mesh));
    dispose_data_array(objects);
    initialize_data_array(objects);
}

void add_crowd()
{
    for (int i = 0; i < 400; ++i)
        add_object(
            {crowd_corner + random_below(crowd_width), crowd_corner + random_below(crowd_width), 300}, {}, object_is_solid);
}

// All go on as if nothing had stopped them, so that each tick costs the same.
void launch(int16_t index)
{
    objects[index].velocity = {static_cast<int16_t>(random_below(160) - 80), static_cast<int16_t>(random_below(160) - 80), 20};
}

void tick_of_moving_objects(benchmark::State &state)
{
    start_map();
    add_crowd();
    for (int i = 0; i < 1000; ++i)
        add_object({random_below(256 * 512), random_below(256 * 512), 600});
    for (int16_t index = 0; index < objects.high_water_count; ++index)
        launch(index);
    for (auto _ : state)
        for (int16_t index = 0; index < objects.high_water_count; ++index) {
            move_object(index);
            if (objects[index].flags & object_is_at_rest || objects[index].velocity.i == 0)
                launch(index);
        }
    state.SetItemsProcessed(state.iterations() * objects.active_count);
}
BENCHMARK(tick_of_moving_objects);

void move_object_in_a_crowd(benchmark::State &state) // objects a cell
{
    start_map();
    for (int32_t i = 0; i < state.range(0) * 9; ++i) {
        const int16_t index = add_object(
            {(50 + i % 3) * 512 + random_below(512), (50 + i / 3 % 3) * 512 + random_below(512), 300}, {}, object_is_solid);
        objects[index].radius = 1; // met, but not hit
    }
    const int16_t moving = add_object({51 * 512 + 200, 51 * 512 + 200, 300});
    for (auto _ : state) {
        objects[moving].location.z = 300;
        objects[moving].velocity = {static_cast<int16_t>(objects[moving].location.x < 51 * 512 + 200 ? 9 : -9), 0, 0};
        benchmark::DoNotOptimize(move_object(moving));
    }
}
BENCHMARK(move_object_in_a_crowd)->Arg(1)->Arg(8)->Arg(32);

void height_query(benchmark::State &state)
{
    start_map();
    std::vector<world_point2d> points(4096);
    for (world_point2d &point : points) {
        point.x = random_below(65536) * 2;
        point.y = random_below(65536) * 2;
    }
    uint32_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(get_mesh_height(points[i++ & 4095], surface_top));
}
BENCHMARK(height_query);

void walk_across_the_map(benchmark::State &state)
{
    start_map();
    for (auto _ : state) {
        int32_t height = 0;
        walk_cells_along_line({1000, 2000}, {120000, 90000}, [&](int16_t x, int16_t y) {
            height += get_mesh_cell(x, y)->height;
            return false;
        });
        benchmark::DoNotOptimize(height);
    }
}
BENCHMARK(walk_across_the_map);

} // namespace
