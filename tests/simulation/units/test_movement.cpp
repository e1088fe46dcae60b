#include "tests/support/soldiers.h"

#include "simulation/match/world_checksum.h"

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

struct movement : battlefield {};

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
    EXPECT_LT(angle_difference(objects[monsters[0].object].facing, 40000), 1000);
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
