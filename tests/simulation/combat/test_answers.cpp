#include "tests/simulation/combat/duel.h"
#include "tests/support/contest.h"

using namespace vask;

namespace {

struct answers : duel {
    static void build_height(mesh_file &mesh) // where the enemy stands
    {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            for (int32_t x = 68; x < mesh.columns(); ++x)
                mesh.cells[y * mesh.columns() + x].height = static_cast<int16_t>(std::min(x - 68, 4) * 375);
    }
    static void build_ridge(mesh_file &mesh)
    {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            mesh.cells[y * mesh.columns() + 67].height = 900;
    }
    static void order(monster_order order)
    {
        const int16_t unit = 0;
        issue_monster_order(issued_by_attack_ai, {0, order}, 1, &unit);
    }
    static bool hurts_enemy(int32_t ticks)
    {
        const int16_t vitality = body_of(1).vitality;
        for (const int32_t end = game_data->game_time + ticks; game_data->game_time < end;) {
            run_passes(10);
            if (body_of(1).vitality < vitality)
                return true;
        }
        return false;
    }
};

} // namespace

TEST_F(answers, come_from_every_bowman_who_is_shot_at_and_may_leave_his_place)
{
    const struct {
        const char *name;
        int32_t distance;
        void (*land)(mesh_file &mesh);
        void (*prepare)();
        bool answers;
    } cases[] = {
        {"told to stop", 4000, nullptr, [] { order(order_stop); }, true},
        {"face to face", 600, nullptr, [] { get_monster_attack(0, 0)->flags |= attack_avoids_friendly_units; }, true},
        {"from a height that he can't reach from here", 6000, build_height, [] {}, true},
        {"from there while on guard", 6000, build_height, [] { order(order_stand_ground); }, false},
    };
    for (const auto &it : cases) {
        start_duel({bowman, bowman}, it.land);
        move_to(0, centre, centre);
        move_to(1, centre + it.distance, centre);
        for (int16_t unit : {0, 1}) {
            set_vitality(unit, 30000);
            forget_monster_target(monsters[unit]);
        }
        it.prepare();
        run_passes(2);
        set_monster_attack_target(1, 0, 0);
        EXPECT_EQ(hurts_enemy(900), it.answers) << it.name;
    }
}

TEST_F(answers, bowmen_go_where_they_can_shoot_whom_they_were_told_to)
{
    start_duel({bowman, swordsman}, build_ridge);
    move_to(0, centre, centre);
    move_to(1, centre + 3600, centre);
    set_vitality(1, 30000);
    monsters[1].flags |= monster_never_moves | monster_has_order;
    set_monster_attack_target(0, 0, 1);
    EXPECT_TRUE(hurts_enemy(900));
}

TEST_F(answers, who_was_told_to_stop_joins_only_comrades_who_were_too)
{
    start_battle({{bowman, 0, 64, 64}, {bowman, 0, 64, 66}, {swordsman, 1, 71, 64, 32768}});
    get_monster_definition(monsters[0].definition)->warning_distance = 2560;
    set_vitality(0, 30000);
    set_vitality(2, 30000);
    monsters[2].status_flags |= monster_is_passive;
    const int16_t squad[] = {1, 0};
    issue_monster_order(issued_by_attack_ai, {0, order_stop}, 1, squad);
    run_to(game_data->game_time + 100);
    EXPECT_EQ(get_target(monsters[0]), &monsters[2]);
    EXPECT_FALSE(get_target(monsters[1]));
    issue_monster_order(issued_by_attack_ai, {0, order_stop}, 2, squad);
    set_monster_attack_target(2, 0, 0);
    run_to(game_data->game_time + 300);
    EXPECT_EQ(get_target(monsters[1]), &monsters[2]);
}

// From afar an arrow that misses hits whoever stands there.
TEST_F(answers, bowmen_spare_friends_in_a_melee_far_away)
{
    for (const int32_t distance : {4500, 1500}) {
        start_battle({{bowman, 0, 60, 64}, {swordsman, 1, 66, 64}, {swordsman, 0, 66, 66}});
        get_monster_attack(0, 0)->flags |= attack_avoids_friendly_units;
        move_to(0, centre, centre);
        move_to(1, centre + distance, centre);
        move_to(2, centre + distance + 450, centre + 100);
        for (int16_t unit : {1, 2}) {
            set_vitality(unit, 30000);
            forget_monster_target(monsters[unit]);
            monsters[unit].status_flags |= monster_is_passive;
            monsters[unit].flags |= monster_never_moves | monster_has_order;
        }
        set_monster_target(0, 1, 0);
        EXPECT_EQ(hurts_enemy(300), distance == 1500) << distance;
    }
}

