#include "tests/support/battle_effects.h"

#include "simulation/combat/attacks.h"
#include "simulation/combat/projectiles.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_data.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/world_checksum.h"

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

    // Drops of blood, and the body that takes their place for those who don't want to see them.
    static void make_gore_tags()
    {
        projectile_definition drop =
            make_thing(projectile_is_bloody | projectile_bloodies_landscape | projectile_can_be_mirrored);
        drop.random_initial_velocity = 20;
        drop.debris_sequence = drop.bounce_sequence = 0;
        make_definition_tag(projectile_definitions, "drop"_tag, drop);
        projectile_group_definition gore = make_group("drop"_tag, 4);
        gore.elements[0].count.delta = 4;
        make_definition_tag(projectile_group_definitions, "gore"_tag, gore);
        local_projectile_group_definition body = get_default_local_projectile_group_definition();
        body.collection_reference_tag = "sold"_tag;
        body.flight_sequence = 0;
        make_definition_tag(local_projectile_group_definitions, "nobd"_tag, body);
    }
};

} // namespace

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
    for (int32_t time = 30; time < 4000 && count_team(0) && count_team(1); time += 5) {
        run_to(time);
        has_flown |= projectiles.active_count > 0;
    }
    EXPECT_TRUE(has_flown);
    EXPECT_TRUE(count_team(0) < 4 || count_team(1) < 4);
}

TEST_F(battles, who_allies_lets_go_of_the_others_until_they_strike)
{
    start_battle(line_up(swordsman, 5, 3));
    game_data->options |= option_alliances;
    run_to(100);
    ASSERT_TRUE(get_target(monsters[0]));
    set_team_alliance(0, 1, true);
    EXPECT_FALSE(get_target(monsters[0]));
    for (int32_t time = 100; time < 2000 && teams_are_allied(0, 1); time += 10)
        run_to(time);
    EXPECT_FALSE(teams_are_allied(0, 1));
    const int32_t left = count_team(0) + count_team(1);
    set_team_alliance(0, 1, true);
    set_team_alliance(1, 0, true);
    run_to(game_data->game_time + 600);
    EXPECT_EQ(count_team(0) + count_team(1), left);
    EXPECT_TRUE(teams_are_allied(0, 1) && teams_are_allied(1, 0));
}

TEST_F(battles, only_a_blow_at_a_man_ends_his_alliance)
{
    enum victim_kind { enemy_man, game, wounded_friend }; // game counts to a team as well
    for (const victim_kind kind : {game, wounded_friend, enemy_man}) {
        start_battle({{swordsman, 0, 60, 60}, {bowman, 1, 61, 60}});
        game_data->options |= option_alliances;
        set_team_alliance(0, 1, true);
        set_team_alliance(1, 0, true);
        const int16_t man = 0, victim = 1;
        if (kind == game)
            get_monster_definition(monsters[victim].definition)->monster_class = class_ambient_life;
        else if (kind == wounded_friend)
            get_projectile_definition(get_monster_attack(man, 0)->projectile)->damage.type = damage_healing;
        issue_attack_command(issued_by_player, {}, 1, &man, 1, &victim);
        run_to(600);
        EXPECT_EQ(count_team(0) + count_team(1) == 2, kind == wounded_friend);
        EXPECT_EQ(teams_are_allied(1, 0), kind != enemy_man);
    }
}

// Whatever is drawn meanwhile.
TEST_F(battles, the_same_battle_ends_in_the_same_state)
{
    make_gore_tags();
    auto fight = [](bool is_drawn, bool is_gore_reduced) {
        set_drawing_enabled(is_drawn);
        game_preferences->flags = is_gore_reduced ? game_preferences->flags | preference_reduced_gore
                                                  : game_preferences->flags & ~preference_reduced_gore;
        std::vector<placed_soldier> soldiers = line_up(swordsman, 6, 12);
        for (int32_t i = 0; i < 6; ++i) {
            soldiers.push_back({bowman, 0, 56, 60 + i});
            soldiers.push_back({bowman, 1, 76, 60 + i, 32768});
        }
        start_battle(soldiers, 99);
        for (const int16_t unit : {0, 12})
            get_monster_definition(monsters[unit].definition)->dying_group = load_projectile_group_definition("gore"_tag);
        bool has_hidden_blood = false, has_body = false;
        for (int32_t time = 5; time <= 800; time += 5) {
            run_to(time);
            has_body |= local_projectile_groups.active_count > 0;
            has_hidden_blood |= std::any_of(&objects[0], &objects[objects.high_water_count],
                [](const object &it) { return it.identifier && it.flags & object_is_not_drawn; });
        }
        EXPECT_EQ(has_hidden_blood, is_gore_reduced);
        EXPECT_EQ(has_body, is_gore_reduced);
        EXPECT_LT(count_team(0) + count_team(1), 18) << "too few have died to show anything";
        return std::pair{get_game_random_seed(), checksum_world()};
    };
    const auto first = fight(false, false);
    EXPECT_EQ(first, fight(true, false));
    EXPECT_EQ(first, fight(false, true));
}

// Numbers that no sensible data holds: the battle may be absurd, but goes on.
TEST_F(battles, survive_broken_definitions)
{
    static constexpr int16_t extremes[] = {0, 1, -1, 255, 256, -256, 32767, -32768};
    random_stream stream{4711};
    auto spoil = [&stream](void *record, size_t first, size_t end, int32_t one_in) {
        for (size_t offset = first; offset + 2 <= end; offset += 2)
            if (stream.draw() % one_in == 0)
                std::memcpy(static_cast<char *>(record) + offset, &extremes[stream.draw() % std::size(extremes)], 2);
    };
    for (int32_t round = 0; round < 20; ++round) {
        SCOPED_TRACE(round);
        std::vector<placed_soldier> soldiers = line_up(swordsman, 8, 5);
        for (int32_t i = 0; i < 8; ++i) {
            soldiers.push_back({bowman, 0, 60, 100 + i}); // far from the swordsmen, who are sound
            soldiers.push_back({bowman, 1, 68, 100 + i, 32768});
        }
        start_battle(soldiers);
        monster_definition &archer = *get_monster_definition(monsters[16].definition);
        monster_attack &attack = archer.attacks[0];
        spoil(&attack, 0, 4, 4);
        spoil(&attack, offsetof(monster_attack, minimum_range), offsetof(monster_attack, sequences), 4);
        spoil(&attack, offsetof(monster_attack, repetitions), offsetof(monster_attack, projectile), 4);
        projectile_definition &arrow = *get_projectile_definition(attack.projectile);
        spoil(&arrow, 0, 4, 2);
        arrow.flags &= ~projectile_is_lightning;
        spoil(&arrow, offsetof(projectile_definition, inertia), offsetof(projectile_definition, lightning_tag), 4);
        spoil(&arrow, offsetof(projectile_definition, animation_rate),
            offsetof(projectile_definition, promotion_projectile_tag), 4);
        spoil(&arrow, offsetof(projectile_definition, damage), offsetof(projectile_definition, artifact_tag), 3);
        const bool floods = round & 1; // and leaves no record for a blow
        arrow.contrail_projectile = floods ? attack.projectile : NONE;
        arrow.promotion_projectile = attack.projectile;
        spoil(object_definitions.get_for_change(arrow.object_definition), 0, 50, 6);
        run_to(400);
        int32_t unhurt = 0;
        for (int16_t i = 0; i < 16; ++i)
            unhurt += monsters.get(i) && get_body(monsters[i]).vitality == 512;
        EXPECT_TRUE(floods || unhurt < 16);
    }
}
