#include "cseries/world_math.h"
#include "simulation/units/formations.h"

#include <gtest/gtest.h>
#include <vector>

using namespace vask;

namespace {

struct layout_case {
    int16_t type, count;
    std::vector<world_point2d> points; // of the first units
};

struct formation_layouts : testing::Test {
    formation_layouts() { initialize_trig_tables(); }
    world_point2d points[30];
    angle facings[30];
    void lay_out(int16_t type, int16_t count, int16_t player = NONE)
    {
        layout_formation(player, type, {10000, 10000}, points, facings, 0, count);
    }
};

} // namespace

TEST_F(formation_layouts, stand_as_their_types_say)
{
    const layout_case cases[] = {
        {formation_short_line, 6, {{10000, 9040}, {10000, 9680}, {10000, 10320}, {10000, 10960}, {9360, 9680}, {9360, 10320}}},
        {10, 6, {{10000, 9040}}}, // an unknown type is a short line
        {formation_box, 5, {{10000, 9360}, {10000, 10000}, {10000, 10640}, {9360, 9680}, {9360, 10320}}},
        {formation_staggered_line, 9,
            {{10000, 8464}, {10000, 9488}, {10000, 10512}, {10000, 11536}, {8976, 7952}, {8976, 8976}, {8976, 10000}}},
        {formation_shallow_encirclement, 3, {{10000 + 1536 - 1347, 10000 + 736}, {10000, 10000}}},
        {formation_vanguard, 3, {{10512, 10000}, {10000, 10512}, {10000, 9488}}},
        {formation_vanguard, 4, {{10512, 10256}, {10512, 9744}, {10000, 10768}, {10000, 9232}}},
        {formation_circle, 4, {{10488, 10000}, {10000, 10488}, {9512, 10000}, {10000, 9512}}},
    };
    for (const layout_case &it : cases) {
        lay_out(it.type, it.count);
        for (size_t i = 0; i < it.points.size(); ++i) {
            EXPECT_NEAR(points[i].x, it.points[i].x, 3) << it.type << ", unit " << i;
            EXPECT_NEAR(points[i].y, it.points[i].y, 3) << it.type << ", unit " << i;
        }
    }
    EXPECT_TRUE(formation_fits_in_one_row(NONE, formation_long_line, 8));
    EXPECT_FALSE(formation_fits_in_one_row(NONE, formation_long_line, 9));
    EXPECT_FALSE(formation_fits_in_one_row(NONE, formation_box, 1));
}

TEST_F(formation_layouts, a_mob_keeps_its_distances_and_repeats_itself)
{
    lay_out(formation_mob, 12);
    const std::vector<world_point2d> first(points, points + 12);
    lay_out(formation_mob, 12);
    for (int i = 0; i < 12; ++i)
        EXPECT_TRUE(points[i].x == first[i].x && points[i].y == first[i].y);
    EXPECT_GE(distance2d(points[0], points[1]), 768);
}

TEST_F(formation_layouts, bad_distances_from_a_player_are_mended)
{
    set_player_formation_definition(3, {.short_line_separation = 100});
    for (int16_t type : {formation_short_line, formation_long_line, formation_loose_line, formation_staggered_line})
        ASSERT_TRUE(formation_fits_in_one_row(3, type, 1)) << type << ": rows without units never end";
    for (int16_t type = 0; type < number_of_formation_types; ++type)
        lay_out(type, 30, 3); // without a division by 0
    lay_out(formation_short_line, 30, 3);
    EXPECT_EQ(points[29].x, 10000 - 29 * 100) << "in rows of one";
    EXPECT_EQ(points[29].y, 10000);

    set_player_formation_definition(16, {});
    EXPECT_TRUE(formation_fits_in_one_row(16, formation_long_line, 8)) << "nobody's are the usual ones";
}
