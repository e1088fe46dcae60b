#include "tests/simulation/combat/duel.h"

#include "simulation/combat/carried_objects.h"

using namespace vask;

namespace {

struct shots : duel {
    // Everything about a thing that flies is left to chance.
    static void make_random(projectile_definition &it)
    {
        it.inertia = {200, 50};
        it.random_initial_velocity = 9;
        it.lifespan = {100, 50};
        it.delay = {3, 20};
        it.animation_rate = {200, 90};
        it.flags |= projectile_can_animate_backwards | projectile_can_be_mirrored;
        object_definition &body = *object_definitions.get_for_change(it.object_definition);
        body.scale_range = body.vitality_range = 20;
    }
};

} // namespace

// Other machines and recordings rely on every draw.
TEST_F(shots, draw_chance_so_many_times)
{
    constexpr int32_t sequence = 1, speed = 1, miss = 1, recovery = 1, error = 3, astray = 3;
    constexpr int32_t promotion = 1, damage = 1, block = 1;
    constexpr int32_t prepared = sequence + recovery, launched = sequence + miss + recovery, flies = 15, looks = 3;
    struct {
        const char *name;
        soldier_kind kind;
        bool is_random;
        int32_t draws_to_prepare, draws_to_launch, draws_to_abort;
    } const cases[] = {
        {"sword", swordsman, false, prepared, launched + promotion + damage + block, launched + astray},
        {"bow", bowman, false, prepared, launched + looks, launched + astray + looks},
        {"unsteady bow", bowman, true, prepared + speed, launched + error + flies, launched + astray + error + flies},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.name);
        start_duel({it.kind, swordsman});
        move_to(1, centre + (it.kind == bowman ? 2000 : 600), centre + 256);
        set_target(0, 1);
        get_monster_attack(0, 0)->velocity_experience_delta = -1; // scatters only what has an error
        monsters[0].experience = 1;
        if (it.is_random) {
            get_monster_attack(0, 0)->initial_velocity_error = 9;
            get_monster_attack(0, 0)->initial_velocity_range = 9;
            make_random(weapon_of(0));
        }
        EXPECT_EQ(count_draws([] { EXPECT_TRUE(fire_monster_attack(0, 0, fire_prepare)); }), it.draws_to_prepare);
        EXPECT_EQ(monsters[0].action, action_turning_to_attack);
        EXPECT_EQ(count_draws([] { begin_monster_attack(0); }), sequence);
        EXPECT_EQ(count_draws([] { fire_monster_attack(0, 0, fire_launch); }), it.draws_to_launch);
        EXPECT_EQ(count_draws([] { fire_monster_attack(0, 0, fire_abort); }), 0); // it has fired already
        monsters[0].flags &= ~monster_attack_has_fired;
        EXPECT_EQ(count_draws([] { fire_monster_attack(0, 0, fire_abort); }), it.draws_to_abort);
    }
}

TEST_F(shots, draw_the_parts_of_a_projectile_in_order)
{
    start_duel();
    projectile_definition &arrow = weapon_of(0);
    make_random(arrow);
    random_stream stream{get_game_random_seed()};
    auto below = [&stream](int32_t range) { return range * stream.draw() >> 16; };
    const int32_t scale = 256 + below(20), inertia = 200 + below(50);
    const int32_t x = (100 * inertia >> 8) + below(19) - 9, y = below(19) - 9, z = below(19) - 9;
    const int32_t vitality = 512 + below(20), lifespan = 100 + below(50), delay = 3 + below(20);

    new_projectile_request request;
    request.definition = get_monster_attack(0, 0)->projectile;
    request.origin = {centre, centre, 300};
    request.velocity = {100, 0, 0};
    const projectile &it = projectiles[new_projectile(request)];
    const object &body = objects[it.object];
    EXPECT_EQ(body.scale, scale);
    EXPECT_EQ(body.velocity.i, x);
    EXPECT_EQ(body.velocity.j, y);
    EXPECT_EQ(body.velocity.k, z);
    EXPECT_EQ(body.vitality, vitality);
    EXPECT_EQ(it.lifespan_left, lifespan);
    EXPECT_EQ(it.delay_left, delay);
}

