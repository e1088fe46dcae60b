#include "tests/support/soldiers.h"

#include "simulation/match/world_checksum.h"
#include "simulation/units/movement.h"
#include "simulation/units/path.h"

using namespace vask;

namespace {

constexpr int32_t wall_x = 40, gap_y = 90;

// A wall across the map with one gap, far from the straight way.
void build_wall(mesh_file &mesh)
{
    for (int32_t y = 0; y < mesh.rows(); ++y)
        if (y < gap_y || y > gap_y + 2)
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + wall_x], terrain_walking_impassable);
}

void build_closed_wall(mesh_file &mesh)
{
    for (int32_t y = 0; y < mesh.rows(); ++y)
        set_cell_terrain_type(mesh.cells[y * mesh.columns() + wall_x], terrain_walking_impassable);
}

void order(std::vector<int16_t> units, world_point2d goal, uint16_t options = movement_has_facing, angle facing = 0)
{
    issue_movement_command(
        issued_by_player, {options, 0, facing, 0}, static_cast<int16_t>(units.size()), units.data(), 1, &goal);
}

struct movement : battlefield {
    static void place(int16_t unit, const world_point2d &point)
    {
        monster &it = monsters[unit];
        remove_object_from_mesh(it.object);
        get_body(it).location = {point.x, point.y, 0};
        add_object_to_mesh(it.object);
        it.neighbourhood = get_impassable_neighbourhood(it.impassable_mask, point);
    }
};

} // namespace

TEST_F(movement, a_soldier_finds_the_gap_in_a_wall_takes_his_facing_and_rests)
{
    start_battle({{swordsman, 0, 20, 70}}, 1, build_wall);
    const world_point2d goal{60 * world_one + 100, 70 * world_one + 100};
    order({0}, goal, movement_has_facing, 40000);
    for (int32_t time = 100; time < 6000; time += 10) {
        run_to(time);
        const world_point3d place = where_is(0);
        ASSERT_FALSE(monsters[0].impassable_mask >> get_terrain_type(place) & 1)
            << "on bad ground at " << place.x / 512 << ", " << place.y / 512;
        if (monsters[0].action == action_idle && place.x > 45 * world_one)
            break;
    }
    EXPECT_LT(distance2d(where_is(0), {goal.x, goal.y, 0}), 128);
    EXPECT_EQ(monsters[0].action, action_idle);
    EXPECT_LT(angle_difference(get_body(monsters[0]).facing, 40000), 1000);
}

TEST_F(movement, a_friend_before_a_corner_of_the_way_does_not_end_it)
{
    start_battle({{swordsman, 0, 20, 70}, {swordsman, 0, 20, 60}}, 1, build_wall);
    place(0, {(wall_x - 1) * world_one + 192, 88 * world_one + 320});
    place(1, {(wall_x - 1) * world_one + 230, 89 * world_one + 87});
    order({0}, {60 * world_one, 70 * world_one});
    run_to(800);
    EXPECT_GT(where_is(0).x, 50 * world_one);
}

// Straight along an axis nothing turns him aside.
TEST_F(movement, who_walks_into_a_friend_at_rest_gets_past_him)
{
    start_battle({{swordsman, 0, 20, 70}, {swordsman, 0, 22, 70}});
    const world_point2d friends_place = get_position(monsters[1]);
    const int32_t touching = 2 * get_definition_of(monsters[0])->pathfinding_radius;
    place(0, {friends_place.x - touching, friends_place.y});
    order({0}, {friends_place.x + 2000, friends_place.y});
    run_to(300);
    EXPECT_GT(where_is(0).x, friends_place.x + 1000);
}

TEST_F(movement, who_has_drifted_into_a_corner_looks_for_the_way_anew)
{
    start_battle({{swordsman, 0, 33, 69}}, 1,
        [](mesh_file &mesh) { set_cell_terrain_type(mesh.cells[67 * mesh.columns() + 33], terrain_walking_impassable); });
    run_to(66);
    place(0, {33 * world_one + 380, 68 * world_one + 18});
    order({0}, {34 * world_one + 256, 60 * world_one});
    run_passes(8);
    monsters[0].goal = {33 * world_one + 385, 65 * world_one};
    monsters[0].distance_to_goal = 3 * world_one;
    monsters[0].facing_goal = get_body(monsters[0]).facing = static_cast<angle>(3 * quarter_circle);
    run_to(120); // before he would look round anyway
    EXPECT_LT(where_is(0).y, 67 * world_one);
}

TEST_F(movement, where_no_way_leads_he_stops_at_the_nearest_place)
{
    start_battle({{swordsman, 0, 20, 70}}, 1, build_closed_wall);
    order({0}, {60 * world_one, 70 * world_one});
    run_to(3000);
    const world_point3d place = where_is(0);
    EXPECT_NEAR(place.x / world_one, wall_x - 1, 1);
    run_to(3200);
    EXPECT_LT(distance2d(place, where_is(0)), 64) << "he trembles";
}

