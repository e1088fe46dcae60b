#include "tests/simulation/effects/effect_map.h"

using namespace vask;

namespace {

struct clouds : effect_map {
    clouds() { EXPECT_TRUE(start_map()); }

    static const local_projectile &first_of(int16_t group)
    {
        return local_projectiles[local_projectile_groups[group].first_projectile];
    }
    static int32_t distance_of(const local_projectile &it) { return distance3d({}, it.offset); }
    static void advance(int32_t ticks)
    {
        for (int32_t tick = 0; tick < ticks; ++tick)
            advance_local_projectile_groups(1);
    }
};

} // namespace

TEST_F(clouds, move_as_their_physics_say)
{
    local_physics_definition thrown{}, circles{}, swings{}, swings_back{}, pulled{}, gathers{};
    thrown.linear.velocity = {3 * fixed_one, 0, 10 * fixed_one};
    thrown.linear.acceleration.k = -fixed_one;
    circles.kind = cylindrical_physics;
    circles.cylindrical.angular_velocity = {1024, 0};
    circles.cylindrical.radial_velocity = fixed_one;
    swings.kind = spherical_spring_physics;
    swings.spherical_spring.attraction = fixed_one / 64;
    swings_back = swings;
    swings_back.spherical_spring.attraction = -fixed_one / 64;
    pulled.kind = point_attractor_physics;
    pulled.point_attractor.maximum_velocity = 20 * fixed_one;
    pulled.point_attractor.attraction = fixed_one / 100;
    gathers.kind = converging_physics;

    const struct {
        const char *what;
        local_physics_definition physics;
        int32_t ticks, least, most;
    } cases[] = {
        {"thrown", thrown, 10, 371, 434},
        {"moves outward round the centre", circles, 20, 418, 422},
        {"swings through the centre", swings, 16, 0, 8},
        {"and out on the other side", swings, 32, 390, 402},
        {"is pulled to the middle", pulled, 17, 0, 60},
        {"gathers in the centre", gathers, 40, 0, 0},
        {"swings with a negative constant too", swings_back, 16, 0, 8},
    };
    char code = 'a';
    for (const auto &it : cases) {
        const tag physics_tag = "mov "_tag + static_cast<tag>(code++);
        add_physics(physics_tag, it.physics);
        local_projectile_group_definition cloud = make_cloud(projectiles_ignore_ground, 1);
        cloud.physics_tag = physics_tag;
        cloud.radius = {400, 0};
        cloud.expiration = {40, 0};
        const int16_t group = new_local_projectile_group({.definition = add_cloud(physics_tag, cloud), .center = middle});
        ASSERT_NE(group, NONE) << it.what;
        EXPECT_NEAR(distance_of(first_of(group)), 400, 2) << it.what;
        advance(it.ticks);
        EXPECT_GE(distance_of(first_of(group)), it.least) << it.what;
        EXPECT_LE(distance_of(first_of(group)), it.most) << it.what;
        delete_local_projectile_group(group);
    }
    EXPECT_EQ(local_projectiles.active_count, 0);
}

TEST_F(clouds, free_their_places_when_they_are_over)
{
    local_projectile_group_definition burst = make_cloud(projectiles_are_not_replaced | projectiles_end_after_animation |
            group_has_finite_duration | projectiles_start_at_first_frame,
        8);
    burst.duration = {10, 0}; // two frames take 6
    new_local_projectile_group({.definition = add_cloud("burs"_tag, burst), .center = middle});
    EXPECT_EQ(local_projectiles.active_count, 8);
    advance(7);
    EXPECT_EQ(local_projectiles.active_count, 0);
    advance(6);
    EXPECT_EQ(local_projectile_groups.active_count, 0);

    burst.flags = (burst.flags & ~group_has_finite_duration) | group_ends_when_empty;
    new_local_projectile_group({.definition = add_cloud("once"_tag, burst), .center = middle});
    advance(9);
    EXPECT_EQ(local_projectile_groups.active_count, 0);
}

TEST_F(clouds, follow_an_object_and_fade_when_it_is_gone)
{
    local_projectile_group_definition aura = make_cloud(group_has_ending | ending_changes_opacity, 5);
    aura.ending_ticks = {20, 0};
    const int16_t definition = add_cloud("aura"_tag, aura), body = add_body(middle);
    int16_t group = new_local_projectile_group({.definition = definition,
        .center = middle,
        .central_object = body,
        .central_object_identifier = objects[body].identifier});
    objects[body].location.x += 700;
    advance(1);
    EXPECT_EQ(local_projectile_groups[group].center.x, middle.x + 700);

    delete_object(body);
    advance(10);
    ASSERT_NE(local_projectile_groups.get(group), nullptr) << "its ending plays";
    EXPECT_NEAR(local_projectile_groups[group].shown_opacity, 32768, 6600);
    advance_local_projectile_groups(600);
    EXPECT_NE(local_projectile_groups.get(group), nullptr) << "a long frame counts as 6 ticks";
    advance(10);
    EXPECT_EQ(local_projectile_groups.get(group), nullptr);

    const int16_t stranger = new_local_projectile_group({.definition = definition, .center = middle});
    ASSERT_EQ(stranger, group);
    stop_local_projectile_group_around(body, group);
    EXPECT_EQ(local_projectile_groups[stranger].state, group_starts_up) << "another group has taken the place";
    EXPECT_EQ(group, NONE);
}

