// Gates, and actions for the world, the eye and the ear.

#include "tests/simulation/map_actions/scripted_map.h"

#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/map_description.h"
#include "interface/tutorial_watcher.h"
#include "render/auto_camera.h"
#include "render/observer.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/particle_systems.h"
#include "simulation/match/commands.h"
#include "simulation/match/flags.h"
#include "simulation/world/models.h"
#include "simulation/world/sound_sources.h"

#include <functional>

namespace {

struct world_actions : scripted_map {
    uint16_t stone = 0; // of the last gate

    script_action &add_gate(action_label label, const world_point2d &centre)
    {
        stone = add(marker_model, cottage, centre + at(0, 5));
        return script.add(label, "knot"_tag)
            .starts_active()
            .stops(deactivates_never)
            .models("mode"_tag, {stone, add(marker_model, cottage, centre - at(0, 5))})
            .real("dura"_tag, 2);
    }
    action_label wave(const identifiers &units) { return script.add(no_tag).units("subj"_tag, units); }
    void add_linked_gates()
    {
        const action_label west = script.new_label(), east = script.new_label();
        add_gate(west, at(30, 60)).actions("wave"_tag, {wave({})}).actions("next"_tag, {east});
        add_gate(east, at(90, 60)).actions("wave"_tag, {wave({})}).actions("next"_tag, {west});
    }
};

TEST_F(world_actions, a_gate_brings_its_waves_in_order_when_nobody_stands_in_it)
{
    const identifiers first = add_squad(swordsman, dark, 3, at(20, 90), unit_marker_waits);
    identifiers second; // close together
    for (const double x : {100.0, 100.4, 100.8})
        second.push_back(add_unit(bowman, dark, at(x, 20), unit_marker_is_taken_out));
    const uint16_t loiterer = add_unit(swordsman, dark, at(61, 60));
    const action_label started = lamp(), arrived = lamp();
    const action_label gate = add_gate(script.new_label(), at(60, 60))
                                  .actions("wave"_tag, {wave(first), wave(second)})
                                  .actions("acow"_tag, {arrived})
                                  .actions("strt"_tag, {script.add("acli"_tag).actions("acti"_tag, {started})});
    start();
    run(200);
    EXPECT_EQ(unit(first[0]), NONE);
    kill(loiterer);
    ASSERT_TRUE(run_until([&] { return is_active(started); }, 40));
    EXPECT_EQ(models[find_model(stone)].target_permutation, 4);
    EXPECT_FALSE(is_active(arrived));
    run(400);
    EXPECT_TRUE(is_active(arrived) && is_there(first[0]) && !is_there(second[0]));
    EXPECT_LT(way_to(first[0], at(60, 59)), 0.1);
    EXPECT_EQ(models[find_model(stone)].permutation, 0);
    std::ranges::for_each(first, kill);
    EXPECT_TRUE(run_until([&] { return !is_active(gate); }, 400));
    EXPECT_TRUE(has(gate, map_action_has_succeeded) && is_there(second[1]));
    EXPECT_LT(way_to(second, at(60, 60)), 0.1);
}

TEST_F(world_actions, a_gate_stays_dark_for_a_wave_that_never_comes_and_keeps_the_height_of_one_that_does)
{
    const uint16_t veteran = add_unit(swordsman, dark, at(20, 90), unit_marker_waits);
    mesh.markers.back().minimum_difficulty = 4;
    const uint16_t flier = add_unit(swordsman, dark, at(20, 80), unit_marker_waits);
    once("ctrl"_tag).units("subj"_tag, {flier}).distance("heig"_tag, 900);
    add_gate(script.new_label(), at(60, 60)).actions("wave"_tag, {wave({veteran}), wave({flier})});
    start();
    EXPECT_EQ(models[find_model(stone)].target_permutation, 0);
    ASSERT_TRUE(run_until([&] { return unit(flier) != NONE; }, 200));
    EXPECT_EQ(find_marker(marker_unit, flier)->location.z, place_on_ground(at(60, 60)).z + 900);
}

TEST_F(world_actions, two_gates_exchange_those_who_stand_in_them)
{
    const uint16_t westerner = add_unit(swordsman, light, at(31, 60)), easterner = add_unit(bowman, light, at(90, 61));
    add_linked_gates();
    start();
    const auto both_travel = [&] {
        return run_until([&] { return !is_there(westerner) && !is_there(easterner); }, 100) &&
            run_until([&] { return is_there(westerner) && is_there(easterner); }, 400);
    };
    EXPECT_TRUE(both_travel());
    EXPECT_LT(way_to(westerner, at(90, 60)), 0.1);
    EXPECT_LT(way_to(easterner, at(30, 60)), 0.1);
    send_unit(issued_by_no_action, unit(westerner), at(99, 60));
    EXPECT_TRUE(both_travel());
    run(5);
    EXPECT_LT(way_to(westerner, at(30, 60)), 0.1) << "his march has ended, and he doesn't walk back";
}

TEST_F(world_actions, who_comes_through_a_gate_finds_a_place_beside_those_who_stand_there)
{
    const uint16_t westerner = add_unit(swordsman, light, at(31, 60)), easterner = add_unit(bowman, light, at(90, 61));
    const uint16_t latecomer = add_unit(bowman, light, at(10, 10));
    add_linked_gates();
    start();
    ASSERT_TRUE(run_until([&] { return !is_there(easterner); }, 100));
    put(latecomer, at(30.5, 60.5));
    EXPECT_TRUE(run_until([&] { return is_there(easterner); }, 400));
    EXPECT_NEAR(way_to(easterner, where(latecomer)), 1, 0.5);
    EXPECT_TRUE(run_until([&] { return !is_there(latecomer) && !is_there(westerner); }, 600)) << "the gates exchange again";
}

TEST_F(world_actions, cells_models_and_animations_change)
{
    once("mece"_tag).points("pnts"_tag, {at(-1, 5), at(20.5, 30.5)}).flag("kill"_tag).integer("teco"_tag, terrain_marsh);
    once("mece"_tag).point("pnts"_tag, at(20.5, 30.5)).flag("kill"_tag, false).integer("teco"_tag, 16).delay(32);
    const uint16_t house = add(marker_model, cottage, at(60, 60)), wheel = add(marker_model_animation, mill, at(80, 60));
    const action_label burn =
        once("moef"_tag).models("mode"_tag, {house}).real("dura"_tag, 1).integer("newp"_tag, 1).reals("insc"_tag, {1, 0.5});
    const auto animation = [&]() -> script_action & { return script.add("anim"_tag).model_animations("subj"_tag, {wheel}); };
    const action_label play = animation().flag("stfo"_tag),
                       rewind = animation().integer("___>"_tag, 1).flag("stfo"_tag).flag("rese"_tag).flag("stop"_tag);
    start();
    EXPECT_EQ(get_mesh_cell(20, 30)->flags & 0x40FF, 0x4099);
    EXPECT_FALSE(has(burn, map_action_has_succeeded));
    EXPECT_EQ(trigger(rewind), 0u);
    EXPECT_EQ(trigger(play), result_succeeded);
    run(60);
    EXPECT_EQ(get_mesh_cell(20, 30)->flags & 0x40FF, 0x0099);
    EXPECT_TRUE(has(burn, map_action_has_succeeded));
    EXPECT_EQ(std::pair(models[find_model(house)].permutation, models[find_model(house)].scale[0]),
        (std::pair<int16_t, int16_t>(1, 256)));
    EXPECT_EQ(trigger(rewind), result_succeeded);
    run(30);
    EXPECT_EQ(model_animations[find_model_animation(wheel)].frame, 0);
}

TEST_F(world_actions, things_are_hidden_and_revealed_but_what_a_unit_carries_stays_with_it)
{
    const uint16_t carrier = add_unit(gatherer, light, at(20, 60));
    identifiers things;
    for (int32_t i = 0; i < 4; ++i)
        things.push_back(add(marker_projectile, pebble, at(40 + i, 40)));
    const action_label one = script.add("obco"_tag).field_name("type"_tag, pebble).flag("rera"_tag);
    const action_label all = script.add("obco"_tag).field_name("type"_tag, pebble).flag("real"_tag);
    start();
    int16_t seen[4];
    EXPECT_EQ(trigger(one), result_succeeded);
    EXPECT_EQ(find_objects(things.data(), seen, 4), 1);
    EXPECT_EQ(trigger(all), result_succeeded);
    EXPECT_EQ(find_objects(things.data(), seen, 4), 4);
    ASSERT_TRUE(monster_pick_up_object(unit(carrier), seen[0]));
    trigger(one), trigger(all);
    EXPECT_EQ(find_objects(things.data(), seen, 4), 3);
}

TEST_F(world_actions, a_storm_comes_with_rain_sparks_and_lightning)
{
    mesh.header.particle_system_tag = "rain"_tag;
    const uint16_t source = add(marker_sound_source, "stor"_tag, at(60, 60), 0, sound_marker_starts_silent);
    mesh.markers.back().location.z = 3000;
    const uint16_t sparks = add(marker_local_projectile_group, "burs"_tag, at(50, 50), 0, marker_starts_no_group);
    const identifiers men = {add_unit(swordsman, dark, at(75, 60)), add_unit(swordsman, dark, at(63, 60))};
    const action_label rain = script.add("part"_tag).flag("swit"_tag), drought = script.add("part"_tag).real("mult"_tag, 0);
    const action_label fade =
        script.add("ambi"_tag).sound_sources("subj"_tag, {source}).real("volu"_tag, 0.5).real("dura"_tag, 1);
    const action_label kindle =
        script.add("lpgr"_tag).local_projectile_groups("grou"_tag, {sparks}).flag("__on"_tag).real("opac"_tag, 0.25);
    const action_label strike = script.add("ligh"_tag)
                                    .units("subj"_tag, men)
                                    .sound_sources("soun"_tag, {source})
                                    .distance("radi"_tag, cells(20))
                                    .projectile("proj"_tag, "bolt"_tag);
    start();
    const auto get_rain = [] { return get_particle_density({cells(60), cells(60), 0}); };
    const uint16_t before = get_rain();
    EXPECT_EQ(trigger(rain), result_succeeded);
    trigger(fade);
    trigger(strike);
    int16_t group = NONE;
    EXPECT_EQ(find_local_projectile_groups(&sparks, &group, 1), 0);
    trigger(kindle);
    ASSERT_EQ(find_local_projectile_groups(&sparks, &group, 1), 1);
    EXPECT_EQ(local_projectile_groups[group].opacity, 16384);
    run(200);
    EXPECT_GT(get_rain(), before);
    EXPECT_EQ(update_sound_source_volume(sound_sources[0]), 128);
    EXPECT_TRUE(is_hurt(men[1]) && !is_hurt(men[0]));
    trigger(drought);
    EXPECT_TRUE(run_until([&] { return get_rain() == 0; }, 600));
}

TEST_F(world_actions, pages_turn_and_goals_are_set)
{
    once("miss"_tag).flag("adva"_tag);
    once("goal"_tag).integer("team"_tag, dark).points("poly"_tag, {at(10, 20), at(30, 20)});
    const uint16_t ball = add(marker_projectile, pebble, at(6, 5));
    start();
    EXPECT_EQ(get_map_description_page(), 1);
    EXPECT_TRUE(map_description_is_shown());

    flag &it = flags[new_datum(flags)];
    it = {it.identifier, true, 0, find_object_in_use(ball), NONE, light, light, light, NONE,
        find_marker(marker_projectile, ball)};
    objects[it.object].flags |= object_is_movable_flag;
    int16_t counts[maximum_teams];
    evaluate_flags(counts, flags_score_goals, 1);
    EXPECT_EQ(teams[light].points, 1);
}

TEST_F(world_actions, the_camera_flies_and_is_given_back)
{
    const uint16_t hero = add_unit(swordsman, light, at(60, 80));
    const action_label flight = script.add("obmo"_tag)
                                    .integer("mode"_tag, 1)
                                    .point("dest"_tag, at(70, 64))
                                    .facing("faci"_tag, 60000)
                                    .distance("line"_tag, 64);
    const action_label portrait =
        script.add("obmo"_tag).integer("mode"_tag, 1).units("subj"_tag, {hero}).real("time"_tag, 0.1).flag("drco"_tag);
    const action_label to_the_edge = script.add("obmo"_tag)
                                         .integer("mode"_tag, 1)
                                         .point("dest"_tag, at(4, 64))
                                         .facing("faci"_tag, half_circle)
                                         .real("time"_tag, 0.1)
                                         .flag("drco"_tag);
    const action_label release = script.add("obmo"_tag).integer("mode"_tag, -1);
    mesh.header.left_inset = 20;
    start();
    set_observer_location({cells(60), cells(64), 2000});
    EXPECT_EQ(trigger(flight), result_succeeded);
    run(41);
    EXPECT_EQ(get_camera_mode(), camera_is_scripted);
    EXPECT_NEAR(get_observer_location().x, cells(65), 64);
    EXPECT_NEAR(get_observer_location().facing, 63768, 100);
    run(41);
    EXPECT_EQ(get_camera_mode(), 0);
    EXPECT_EQ(get_observer_location().x, cells(70));

    set_observer_location({cells(60), cells(50), 0});
    trigger(portrait);
    run(3);
    EXPECT_EQ(get_camera_mode(), camera_is_scripted);
    EXPECT_NEAR(get_observer_location().y, cells(70), 8);
    EXPECT_EQ(get_observer_location().facing, quarter_circle);
    kill(hero);
    EXPECT_EQ(trigger(portrait), 0u);
    EXPECT_EQ(get_camera_mode(), 0);

    trigger(to_the_edge);
    run(10);
    EXPECT_EQ(get_observer_location().x, cells(4)) << "the player may not go there, but the script may";
    trigger(release);
    run(3);
    EXPECT_NEAR(get_observer_location().x, cells(7), cells(1.5)) << "it glides back";
    run(60);
    EXPECT_EQ(get_observer_location().x, cells(20));
}

// The tutorial.

struct tutorial : scripted_map {
    const action_label reminded = lamp();