TEST_F(movement, a_squad_stands_in_its_formation_and_keeps_its_places)
{
    std::vector<placed_soldier> squad;
    for (int32_t i = 0; i < 6; ++i)
        squad.push_back({swordsman, 0, 20 + i % 3, 60 + i / 3});
    start_battle(squad);
    const std::vector<int16_t> all = {0, 1, 2, 3, 4, 5};
    order(all, {40 * world_one, 60 * world_one}, movement_takes_formation | movement_has_facing, 0);
    run_to(1500);
    // A short line: four in front, two behind, 640 apart.
    int32_t in_front = 0;
    for (int16_t unit : all)
        in_front += std::abs(where_is(unit).x - 40 * world_one) < 128;
    EXPECT_EQ(in_front, 4);
    std::vector<int16_t> slots;
    for (int16_t unit : all)
        slots.push_back(monsters[unit].formation_slot);
    order(all, {42 * world_one, 60 * world_one}, movement_takes_formation | movement_has_facing, 2000);
    run_to(1520);
    for (int16_t unit : all)
        EXPECT_EQ(monsters[unit].formation_slot, slots[unit]);
}

TEST_F(movement, the_same_orders_end_in_the_same_state)
{
    auto march = [] {
        std::vector<placed_soldier> squad;
        for (int32_t i = 0; i < 20; ++i)
            squad.push_back({swordsman, 0, 20 + i % 5, 60 + i / 5});
        start_battle(squad, 7, build_wall);
        std::vector<int16_t> all;
        for (int16_t i = 0; i < 20; ++i)
            all.push_back(i);
        order(all, {70 * world_one, 80 * world_one}, movement_takes_formation);
        run_to(1200);
        return checksum_world();
    };
    const uint32_t first = march();
    EXPECT_EQ(first, march());
}

TEST_F(movement, an_army_queues_through_a_gap_of_one_cell_and_nobody_stays_behind)
{
    std::vector<placed_soldier> crowd;
    for (int32_t i = 0; i < 300; ++i)
        crowd.push_back({i % 3 ? swordsman : bowman, 0, 35 - i / 20, 54 + i % 20});
    start_battle(crowd, 1, [](mesh_file &mesh) {
        build_closed_wall(mesh);
        set_cell_terrain_type(mesh.cells[64 * mesh.columns() + wall_x], terrain_grass);
    });
    auto get_goal = [](int16_t unit) {
        return world_point2d{(90 - unit / 20 * 2) * world_one, (44 + unit % 20 * 2) * world_one};
    };
    for (int16_t unit = 0; unit < 300; ++unit) {
        const world_point2d goal = get_goal(unit);
        issue_movement_command(issued_by_attack_ai, {}, 1, &unit, 1, &goal);
    }
    auto is_marching = [] {
        return std::any_of(&monsters[0], &monsters[300], [](const monster &it) { return it.waypoint_count; });
    };
    while (game_data->game_time < 40000 && is_marching())
        run_passes(100);
    EXPECT_FALSE(is_marching());
    for (int16_t unit = 0; unit < 300; ++unit)
        EXPECT_LT(distance2d(get_position(monsters[unit]), get_goal(unit)), 4 * world_one)
            << unit << " at " << where_is(unit).x / 512.0 << ", " << where_is(unit).y / 512.0;
}

// The way leads between two closed cells that touch at a corner. Whoever is in that corner with a friend at his side
// can't take a step that is both cut and a collision, and those behind him keep the friend there, until they look for
// the way anew.
TEST_F(movement, a_squad_locked_in_a_corner_gap_gets_out_of_it_and_can_be_called_back)
{
    constexpr world_point2d corner{63 * world_one, 28 * world_one};
    constexpr world_point2d places[] = {{-111, -100}, {-160, -6}, {-118, -202}, {-54, -4}, {-10, -187}, {-10, -85}};
    start_battle(std::vector<placed_soldier>(std::size(places), {swordsman, 0, 20, 70}), 1, [](mesh_file &mesh) {
        for (const auto &[x, y] : {std::pair{63, 27}, {62, 28}})
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
    });
    get_monster_definition(monsters[0].definition)->flags |= monster_translates_continuously;
    const std::vector<int16_t> all = {0, 1, 2, 3, 4, 5};
    for (int16_t unit : all) {
        place(unit, {corner.x + places[unit].x, corner.y + places[unit].y});
        get_body(monsters[unit]).facing = quarter_circle / 2;
    }
    const auto count_in_corner = [&] {
        return std::ranges::count_if(
            all, [&](int16_t unit) { return distance2d(get_position(monsters[unit]), corner) < world_one; });
    };

    const world_point2d goal{69 * world_one, 34 * world_one};
    order(all, goal, movement_takes_formation);
    run_to(400);
    ASSERT_EQ(count_in_corner(), 6);
    run_to(1200);
    for (int16_t unit : all) {
        EXPECT_EQ(monsters[unit].action, action_idle);
        EXPECT_LT(distance2d(get_position(monsters[unit]), goal), 4 * world_one);
    }
    order(all, {57 * world_one, 22 * world_one}, movement_takes_formation);
    run_to(1500);
    EXPECT_EQ(count_in_corner(), 0);
}

