#include "tests/simulation/combat/duel.h"

#include "simulation/combat/damage_reactions.h"

using namespace vask;

namespace {

struct damage_reactions : duel {
    static damage_context hit(int16_t victim, const damage_definition &damage, int16_t amount, int16_t attacker = NONE)
    {
        damage_context context;
        context.amount = amount;
        context.mana = 2560;
        if (attacker != NONE) {
            context.owner = attacker;
            context.owner_identifier = monsters[attacker].identifier;
            context.owner_unit_type = monsters[attacker].unit_definition;
        }
        return monster_hit_by_damage(damage, context, victim);
    }
    static monster_definition &kind_of(int16_t monster) { return *get_monster_definition(monsters[monster].definition); }
    static int16_t *modifiers_of(int16_t monster)
    {
        return object_definitions.get_for_change(body_of(monster).definition)->effect_modifiers;
    }
};

} // namespace

// What comes of one blow on a man of 1000, by its kind and his state. A flinch takes a tenth.
TEST_F(damage_reactions, follow_the_kind_of_damage_and_the_state_of_its_victim)
{
    struct {
        const char *name;
        void (*prepare)();
        damage_type type;
        uint16_t flags;
        int16_t amount;
        int16_t lost, action;
    } const cases[] = {
        {"light blow", nullptr, damage_slashing_metal, 0, 99, 99, action_idle},
        {"blow that shakes him", nullptr, damage_slashing_metal, 0, 100, 100, action_flinching},
        {"stunning blow", nullptr, damage_slashing_metal, damage_can_stun, 10, 10, action_flinching},
        {"blow that shakes nobody", nullptr, damage_slashing_metal, damage_causes_no_flinch, 500, 500, action_idle},
        {"blow that he parries", [] { set_monster_action(0, action_blocking, 20); }, damage_slashing_metal, 0, 200, 0,
            action_blocking},
        {"blow that he can't parry", [] { set_monster_action(0, action_blocking, 20); }, damage_slashing_metal,
            damage_cannot_be_blocked, 180, 90, action_flinching},
        {"absorbed blow", [] { kind_of(0).absorbed_fraction = 65535; }, damage_slashing_metal, 0, 50, 0, action_idle},
        {"fire that he withstands", [] { modifiers_of(0)[fire_modifier] = 128; }, damage_fire, 0, 80, 40, action_idle},
        {"holding", nullptr, damage_holding, 0, 512, 0, action_held},
        {"holding what is held", [] { set_monster_action(0, action_held, 0); }, damage_holding, 0, 50, 50, action_held},
        {"healing", nullptr, damage_healing, 0, 256, 0, action_being_healed},
        {"stoning", nullptr, damage_stoning, 0, 256, 0, action_stoned},
        {"stoning the immune", [] { modifiers_of(0)[stone_modifier] = 0; }, damage_stoning, 0, 256, 0, action_idle},
        {"blow on stone", [] { set_monster_action(0, action_stoned, sub_action_stone); }, damage_slashing_metal, 0, 200, 400,
            action_stoned},
        {"blow on a weak one who turns to stone",
            [] {
                kind_of(0).flags |= monster_turns_to_stone_when_killed;
                body_of(0).maximum_vitality = 4004;
            },
            damage_slashing_metal, 0, 200, 200, action_stoned},
        {"paralysis", nullptr, damage_slashing_metal, damage_can_paralyse, 50, 50, action_paralysed},
        {"paralysing the immune", [] { modifiers_of(0)[paralysis_modifier] = 0; }, damage_slashing_metal, damage_can_paralyse,
            50, 50, action_idle},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.name);
        start_duel({swordsman, swordsman});
        set_monster_action(0, action_idle, 0);
        set_vitality(0, 1000);
        kind_of(0).flinch_system_shock = 6553;
        set_target(0, 1);
        if (it.prepare)
            it.prepare();
        set_target(0, 1);
        hit(0, {.type = it.type, .flags = it.flags}, it.amount, 1);
        EXPECT_EQ(1000 - body_of(0).vitality, it.lost);
        EXPECT_EQ(monsters[0].action, it.action);
    }
}

TEST_F(damage_reactions, hold_for_as_long_as_the_damage_says)
{
    start_duel({swordsman, swordsman});
    monsters[0].flags |= monster_stands_ground;
    get_monster_attack(1, 0)->maximum_range = 0;
    hit(0, {.type = damage_holding}, 512);
    run_to(game_data->game_time + 58);
    EXPECT_EQ(monsters[0].action, action_held);
    run_to(game_data->game_time + 6);
    EXPECT_NE(monsters[0].action, action_held);
}

TEST_F(damage_reactions, heal_the_living_and_kill_the_undead)
{
    for (const int16_t healing_fraction : {204, 0}) {
        start_duel({swordsman, swordsman});
        get_monster_attack(0, 0)->maximum_range = 0; // of both: they only look at each other
        kind_of(0).healing_fraction = healing_fraction;
        body_of(0).vitality = 100;
        hit(0, {.type = damage_healing}, 256, 1);
        run_to(game_data->game_time + 80);
        if (healing_fraction) {
            EXPECT_EQ(body_of(0).vitality, 512 * healing_fraction / 256);
            EXPECT_NE(monsters[0].action, action_being_healed);
        } else {
            EXPECT_EQ(monsters.get(0), nullptr);
            EXPECT_EQ(monsters[1].experience, 1);
        }
    }
}