// The solved shot itself, without luck: one arrow, one wound.
TEST_F(shots, hit_in_every_direction_up_and_down_hill)
{
    static int32_t height;
    auto build_hill = [](mesh_file &mesh) { // the archer stands on its top, or in a hollow
        for (int32_t y = 52; y <= 76; ++y)
            for (int32_t x = 52; x <= 76; ++x)
                mesh.cells[y * mesh.columns() + x].height =
                    static_cast<int16_t>(height * (12 - std::max(std::abs(x - 64), std::abs(y - 64))) / 12);
    };
    for (const int32_t archer_height : {0, 1500, -1000}) {
        height = archer_height;
        for (int32_t turn = 0; turn < 8; ++turn) {
            SCOPED_TRACE(testing::Message() << "height " << height << ", direction " << turn);
            start_duel({bowman, swordsman}, build_hill);
            const angle direction = static_cast<angle>(turn * 8192);
            move_to(0, centre, centre);
            move_to(1, centre + (cosine_of(direction) * 3600 >> 14), centre + (sine_of(direction) * 3600 >> 14));
            monsters[1].flags |= monster_never_moves | monster_has_order;
            set_monster_target(0, 1, 0);
            const int32_t start = game_data->game_time;
            while (body_of(1).vitality == 512 && game_data->game_time < start + 200)
                run_passes(1);
            EXPECT_LT(body_of(1).vitality, 512);
            EXPECT_LT(game_data->game_time, start + 130);
        }
    }
}

TEST_F(shots, lead_a_walking_target)
{
    start_duel();
    move_to(0, centre, centre);
    move_to(1, centre + 2500, centre - 2500);
    const world_point2d goal{centre + 2500, centre + 6000};
    set_monster_movement(1, 1, &goal, 0, 0);
    monsters[1].flags |= monster_has_order;
    set_monster_target(0, 1, 0);
    const int32_t start = game_data->game_time;
    while (body_of(1).vitality == 512 && game_data->game_time < start + 200)
        run_passes(1);
    EXPECT_LT(body_of(1).vitality, 512);
    EXPECT_GT(where_is(1).y, centre - 2000);
}

TEST_F(shots, that_a_faded_bolt_left_behind_make_room_for_others)
{
    start_duel();
    new_projectile_request request;
    request.definition = get_monster_attack(0, 0)->projectile;
    request.origin = {centre, centre + 3000, 900};
    projectiles[new_projectile(request)].lightning = 3; // there is no such bolt
    for (int32_t i = 0; i < projectiles.maximum_count; ++i)
        ASSERT_NE(new_projectile(request), NONE) << i;
    EXPECT_EQ(new_projectile(request), NONE);
}

TEST_F(shots, need_a_solution_that_exists)
{
    start_duel();
    projectile_definition arrow = weapon_of(0);
    const int16_t body = arrow.object_definition;
    object_definition &flight = *object_definitions.get_for_change(body);
    const world_point3d origin{centre, centre, 0};
    struct {
        const char *name;
        int16_t gravity;
        int32_t speed;
        world_point3d target;
        bool is_solved, fixed_is_solved;
    } const cases[] = {
        {"in reach", -2, 120, {centre + 3000, centre, 0}, true, true},
        {"out of reach", -2, 30, {centre + 3000, centre, 0}, false, false},
        {"straight above", -2, 120, {centre, centre, 500}, true, false},
        {"straight below", -2, 120, {centre, centre, -500}, true, false},
        {"where it stands", -2, 120, origin, true, false},
        {"no speed", -2, 0, {centre + 3000, centre, 0}, false, false},
        {"no gravity", 0, 120, {centre + 3000, centre, 600}, true, false},
        {"no speed and no gravity", 0, 0, {centre + 3000, centre, 0}, true, false},
        {"a shell", -2, 2000, {centre + 30000, centre, 900}, true, true},
        {"heavy", -32768, 32767, {centre + 3000, centre, 900}, true, false},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.name);
        flight.gravity = it.gravity;
        int32_t time = 0, speed = it.speed;
        angle elevation = 0;
        world_point3d target = it.target;
        EXPECT_EQ(solve_ballistic_shot(arrow, origin, &target, it.speed, &time, &elevation, false), it.is_solved);
        solve_ballistic_shot(arrow, origin, &target, it.speed, &time, &elevation, true);
        EXPECT_EQ(solve_fixed_pitch_shot(arrow, origin, it.target, &speed, &time, 8192), it.fixed_is_solved);
    }

    arrow.inertia.lower = INT16_MAX;
    flight.gravity = -2;
    for (int32_t speed = 1000; speed <= INT16_MAX; speed += 1000) {
        world_point3d target{centre + 3000, centre, 0};
        int32_t time;
        angle elevation;
        EXPECT_TRUE(solve_ballistic_shot(arrow, origin, &target, speed, &time, &elevation, false)) << speed;
    }

    flight.gravity = 0;
    world_point3d far_below{origin.x + 20000, origin.y, origin.z - 40000};
    int32_t time;
    angle elevation;
    EXPECT_TRUE(solve_ballistic_shot(arrow, origin, &far_below, 1000, &time, &elevation, false));
    EXPECT_EQ(elevation, arctangent(distance2d(origin, far_below), -40000)) << "what doesn't fall is aimed as it is";
}

