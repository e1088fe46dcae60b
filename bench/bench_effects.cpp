// A battlefield in flames under the camera: 128 burning cells, 16 waves that roll through the ground, and
// as many sparks as there can be.

#include "images/collections.h"
#include "images/processor.h"
#include "platform/files.h"
#include "render/effects/effect_rendering.h"
#include "render/scene.h"
#include "render/view.h"
#include "render/visible_cells.h"
#include "simulation/combat/damage.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/mirror_groups.h"
#include "simulation/match/game_data.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"
#include "tests/support/tag_store.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

using namespace vask;

namespace {

constexpr int32_t map_cells = 128, middle = map_cells / 2 * 512;

void write_tags()
{
    collection_contents pictures;
    pictures.color_tables.push_back({.color_count = 256});
    sequence_header header;
    header.view_count = 1;
    header.frame_count = 8;
    header.ticks_per_frame = 3;
    owned_bitmap flame = new_bitmap(16, 24, 0, pixel_format_8_bit), ground = new_bitmap(16, 16, 0, pixel_format_8_bit);
    for (int32_t i = 0; i < 16 * 24; ++i)
        flame.pixels[i] = std::abs(i % 16 - 8) * 3 < i / 16; // a triangle
    for (int32_t i = 0; i < 16 * 16; ++i)
        ground.pixels[i] = i * 7 % 16 < 8; // half of it holes
    const std::vector<int16_t> flames(
        8, add_bitmap_instance(pictures, add_collection_bitmap(pictures, "flame", run_length_encode_bitmap(flame)), 8, 20));
    add_collection_sequence(pictures, "flame", header, flames);
    const std::vector<int16_t> rings(
        8, add_bitmap_instance(pictures, add_collection_bitmap(pictures, "ring", std::move(ground)), 8, 8));
    add_collection_sequence(pictures, "ring", header, rings);
    make_collection_tag("flam"_tag, pictures);
    make_definition_tag(collection_reference_definitions, "flam"_tag, {.collection_tag = "flam"_tag, .permutation_count = 1});

    local_physics_definition physics{};
    physics.linear.velocity_range = {20 * fixed_one, 20 * fixed_one, 20 * fixed_one};
    byte_swap_local_physics_parameters(physics);
    make_definition_tag(local_physics_definitions, "rise"_tag, physics);
    local_projectile_group_definition cloud = get_default_local_projectile_group_definition();
    cloud.flags = projectiles_end_after_animation | projectiles_ignore_ground;
    cloud.collection_reference_tag = "flam"_tag;
    cloud.flight_sequence = 0;
    cloud.physics_tag = "rise"_tag;
    cloud.target_number = {5, 0};
    make_definition_tag(local_projectile_group_definitions, "fire"_tag, cloud);
    cloud.target_number = {3, 0};
    make_definition_tag(local_projectile_group_definitions, "ffms"_tag, cloud);
    cloud.target_number = {500, 0};
    make_definition_tag(local_projectile_group_definitions, "spar"_tag, cloud);

    mesh_effect_definition wave = get_default_mesh_effect_definition();
    wave.flags = mesh_effect_has_shockwave;
    wave.thickness = 260; // as wide as an explosion's in the starter game
    wave.collection_reference_tag = "flam"_tag;
    wave.sequence = 1;
    make_definition_tag(mesh_effect_definitions, "wave"_tag, wave);
}

void start_modules()
{
    static temporary_folder folder;
    platform::set_game_folder(folder.path.c_str());
    initialize_error_manager("bench");
    initialize_tag_files();
    open_tag_files();
    initialize_world_math();
    allocate_game_data();
    initialize_definitions();
    initialize_shapes();
    initialize_collection_references();
    initialize_objects();
    initialize_damage();
    initialize_local_projectiles();
    initialize_mesh_effects();
    initialize_fire();
    allocate_render_memory_pool();
    write_tags();
}

void start_map()
{
    static const bool is_started = (start_modules(), true);
    (void)is_started;
    initialize_shapes_for_new_map();
    initialize_collection_references_for_new_map();
    initialize_objects_for_new_map();
    initialize_damage_for_new_map();
    initialize_local_projectiles_for_new_map();
    initialize_mesh_effects_for_new_map();
    mesh_file mesh;
    build_new_mesh(mesh, "map "_tag, no_tag, map_cells / 32, map_cells / 32);
    mesh.header.flags |= map_can_catch_fire;
    for (mesh_cell &cell : mesh.cells)
        set_cell_terrain_type(cell, terrain_grass);
    set_loaded_mesh(std::move(mesh));
    initialize_fire_for_new_map();
    const int16_t sparks = load_local_projectile_group_definition("spar"_tag);
    new_local_projectile_group({.definition = sparks, .center = {middle, middle, 0}});
}

void end_map()
{
    dispose_fire();
    dispose_mesh_effects();
    dispose_local_projectiles();
    dispose_damage();
    dispose_objects();
    dispose_collection_references();
    dispose_shapes();
}

void light_fires()
{
    for (int16_t y = 0; fire_cells.active_count < 128 && y < map_cells; ++y)
        for (int16_t x = 0; x < 16; ++x)
            try_ignite_cell(NONE, NONE, 0, static_cast<int16_t>(56 + x), static_cast<int16_t>((y + 56) % map_cells));
}

void start_waves()
{
    const int16_t wave = load_mesh_effect_definition("wave"_tag);
    while (new_mesh_effect({wave, {middle + mesh_effects.active_count * 300, middle}}) != NONE) {
    }
}

void tick_of_fires_and_waves(benchmark::State &state)
{
    start_map();
    int32_t ticks = 0;
    for (auto _ : state) {
        if (ticks++ % 300 == 0) { // before they burn out
            state.PauseTiming();
            end_map();
            start_map();
            light_fires();
            state.ResumeTiming();
        }
        if (mesh_effects.active_count == 0)
            start_waves();
        update_mesh_effects();
        update_fire();
        update_mirror_groups();
        ++game_data->game_time;
    }
    end_map();
}
BENCHMARK(tick_of_fires_and_waves)->Unit(benchmark::kMicrosecond);

// All that a frame does for them.
void draw_fires_and_waves(benchmark::State &state, bool fills_pixels)
{
    start_map();
    light_fires();
    start_waves();
    for (int tick = 0; tick < 12; ++tick) { // half-way, the rings are large and can still be seen
        update_mesh_effects();
        update_mirror_groups();
    }
    view_data view;
    view.width = 1024, view.height = 768, view.center_x = 512, view.center_y = 300;
    view.horizontal_focal_length = view.vertical_focal_length = 1000;
    view.camera = {middle, middle + 6000, 4096};
    view.yaw = 49152;
    view.pitch = 60000;
    build_rotation_matrix(view.matrix, view.yaw, view.pitch);
    view.ticks_advanced = 1;
    view.buckets = &get_depth_buckets();
    shadow_splats shadows, lights;
    view.shadows = &shadows;
    view.lights = &lights;
    std::vector<cell_span> spans(64, cell_span{32, 96});
    const visible_cell_rows rows = {32, 32, 32, 96, 32, spans.data(), nullptr};
    owned_bitmap frame = new_bitmap(view.width, view.height, 0, pixel_format_565);
    view.destination = &frame;
    render_list list;
    for (auto _ : state) {
        reset_render_memory();
        clear_depth_buckets(*view.buckets);
        list.clear();
        render_mesh_effects(view, rows);
        render_local_projectiles(view, rows);
        render_mirror_groups(view, rows);
        merge_depth_buckets(list, *view.buckets);
        if (fills_pixels) {
            cull_render_items(view, list);
            draw_frame(view, list);
        }
    }
    state.counters["items"] = static_cast<double>(list.size());
    end_map();
}
void collecting_fires_and_waves(benchmark::State &state) { draw_fires_and_waves(state, false); }
void drawing_fires_and_waves(benchmark::State &state) { draw_fires_and_waves(state, true); }
void drawing_fires_without_wide_pixels(benchmark::State &state)
{
    allow_wide_pixels(false);
    draw_fires_and_waves(state, true);
    allow_wide_pixels(true);
}
BENCHMARK(collecting_fires_and_waves)->Unit(benchmark::kMicrosecond);
BENCHMARK(drawing_fires_and_waves)->Unit(benchmark::kMicrosecond);
BENCHMARK(drawing_fires_without_wide_pixels)->Unit(benchmark::kMicrosecond);

} // namespace
