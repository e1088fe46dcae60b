#include "tests/simulation/combat/duel.h"

#include "render/scene.h"
#include "simulation/combat/artifacts.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/effects/lightning.h"

using namespace vask;

namespace {

struct odd_projectiles : duel {
    static int16_t add_thing(tag code, const projectile_definition &thing)
    {
        make_definition_tag(projectile_definitions, code, thing);
        return load_usable_definition(projectile_definitions, code);
    }
    static int16_t launch(int16_t definition, uint16_t flags = 0, world_point3d origin = {centre, centre + 5000, 2000})
    {
        return new_projectile({.definition = definition, .flags = flags, .origin = origin});
    }
    static void run_projectiles(int32_t ticks)
    {
        for (int32_t tick = 0; tick < ticks; ++tick) {
            update_lightning();
            update_projectiles();
        }
    }
};

} // namespace

TEST_F(odd_projectiles, a_look_changes_the_contrail_but_gives_none)
{
    make_definition_tag(projectile_definitions, "inst"_tag, make_thing());
    start_duel();
    projectile_definition thing = make_thing();
    launch(add_thing("bare"_tag, thing), projectile_has_electric_look);
    EXPECT_EQ(count_draws([] { run_projectiles(20); }), 0);
    EXPECT_EQ(projectiles.active_count, 1);

    thing.contrail_tag = "arow"_tag;
    launch(add_thing("tail"_tag, thing), projectile_has_electric_look);
    run_projectiles(2);
    ASSERT_EQ(projectiles.active_count, 3);
    EXPECT_EQ(get_definition_subgroup(projectile_definitions, projectiles[2].definition), "inst"_tag);
}

TEST_F(odd_projectiles, harmless_ones_go_when_their_time_is_up)
{
    start_duel();
    projectile_definition chip = make_thing();
    chip.lifespan = {30, 0};
    launch(add_thing("chip"_tag, chip), projectile_is_harmless);
    run_projectiles(29);
    EXPECT_EQ(projectiles.active_count, 1);
    run_projectiles(1);
    EXPECT_EQ(projectiles.active_count, 0);
}

TEST_F(odd_projectiles, a_bolt_aimed_off_the_map_detonates_on_it)
{
    start_duel();
    lightning_definition bolt = make_bolt(lightning_ignores_models);
    bolt.velocity = 2000;
    make_definition_tag(lightning_definitions, "bolt"_tag, bolt);
    projectile_definition spark = make_thing(projectile_is_lightning | projectile_remains_after_detonation);
    spark.lightning_tag = "bolt"_tag;
    spark.debris_sequence = 0;
    const int16_t index = new_projectile({.definition = add_thing("sprk"_tag, spark),
        .flags = projectile_has_target_point,
        .origin = {4096, 4096, 500},
        .target_point = {4096, -25000, 500}});
    ASSERT_NE(index, NONE);
    run_projectiles(30);
    EXPECT_EQ(objects[projectiles[index].object].location.y, 0);
}

TEST_F(odd_projectiles, a_bolt_of_countless_copies_and_forks_is_drawn_and_the_frame_ends)
{
    start_duel();
    lightning_definition bolt = make_bolt();
    bolt.velocity = 2000;
    bolt.copies = INT16_MAX;
    bolt.fork_segments = {INT16_MAX, 0};
    make_definition_tag(lightning_definitions, "many"_tag, bolt);
    new_lightning({.definition = load_lightning_definition("many"_tag),
        .origin = {centre, centre - 1000, 500},
        .end = {centre, centre + 1000, 500}});
    set_observer_location({centre - observer_focus_distance, centre, 0});
    run_projectiles(2);
    set_drawing_enabled(true);
    run_passes(1);
    render_statistics frame{};
    get_render_statistics(frame);
    EXPECT_GT(frame.drawn[counted_triangles] - frame.drawn[counted_landscape], 100) << "triangles that are not the ground";
}

TEST_F(odd_projectiles, the_blast_that_one_is_promoted_to_comes_once)
{
    start_duel();
    projectile_definition blast = make_thing(projectile_detonates_immediately), bomb = make_thing();
    blast.damage = {damage_explosion, damage_is_instantaneous, 600, 0, 1024, 0, 0, 0};
    add_thing("blst"_tag, blast);
    bomb.promotion_fraction = 65535;
    bomb.promotion_projectile_tag = "blst"_tag;
    set_vitality(1, 30000);
    detonate_projectile(nullptr, 0, launch(add_thing("bomb"_tag, bomb), 0, where_is(1)), NONE, false);
    ASSERT_TRUE(monsters.get(1));
    EXPECT_EQ(body_of(1).vitality, 30000 - 600);
}

