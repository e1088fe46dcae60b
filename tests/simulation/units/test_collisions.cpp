#include "tests/support/soldiers.h"

#include "simulation/units/movement.h"
#include "simulation/world/mesh.h"

using namespace vask;

namespace {

struct collisions : battlefield {
    static void put(int16_t unit, int32_t x, int32_t y)
    {
        const int16_t index = monsters[unit].object;
        remove_object_from_mesh(index);
        objects[index].location = {x, y, 0};
        add_object_to_mesh(index);
        monsters[unit].neighbourhood = get_impassable_neighbourhood(monsters[unit].impassable_mask, {x, y});
    }

    // One step of the first unit.
    static uint32_t step(int16_t dx, int16_t dy)
    {
        get_body(monsters[0]).velocity = {dx, dy, 0};
        return move_monster_object(monsters[0].object);
    }
};

constexpr int32_t x = 40 * world_one + 250, y = 40 * world_one + 250;

} // namespace

TEST_F(collisions, units_keep_apart_unless_one_of_them_is_small)
{
    start_battle({{swordsman, 0, 20, 60}, {bowman, 0, 24, 60}, {bowman, 0, 28, 60}});
    monster_definition &bowmen = *get_monster_definition(monsters[1].definition);
    for (const int16_t size : {monster_is_man_sized, monster_is_small, monster_is_giant_sized}) {
        bowmen.size = size;
        put(0, x, y);
        put(1, x + 110, y + 10);
        put(2, x + 600, y);
        const uint32_t result = step(25, 0);
        EXPECT_EQ(static_cast<bool>(result & move_hit_object), size != monster_is_small) << size;
        if (size != monster_is_small) {
            EXPECT_EQ(result >> 16, static_cast<uint32_t>(monsters[1].object));
            EXPECT_GT(distance2d(where_is(0), where_is(1)), 99) << "pushed to the side";
        }
    }
    // Between two he stays where he is.
    put(0, x, y);
    put(1, x + 105, y + 45);
    put(2, x + 105, y - 45);
    EXPECT_TRUE(step(25, 0) & move_hit_second_object);
    EXPECT_EQ(where_is(0).x, x);
}

TEST_F(collisions, friends_at_rest_keep_their_wider_distance)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 24, 60}});
    get_monster_definition(monsters[0].definition)->pathfinding_radius = 200;
    ASSERT_LT(2 * get_body(monsters[0]).radius + unit_spacing, 399);
    for (const int32_t distance : {399, 400}) {
        put(0, x, y);
        put(1, x + 25 + distance, y);
        EXPECT_EQ(static_cast<bool>(step(25, 0) & move_hit_object), distance < 400) << distance;
    }
}

TEST_F(collisions, who_reaches_the_edge_of_the_map_leaves_play)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 60, 60}});
    monsters[0].impassable_mask = 0;
    put(0, 1000, y);
    EXPECT_FALSE(step(-5, 0) & move_reached_border);
    EXPECT_TRUE(step(-25, 0) & move_reached_border);
    EXPECT_EQ(where_is(0).x, 992);

    monster_definition &swordsmen = *get_monster_definition(monsters[0].definition);
    swordsmen.impassable_terrain_mask = 0;
    swordsmen.terrain_speeds[terrain_walking_impassable] = 255;
    put(0, 1200, y);
    const world_point2d outside{600, y};
    get_body(monsters[0]).facing = 2 * quarter_circle;
    set_monster_movement(0, 1, &outside, 0, 0);
    monsters[1].last_attacker = 0;
    run_to(game_data->game_time + 60);
    EXPECT_FALSE(is_in_play(monsters[0]));
    EXPECT_TRUE(get_body(monsters[0]).flags & object_is_hidden);
    EXPECT_EQ(monsters[1].last_attacker, NONE) << "the others are told";
}

TEST_F(collisions, a_friend_who_walks_ahead_is_waited_for)
{
    start_battle({{swordsman, 0, 20, 60}, {swordsman, 0, 21, 60}});
    get_monster_definition(monsters[0].definition)->pathfinding_radius = 120;
    monsters[0].base_speed = 40;
    monsters[1].base_speed = 12;
    const int16_t both[] = {0, 1};
    const world_point2d goal{40 * world_one, 60 * world_one + 256};
    issue_movement_command(issued_by_player, {0, 0, 0, 0}, 2, both, 1, &goal);
    bool has_waited = false;
    for (int32_t time = 10; time < 400; ++time) {
        run_to(time);
        has_waited |= (get_body(monsters[0]).flags & object_is_pausing) != 0;
    }
    EXPECT_TRUE(has_waited);
    run_to(2000);
    EXPECT_EQ(monsters[0].action, action_idle);
    EXPECT_GT(where_is(0).x, 36 * world_one);
}
