#include "tests/support/battle_effects.h"

#include "render/observer.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/fire.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/match/world_checksum.h"
#include "simulation/world/wind.h"

using namespace vask;

namespace {

struct burning_battle : battlefield {
    static constexpr int32_t middle = 64 * 512;

    burning_battle()
    {
        if (find_tag("lpgr"_tag, "fire"_tag) != no_tag_identifier)
            return;
        local_projectile_group_definition cloud = make_cloud(projectiles_end_after_animation | projectiles_are_reflected);
        cloud.target_number = {4, 3};
        for (tag code : {"fire"_tag, "ffms"_tag, "drop"_tag})
            make_definition_tag(local_projectile_group_definitions, code, cloud);
        make_definition_tag(mesh_effect_definitions, "wave"_tag, make_wave());
        lightning_definition bolt = make_bolt(lightning_moves_objects | lightning_scars_ground);
        bolt.damage = {damage_explosive_electricity, damage_is_instantaneous, 20, 20, 300, 0, 0, 20};
        make_definition_tag(lightning_definitions, "bolt"_tag, bolt);

        particle_system_definition rain = get_default_particle_system_definition();
        rain.collection_reference_tag = "sold"_tag;
        rain.sequence = 0;
        rain.splash_tag = "drop"_tag;
        rain.velocity = {0, 0, -80 * fixed_one};
        rain.states[0].duration = rain.states[1].duration = {30, 30};
        rain.states[0].transition = rain.states[1].transition = {40, 60};
        make_definition_tag(particle_system_definitions, "rain"_tag, rain);
        make_definition_tag(wind_definitions, "wind"_tag, get_default_wind_definition());
    }

    static void let_it_burn(mesh_file &mesh)
    {
        mesh.header.flags |= map_can_catch_fire;
        mesh.header.particle_system_tag = "rain"_tag;
        mesh.header.wind_tag = "wind"_tag;
        for (int32_t y = 40; y < 90; ++y)
            for (int32_t x = 40; x < 90; ++x)
                set_cell_terrain_type(mesh.cells[static_cast<size_t>(y * mesh.columns() + x)], terrain_grass);
    }

    // At certain times, as weapons would start them.
    static void start_effects(int32_t time)
    {
        if (time % 120 == 30)
            for (int16_t i = 0; i < 6; ++i)
                try_ignite_cell(
                    NONE, NONE, 0, static_cast<int16_t>(58 + 2 * i + time / 120), static_cast<int16_t>(60 + time / 60));
        if (time % 60 == 0) {
            new_mesh_effect({load_mesh_effect_definition("wave"_tag), {middle + 4 * time, middle}});
            new_lightning({.definition = load_lightning_definition("bolt"_tag),
                .origin = {middle - 2000, middle, 300},
                .end = {middle + 1500, middle + 3 * time, 100}});
        }
    }

    // The state at every 6th tick.
    static std::vector<uint32_t> fight(int32_t ticks_per_frame, bool draws)
    {
        std::vector<placed_soldier> soldiers;
        for (int32_t i = 0; i < 6; ++i) {
            soldiers.push_back({bowman, 0, 58, 60 + i});
            soldiers.push_back({swordsman, 1, 68, 60 + i, 32768});
        }
        start_battle(soldiers, 77, let_it_burn);
        set_observer_location({middle, middle + 6000, 49152});
        set_drawing_enabled(draws);
        set_catch_up_limit(6);
        run_game_frame(static_cast<int16_t>(ticks_per_frame), false);
        while (game_data->game_time < 12) // from here on frames end at the times that are looked at
            run_game_frame(static_cast<int16_t>(std::min(ticks_per_frame, 12 - game_data->game_time)), false);
        std::vector<uint32_t> states;
        bool has_burnt = false;
        while (game_data->game_time < 600) {
            if (game_data->game_time % 6 == 0) {
                states.push_back(get_game_random_seed());
                states.push_back(checksum_world());
                start_effects(game_data->game_time);
            }
            has_burnt |= fire_cells.active_count > 3;
            run_game_frame(static_cast<int16_t>(ticks_per_frame), false);
        }
        set_catch_up_limit(NONE);
        EXPECT_TRUE(has_burnt);
        return states;
    }
};

} // namespace

TEST_F(burning_battle, is_the_same_however_it_is_drawn)
{
    const std::vector<uint32_t> unseen = fight(1, false);
    EXPECT_EQ(fight(1, true), unseen);
    EXPECT_EQ(fight(6, true), unseen);
}

TEST_F(burning_battle, fire_hurts_who_stands_in_it_and_drives_back_who_stands_beside_it)
{
    start_battle({{swordsman, 0, 60, 60}, {swordsman, 0, 61, 60}, {swordsman, 0, 60, 58}, {swordsman, 0, 59, 60},
                     {swordsman, 1, 110, 110}},
        1, let_it_burn);
    const world_point2d goal{59 * world_one, 40 * world_one};
    set_monster_movement(3, 1, &goal, 0, 0);
    const int16_t vitality = get_body(monsters[0]).vitality;
    try_ignite_cell(NONE, NONE, 0, 60, 60);
    while (game_data->game_time < 16)
        run_game_frame(1, false);
    EXPECT_LT(get_body(monsters[0]).vitality, vitality);
    EXPECT_GT(where_is(1).x, 61 * 512 + 256);
    EXPECT_EQ(where_is(2).y, 58 * 512 + 256);
    EXPECT_EQ(get_body(monsters[2]).vitality, vitality);
    EXPECT_EQ(monsters[3].waypoints[0].y, goal.y) << "he was about to set out";
}