TEST_F(clouds, grow_in_their_startup_and_shrink_in_their_ending)
{
    local_projectile_group_definition cloud = make_cloud(
        group_has_startup | startup_changes_number | group_has_ending | ending_changes_number | projectiles_end_in_time, 40);
    cloud.startup_ticks = cloud.ending_ticks = {20, 0};
    cloud.expiration = {1, 0};
    const int16_t group = new_local_projectile_group({.definition = add_cloud("grow"_tag, cloud), .center = middle});
    auto count_after = [&](int32_t ticks) {
        advance(ticks);
        advance_local_projectile_groups(0); // replaces those that have just expired
        return local_projectile_groups[group].count;
    };
    EXPECT_EQ(count_after(5), 10);
    EXPECT_EQ(count_after(20), 40);
    stop_local_projectile_group(group);
    EXPECT_EQ(count_after(5), 30);
    EXPECT_EQ(count_after(10), 10);
}

TEST_F(clouds, stay_empty_when_their_sequence_has_no_frames)
{
    const int16_t definition = add_cloud("none"_tag, make_cloud(0, 5));
    get_sequence_reference(local_projectile_group_definitions.get(definition)->collection, 0)->header.frame_count = 0;
    const int16_t group = new_local_projectile_group({.definition = definition, .center = middle});
    advance(1);
    add_local_projectile_to_group(group, middle);
    EXPECT_EQ(local_projectiles.active_count, 0);
}

TEST_F(clouds, can_be_moved_unless_mirror_groups_show_them)
{
    ASSERT_TRUE(start_map());
    const int16_t definition = add_cloud("puff"_tag, make_cloud(0, 1)), body = add_body({9000, 9000, 0});
    for (const uint16_t flags : {uint16_t{0}, uint16_t{local_projectile_group_is_not_drawn}}) {
        const int16_t group = new_local_projectile_group({.definition = definition, .flags = flags, .center = middle});
        set_local_projectile_group_centre(group, {5000, 5000, 0});
        EXPECT_EQ(local_projectile_groups[group].center.x, flags ? middle.x : 5000);
        set_local_projectile_group_central_object(group, body, objects[body].identifier);
        advance_local_projectile_groups(1);
        EXPECT_EQ(local_projectile_groups[group].center.x, flags ? middle.x : 9000);
    }
}

TEST_F(clouds, can_start_in_their_target_and_fly_the_way_that_it_faces)
{
    local_physics_definition forward{};
    forward.linear.flags = linear_physics_parameters::starts_within_target | linear_physics_parameters::follows_group_facing;
    forward.linear.velocity.i = 10 * fixed_one;
    add_physics("fore"_tag, forward);
    local_projectile_group_definition cloud = make_cloud(0, 1);
    cloud.physics_tag = "fore"_tag;
    cloud.radius = {3000, 0};
    const int16_t body = add_body(middle);
    objects[body].radius = 50;
    const int16_t group = new_local_projectile_group({.definition = add_cloud("fore"_tag, cloud),
        .center = middle,
        .target_object = body,
        .target_object_identifier = objects[body].identifier,
        .facing = quarter_circle});
    const world_point3d start = first_of(group).offset;
    EXPECT_NEAR(distance2d(world_point3d{}, start), 50, 3);
    advance(20);
    EXPECT_NEAR(first_of(group).offset.x, start.x, 1);
    EXPECT_NEAR(first_of(group).offset.y, start.y + 200, 1);
}

TEST_F(clouds, that_always_move_catch_up_or_end_while_a_game_is_restored)
{
    const struct {
        uint32_t flags;
        int32_t groups, projectiles;
    } cases[] = {{0, 1, 0}, {group_always_moves, 1, 5}, {group_always_moves | group_has_finite_duration, 0, 0}};
    tag code = "res0"_tag;
    for (const auto &it : cases) {
        local_projectile_group_definition cloud = make_cloud(group_has_startup | startup_changes_number | it.flags, 5);
        cloud.startup_ticks = {100, 0};
        const int16_t group = new_local_projectile_group({.definition = add_cloud(++code, cloud), .center = middle});
        advance_persistent_local_projectile_groups(1800);
        EXPECT_EQ(local_projectile_groups.active_count, it.groups);
        EXPECT_EQ(local_projectiles.active_count, it.projectiles);
        delete_local_projectile_group(group);
    }
}
