#include "tests/simulation/effects/effect_map.h"

#include "render/effects/effect_rendering.h"
#include "simulation/combat/projectiles.h"

using namespace vask;

namespace {

struct effects : effect_map {
    effects() { add_house("hous"_tag, 3); }

    static int16_t add_wave(tag code, mesh_effect_definition wave)
    {
        wave.collection_reference_tag = "post"_tag;
        wave.sequence = 0;
        make_definition_tag(mesh_effect_definitions, code, wave);
        return load_mesh_effect_definition(code);
    }
    static int16_t add_lightning(tag code, lightning_definition bolt)
    {
        bolt.collection_reference_tag = "post"_tag;
        bolt.fork_sequence = bolt.main_sequence = bolt.stain_sequence = 0;
        make_definition_tag(lightning_definitions, code, bolt);
        return load_lightning_definition(code);
    }
    static void add_weather(tag code, particle_system_definition weather)
    {
        weather.collection_reference_tag = "post"_tag;
        weather.sequence = 0;
        make_definition_tag(particle_system_definitions, code, weather);
    }
};

} // namespace

TEST_F(effects, a_wave_passes_and_leaves_the_ground_as_it_was)
{
    ASSERT_TRUE(start_map());
    const int16_t stone = add_body({34 * 512 + 100, 32 * 512 + 100, 0});
    get_mesh_cell(30, 30)->model = 0;
    for (const int16_t velocity : {102, 300}) {
        mesh_effect_definition wave = get_default_mesh_effect_definition();
        wave.dissipation = 400;
        wave.velocity = velocity;
        const int16_t definition = add_wave("wav "_tag + static_cast<tag>(velocity), wave);
        ASSERT_NE(new_mesh_effect({definition, {middle.x, middle.y}}), NONE);
        int32_t highest = 0, highest_stone = 0;
        while (mesh_effects.active_count) {
            update_mesh_effects();
            highest = std::max<int32_t>(highest, get_mesh_cell(33, 32)->height);
            highest_stone = std::max(highest_stone, objects[stone].location.z);
            for (const auto &[x, y] : {std::pair{30, 30}, {31, 30}, {30, 31}, {31, 31}})
                ASSERT_EQ(get_mesh_cell(x, y)->height, 0) << "beside a model";
        }
        EXPECT_GT(highest, 100);
        EXPECT_GT(highest_stone, 50);
        for (int32_t i = 0; i < 64 * 64; ++i)
            ASSERT_EQ(loaded_mesh.cells[i].height, 0) << i;
        EXPECT_EQ(objects[stone].location.z, 0);
    }
}

TEST_F(effects, a_wave_that_only_shakes_the_camera_needs_no_velocity)
{
    ASSERT_TRUE(start_map());
    mesh_effect_definition tremor = get_default_mesh_effect_definition();
    tremor.cutoff_radius = tremor.velocity = 0;
    EXPECT_NE(new_mesh_effect({add_wave("trem"_tag, tremor), {middle.x, middle.y}}), NONE);
    update_mesh_effects();
    EXPECT_EQ(mesh_effects.active_count, 0);
}

TEST_F(effects, lightning_follows_its_target_and_fades_with_it)
{
    ASSERT_TRUE(start_map());
    const int16_t definition = add_lightning("bolt"_tag, get_default_lightning_definition()), target = add_body(middle);
    new_lightning_request request = {
        .definition = definition, .target_object = target, .origin = {middle.x - 2000, middle.y, 0}};
    const int16_t index = new_lightning(request);
    ASSERT_NE(index, NONE);
    const lightning_bolt &bolt = lightning_bolts[index];
    for (int32_t tick = 0; tick < 5; ++tick)
        update_lightning();
    EXPECT_NEAR(distance3d(bolt.origin, bolt.head), 400, 150);
    objects[target].location.y += 600;
    update_lightning();
    EXPECT_EQ(bolt.end.y, middle.y + 600);
    for (int32_t tick = 0; tick < 40 && bolt.state == lightning_grows; ++tick)
        update_lightning();
    EXPECT_EQ(bolt.state, lightning_shocks);
    EXPECT_NEAR(bolt.head.y, middle.y + 600, 102);

    for (int32_t tick = 0; tick < 30; ++tick)
        update_lightning();
    delete_object(target);
    for (int32_t tick = 0; tick < 60; ++tick)
        update_lightning();
    EXPECT_EQ(get_lightning_state(index), lightning_fades);
    EXPECT_EQ(lightning_bolts.active_count, 1);
    update_lightning();
    EXPECT_EQ(lightning_bolts.active_count, 0) << "30 of its 90 ticks of fading were spent shocking";
}