TEST_F(burning_battle, nobody_burns_to_death_who_can_get_away)
{
    enum { stands, guards, marches, patrols };
    start_battle({{swordsman, 0, 46, 46}, {swordsman, 0, 46, 66}, {swordsman, 0, 60, 46}, {swordsman, 0, 60, 66},
                     {swordsman, 1, 110, 110}},
        1, let_it_burn);
    get_monster_definition(monsters[0].definition)->turning_speed = 2000;
    const int16_t guard = guards, marcher = marches, patrol = patrols;
    const world_point2d goal{84 * world_one, 46 * world_one + 256}, end{72 * world_one + 256, 66 * world_one + 256};
    issue_monster_order(issued_by_player, {0, order_stand_ground}, 1, &guard);
    issue_movement_command(issued_by_player, {}, 1, &marcher, 1, &goal);
    issue_movement_command(issued_by_player, {movement_loops | movement_comes_back}, 1, &patrol, 1, &end);
    run_to(60);
    for (const auto &[x, y] : {std::pair<int16_t, int16_t>{46, 46}, {46, 66}, {72, 66}})
        try_ignite_cell(NONE, NONE, 0, x, y);
    for (int16_t y = 40; y < 53; ++y)
        try_ignite_cell(NONE, NONE, 0, 72, y);
    run_to(2500);
    for (int16_t unit : {stands, guards, marches, patrols})
        ASSERT_TRUE(monsters.get(unit)) << unit;
    EXPECT_TRUE(monsters[guards].flags & monster_never_moves);
    EXPECT_NEAR(where_is(marches).x, goal.x, world_one);
    EXPECT_EQ(monsters[patrols].waypoint_count, 2);
}

TEST_F(burning_battle, who_waits_for_a_fire_to_burn_out_defends_himself)
{
    start_battle({{swordsman, 0, 60, 60}, {swordsman, 1, 52, 60}}, 1, let_it_burn);
    get_monster_definition(monsters[0].definition)->turning_speed = 2000;
    const int16_t marcher = 0;
    const world_point2d goal{84 * world_one, 60 * world_one};
    issue_movement_command(issued_by_player, {}, 1, &marcher, 1, &goal);
    run_to(10);
    for (int16_t y = 40; y < 90; ++y)
        try_ignite_cell(NONE, NONE, 0, 66, y);
    while (game_data->game_time < 600 && !get_target(monsters[marcher]))
        run_to(game_data->game_time + 5);
    EXPECT_TRUE(get_target(monsters[marcher]));
}

TEST_F(burning_battle, ends_with_its_fires)
{
    const std::vector<placed_soldier> soldiers = {{swordsman, 0, 46, 46}, {swordsman, 1, 84, 84}};
    start_battle(soldiers, 1, let_it_burn);
    try_ignite_cell(NONE, NONE, 0, 60, 60);
    ASSERT_EQ(fire_cells.active_count, 1);
    start_battle(soldiers); // where nothing can burn
    EXPECT_EQ(fire_cells.active_count, 0);
}

TEST_F(burning_battle, burning_projectiles_go_out_only_where_it_rains)
{
    projectile_definition torch = get_default_projectile_definition();
    torch.flags = projectile_is_on_fire;
    torch.object_tag = "torc"_tag;
    object_definition weightless = get_default_object_definition();
    weightless.gravity = 0;
    make_definition_tag(object_definitions, "torc"_tag, weightless);
    make_definition_tag(projectile_definitions, "torc"_tag, torch);
    start_battle({{swordsman, 0, 10, 10}, {swordsman, 1, 110, 110}}, 1, let_it_burn);

    auto launch = [](uint16_t rain) {
        set_particle_number_multiplier(rain);
        return new_projectile({.definition = load_projectile_definition("torc"_tag), .origin = {middle, middle, 2000}});
    };
    const int16_t dry = launch(0), wet = launch(65535);
    ASSERT_EQ(projectiles.active_count, 2);
    while (game_data->game_time < 40)
        run_game_frame(1, false);
    EXPECT_NE(projectiles.get(dry), nullptr);
    EXPECT_EQ(projectiles.get(wet), nullptr);
}

TEST_F(burning_battle, draws_effects_whose_sizes_and_times_are_zero)
{
    start_battle({{swordsman, 0, 60, 60}, {swordsman, 1, 110, 110}}, 1, let_it_burn);
    set_observer_location({middle, middle + 6000, 49152});
    set_drawing_enabled(true);

    mesh_effect_definition wave = *mesh_effect_definitions.get(load_mesh_effect_definition("wave"_tag));
    wave.point_count = 0;
    make_definition_tag(mesh_effect_definitions, "zero"_tag, wave);
    EXPECT_NE(new_mesh_effect({load_mesh_effect_definition("zero"_tag), {middle, middle}}), NONE);
    EXPECT_NE(
        new_lightning(
            {.definition = load_lightning_definition("bolt"_tag), .origin = {middle, middle, 0}, .end = {middle, middle, 0}}),
        NONE);
    for (int16_t transfer : {transfer_normal, transfer_fades_in_over_time, transfer_fades_out_over_time}) {
        local_projectile_group_definition cloud =
            *local_projectile_group_definitions.get(load_local_projectile_group_definition("drop"_tag));
        cloud.transfer = transfer;
        cloud.expiration = cloud.radius = {0, 0};
        cloud.scale = cloud.animation_rate = {0, 0};
        const tag code = "zer0"_tag + static_cast<tag>(transfer);
        make_definition_tag(local_projectile_group_definitions, code, cloud);
        EXPECT_NE(new_local_projectile_group(
                      {.definition = load_local_projectile_group_definition(code), .center = {middle, middle, 100}}),
            NONE);
    }
    for (int32_t frame = 0; frame < 10; ++frame)
        run_game_frame(1, false);
}