TEST_F(odd_projectiles, one_that_bursts_into_its_like_comes_to_an_end)
{
    start_duel();
    make_definition_tag(projectile_group_definitions, "twin"_tag, make_group("twin"_tag, 2));
    projectile_definition twin = make_thing(projectile_detonates_immediately);
    twin.detonation_tag = "twin"_tag;
    const int16_t definition = add_thing("twin"_tag, twin);
    ASSERT_NE(definition, NONE);
    launch(definition);
    EXPECT_EQ(projectiles.active_count, 0);
    EXPECT_NE(launch(get_monster_attack(0, 0)->projectile), NONE);
}

TEST_F(odd_projectiles, many_that_burst_without_end_share_the_launches_of_a_tick)
{
    start_duel();
    add_thing("chip"_tag, make_thing());
    add_thing("puff"_tag, make_thing(projectile_detonates_immediately));
    projectile_group_definition burst = make_group("chip"_tag, 1); // one that stays for each burst
    burst.elements[burst.element_count++] = make_group("puff"_tag, INT16_MAX).elements[0];
    make_definition_tag(projectile_group_definitions, "well"_tag, burst);
    projectile_definition well = make_thing(projectile_continually_detonates | projectile_remains_after_detonation);
    well.detonation_tag = "well"_tag;
    const int16_t definition = add_thing("well"_tag, well);
    for (int32_t i = 0; i < 50; ++i)
        launch(definition);
    run_projectiles(1);
    EXPECT_EQ(projectiles.active_count, 50 + 8);
    run_projectiles(1);
    EXPECT_EQ(projectiles.active_count, 50 + 16);
}

// There are only so many records and objects, and a battle may last for hours.
TEST_F(odd_projectiles, however_many_shots_lie_about_there_is_room_for_the_next)
{
    const struct {
        uint32_t flags;
        bool is_gathered;
    } kinds[] = {{projectile_becomes_dormant_at_rest, false}, {0, false}, {projectile_animates_at_rest, false},
        {projectile_becomes_dormant_at_rest, true}};
    for (const auto &kind : kinds) {
        start_duel({bowman, swordsman});
        projectile_definition stick = make_thing(kind.flags);
        stick.detonation_frequency = 0;
        stick.volume = NONE;
        const int16_t definition = add_thing("stik"_tag, stick);
        if (kind.is_gathered)
            get_monster_definition(monsters[0].definition)->ammunition_projectile = definition;
        const auto shoot = [&](int16_t owner) {
            return new_projectile({.definition = definition, .origin = {centre, centre + 5000, 0}, .owner = owner});
        };
        const int16_t remains = shoot(NONE), body = projectiles[remains].object;
        run_projectiles(20);
        for (int32_t shot = 0; shot < 3500; ++shot) {
            ASSERT_NE(shoot(0), NONE) << shot;
            if (shot % 20 == 0)
                run_projectiles(20);
        }
        run_projectiles(20);
        EXPECT_EQ(objects.active_count > 3500, kind.is_gathered) << objects.active_count;
        EXPECT_TRUE(objects.get(body));
    }
}

TEST_F(odd_projectiles, what_bursts_as_it_lands_does_so_among_many_others)
{
    start_duel();
    projectile_definition stick = make_thing(), bomb = make_thing();
    stick.detonation_frequency = 0;
    bomb.detonation_frequency = 65535;
    const int16_t definition = add_thing("stik"_tag, stick);
    for (int32_t i = 0; i < 600; ++i)
        launch(definition);
    const int16_t body = projectiles[launch(add_thing("bomb"_tag, bomb), 0, {centre, centre + 5000, 0})].object;
    run_projectiles(20);
    EXPECT_FALSE(objects.get(body));
}

TEST_F(odd_projectiles, what_is_picked_up_before_the_blast_arrives_stays_in_the_hand)
{
    start_duel();
    projectile_definition stone = make_thing(projectile_becomes_dormant_at_rest);
    stone.volume = get_monster_definition(monsters[0].definition)->desired_projectile_volume = 1;
    const int16_t thing = lay_down(add_thing("ston"_tag, stone), centre, centre + 5000);
    const uint16_t identifier = objects[thing].identifier;
    damage_context context;
    context.centre = {centre, centre + 5500, 0};
    cause_damage(NONE, {damage_explosion, damage_has_area, 5000, 0, 1024, 0, 100, 4096}, context);
    ASSERT_EQ(monster_pick_up_object(0, thing), may_take);
    for (int32_t tick = 0; tick < 12; ++tick)
        update_explosions();
    ASSERT_TRUE(objects.get(thing, identifier));
    EXPECT_EQ(objects[thing].owner_kind, owner_resting_projectile);
}