TEST_F(effects, lightning_bends_by_the_games_dice_and_strikes_every_128_units)
{
    ASSERT_TRUE(start_map());
    const struct {
        tag code;
        int16_t velocity;
        int32_t least_stains, most_stains;
    } cases[] = {{"slow"_tag, 40, 0, 0}, {"fast"_tag, 1000, 28, 40}};
    for (const auto &it : cases) {
        lightning_definition definition = get_default_lightning_definition();
        definition.flags = lightning_scars_ground;
        definition.velocity = it.velocity;
        const new_lightning_request request = {
            .definition = add_lightning(it.code, definition), .origin = {10000, 10000, 0}, .end = {14000, 10000, 0}};
        random_stream dice = game_random_stream;
        auto roll = [&](int32_t range) { return dice.draw() * range >> 16; };
        const lightning_bolt &bolt = lightning_bolts[new_lightning(request)];
        for (const auto &[point, x] : {std::pair{bolt.first_control, 10000}, {bolt.second_control, 12000}}) {
            EXPECT_EQ(point.x, x + roll(2000));
            EXPECT_EQ(point.y, 9000 + roll(2000));
            EXPECT_EQ(point.z, roll(1000));
        }
        while (lightning_bolts.active_count)
            update_lightning();
        int32_t stains = 0; // each takes one draw
        for (; dice.seed != get_game_random_seed() && stains < 1000; ++stains)
            dice.draw();
        EXPECT_GE(stains, it.least_stains);
        EXPECT_LE(stains, it.most_stains);
    }
}

TEST_F(effects, lightning_strikes_128_units_along_a_piece_of_250)
{
    ASSERT_TRUE(start_map());
    add_scenery_definition("post"_tag, 0);
    const int16_t post = new_scenery_object(load_definition(scenery_definitions, "post"_tag), {{middle.x + 128, middle.y, 0}});
    lightning_definition definition = get_default_lightning_definition();
    definition.flags = lightning_moves_objects;
    definition.velocity = 250;
    definition.damage = {damage_explosion, damage_is_instantaneous, 10, 0, 20, 0, 0, 0};
    new_lightning(
        {.definition = add_lightning("bolt"_tag, definition), .origin = middle, .end = {middle.x + 250, middle.y, 0}});
    update_lightning();
    update_lightning();
    EXPECT_EQ(objects[post].vitality, 256 - 10);
}

TEST_F(effects, two_posts_that_fall_at_once_change_their_building_one_step)
{
    ASSERT_TRUE(start_map());
    load_model_definition("hous"_tag);
    const int16_t house =
        new_model({.definition = 0, .location = middle, .facing = upright_facing, .elevation = upright_elevation});
    add_scenery_definition("post"_tag, scenery_adjusts_model_permutation);
    const int16_t post = load_definition(scenery_definitions, "post"_tag);
    scenery_definitions.get_for_change(post)->model_permutation_delta = 1;
    for (int32_t i = 0; i < 2; ++i) {
        damage_context context;
        context.amount = 5000;
        damage_scenery({.type = damage_explosion}, context, new_scenery_object(post, {{middle.x + 100, middle.y + 100, 0}}));
    }
    for (int32_t tick = 0; tick < 300; ++tick)
        update_model_effects();
    EXPECT_EQ(models[house].permutation, 1);
}

TEST_F(effects, a_barrel_bursts_once_although_it_stands_in_its_own_blast)
{
    initialize_projectiles();
    initialize_projectiles_for_new_map();
    add_scenery_definition("barl"_tag, 0);
    projectile_definition blast = get_default_projectile_definition();
    blast.flags = projectile_detonates_immediately;
    blast.collection_tag = "post"_tag;
    blast.flight_sequence = 0;
    blast.object_tag = "barl"_tag;
    blast.damage = {damage_explosion, damage_is_instantaneous, 10, 0, 2000, 0, 0, 0};
    make_definition_tag(projectile_definitions, "blst"_tag, blast);
    projectile_group_definition burst = get_default_projectile_group_definition();
    burst.element_count = 1;
    burst.elements[0] = get_default_projectile_group_element();
    burst.elements[0].projectile_tag = "blst"_tag;
    burst.elements[0].count = {1, 0};
    make_definition_tag(projectile_group_definitions, "brst"_tag, burst);
    ASSERT_TRUE(start_map());
    const int16_t definition = load_definition(scenery_definitions, "barl"_tag);
    scenery_definitions.get_for_change(definition)->destroyed_group = load_projectile_group_definition("brst"_tag);
    const int16_t barrel = new_scenery_object(definition, {middle}), witness = new_scenery_object(definition, {middle});

    damage_context context;
    context.amount = 5000;
    damage_scenery({.type = damage_explosion}, context, barrel);
    EXPECT_EQ(objects.get(barrel), nullptr);
    EXPECT_EQ(objects.active_count, 1);
    EXPECT_NEAR(objects[witness].vitality, 256 - 10, 1);
    dispose_projectiles();
}

