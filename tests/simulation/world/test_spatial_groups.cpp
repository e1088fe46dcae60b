#include "simulation/units/monster_definitions.h"
#include "simulation/units/monsters.h"
#include "simulation/world/spatial_groups.h"
#include "tests/support/small_map.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct armies_on_a_map : small_map {
    void SetUp() override
    {
        ASSERT_TRUE(start_map());
        allocate_data_array(monsters);
        initialize_data_array(monsters);
        allocate_definition_group(monster_definitions);
        initialize_definition_group(monster_definitions);
        monster_definition definition{};
        definition.longest_range = 500;
        definition.combined_power = 3;
        for (const int16_t kind : {class_melee, class_missile, class_ambient_life}) {
            definition.monster_class = kind;
            monster_definitions.flags[add_definition(monster_definitions, static_cast<tag>(100 + kind), &definition)] =
                definition_version_is_accepted;
        }
        initialize_spatial_groups();
    }
    ~armies_on_a_map() override
    {
        dispose_data_array(monsters);
        dispose_definition_group(monster_definitions);
    }

    static int16_t add_unit(int8_t kind, int8_t team, int32_t cell_x, int32_t cell_y)
    {
        const int16_t index = new_datum(monsters);
        object_placement placement;
        placement.location.location = {cell_x * 512 + 256, cell_y * 512 + 256, 0};
        placement.collection = 0;
        placement.owner_kind = owner_monster;
        placement.owner = index;
        monsters[index].definition = kind;
        monsters[index].team = team;
        monsters[index].object = new_object(placement);
        return index;
    }
};

TEST_F(armies_on_a_map, gather_units_of_a_kind_and_groups_of_a_team)
{
    for (int i = 0; i < 3; ++i) {
        add_unit(0, 1, 10 + i, 10);
        add_unit(1, 1, 10 + i, 11);
        add_unit(0, 1, 10 + i, 14); // the same kind, out of reach
        add_unit(0, 2, 10 + i, 12);
        add_unit(2, 1, 10 + i, 13); // animals
    }
    get_body(monsters[add_unit(0, 1, 11, 10)]).flags |= object_is_hidden;
    update_spatial_groups();

    const struct {
        int16_t kind, team;
    } expected[] = {{0, 1}, {1, 1}, {0, 1}, {0, 2}};
    const spatial_group *group = get_first_spatial_group();
    for (const auto &it : expected) {
        ASSERT_NE(group, nullptr);
        EXPECT_EQ(group->monster_definition, it.kind);
        EXPECT_EQ(group->team, it.team);
        EXPECT_EQ(group->members.size(), 3u);
        EXPECT_EQ(group->power, 9);
        EXPECT_EQ(group->centre.x, 11 * 512 + 256);
        EXPECT_EQ(group->radius, 512);
        group = group->next;
    }
    EXPECT_EQ(group, nullptr);

    const spatial_supergroup *army = get_first_spatial_supergroup();
    ASSERT_NE(army, nullptr);
    EXPECT_EQ(army->unit_count, 6);
    EXPECT_EQ(army->centre.y, 11 * 512);
    EXPECT_EQ(get_first_spatial_group()->next->supergroup, army);
    ASSERT_NE(army->next, nullptr);
    EXPECT_EQ(army->next->unit_count, 3);
}

TEST_F(armies_on_a_map, end_where_the_buffer_ends) // all units fit, each a group of its own; their supergroups don't
{
    for (int i = 0; i < 400; ++i)
        add_unit(0, static_cast<int8_t>(i % 16), 2 + i % 20 * 3, 2 + i / 20 * 3);
    update_spatial_groups();
    int groups = 0;
    for (const spatial_group *group = get_first_spatial_group(); group; group = group->next)
        ++groups;
    EXPECT_EQ(groups, 400);
    int supergroups = 0;
    for (const spatial_supergroup *army = get_first_spatial_supergroup(); army; army = army->next)
        ++supergroups;
    EXPECT_EQ(supergroups, (24576 - 400 * 58) / 32);
}

} // namespace
