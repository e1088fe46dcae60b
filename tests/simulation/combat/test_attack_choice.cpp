#include "tests/simulation/combat/duel.h"

#include "simulation/combat/attack_ai.h"
#include "simulation/world/spatial_groups.h"

using namespace vask;

namespace {

struct attack_choices : duel {};

} // namespace

// An archer with one attack, from 1024 to 4096 away, and one enemy.
TEST_F(attack_choices, follow_range_height_and_means)
{
    start_duel();
    const monster archer = monsters[0];
    const monster_attack bow = *get_monster_attack(0, 0);
    const projectile_definition arrow = weapon_of(0);
    struct {
        const char *name;
        int32_t distance, height; // of the enemy
        uint16_t attack_flags;
        uint32_t unit_flags;
        int16_t chosen_for_planning, chosen_in_range;
    } const cases[] = {
        {"in range", 3000, 0, attack_is_primary, 0, 0, 0},
        {"too close", 1000, 0, attack_is_primary, 0, 0, NONE},
        {"too close, but lobs up", 1000, 800, attack_is_primary | attack_lobs_at_lower_nearby_units, 0, 0, 0},
        {"too far", 4200, 0, attack_is_primary, 0, 0, NONE},
        {"downhill", 4200, -1500, attack_is_primary, 0, 0, 0},
        {"uphill", 4000, 1500, attack_is_primary, 0, 0, NONE},
        {"secondary", 3000, 0, 0, 0, NONE, NONE},
        {"secondary, and wanted", 3000, 0, 0, monster_uses_secondary_attack, 0, 0},
        {"special", 3000, 0, attack_is_primary | attack_is_special_ability, 0, NONE, NONE},
        {"special, and wanted", 3000, 0, attack_is_primary | attack_is_special_ability, monster_special_ability_requested, 0,
            0},
        {"against giants", 3000, 0, attack_is_primary | attack_only_vs_giants, 0, NONE, NONE},
        {"without ammunition", 3000, 0, attack_is_primary | attack_uses_ammunition, 0, NONE, NONE},
        {"with nothing to throw", 3000, 0, attack_is_primary | attack_uses_carried_projectile, 0, NONE, NONE},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.name);
        monsters[0] = archer;
        monster_attack &attack = *get_monster_attack(0, 0) = bow;
        attack.minimum_range = 1024;
        attack.maximum_range = 4096;
        attack.flags = it.attack_flags;
        set_target(0, 1);
        monsters[0].flags |= it.unit_flags;
        move_to(0, centre, centre);
        move_to(1, centre + it.distance, centre);
        body_of(1).location.z = it.height;
        EXPECT_EQ(choose_monster_attack(0, choose_for_planning), it.chosen_for_planning);
        EXPECT_EQ(choose_monster_attack(0, choose_in_range), it.chosen_in_range);
    }

    monster_attack &attack = *get_monster_attack(0, 0) = bow;
    attack.flags |= attack_lobs_at_lower_nearby_units;
    weapon_of(0).flags |= projectile_is_melee_attack;
    move_to(1, centre + 300, centre);
    body_of(1).location.z = 800;
    EXPECT_EQ(choose_monster_attack(0, choose_in_range), NONE) << "a blow can't be lobbed";
    monsters[0].flags |= monster_attacks_location;
    EXPECT_EQ(choose_monster_attack(0, choose_for_planning), NONE) << "an archer strikes at no place";
    monsters[0].flags &= ~monster_attacks_location;
    weapon_of(0) = arrow;

    attack.mana_cost = 10;
    EXPECT_EQ(choose_monster_attack(0, choose_for_planning), NONE);
    monsters[0].mana = 10;
    EXPECT_EQ(choose_monster_attack(0, choose_for_planning), 0);
    weapon_of(0).damage.flags |= damage_can_confuse;
    monsters[1].status_flags |= monster_is_confused;
    EXPECT_EQ(choose_monster_attack(0, choose_for_planning), NONE);
    weapon_of(0) = arrow;
}

