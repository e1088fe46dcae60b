#include "tests/support/soldiers.h"

#include "combat/projectiles.h"
#include "shell/world_checksum.h"

using namespace vask;

namespace {

struct battles : battlefield {
    static std::vector<placed_soldier> line_up(soldier_kind kind, int32_t count, int32_t distance)
    {
        std::vector<placed_soldier> soldiers;
        for (int16_t team = 0; team < 2; ++team)
            for (int32_t i = 0; i < count; ++i)
                soldiers.push_back({kind, team, 60 + team * distance, 60 + i, static_cast<angle>(team ? 32768 : 0)});
        return soldiers;
    }
};

}

TEST_F(battles, swordsmen_fight_until_one_side_is_gone)
{
    start_battle(line_up(swordsman, 5, 6));
    for (int32_t time = 100; time < 6000 && count_team(0) && count_team(1); time += 20)
        run_to(time);
    EXPECT_TRUE(count_team(0) == 0 || count_team(1) == 0) << count_team(0) << " against " << count_team(1);
    EXPECT_GT(count_team(0) + count_team(1), 0);
}

TEST_F(battles, arrows_fly_and_kill_from_afar)
{
    start_battle(line_up(bowman, 4, 9));
    bool has_flown = false;
    int32_t nearest = 32767;
    for (int32_t time = 30; time < 4000 && count_team(0) && count_team(1); time += 5) {
        run_to(time);
        has_flown |= projectiles.active_count > 0;
        nearest = std::min(nearest, distance2d(where_is(0), where_is(0)));
    }
    EXPECT_TRUE(has_flown);
    EXPECT_TRUE(count_team(0) < 4 || count_team(1) < 4);
}

TEST_F(battles, the_same_battle_ends_in_the_same_state)
{
    auto fight = [] {
        std::vector<placed_soldier> soldiers = line_up(swordsman, 6, 12);
        for (int32_t i = 0; i < 6; ++i) {
            soldiers.push_back({bowman, 0, 56, 60 + i});
            soldiers.push_back({bowman, 1, 76, 60 + i, 32768});
        }
        start_battle(soldiers, 99);
        run_to(2000);
        return checksum_world();
    };
    const uint32_t first = fight();
    EXPECT_EQ(first, fight());
}