// Who was sent against somebody beyond them, and can't get there.
TEST_F(answers, swordsmen_strike_back_at_those_who_hold_them_up)
{
    start_duel({swordsman, bowman, swordsman}, [](mesh_file &mesh) {
        for (int32_t y = 0; y < mesh.rows(); ++y)
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + 72], terrain_walking_impassable);
    });
    move_to(0, centre, centre);
    move_to(1, centre + 10000, centre);
    move_to(2, centre - 4000, centre);
    monsters[1].flags |= monster_never_moves | monster_has_order;
    set_monster_attack_target(0, 0, 1);
    run_to(game_data->game_time + 200); // he gets no farther
    set_monster_attack_target(2, 0, 0);
    for (int16_t unit : {0, 2})
        set_vitality(unit, 30000);
    run_to(game_data->game_time + 500);
    EXPECT_LT(body_of(2).vitality, 30000);
}

TEST_F(answers, swordsmen_strike_at_a_flier_who_comes_near_and_run_after_none)
{
    constexpr struct {
        bool both_fly;
        int32_t distance;
        bool is_hurt;
    } cases[] = {{false, 1100, true}, {false, 5000, false}, {true, 5000, true}};
    for (const auto &it : cases) {
        start_duel({swordsman, bowman});
        for (int16_t unit : {0, 1})
            if (unit == 1 || it.both_fly)
                get_monster_definition(monsters[unit].definition)->flags |= monster_flies;
        move_to(0, centre, centre);
        move_to(1, centre + it.distance, centre);
        for (int16_t unit : {0, 1})
            set_vitality(unit, 30000);
        set_monster_action(1, action_held, 0);
        set_monster_attack_target(0, 0, 1);
        run_to(game_data->game_time + 500);
        EXPECT_EQ(body_of(1).vitality < 30000, it.is_hurt) << it.distance;
    }
}

TEST_F(answers, who_gave_way_to_a_powder_carrier_takes_on_the_next_enemy)
{
    start_duel({swordsman, bowman, swordsman});
    monster_definition &carrier = *get_monster_definition(monsters[1].definition);
    carrier.monster_class = class_suicide;
    carrier.longest_range = 2048;
    move_to(0, centre, centre);
    move_to(1, centre + 1000, centre);
    move_to(2, centre + 40 * world_one, centre);
    for (int16_t unit : {0, 1, 2}) {
        forget_monster_target(monsters[unit]);
        monsters[unit].flags |= unit ? monster_never_moves | monster_has_order : 0;
    }
    run_to(game_data->game_time + 20);
    ASSERT_TRUE(monsters[0].flags & monster_backs_away);
    delete_monster(1, true);
    run_to(game_data->game_time + 200);
    ASSERT_FALSE(get_target(monsters[0]));
    move_to(2, get_position(monsters[0]).x + 1500, centre);
    run_to(game_data->game_time + 200);
    EXPECT_EQ(get_target(monsters[0]), &monsters[2]);
}

TEST_F(answers, a_special_ability_that_was_ordered_waits_until_there_is_mana_for_it)
{
    start_duel({swordsman, bowman});
    monster_definition &mage = *get_monster_definition(monsters[0].definition);
    mage.maximum_mana = mage.attacks[0].mana_cost = 512;
    mage.mana_recharge_rate = 4;
    mage.attacks[0].flags |= attack_is_special_ability;
    move_to(0, centre, centre);
    move_to(1, centre + 600, centre);
    set_vitality(1, 30000);
    monsters[0].mana = 300;
    const int16_t mage_index = 0, victim = 1;
    issue_attack_command(issued_by_attack_ai, {attack_with_special_ability}, 1, &mage_index, 1, &victim);
    run_to(game_data->game_time + 300);
    EXPECT_LT(body_of(1).vitality, 30000);
}

TEST_F(contest, a_powder_carrier_leads_and_drives_nobody_off_a_flag)
{
    for (const bool has_flag : {true, false}) {
        start_contest(scoring_steal_the_bacon, {{swordsman, 0, 60, 60}, {swordsman, 0, 60, 61}, {bowman, 1, 64, 60}},
            has_flag ? std::vector<placed_flag>{{60, 62}} : std::vector<placed_flag>{});
        monster_definition &carrier = *get_monster_definition(soldier(2).definition);
        carrier.monster_class = class_suicide;
        carrier.longest_range = 2048;
        carrier.attacks[0].maximum_range = 0; // he never lights his fuse
        const world_point2d posts[] = {get_position(soldier(0)), get_position(soldier(1))};
        for (size_t guard : {0, 1})
            forget_monster_target(soldier(guard));
        set_monster_attack_target(find_soldier(2), 0, find_soldier(0));
        run_to(game_data->game_time + 600);
        for (size_t guard : {0, 1})
            EXPECT_EQ(distance2d(get_position(soldier(guard)), posts[guard]) < world_one, has_flag) << guard;
    }
}