TEST_F(damage_reactions, bring_the_charmed_over_and_confuse_for_a_time)
{
    start_duel({swordsman, swordsman, swordsman});
    const uint16_t identifier = monsters[0].identifier;
    hit(0, {.type = damage_charm}, 256, 1);
    EXPECT_EQ(monsters[0].team, 1);
    EXPECT_EQ(monsters[0].player, monsters[1].player);
    EXPECT_NE(monsters[0].identifier, identifier);
    EXPECT_TRUE(monsters.get(0));

    start_duel({swordsman, swordsman});
    get_monster_attack(0, 0)->maximum_range = 0;
    monsters[0].flags |= monster_cannot_be_commanded;
    monsters[0].status_flags |= monster_is_passive;
    hit(0, {.type = damage_explosion, .flags = damage_can_confuse}, 10, 1); // 2560 of mana: two seconds
    EXPECT_TRUE(monsters[0].status_flags & monster_is_confused);
    EXPECT_FALSE(set_monster_target(0, 1, 0));
    run_to(game_data->game_time + 62);
    EXPECT_FALSE(monsters[0].status_flags & monster_is_confused);
    EXPECT_TRUE(monsters[0].flags & monster_cannot_be_commanded) << "it is as it was";
    EXPECT_TRUE(monsters[0].status_flags & monster_is_passive);
}

TEST_F(damage_reactions, reward_the_killer)
{
    start_duel({swordsman, swordsman});
    kind_of(0).experience_point_value = -100;
    for (const int8_t experience : {100, 127}) {
        hit(0, {.type = damage_slashing_metal}, 30000, 1);
        EXPECT_EQ(monsters.get(0), nullptr);
        EXPECT_EQ(monsters[1].experience, experience);
        start_duel({swordsman, swordsman});
        kind_of(0).experience_point_value = -100;
        monsters[1].experience = 100;
    }
}

TEST_F(damage_reactions, paralysis_wears_off_and_stone_stays)
{
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 0, 44, 60}, {swordsman, 1, 110, 110}});
    hit(0, {.type = damage_slashing_metal, .flags = damage_can_paralyse}, 1);
    hit(1, {.type = damage_stoning}, 256);
    set_drawing_enabled(false);
    run_to(150);
    EXPECT_EQ(monsters[0].action, action_paralysed);
    run_to(500);
    EXPECT_NE(monsters[0].action, action_paralysed);
    EXPECT_EQ(monsters[1].action, action_stoned);
    EXPECT_EQ(monsters[1].sub_action, sub_action_stone);
}

TEST_F(damage_reactions, stoning_shows_no_detonation_unless_its_victim_is_immune)
{
    start_duel({swordsman, bowman});
    for (const char *victim : {"a man", "a statue"})
        EXPECT_EQ(hit(0, {.type = damage_stoning}, 256).mode, damage_reported_impact) << victim;
    modifiers_of(1)[stone_modifier] = 0;
    EXPECT_EQ(hit(1, {.type = damage_stoning}, 256).mode, 0);
}

TEST_F(damage_reactions, are_milder_for_the_player_of_an_easy_campaign)
{
    start_duel({swordsman, swordsman});
    ASSERT_TRUE(game_has_option(option_campaign));
    constexpr int16_t losses[] = {100, 150, 200};
    for (int16_t difficulty = 0; difficulty < std::ssize(losses); ++difficulty)
        for (const int16_t victim : {0, 1}) {
            game_data->difficulty = difficulty;
            set_vitality(victim, 1000);
            hit(victim, {.type = damage_slashing_metal}, 200);
            EXPECT_EQ(1000 - body_of(victim).vitality, victim == 0 ? losses[difficulty] : 200);
        }
}

TEST_F(damage_reactions, drive_the_badly_hurt_berserk_and_out_of_reach_of_orders)
{
    start_duel({swordsman, swordsman});
    kind_of(1).berserk_health_fraction = 32768;
    set_vitality(1, 1000);
    const uint16_t identifier = monsters[1].identifier;
    hit(1, {.type = damage_slashing_metal}, 500, 0);
    EXPECT_FALSE(monsters[1].status_flags & monster_is_berserk);
    hit(1, {.type = damage_slashing_metal}, 1, 0);
    EXPECT_TRUE(monsters[1].status_flags & monster_is_berserk);
    EXPECT_EQ(get_target(monsters[1]), nullptr);
    EXPECT_NE(monsters[1].identifier, identifier);
    EXPECT_NE(monsters[1].identifier, monsters[0].identifier);

    body_of(1).facing = 0;
    move_to(0, where_is(1).x - 9 * world_one, where_is(1).y);
    EXPECT_EQ(find_monster_target(1, search_ahead), 0) << "he looks behind him too";
}
