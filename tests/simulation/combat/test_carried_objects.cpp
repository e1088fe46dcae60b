#include "tests/simulation/combat/duel.h"

#include "simulation/combat/artifacts.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/combat/damage_reactions.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"

using namespace vask;

namespace {

struct carried_objects : duel {
    // An orb that throws four arrows for whoever carries it, and then is used up.
    static int16_t load_orb()
    {
        if (find_tag("proj"_tag, "orb"_tag) == no_tag_identifier) {
            artifact_definition orb{};
            orb.flags = artifact_overrides_attack | artifact_vanishes_after_last_charge;
            orb.monster_restriction_tag = no_tag;
            orb.initial_charges = 4;
            orb.collection_tag = "sold"_tag;
            orb.attack.flags = attack_is_primary;
            orb.attack.projectile_tag = "arow"_tag;
            orb.attack.maximum_range = 4096;
            orb.attack.initial_velocity = 120;
            orb.attack.repetitions = 1;
            byte_swap_monster_attacks(&orb.attack, 1);
            make_definition_tag(artifact_definitions, "orb"_tag, orb);
            projectile_definition thing = make_thing(projectile_becomes_dormant_at_rest);
            thing.detonation_frequency = 0;
            thing.artifact_tag = "orb"_tag;
            make_definition_tag(projectile_definitions, "orb"_tag, thing);
        }
        return load_projectile_definition("orb"_tag);
    }

    static void shoot_with_artifact(int16_t monster)
    {
        ASSERT_TRUE(fire_monster_attack(monster, artifact_attack, fire_prepare));
        begin_monster_attack(monster);
        fire_monster_attack(monster, artifact_attack, fire_launch);
    }
};

} // namespace

TEST_F(carried_objects, keep_their_charges_from_hand_to_hand)
{
    start_duel({swordsman, swordsman, swordsman});
    const int16_t orb = lay_down(load_orb(), centre, centre);
    const uint16_t identifier = objects[orb].identifier;
    move_to(0, centre, centre);
    move_to(1, centre, centre + 3000);
    EXPECT_TRUE(object_within_reach(0, orb));
    EXPECT_EQ(monster_pick_up_object(0, orb), may_take);
    EXPECT_EQ(monster_may_take_object(1, orb, identifier), 0); // out of sight
    EXPECT_EQ(objects[orb].charges, 4);

    set_target(0, 1);
    EXPECT_EQ(choose_monster_attack(0, choose_in_range), artifact_attack);
    shoot_with_artifact(0);
    EXPECT_EQ(objects[orb].charges, 3);

    damage_context context;
    context.centre = where_is(0);
    context.centre.x += 300;
    kill_monster(0, nullptr, context, death_soft);
    EXPECT_EQ(objects[orb].owner_kind, owner_projectile);
    run_to(game_data->game_time + 100);
    ASSERT_TRUE(objects.get(orb, identifier));
    EXPECT_EQ(objects[orb].owner_kind, owner_resting_projectile);

    EXPECT_EQ(monster_pick_up_object(2, orb), may_take);
    EXPECT_EQ(objects[orb].charges, 3);
    move_to(2, centre, centre);
    for (int32_t shot = 0; shot < 3; ++shot) {
        monsters[2].flags &= ~monster_target_changed;
        monsters[2].team = 0;
        set_target(2, 1);
        shoot_with_artifact(2);
    }
    EXPECT_EQ(monsters[2].carried_object, NONE);
    EXPECT_EQ(monsters[2].carried_artifact, NONE);
    EXPECT_EQ(objects.get(orb, identifier), nullptr);
}

TEST_F(carried_objects, are_as_many_as_there_is_room_for)
{
    start_duel({swordsman, bowman});
    const int16_t orb = lay_down(load_orb(), centre, centre);
    artifact_definitions.get_for_change(get_projectile_definition(objects[orb].owner)->artifact)->initial_charges = 512;
    monster_pick_up_object(0, orb);
    EXPECT_EQ(objects[orb].charges, 254);

    marker_data &marker = *find_marker(marker_unit, monsters[1].identifier);
    for (const auto &[count, taken] : {std::pair{256, INT8_MAX}, {NONE, 0}}) {
        get_monster_definition(monsters[1].definition)->initial_ammunition = static_cast<int16_t>(count);
        delete_monster(1, false);
        ASSERT_EQ(new_monster(&marker), 1);
        EXPECT_EQ(monsters[1].ammunition, taken);
    }
}

TEST_F(carried_objects, fall_with_the_ammunition)
{
    start_duel({bowman, swordsman});
    monster_definition &archer = *get_monster_definition(monsters[0].definition);
    archer.ammunition_projectile = load_orb();
    archer.maximum_ammunition = 2;
    for (int32_t taken = 1; taken <= 2; ++taken) {
        EXPECT_EQ(monster_pick_up_object(0, lay_down(archer.ammunition_projectile, centre, centre)),
            may_take | may_take_as_ammunition);
        EXPECT_EQ(monsters[0].ammunition, taken);
    }
    EXPECT_EQ(
        monster_pick_up_object(0, lay_down(archer.ammunition_projectile, centre, centre)), may_take); // its hands are free

    auto count_things = [] {
        return std::count_if(&objects[0], &objects[objects.high_water_count], [](const object &it) {
            return it.identifier && it.owner_kind == owner_projectile && !(it.flags & object_is_hidden);
        });
    };
    ASSERT_EQ(count_things(), 0);
    damage_context context;
    context.centre = where_is(0);
    kill_monster(0, nullptr, context, death_hard);
    EXPECT_EQ(count_things(), 3);
}

TEST_F(carried_objects, go_only_to_those_whom_they_are_meant_for)
{
    start_duel({bowman, swordsman});
    const int16_t kind = load_orb(), orb = lay_down(kind, centre, centre);
    for (const int16_t unit : {0, 1})
        get_monster_definition(monsters[unit].definition)->desired_projectile_volume = NONE;
    const auto takes = [&](int16_t unit) { return monster_may_take_object(unit, orb, objects[orb].identifier); };
    EXPECT_EQ(takes(0), may_take);
    artifact_definitions.get_for_change(get_projectile_definition(kind)->artifact)->monster_restriction_tag = "swor"_tag;
    EXPECT_EQ(takes(0), 0);
    EXPECT_EQ(takes(1), may_take);

    // An arrow in flight that turns into an orb in the hand.
    weapon_of(0).promotion_projectile = kind;
    const int16_t arrow =
        new_projectile({.definition = get_monster_attack(0, 0)->projectile, .origin = {centre, centre, 2000}});
    const int16_t caught = projectiles[arrow].object;
    EXPECT_EQ(monster_pick_up_object(1, caught), may_take | may_take_when_promoted);
    EXPECT_FALSE(projectiles.get(arrow));
    EXPECT_EQ(objects[caught].charges, 4);
    EXPECT_EQ(takes(1), 0) << "his hands are full";
}