TEST_F(effects, bubbles_rise_from_the_water_in_sight_in_rounds)
{
    local_projectile_group_definition bubbles = make_cloud(group_has_finite_duration, 5); // it would end a burst
    bubbles.duration = {20, 0};
    make_definition_tag(local_projectile_group_definitions, "bubl"_tag, bubbles);
    media_definition swamp = get_default_media_definition();
    swamp.collection_reference_tag = "post"_tag;
    swamp.effect_tag = "bubl"_tag;
    swamp.effect_density = 65535;
    swamp.effects_per_cell = 3;
    make_definition_tag(media_definitions, "swmp"_tag, swamp);
    mesh.header.media_tag = "swmp"_tag;
    ASSERT_TRUE(start_map());
    initialize_media_surface_effects(get_mesh_header()->media);
    get_mesh_cell(10, 10)->flags |= cell_has_media_mask;
    get_mesh_cell(11, 10)->flags |= cell_first_triangle_has_media;
    get_mesh_cell(12, 10)->flags |= cell_has_media_mask;
    cell_span seen = {0, 12};
    const visible_cell_rows rows = {.first_row = 10, .end_row = 11, .spans = &seen};
    const int32_t at_start = local_projectiles.active_count;
    for (const auto &[ticks, added] : {std::pair<int16_t, int>{0, 3}, {30, 3}, {1, 6}}) {
        update_media_surface_effects(ticks, rows);
        EXPECT_EQ(local_projectiles.active_count - at_start, added) << ticks;
        for (int32_t tick = 0; tick < ticks; ++tick)
            advance_local_projectile_groups(1);
    }
}

TEST_F(effects, weather_changes_smoothly_and_thins_out_toward_the_edges)
{
    particle_system_definition rain = get_default_particle_system_definition();
    rain.states[0] = {{30, 0}, {0, 0}, {100, 0}};
    rain.states[1] = {{50, 0}, {60000, 0}, {10, 0}};
    rain.density_at_low_x = 0;
    rain.density_at_high_x = rain.density_at_low_y = rain.density_at_high_y = 256;
    add_weather("rain"_tag, rain);
    ASSERT_TRUE(start_map());
    ASSERT_TRUE(initialize_particle_systems_for_new_map("rain"_tag));
    const world_point3d east = {63 * 512, 1000, 0}, west = {100, 1000, 0};
    std::vector<int32_t> densities;
    for (int32_t tick = 0; tick < 200; ++tick) {
        densities.push_back(get_particle_density(east));
        EXPECT_EQ(get_precipitation_chance(west), 0);
        update_particle_system_state();
    }
    EXPECT_EQ(densities[30], 0);
    EXPECT_NEAR(densities[80], 30000, 1500) << "half way";
    EXPECT_NEAR(densities[131], 59062, 300);
    EXPECT_TRUE(std::is_sorted(densities.begin() + 30, densities.begin() + 131));
    EXPECT_EQ(densities[159], densities[131]) << "it rains for as long as the dry state says";
    EXPECT_EQ(densities[172], 0) << "and the change back takes 10";
}