    script_action &watch(int32_t code)
    {
        return script.add("snif"_tag).integer("case"_tag, code).actions("acer"_tag, {reminded});
    }
    static bool press(int16_t flag) // true: it gets through
    {
        input_sample sample{.typed_character = NONE, .typed_key = NONE};
        set_action_flag(sample, flag);
        sniff_input_sample(sample);
        return test_action_flag(sample, flag);
    }
};

TEST_F(tutorial, lets_through_only_what_it_waits_for)
{
    const int16_t self = 0, other = 1;
    using deed = std::function<bool()>;
    const auto key = [](int16_t flag) -> deed { return [=] { return press(flag); }; };
    const auto command = [](std::function<void()> issue) -> deed {
        return [=] { return issue(), sniff_command(*dequeue_outgoing_command()); };
    };
    const auto order = [&](uint16_t code) { return command([=] { order_units(issued_by_player, {&self, 1}, code); }); };
    const auto move = [&](movement_payload how) { return command([=] { send_unit(issued_by_player, self, at(9, 9), how); }); };
    const auto attack = [&](uint16_t how, int16_t target) {
        return command([=] { issue_attack_command(issued_by_player, {how}, 1, &self, 1, &target); });
    };
    const deed bombard = command([=] { order_attack_on_ground(issued_by_player, {&self, 1}, at(9, 9), 0); });
    const deed pick_up = command([=] { order_pick_up(issued_by_player, self, 0); });
    const struct {
        action_label action;
        deed miss, match;
    } cases[] = {
        {watch(50), key(action_cancel_key), key(action_overhead_map_key)},
        {watch(51), key(action_move_forward), key(action_orbit_right)},
        {watch(52), key(action_zoom_in), key(action_move_forward)},
        {watch(55), key(action_slide_right), key(action_zoom_out)},
        {watch(100), order(order_scatter), order(order_stop)},
        {watch(104), move({}), order(order_stand_ground)},
        {watch(105), order(order_taunt), move({})},
        {watch(106), bombard, attack(0, other)},
        {watch(107), pick_up, bombard},
        {watch(108), attack(0, other), pick_up},
        {watch(109), order(order_retreat), order(order_stop)},
        {watch(150), attack(attack_with_special_ability, other), attack(attack_with_special_ability, self)},
        {watch(151), attack(attack_with_special_ability, self), attack(attack_with_special_ability, other)},
        {watch(152), attack(0, other), attack(attack_with_special_ability, other)},
        {watch(160), move(in_formation(formation_vanguard, 0)), move(in_formation(formation_loose_line, 0))},
        {watch(161), move({0, formation_vanguard}), move(in_formation(formation_vanguard, 0))},
        {watch(162), move({}), move(in_formation(formation_box, 0))},
    };
    start();
    run(3);
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        EXPECT_EQ(trigger(it.action), 0u);
        EXPECT_FALSE(it.miss() || has(it.action, map_action_has_succeeded));
        EXPECT_TRUE(it.match() && has(it.action, map_action_has_succeeded));
        EXPECT_TRUE(it.miss());
    }
}

TEST_F(tutorial, drops_wrong_orders_and_reminds_once_a_period)
{
    watch(watch_stop).starts_active().integer("inde"_tag, 50).integers("time"_tag, {100, 0});
    start();
    std::vector<int32_t> reminders;
    while (game_data->game_time < 300) {
        send_unit(issued_by_player, unit(1000), at(20, 20));
        run(1);
        if (is_active(reminded))
            reminders.push_back(game_data->game_time / 10);
        deactivate_map_action(index_of(reminded));
    }
    EXPECT_EQ(reminders, (std::vector{5, 15, 25}));
    EXPECT_EQ(way_to(uint16_t{1000}, at(5, 5)), 0);
}

} // namespace