TEST_F(odd_projectiles, tags_that_name_what_is_not_there_are_refused)
{
    start_duel();
    tag code = "odd0"_tag;
    auto loads = [&code](auto &group, const auto &definition) {
        make_definition_tag(group, ++code, definition);
        const bool is_usable = load_usable_definition(group, code) != NONE;
        EXPECT_EQ(is_usable, get_pending_error() == error_none);
        clear_pending_error();
        return is_usable;
    };
    using thing = projectile_definition;
    EXPECT_TRUE(loads(projectile_definitions, make_thing()));
    for (tag thing::*reference : {&thing::collection_tag, &thing::object_tag, &thing::detonation_tag, &thing::contrail_tag,
             &thing::promotion_projectile_tag, &thing::promotion_group_tag, &thing::artifact_tag,
             &thing::local_projectile_group_tag}) {
        thing broken = make_thing();
        broken.*reference = "gone"_tag;
        EXPECT_FALSE(loads(projectile_definitions, broken)) << code - "odd0"_tag;
    }
    EXPECT_FALSE(loads(projectile_definitions, make_thing(projectile_is_lightning))) << "without a bolt";

    const struct {
        tag projectile;
        int16_t element_count;
        bool is_usable;
    } groups[] = {{"arow"_tag, 1, true}, {"gone"_tag, 1, false}, {no_tag, 1, false}, {no_tag, 0, true}, {no_tag, -5, true},
        {"arow"_tag, 32767, true}};
    for (const auto &it : groups) {
        projectile_group_definition group = make_group(it.projectile, 1);
        std::ranges::fill(group.elements, group.elements[0]);
        group.element_count = it.element_count;
        EXPECT_EQ(loads(projectile_group_definitions, group), it.is_usable) << it.element_count;
    }

    for (const tag projectile : {"arow"_tag, "gone"_tag}) {
        artifact_definition orb{};
        orb.collection_tag = "sold"_tag;
        orb.attack.projectile_tag = projectile;
        byte_swap_monster_attacks(&orb.attack, 1);
        EXPECT_EQ(loads(artifact_definitions, orb), projectile == "arow"_tag);
    }
}

TEST_F(odd_projectiles, say_which_tags_they_need)
{
    start_duel();
    make_definition_tag(projectile_group_definitions, "hail"_tag, make_group("arow"_tag, 2));
    projectile_definition shell = make_thing();
    shell.detonation_tag = "hail"_tag;
    shell.contrail_tag = "blad"_tag;
    const int16_t definition = add_thing("shel"_tag, shell);
    static std::string needed;
    needed.clear();
    const dependency_report note = [](tag, tag subgroup, const int16_t *) {
        needed += subgroup == no_tag ? "- " : std::string(tag_to_string(subgroup)) + ' ';
    };
    static_cast<definition_group &>(projectile_definitions).list_dependencies(definition, note);
    static_cast<definition_group &>(projectile_group_definitions)
        .list_dependencies(get_projectile_definition(definition)->detonation_group, note);
    EXPECT_EQ(needed, "sold thng hail - blad - arow ");
}

TEST_F(odd_projectiles, a_guided_one_turns_towards_its_target_every_eighth_tick_and_no_faster_than_it_can)
{
    start_duel();
    projectile_definition thing = make_thing(projectile_is_guided);
    thing.guided_turning_speed = 512; // a sixteenth of a circle in eight ticks
    const int16_t definition = add_thing("seek"_tag, thing);
    const struct {
        int32_t time, target_x, target_y, turn;
    } cases[] = {{6, 0, 5000, 0}, {7, 0, 5000, 4096}, {15, 0, -5000, -4096}, {7, 5000, 995, 2048}};
    for (const auto &it : cases) {
        move_to(1, centre + it.target_x, centre + it.target_y);
        const int16_t shot = new_projectile({.definition = definition, .origin = {centre, centre, 4000}, .target_monster = 1});
        ASSERT_NE(shot, NONE);
        object &body = objects[projectiles[shot].object];
        body.velocity = {400, 0, 0};
        projectiles[shot].guided_speed = 400;
        game_data->game_time = it.time;
        update_projectiles();
        EXPECT_NEAR(signed_angle_difference(0, arctangent(body.velocity.i, body.velocity.j)), it.turn, 128) << it.target_y;
        end_projectile(shot);
    }
}