// Enemies in two equal groups, as far away: the attackers share them.
TEST_F(attack_choices, of_the_computer_spread_over_enemy_groups)
{
    std::vector<placed_soldier> soldiers;
    for (int32_t i = 0; i < 8; ++i)
        soldiers.push_back({swordsman, 1, 100, 60 + i});
    for (int32_t i = 0; i < 4; ++i) {
        soldiers.push_back({swordsman, 0, 70, 40 + i});
        soldiers.push_back({swordsman, 0, 70, 84 + i});
    }
    start_battle(soldiers);
    update_spatial_groups();
    initialize_attack_ai_for_new_map();
    request_attack_by_all_units(1);
    update_attack_ai();
    int32_t north = 0, south = 0;
    for (int16_t i = 0; i < 8; ++i) {
        ASSERT_TRUE(monsters[i].flags & monster_attacks_target);
        ++(where_is(monsters[i].target).y < centre ? north : south);
    }
    EXPECT_EQ(north, 4);
    EXPECT_EQ(south, 4);
    clear_attack_requests();
}

TEST_F(attack_choices, of_the_computer_reach_more_units_than_one_order_holds)
{
    std::vector<placed_soldier> soldiers = {{swordsman, 0, 60, 64}};
    for (int32_t i = 0; i < 45; ++i)
        soldiers.push_back({swordsman, 1, 90 + i % 5, 60 + i / 5});
    start_battle(soldiers);
    update_spatial_groups();
    initialize_attack_ai_for_new_map();

    attack_area area;
    initialize_attack_area(area);
    area.flags = 0;
    area.centre = {centre + 40 * world_one, centre};
    area.radius = 4096;
    std::vector<int16_t> units;
    for (int16_t i = 1; i <= 45; ++i)
        units.push_back(i);
    auto count_attackers = [&] {
        return std::count_if(units.begin(), units.end(),
            [](int16_t i) { return monsters[i].flags & monster_attacks_target && monsters[i].target == 0; });
    };
    for (const int32_t radius : {4096, 32767}) {
        area.radius = radius;
        clear_attack_requests();
        add_attack_request(units.data(), 45, area);
        update_attack_ai();
        EXPECT_EQ(count_attackers(), radius == 4096 ? 0 : 45);
    }
    char text[64];
    write_attack_requests_text(text, sizeof(text));
    EXPECT_STREQ(text, "#45 units @(104.00,64.00) r==64.00\r");
    clear_attack_requests();
}

// A swordsman looks along x and fights an enemy five cells to his left, who ignores him. Another one attacks him.
TEST_F(attack_choices, change_the_target_only_for_a_good_reason)
{
    const struct {
        const char *name;
        world_point2d offset; // of the other one
        uint16_t priority;
        uint32_t unit_flags, kind_flags;
        bool changes;
    } cases[] = {
        {"a little nearer", {1000, 0}, 0, 0, 0, false},
        {"much nearer", {200, 0}, 0, 0, 0, true},
        {"locked on", {200, 0}, 0, monster_is_locked_on_target, 0, false},
        {"under orders", {200, 0}, 0, monster_has_order, 0, false},
        {"orders overridden", {200, 0}, target_overrides_orders, monster_has_order, 0, true},
        {"a blow from behind", {-1000, 0}, target_prefers_facing, 0, 0, true},
        {"one from behind while he concentrates", {-1000, 0}, target_prefers_facing, 0, monster_concentrates_on_single_target,
            false},
        {"one from ahead while he concentrates", {1000, 0}, target_prefers_facing, 0, monster_concentrates_on_single_target,
            true},
    };
    for (const auto &it : cases) {
        start_duel({swordsman, swordsman, swordsman});
        move_to(0, centre, centre);
        move_to(1, centre, centre + 5 * world_one);
        move_to(2, centre + it.offset.x, centre + it.offset.y);
        body_of(0).facing = 0;
        set_target(0, 1);
        set_target(2, 0);
        forget_monster_target(monsters[1]);
        monsters[0].status_flags &= ~monster_could_not_attack;
        monsters[0].flags |= it.unit_flags;
        get_monster_definition(monsters[0].definition)->flags = it.kind_flags;
        EXPECT_EQ(set_monster_target(0, 2, it.priority), it.changes) << it.name;
    }
}