TEST_F(movement, a_slow_walker_arrives)
{
    start_battle({{swordsman, 0, 20, 70}});
    monsters[0].base_speed = 1;
    order({0}, {where_is(0).x + 2000, where_is(0).y}, 0);
    run_to(2200);
    EXPECT_NEAR(where_is(0).x, 20 * world_one + 256 + 2000, 128);
}

TEST_F(movement, who_gives_up_during_a_detour_rests)
{
    start_battle({{swordsman, 0, 20, 70}});
    order({0}, {60 * world_one, 70 * world_one});
    run_to(20);
    monsters[0].flags |= monster_keeps_going;
    give_up_monster_goal(0);
    run_to(120);
    EXPECT_EQ(monsters[0].action, action_idle);
}

// Ground that is closed to him has no speed for him either.
TEST_F(movement, he_gets_off_the_closed_half_of_a_cell)
{
    start_battle({{swordsman, 0, 20, 70}}, 1,
        [](mesh_file &mesh) { mesh.cells[70 * mesh.columns() + 20].flags = terrain_grass << 4 | terrain_walking_impassable; });
    ASSERT_EQ(get_terrain_type(where_is(0)), terrain_walking_impassable);
    order({0}, {10 * world_one, 72 * world_one});
    run_to(800);
    EXPECT_LT(where_is(0).x, 11 * world_one);
}

TEST_F(movement, no_way_leads_through_a_cell_that_is_closed_on_all_four_sides)
{
    start_battle({{swordsman, 0, 20, 70}}, 1, [](mesh_file &mesh) {
        for (const auto &[x, y] : {std::pair{22, 73}, {24, 73}, {23, 72}, {23, 74}})
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_walking_impassable);
    });
    EXPECT_FALSE(cell_neighbor_mask(22, 72, monsters[0].impassable_mask) & 1);
    const world_point2d goal{26 * world_one + 256, 76 * world_one + 256};
    order({0}, goal);
    run_to(440); // before he would look for the way anew
    EXPECT_LT(distance2d(get_position(monsters[0]), goal), 128);
}

TEST_F(movement, a_detour_avoids_a_cell_of_which_only_the_other_half_is_closed)
{
    auto find_detour = [] {
        const world_point2d goal{30 * world_one + 256, 70 * world_one + 256};
        set_monster_movement(0, 1, &goal, 0, 0);
        plan_monster_movement(0);
        return monsters[0].goal;
    };
    start_battle({{swordsman, 0, 20, 70}, {swordsman, 0, 24, 70}});
    get_monster_definition(monsters[0].definition)->pathfinding_radius = 200;
    const world_point2d first = find_detour();
    ASSERT_NE(first.y >> world_one_bits, 70);
    const bool is_on_second = is_second_triangle(get_cell_triangle(first.x, first.y));
    get_cell_at_point(first.x, first.y)->flags =
        is_on_second ? terrain_walking_impassable << 4 | terrain_grass : terrain_grass << 4 | terrain_walking_impassable;
    EXPECT_NE(find_detour().y, first.y);
}

TEST_F(movement, a_sidestep_leaves_him_free_to_shoot)
{
    start_battle({{bowman, 0, 20, 70}, {swordsman, 0, 21, 70}});
    monsters[0].facing_goal = 0;
    sidestep_monster(0, monsters[1].object);
    EXPECT_EQ(monsters[0].flags & (monster_sidesteps | monster_sidestep_is_new), monster_sidestep_is_new);
}

TEST_F(movement, a_goal_pushed_back_to_the_unit_turns_it_like_any_other)
{
    start_battle({{swordsman, 0, 20, 70}});
    run_to(50);
    order({0}, {60 * world_one, 70 * world_one + 256}, 0);
    run_to(63);
    path_request here{0, 0, monsters[0].object, get_position(monsters[0]), get_position(monsters[0]), 0, 0, 0, 0};
    delete_path(&monsters[0].path);
    monsters[0].path = new_path(0, &here);
    game_data->game_time = 64; // its turn to look around
    update_monsters();
    EXPECT_EQ(monsters[0].facing_goal, quarter_circle);
}