TEST_F(odd_projectiles, a_guided_one_detonates_when_it_has_passed_its_point)
{
    start_duel();
    const int16_t shot = new_projectile({.definition = add_thing("pass"_tag, make_thing(projectile_is_guided)),
        .flags = projectile_has_target_point,
        .origin = {centre, centre + 5000, 4000},
        .velocity = {50, 0, 0},
        .target_point = {centre + 500, centre + 5000, 0}});
    run_projectiles(11);
    EXPECT_TRUE(projectiles.get(shot));
    run_projectiles(1);
    EXPECT_FALSE(projectiles.get(shot));
}

TEST_F(odd_projectiles, a_bolt_strikes_whoever_stands_in_its_way)
{
    start_duel({bowman, swordsman, swordsman});
    lightning_definition bolt = make_bolt();
    bolt.velocity = 200;
    make_definition_tag(lightning_definitions, "slow"_tag, bolt);
    projectile_definition spark = make_thing(projectile_is_lightning);
    spark.lightning_tag = "slow"_tag;
    spark.damage = {damage_explosive_electricity, 0, 100};
    const int16_t definition = add_thing("zap!"_tag, spark);
    body_of(1).radius = 400; // a bolt bends
    body_of(1).highest = 1000;
    world_point3d origin;
    get_object_point(object_point_middle, monsters[0].object, &origin);
    for (const int16_t victim : {1, 2}) {
        new_projectile({.definition = definition, .origin = origin, .owner = 0, .target_monster = 2});
        run_projectiles(30);
        EXPECT_EQ(body_of(1).vitality, 412);
        EXPECT_EQ(body_of(2).vitality, victim == 2 ? 412 : 512);
        move_to(1, centre, centre + 5000);
    }
}

TEST_F(odd_projectiles, a_bolt_hurts_all_along_its_way_but_not_its_caster)
{
    start_duel({bowman, swordsman});
    lightning_definition bolt = make_bolt(lightning_moves_objects);
    bolt.damage = {damage_explosive_electricity, damage_is_instantaneous | damage_spares_owner, 20, 0, 600};
    make_definition_tag(lightning_definitions, "area"_tag, bolt);
    set_vitality(1, 10000);
    new_lightning({.definition = load_lightning_definition("area"_tag),
        .origin_object = monsters[0].object,
        .target_object = monsters[1].object,
        .origin = where_is(0)});
    run_projectiles(30);
    EXPECT_EQ(body_of(0).vitality, body_of(0).maximum_vitality);
    EXPECT_LT(body_of(1).vitality, 10000);
    EXPECT_EQ(monsters[1].last_attacker, 0);
}

TEST_F(odd_projectiles, one_that_strikes_by_its_speed_does_so_from_every_side)
{
    start_duel();
    projectile_definition dart = make_thing();
    dart.damage = {damage_kinetic, 0, 50};
    const int16_t definition = add_thing("dart"_tag, dart);
    int16_t vitality = body_of(1).vitality;
    for (const auto &[x, y] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {-1, -1}}) {
        const world_point3d at = where_is(1);
        const auto velocity = [](int32_t way) { return static_cast<int16_t>(60 * way); };
        new_projectile({.definition = definition,
            .origin = {at.x - 600 * x, at.y - 600 * y, at.z + 100},
            .velocity = {velocity(x), velocity(y), 0}});
        run_projectiles(30);
        EXPECT_EQ(body_of(1).vitality, vitality -= 50) << x << ", " << y;
    }
}

TEST_F(odd_projectiles, one_without_a_lifespan_lasts)
{
    start_duel();
    projectile_definition torch = make_thing(projectile_animates_at_rest);
    torch.detonation_frequency = 0;
    const int16_t index = launch(add_thing("last"_tag, torch));
    run_projectiles(70000);
    EXPECT_TRUE(projectiles.get(index));
}

TEST_F(odd_projectiles, a_burning_one_goes_out_on_a_draw_as_low_as_the_rain_and_leaves_its_promotion_group)
{
    start_duel();
    make_definition_tag(projectile_group_definitions, "ashs"_tag, make_group("arow"_tag, 3));
    projectile_definition torch = make_thing(projectile_is_on_fire);
    torch.promotion_group_tag = "ashs"_tag;
    const int16_t index = launch(add_thing("burn"_tag, torch));
    ASSERT_EQ(projectiles[index].precipitation_chance, 0);
    game_data->game_time = 32 - index;
    for (const uint16_t draw : {1, 0}) {
        uint32_t seed = 0;
        while (random_stream{seed}.draw() != draw)
            ++seed;
        set_game_random_seed(seed);
        update_projectiles();
        EXPECT_EQ(projectiles.active_count, draw ? 1 : 3);
    }
}