TEST_F(effects, a_building_changes_and_changes_back_in_as_long_a_time)
{
    ASSERT_TRUE(start_map());
    load_model_definition("hous"_tag);
    const int16_t house =
        new_model({.definition = 0, .location = {5120, 5120, 0}, .facing = upright_facing, .elevation = upright_elevation});
    model_effect_parameters change;
    change.flags = model_effect_fades_out | model_effect_scales;
    change.duration = 100;
    change.final_permutation = 2;
    change.final_scale = 1024;
    change.yaw_step = 10;
    ASSERT_TRUE(new_model_effect(house, NONE, change));
    auto run = [](int32_t ticks) {
        for (int32_t tick = 0; tick < ticks; ++tick)
            update_model_effects();
    };
    run(30);
    const model &it = models[house];
    EXPECT_NEAR(it.transparency, 19660, 2);
    EXPECT_EQ(it.scale[0], 512 + 153);
    EXPECT_EQ(it.facing, upright_facing + 300);

    model_effect_parameters back;
    back.flags = model_effect_retargets;
    back.final_permutation = 0;
    EXPECT_TRUE(new_model_effect(house, NONE, back));
    run(29);
    EXPECT_NE(find_model_effect(house), NONE);
    run(1);
    EXPECT_EQ(find_model_effect(house), NONE);
    EXPECT_EQ(it.permutation, 0);
    EXPECT_EQ(it.target_permutation, 0);

    change.flags = model_effect_deletes_model;
    new_model_effect(house, NONE, change);
    new_model_effect(house, NONE, change);
    run(101);
    EXPECT_EQ(models.active_count, 0);
    EXPECT_EQ(model_effects.active_count, 0);
}

// A script waits for it, and an animation replaces its model with every frame.
TEST_F(effects, a_change_reports_its_end_even_when_its_building_is_gone)
{
    ASSERT_TRUE(start_map());
    const model_placement place = {.definition = load_model_definition("hous"_tag), .location = middle};
    const int16_t house = new_model(place), action = new_map_action(NONE);
    ASSERT_TRUE(new_model_effect(house, map_actions[action].identifier, {.flags = model_effect_deletes_model, .duration = 10}));
    delete_model(house);
    ASSERT_EQ(new_model(place), house);
    for (int32_t tick = 0; tick < 10; ++tick) {
        EXPECT_FALSE(map_actions[action].flags & map_action_has_succeeded);
        update_model_effects();
    }
    EXPECT_TRUE(map_actions[action].flags & map_action_has_succeeded);
    EXPECT_EQ(model_effects.active_count, 0);
    EXPECT_EQ(models.active_count, 1) << "the one that took its place is left alone";
}

// What strangers put into their tags: nothing, ones, and noise.
TEST_F(effects, broken_definitions_do_no_harm)
{
    ASSERT_TRUE(start_map());
    random_stream noise;
    auto fill = [&](auto &record, int kind) {
        auto *bytes = reinterpret_cast<uint8_t *>(&record);
        for (size_t i = 0; i < sizeof(record); ++i)
            bytes[i] = kind == 0 ? uint8_t{0} : kind == 1 ? uint8_t{255} : static_cast<uint8_t>(noise.draw() >> 8);
    };
    for (int kind = 0; kind < 24; ++kind) {
        const tag code = "bad "_tag + static_cast<tag>(kind);
        local_physics_definition physics;
        fill(physics, kind);
        physics.kind = static_cast<int16_t>(kind % 6);
        add_physics(code, physics);
        local_projectile_group_definition cloud;
        fill(cloud, kind);
        cloud.collection_reference_tag = "post"_tag;
        cloud.flight_sequence = kind % 4 == 3 ? NONE : 0;
        cloud.physics_tag = code;
        new_local_projectile_group({.definition = add_cloud(code, cloud), .center = middle});

        mesh_effect_definition wave;
        fill(wave, kind);
        new_mesh_effect({add_wave(code, wave), {middle.x, middle.y}});
        if (kind < 4) {
            lightning_definition bolt;
            fill(bolt, kind);
            new_lightning({.definition = add_lightning(code, bolt), .origin = middle, .end = {100, 100, 50}});
        }
        particle_system_definition weather;
        fill(weather, kind);
        weather.ambient_sound_tag = weather.splash_tag = no_tag;
        add_weather(code, weather);
        dispose_particle_systems();
        initialize_particle_systems_for_new_map(code);
        for (int32_t tick = 0; tick < 40; ++tick) {
            update_lightning();
            update_mesh_effects();
            update_particle_system_state();
            update_particles(3);
            get_particle_density(middle);
            advance_local_projectile_groups(3);
        }
    }
    lightning_definition still = get_default_lightning_definition();
    still.velocity = 0;
    dispose_lightning();
    initialize_lightning_for_new_map();
    EXPECT_EQ(new_lightning({.definition = add_lightning("stil"_tag, still), .origin = middle, .end = {}}), NONE);
    mesh_effect_definition standing = get_default_mesh_effect_definition();
    standing.velocity = 0;
    EXPECT_EQ(new_mesh_effect({add_wave("stan"_tag, standing), {middle.x, middle.y}}), NONE);
}