TEST_F(shots, under_a_ceiling_are_blocked_by_closed_cells_and_not_by_hills)
{
    start_duel();
    const world_point3d from{centre, centre + 256, 200}, to{centre + 3000, centre + 256, 200};
    get_mesh_cell(66, 64)->height = get_mesh_cell(66, 65)->height = 900;
    EXPECT_TRUE(terrain_blocks_shot(from, to, 0));
    const_cast<mesh_header *>(get_mesh_header())->flags |= map_has_ceiling;
    EXPECT_FALSE(terrain_blocks_shot(from, to, 0));
    set_cell_terrain_type(*get_mesh_cell(68, 64), terrain_flying_impassable);
    EXPECT_TRUE(terrain_blocks_shot(from, to, 0));
}

TEST_F(shots, use_up_what_they_throw)
{
    for (const uint16_t flags : {attack_uses_ammunition | attack_is_fixed_pitch, +attack_uses_carried_projectile}) {
        start_duel();
        move_to(1, centre + 3000, centre + 256);
        monsters[1].flags |= monster_never_moves | monster_has_order;
        get_monster_attack(0, 0)->flags |= flags;
        set_target(0, 1);
        EXPECT_FALSE(try_monster_attack(0));
        if (flags & attack_uses_ammunition) {
            monsters[0].ammunition = 1;
        } else {
            get_monster_definition(monsters[0].definition)->desired_projectile_volume = weapon_of(0).volume;
            ASSERT_TRUE(monster_pick_up_object(0, lay_down(get_monster_attack(0, 0)->projectile, centre, centre)));
        }
        ASSERT_TRUE(try_monster_attack(0));
        EXPECT_EQ(monsters[0].launch_speed < 120, (flags & attack_is_fixed_pitch) != 0) << "only as fast as it has to";
        run_to(game_data->game_time + 150);
        EXPECT_LT(body_of(1).vitality, 512);
        EXPECT_EQ(monsters[0].ammunition, 0);
        EXPECT_EQ(monsters[0].carried_object, NONE);
        EXPECT_EQ(choose_monster_attack(0, choose_for_planning), NONE);
    }
}

TEST_F(shots, are_as_rare_as_the_longest_recovery)
{
    start_duel();
    move_to(1, centre + 3000, centre + 256);
    get_monster_attack(0, 0)->recovery_time = INT16_MAX;
    set_target(0, 1);
    ASSERT_TRUE(try_monster_attack(0));
    run_to(game_data->game_time + 150);
    EXPECT_GT(monsters[0].action_timer, 32000);
}

TEST_F(shots, reach_no_farther_for_an_order_that_comes_meanwhile)
{
    make_definition_tag(lightning_definitions, "bolt"_tag, make_bolt());
    constexpr void (*orders[])() = {
        [] { set_monster_attack_target(0, 0, 2); },
        [] { set_monster_attack_location(0, get_body(monsters[2]).location, 0); },
    };
    for (const auto &order : orders) {
        start_duel({bowman, swordsman, swordsman});
        projectile_definition &bolt = weapon_of(0);
        bolt.flags |= projectile_is_lightning;
        bolt.lightning = load_lightning_definition("bolt"_tag);
        object_definitions.get_for_change(bolt.object_definition)->flags |= object_keeps_height;
        move_to(1, centre + 3000, centre);
        move_to(2, centre, centre + 20000);
        set_target(0, 1);
        ASSERT_TRUE(try_monster_attack(0));
        begin_monster_attack(0);
        order();
        fire_monster_attack(0, 0, fire_launch);
        ASSERT_EQ(lightning_bolts.active_count, 1);
        EXPECT_LT(distance3d(lightning_bolts[0].end, where_is(0)), 6000);
    }
}

// What is thrown high would else come down on those who stand beside him.
TEST_F(shots, fly_as_aimed_when_the_shooter_is_sent_away)
{
    start_duel();
    move_to(1, centre + 3000, centre);
    monsters[1].flags |= monster_never_moves | monster_has_order;
    get_monster_attack(0, 0)->flags |= attack_is_indirect;
    set_target(0, 1);
    ASSERT_TRUE(try_monster_attack(0));
    begin_monster_attack(0);
    const world_point2d away{centre, centre + 9000};
    set_monster_movement(0, 1, &away, 0, 0);
    fire_monster_attack(0, 0, fire_launch);
    run_to(game_data->game_time + 150);
    EXPECT_LT(body_of(1).vitality, 512);
}

TEST_F(shots, of_a_sword_are_parried_by_who_is_ready_for_them)
{
    for (const int16_t busy_for : {9, 10}) {
        start_duel({swordsman, swordsman});
        get_monster_definition(monsters[1].definition)->sequences[sequence_blocking] = 0;
        move_to(1, where_is(0).x + 600, where_is(0).y);
        set_target(0, 1);
        set_target(1, 0);
        set_monster_action(1, action_holding, 0);
        monsters[1].action_timer = busy_for;
        ASSERT_TRUE(try_monster_attack(0));
        begin_monster_attack(0);
        fire_monster_attack(0, 0, fire_launch);
        EXPECT_EQ(body_of(1).vitality == 512, busy_for < 10);
    }
}
