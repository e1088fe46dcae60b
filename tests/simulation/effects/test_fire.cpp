#include "tests/simulation/effects/effect_map.h"

using namespace vask;

namespace {

struct burning_map : effect_map {
    burning_map()
    {
        mesh.header.flags |= map_can_catch_fire;
        for (mesh_cell &cell : mesh.cells)
            set_cell_terrain_type(cell, terrain_grass);
    }

    void start()
    {
        ASSERT_TRUE(start_map());
        initialize_fire_for_new_map();
    }
    static void run(int32_t ticks)
    {
        for (int32_t tick = 0; tick < ticks; ++tick, ++game_data->game_time) {
            update_fire();
            update_mirror_groups();
        }
    }
    static void light(int16_t x, int16_t y) { try_ignite_cell(NONE, NONE, 0, x, y); }
};

} // namespace

TEST_F(burning_map, lights_what_can_burn)
{
    for (int32_t x = 0; x < 64; ++x)
        set_cell_terrain_type(mesh.cells[static_cast<size_t>(10 * 64 + x)], terrain_snow);
    start();
    get_mesh_cell(40, 40)->model = 0;
    for (int16_t i = 0; i < 60; ++i)
        light(i, 10);
    light(41, 41);
    light(-1, 70);
    EXPECT_EQ(fire_cells.active_count, 0) << "neither snow nor ground beside a model nor what lies off the map";
    light(20, 20);
    EXPECT_TRUE(fire_at_cell(20, 20));
}

TEST_F(burning_map, spreads_for_three_generations_and_burns_out_for_good)
{
    start();
    light(32, 32);
    int32_t farthest = 0, most = 0;
    for (int32_t tick = 0; tick < 3000 && fire_cells.active_count; ++tick) {
        run(1);
        most = std::max<int32_t>(most, fire_cells.active_count);
        for (int16_t i = 0; i < fire_cells.high_water_count; ++i)
            if (const fire_cell *it = fire_cells.get(i))
                farthest = std::max(farthest, std::abs(it->x - 32) + std::abs(it->y - 32));
    }
    EXPECT_GT(most, 1);
    EXPECT_LE(farthest, 3);
    EXPECT_EQ(fire_cells.active_count, 0);
    EXPECT_EQ(mirror_groups.active_count, 0);
    light(32, 32);
    EXPECT_FALSE(fire_at_cell(32, 32));
}

// The flames are only for the eye: whatever becomes of their pictures, the fires last as long.
TEST_F(burning_map, burns_alike_however_its_flames_are_drawn)
{
    auto burn = [&](int32_t ticks_per_frame, bool has_flames) {
        dispose_fire();
        dispose_local_projectiles();
        initialize_local_projectiles_for_new_map();
        if (has_flames && find_tag("lpgr"_tag, "fire"_tag) == no_tag_identifier) {
            local_projectile_group_definition flames =
                make_cloud(group_has_finite_duration | projectiles_end_after_animation, 3);
            flames.duration = {5, 0};
            add_cloud("fire"_tag, flames);
        }
        for (int32_t i = 0; i < 64 * 64; ++i)
            loaded_mesh.cells[i].flags &= static_cast<uint16_t>(~cell_is_burning);
        set_game_random_seed(7);
        game_data->game_time = 0;
        initialize_fire_for_new_map();
        std::vector<uint32_t> states;
        for (int16_t i = 0; i < 20; ++i)
            light(static_cast<int16_t>(10 + 2 * i), 30);
        for (int32_t tick = 0; tick < 2000; ++tick) {
            run(1);
            if (ticks_per_frame && tick % ticks_per_frame == 0)
                advance_local_projectile_groups(ticks_per_frame);
            states.push_back(get_game_random_seed());
            states.push_back(static_cast<uint32_t>(fire_cells.active_count));
        }
        EXPECT_EQ(fire_cells.active_count, 0);
        return states;
    };
    start();
    const std::vector<uint32_t> bare = burn(0, false);
    EXPECT_EQ(burn(0, true), bare);
    EXPECT_EQ(burn(1, true), bare);
    EXPECT_EQ(burn(6, true), bare);
}

TEST_F(burning_map, draws_the_games_dice_in_one_order)
{
    set_game_random_seed(3);
    random_stream dice = game_random_stream;
    auto skip = [&](int32_t draws) {
        while (draws--)
            dice.draw();
    };
    start();
    const int32_t countdown = 120 + (dice.draw() * 75 >> 15);
    light(32, 32);
    skip(1); // whether it catches fire
    EXPECT_EQ(mirror_groups[fire_cells[0].flames].hold_ticks, 90 + (dice.draw() * 15 >> 13));
    skip(2); // which flames, which smoke
    ASSERT_EQ(get_game_random_seed(), dice.seed);

    run(countdown - 1);
    EXPECT_EQ(fire_cells.active_count, 1);
    dice = game_random_stream;
    game_data->game_time = 1; // not the cell's turn to hurt
    run(1);
    skip(1 + 4); // the next countdown, then the offers to the neighbours
    for (const auto &[x, y] : {std::pair<int16_t, int16_t>{31, 32}, {33, 32}, {32, 31}, {32, 33}}) {
        const bool catches_fire = dice.draw() <= 32768;
        EXPECT_EQ(fire_at_cell(x, y), catches_fire) << x << ", " << y;
        skip(catches_fire ? 3 : 0);
    }
    EXPECT_EQ(get_game_random_seed(), dice.seed);
}
