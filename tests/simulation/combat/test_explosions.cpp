#include "tests/simulation/combat/duel.h"

#include "simulation/combat/damage_reactions.h"

using namespace vask;

namespace {

constexpr damage_definition blast = {.type = damage_explosion,
    .flags = damage_has_area,
    .damage = 256,
    .radius = 1024,
    .rate_of_expansion = 256,
    .damage_to_velocity = 1024};

struct explosions : duel {
    static void explode_at(int32_t x, int32_t y, const damage_definition &damage)
    {
        damage_context context;
        context.centre = {x, y, 0};
        cause_damage(NONE, damage, context);
    }

    // The archer's arrow becomes a bomb that lies about and goes off when it is hurt.
    static int16_t make_bomb(uint16_t damage_flags)
    {
        projectile_definition &bomb = weapon_of(0);
        bomb.projectile_class = projectile_explosive_object;
        bomb.flags = projectile_becomes_dormant_at_rest;
        bomb.damage = blast;
        bomb.damage.flags = damage_flags;
        object_definitions.get_for_change(bomb.object_definition)->vitality = 20;
        return get_monster_attack(0, 0)->projectile;
    }

    static int32_t count_bombs()
    {
        int32_t count = 0;
        for (int16_t index = 0; index < objects.high_water_count; ++index)
            count += objects.get(index) &&
                (objects[index].owner_kind == owner_projectile || objects[index].owner_kind == owner_resting_projectile);
        return count;
    }

    static void make_death_blast_tags()
    {
        if (find_tag("prgr"_tag, "boom"_tag) != no_tag_identifier)
            return;
        projectile_definition bomb = get_default_projectile_definition();
        bomb.object_tag = "thng"_tag;
        bomb.flags = projectile_detonates_immediately;
        bomb.damage = blast;
        bomb.damage.flags = damage_has_area | damage_is_instantaneous;
        bomb.damage.damage = 20000;
        make_definition_tag(projectile_definitions, "boom"_tag, bomb);
        projectile_group_definition group = get_default_projectile_group_definition();
        group.element_count = 1;
        group.elements[0].projectile_tag = "boom"_tag;
        make_definition_tag(projectile_group_definitions, "boom"_tag, group);
    }
};

} // namespace

TEST_F(explosions, reach_one_ring_after_the_other)
{
    start_duel({bowman, swordsman, swordsman, swordsman, swordsman});
    constexpr int32_t distances[] = {100, 300, 600, 1000, 1024};
    for (int16_t i = 0; i < 5; ++i) {
        move_to(i, centre + distances[i], centre);
        set_vitality(i, 10000);
    }
    explode_at(centre, centre, blast);
    for (int32_t ring = 1; ring <= 5; ++ring) {
        update_explosions();
        for (int16_t i = 0; i < 5; ++i) {
            const int32_t distance = distances[i], loss = 10000 - body_of(i).vitality;
            EXPECT_EQ(loss, distance < 256 * ring && distance < 1024 ? 256 - (distance - distance / 4) * 256 / 1024 : 0)
                << distance << " in ring " << ring;
        }
    }
}

TEST_F(explosions, always_find_room)
{
    start_duel();
    for (int16_t i : {0, 1})
        set_vitality(i, 10000);
    move_to(0, centre, centre);
    move_to(1, centre + 9000, centre);
    damage_definition quick = blast, still = blast, empty = blast;
    still.rate_of_expansion = 0;
    empty.radius = 0;
    explode_at(centre, centre, still);
    explode_at(centre, centre, empty);
    for (int32_t i = 0; i < 16; ++i)
        explode_at(centre + 9000, centre, quick);
    for (int32_t tick = 0; tick < 4; ++tick)
        update_explosions();
    EXPECT_EQ(body_of(0).vitality, 10000) << "without a rate nobody is reached";
    EXPECT_EQ(body_of(1).vitality, 10000 - 16 * 256);
}

// Each sets off its neighbours: at once, one inside the other, or as the fronts reach them.
TEST_F(explosions, set_off_what_lies_beside_them)
{
    for (const uint16_t flags : {damage_has_area | damage_is_instantaneous, +damage_has_area}) {
        start_duel();
        const int16_t bomb = make_bomb(flags);
        const int32_t side = flags & damage_is_instantaneous ? 31 : 7;
        for (int32_t i = 0; i < side * side; ++i)
            lay_down(bomb, 10000 + i % side * 500, 10000 + i / side * 500);
        ASSERT_EQ(count_bombs(), side * side);
        explode_at(10000, 10000, blast);
        run_to(game_data->game_time + 120);
        EXPECT_LT(count_bombs(), flags & damage_is_instantaneous ? 1 : 25);
        EXPECT_LT(projectiles.active_count, 5);
    }
}

TEST_F(explosions, of_the_dying_kill_once_and_pass_on)
{
    make_death_blast_tags();
    start_duel({swordsman, swordsman, swordsman, swordsman, bowman});
    monster_definition &man = *get_monster_definition(monsters[0].definition);
    man.dying_group = man.exploding_group = load_projectile_group_definition("boom"_tag);
    for (int16_t i = 0; i < 4; ++i)
        move_to(i, centre + i * 600, centre);
    move_to(4, centre, centre + 8000);
    damage_context context;
    context.centre = where_is(0);
    kill_monster(0, nullptr, context, death_soft);
    EXPECT_EQ(monsters.active_count, 1);
    run_to(game_data->game_time + 100);
    EXPECT_EQ(monsters.active_count, 1);
    EXPECT_EQ(projectiles.active_count, 0);
}

TEST_F(explosions, end_a_suicide_attacker_with_his_victim)
{
    make_death_blast_tags();
    start_duel({swordsman, bowman});
    get_monster_attack(0, 0)->projectile = load_projectile_definition("boom"_tag);
    move_to(0, centre, centre);
    move_to(1, centre + 1000, centre);
    monsters[1].flags |= monster_never_moves;
    get_monster_attack(1, 0)->maximum_range = 0;
    set_monster_target(0, 1, 0);
    run_to(game_data->game_time + 200);
    EXPECT_EQ(monsters.active_count, 0);
}

TEST_F(explosions, with_more_in_reach_than_they_can_hold_take_the_units_first)
{
    start_duel();
    for (int32_t i = 0; i < 100; ++i)
        lay_down(get_monster_attack(0, 0)->projectile, centre, centre - 600);
    move_to(1, centre, centre + 600);
    explode_at(centre, centre, blast);
    for (int32_t tick = 0; tick < 4; ++tick)
        update_explosions();
    EXPECT_LT(body_of(1).vitality, body_of(1).maximum_vitality);
}

TEST_F(explosions, hurt_the_more_the_larger_their_amount_is)
{
    start_duel();
    constexpr damage_definition cases[] = {{damage_kinetic, damage_spares_monsters | damage_proportional_to_velocity, 20000},
        {damage_kinetic, damage_spares_monsters, 25600, 25600}};
    for (const damage_definition &damage : cases)
        for (int32_t blow = 0; blow < 20; ++blow) {
            damage_context context{.velocity = {512, 0, 0}};
            cause_damage(monsters[1].object, damage, context);
            EXPECT_GE(context.amount, 25600);
        }
}
