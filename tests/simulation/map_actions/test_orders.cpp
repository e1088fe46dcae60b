// Actions that order and change units, judged by what becomes of these.

#include "tests/simulation/map_actions/scripted_map.h"

#include "interface/selected_units.h"
#include "render/observer.h"

#include <set>

namespace {

struct orders : scripted_map {};

TEST_F(orders, a_move_succeeds_on_arrival_and_leaves_out_the_players_units)
{
    const identifiers squad = add_squad(swordsman, dark, 4, at(40, 40));
    const uint16_t taken_over = add_unit(swordsman, dark, at(45, 40));
    once("ctrl"_tag).units("subj"_tag, {taken_over}).flag("user"_tag);
    const action_label arrived = lamp();
    once("move"_tag)
        .units("subj"_tag, squad)
        .units("subj"_tag, {taken_over})
        .points("wayp"_tag, {at(50, 50), at(40, 60)})
        .integer("form"_tag, formation_box)
        .facing("fifa"_tag, quarter_circle)
        .actions("acos"_tag, {arrived});
    start();
    EXPECT_TRUE(arrives(squad, at(50, 50), 2));
    EXPECT_FALSE(is_active(arrived));
    EXPECT_TRUE(arrives(squad, at(40, 60)));
    run(200);
    EXPECT_TRUE(is_active(arrived));
    EXPECT_LT(angle_difference(body(squad[0]).facing, quarter_circle), 2000);
    EXPECT_EQ(way_to(taken_over, at(45, 40)), 0);
}

TEST_F(orders, a_move_without_waypoints_turns_the_units_where_they_stand)
{
    const identifiers squad = add_squad(swordsman, dark, 3, at(40, 40)), other = add_squad(swordsman, dark, 2, at(60, 40));
    const uint16_t friendly = add_unit(swordsman, dark, at(60, 30));
    const action_label has_turned = lamp();
    once("move"_tag)
        .units("subj"_tag, squad)
        .integer("form"_tag, formation_box)
        .facing("fifa"_tag, quarter_circle)
        .actions("acos"_tag, {has_turned});
    once("move"_tag).units("subj"_tag, other).units("obfa"_tag, {friendly});
    start();
    run(200);
    EXPECT_TRUE(is_active(has_turned));
    for (const uint16_t it : squad)
        EXPECT_EQ(body(it).facing, quarter_circle);
    for (const uint16_t it : other)
        EXPECT_LT(angle_difference(body(it).facing, get_direction(where(other), where(friendly))), 10);
    EXPECT_EQ(way_to(squad, at(40, 41)), 0);
    EXPECT_EQ(record(squad[0]).action, action_idle);
}

TEST_F(orders, a_move_has_an_error_only_when_all_of_its_units_give_up_far_from_the_goal)
{
    struct march {
        const char *what;
        int32_t stuck, goal_x; // of two units, which stand at 40
        bool succeeds;
        identifiers pair = {};
        action_label success = {}, error = {};
    } marches[] = {{"both stuck", 2, 60, false}, {"one stuck", 1, 50, true}, {"one stuck, one long on the way", 1, 110, true},
        {"stuck near the goal", 2, 42, true}};
    for (int32_t y = 30; march & it : marches) {
        it.pair = peaceful(add_squad(swordsman, dark, 2, at(40, y += 15)));
        it.success = lamp();
        it.error = lamp();
        once("move"_tag)
            .units("subj"_tag, it.pair)
            .points("wayp"_tag, {at(it.goal_x, y)})
            .actions("acos"_tag, {it.success})
            .actions("acer"_tag, {it.error});
    }
    start();
    for (const march &it : marches)
        for (int32_t i = 0; i < it.stuck; ++i)
            record(it.pair[i]).base_speed = 0;
    run(800);
    EXPECT_FALSE(is_active(marches[0].error));
    run(4000);
    for (const march &it : marches) {
        EXPECT_EQ(is_active(it.success), it.succeeds) << it.what;
        EXPECT_EQ(is_active(it.error), !it.succeeds) << it.what;
    }
}

TEST_F(orders, units_rout_wander_and_pick_up)
{
    const uint16_t west = add_unit(swordsman, dark, at(30, 60)), east = add_unit(swordsman, dark, at(50, 60));
    const action_label rout = always("rout"_tag).units("subj"_tag, {west, east}).points("dest"_tag, {at(20, 60), at(60, 60)});
    const identifiers wanderers = add_squad(swordsman, dark, 6, at(80, 40));
    once("wand"_tag).units("subj"_tag, wanderers).point("cent"_tag, at(90, 40)).distance("radi"_tag, cells(4));
    const identifiers gatherers = add_squad(gatherer, dark, 2, at(40, 90));
    const identifiers things = {add(marker_projectile, pebble, at(46, 88)), add(marker_projectile, pebble, at(46, 94))};
    const action_label pick = once("pick"_tag).units("subj"_tag, gatherers).objects("obje"_tag, things);
    start();
    run(900);
    EXPECT_LT(way_to(west, at(20, 60)), 1);
    EXPECT_LT(way_to(east, at(60, 60)), 1);
    for (uint16_t it : wanderers)
        EXPECT_LT(way_to(it, at(90, 40)), 5);
    for (size_t i = 0; i < things.size(); ++i)
        EXPECT_EQ(record(gatherers[i]).carried_object, find_object_in_use(things[i]));
    EXPECT_TRUE(has(pick, map_action_has_succeeded));
    kill(west);
    kill(east);
    EXPECT_EQ(trigger(rout), result_succeeded | result_deactivates);
}

TEST_F(orders, more_units_than_one_command_holds_all_obey)
{
    const identifiers army = add_squad(bomber, dark, 45, at(60, 60));
    const identifiers victims = peaceful({add_unit(swordsman, light, at(30, 30)), add_unit(swordsman, light, at(30, 90))});
    const action_label stand = script.add("gene"_tag).units("subj"_tag, army).integer("type"_tag, order_stop);
    const action_label bombard = script.add("atta"_tag).units("subj"_tag, army).point("wayp"_tag, at(-50, 70));
    const action_label attack = script.add("atta"_tag)
                                    .units("subj"_tag, army)
                                    .units("obje"_tag, victims)
                                    .flag("repo"_tag)
                                    .points("poly"_tag, {at(20, 20), at(20, 40), at(40, 40), at(40, 20)})
                                    .flag("clpo"_tag);
    start();
    const auto count = [&](auto obeys) { return std::ranges::count_if(army, [&](uint16_t it) { return obeys(record(it)); }); };
    EXPECT_EQ(trigger(stand), result_succeeded);
    EXPECT_EQ(count([](const monster &it) { return it.flags & monster_stands_ground; }), 45);
    EXPECT_EQ(trigger(bombard), result_succeeded);
    EXPECT_EQ(count([](const monster &it) { return has_location_order(it) && it.attack_location.y == cells(70); }), 45);
    EXPECT_EQ(trigger(attack), result_succeeded);
    EXPECT_EQ(count([&](const monster &it) { return it.target == unit(victims[1]); }), 45);
}

TEST_F(orders, units_surround_the_enemy_and_attack_when_the_time_is_up)
{
    const identifiers pack = add_squad(swordsman, dark, 3, at(75, 59)),
                      prey = peaceful(add_squad(bowman, light, 2, at(50, 60)));
    const action_label signal = lamp();
    peaceful(pack);
    always("surr"_tag).units("subj"_tag, pack).integer("time"_tag, 30).actions("acat"_tag, {signal});
    start();
    run(28 * 32);
    EXPECT_GT(way_to(pack[0], where(pack[2])), 12);
    EXPECT_FALSE(is_active(signal) || any_is_hurt(prey));
    EXPECT_TRUE(run_until([&] { return any_is_hurt(prey); }));
    EXPECT_TRUE(is_active(signal));
}

TEST_F(orders, a_healer_heals_the_weakest_or_does_something_else)
{
    const identifiers men = add_squad(swordsman, dark, 2, at(60, 60));
    once("ctrl"_tag).units("subj"_tag, {men[0]}).real("hefr"_tag, 0.6);
    once("ctrl"_tag).units("subj"_tag, {men[1]}).real("hefr"_tag, 0.2);
    const action_label idle = lamp();
    const action_label heal = script.add("sham"_tag)
                                  .units("subj"_tag, {add_unit(healer, dark, at(65, 62))})
                                  .units("ally"_tag, men)
                                  .real("<vit"_tag, 0.3)
                                  .actions("fall"_tag, {script.add("acli"_tag).actions("acti"_tag, {idle})});
    start();
    EXPECT_EQ(trigger(heal), result_succeeded);
    EXPECT_FALSE(is_active(idle));
    EXPECT_TRUE(run_until([&] { return get_health(unit(men[1])) > fixed_one * 0.4; }));
    EXPECT_EQ(trigger(heal), 0u);
    EXPECT_TRUE(is_active(idle));
}

TEST_F(orders, guards_hold_their_point_until_an_enemy_comes_and_then_return)
{
    const identifiers guards = add_squad(swordsman, dark, 4, at(70, 60));
    const uint16_t intruder = peaceful({add_unit(bowman, light, at(20, 60))})[0];
    const action_label guard = script.add("guar"_tag)
                                   .point("poin"_tag, at(60, 60))
                                   .distances("radi"_tag, {cells(15), cells(16)})
                                   .actions("acti"_tag,
                                       {script.add("move"_tag).point("wayp"_tag, at(60, 60)),
                                           script.add(no_tag).distances("radi"_tag, {0, cells(20)})});
    always("grou"_tag).units("subj"_tag, guards).actions("stat"_tag, {guard});
    start();
    EXPECT_TRUE(arrives(guards, at(60, 60)));
    put(intruder, at(47, 60));
    EXPECT_TRUE(run_until([&] { return unit(intruder) == NONE; }));
    EXPECT_GT(way_to(guards, at(60, 60)), 8);
    EXPECT_TRUE(arrives(guards, at(60, 60)));
}

TEST_F(orders, a_group_splits_by_its_size_and_anew_each_time)
{
    const identifiers men = add_squad(swordsman, dark, 6, at(60, 60));
    const action_label north =
        script.add(no_tag).integer("coun"_tag, 2).point("deci"_tag, at(60, 90)).actions("init"_tag, {lamp()});
    const action_label half = script.add(no_tag).real("coun"_tag, 0.5), all = script.add(no_tag);
    const action_label split = script.add("spup"_tag)
                                   .integer("thre"_tag, 5)
                                   .field_names("setu"_tag, {"few "_tag, "many"_tag})
                                   .actions("few "_tag, {all})
                                   .actions("many"_tag, {north, half, all});
    const action_label group = once("grou"_tag).units("subj"_tag, men).actions("stat"_tag, {split});
    start();
    const auto get_parts = [&] {
        std::vector<identifiers> parts;
        for (uint16_t child : listed_in(group, "stat"_tag, parameter_action))
            parts.push_back(listed_in({child}, "subj"_tag));
        return parts;
    };
    EXPECT_EQ(get_parts(), (std::vector<identifiers>{{men[5], men[4]}, {men[0], men[1]}, {men[2], men[3]}}));
    kill(men[0]);
    trigger(split);
    EXPECT_EQ(get_parts(), std::vector<identifiers>(1, {men.begin() + 1, men.end()}));
    EXPECT_EQ(map_actions.active_count, script.count() + 1);
}

TEST_F(orders, followers_keep_up_and_say_when_they_cannot)
{
    const uint16_t follower = add_unit(swordsman, dark, at(40, 40)), friend_unit = add_unit(swordsman, dark, at(50, 40));
    const uint16_t stray = add_unit(swordsman, dark, at(40, 90));
    const action_label far_behind = lamp(), lost = lamp(), bereaved = lamp();
    const action_label follow = always("foll"_tag)
                                    .units("subj"_tag, {follower})
                                    .units("obje"_tag, {friend_unit})
                                    .distance("fora"_tag, cells(2))
                                    .actions("acfa"_tag, {far_behind})
                                    .actions("edel"_tag, {bereaved});
    always("foll"_tag).units("subj"_tag, {stray}).actions("acab"_tag, {lost});
    start();
    EXPECT_TRUE(is_active(far_behind) && is_active(lost));
    EXPECT_TRUE(arrives(follower, at(48, 40), 1));
    put(friend_unit, at(48, 55));
    EXPECT_TRUE(arrives(follower, at(48, 53), 1));
    kill(friend_unit);
    run(33);
    EXPECT_TRUE(is_active(bereaved) && !is_active(follow));
}

TEST_F(orders, control_brings_units_in_sets_them_up_and_takes_them_out)
{
    const uint16_t man = add_unit(gatherer, light, at(40, 40), unit_marker_waits),
                   thing = add(marker_projectile, pebble, at(20, 20));
    const auto control = [&]() -> script_action & { return script.add("ctrl"_tag).units("subj"_tag, {man, man}); };
    const action_label enter = control()
                                   .flag("visi"_tag)
                                   .flag("igno"_tag)
                                   .objects("proj"_tag, {thing})
                                   .real("hefr"_tag, 0.5)
                                   .integer("ammo"_tag, 7)
                                   .integer("expe"_tag, 4)
                                   .integer("nena"_tag, 2)
                                   .integer("lesu"_tag, 9)
                                   .flag("majk"_tag)
                                   .flag("onii"_tag);
    const action_label change = control()
                                    .flag("igno"_tag, false)
                                    .flag("majk"_tag, false)
                                    .flag("remo"_tag)
                                    .integer("ammo"_tag, 200)
                                    .integer("expe"_tag, 200);
    const action_label leave = control().flag("invi"_tag), return_by_light = control().flag("visi"_tag).flag("blam"_tag),
                       remove = control().flag("dele"_tag);
    start();
    EXPECT_EQ(unit(man), NONE);
    EXPECT_EQ(trigger(enter), result_succeeded);
    ASSERT_TRUE(is_there(man));
    const monster &it = record(man);
    EXPECT_EQ(std::tuple(it.ammunition, it.experience, it.name_index, it.carried_byte), std::tuple(7, 4, 2, 9));
    EXPECT_EQ(body(man).vitality, body(man).maximum_vitality / 2);
    EXPECT_TRUE(it.flags & monster_cannot_be_commanded && is_invisible(unit(man)) && carries_projectile(unit(man), pebble));
    trigger(change);
    EXPECT_FALSE(it.flags & monster_cannot_be_commanded || is_invisible(unit(man)));
    EXPECT_EQ(std::tuple(it.ammunition, it.experience), std::tuple(127, 127)) << "as many as there is room for";
    EXPECT_EQ(find_object_in_use(thing), NONE);
    send_unit(issued_by_no_action, unit(man), at(50, 40));
    trigger(leave);
    EXPECT_FALSE(is_there(man));
    trigger(return_by_light);
    EXPECT_TRUE(run_until([&] { return is_there(man); }, 300));
    EXPECT_TRUE(arrives(identifiers{man}, at(50, 40))) << "his march goes on";
    trigger(remove);
    EXPECT_EQ(unit(man), NONE);
    EXPECT_EQ(monsters.active_count, 2);
}

TEST_F(orders, reinforcements_appear_beside_their_team_each_in_a_place_of_his_own)
{
    add_squad(swordsman, dark, 3, at(60, 60));
    const identifiers men = add_squad(swordsman, dark, 60, at(20, 20), unit_marker_waits);
    for (int32_t y = 40; y < 80; ++y)
        for (const int32_t x : {57, 63})
            set_cell_terrain_type(mesh.cells[y * mesh.columns() + x], terrain_really_deep_media);
    const action_label join = script.add("moma"_tag).units("subj"_tag, men).integer("team"_tag, dark);
    start();
    trigger(join);
    std::set<std::pair<int32_t, int32_t>> cells;
    for (const uint16_t man : men) {
        bring_in_monster(man, NONE);
        cells.emplace(where(man).x >> world_one_bits, where(man).y >> world_one_bits);
        EXPECT_TRUE(where(man).x > at(58, 0).x && where(man).x < at(63, 0).x) << "in the water, or on the other bank";
        EXPECT_LT(way_to(man, at(60, 61)), 12);
    }
    EXPECT_EQ(cells.size(), men.size());
}

TEST_F(orders, relocation_shifts_replaces_and_follows_a_team)
{
    const identifiers squad = add_squad(swordsman, dark, 3, at(60, 60));
    const uint16_t turncoat = add_unit("bow2"_tag, light, at(20, 90)),
                   waiting = add_unit(swordsman, dark, at(20, 20), unit_marker_waits);
    once("ctrl"_tag).units("subj"_tag, {squad[0]}).integer("expe"_tag, 5).real("hefr"_tag, 0.25);
    const auto relocation = [&](const identifiers &units) -> script_action & {
        return script.add("moma"_tag).units("subj"_tag, units);
    };
    const action_label join = relocation({waiting}).integer("team"_tag, dark),
                       shift = relocation(squad).point("dest"_tag, at(90, 30));
    const action_label replace = relocation({turncoat}).units("targ"_tag, squad),
                       off_the_map = relocation(squad).point("dest"_tag, at(900, -30));
    start();
    trigger(join);
    bring_in_monster(waiting, NONE);
    EXPECT_NEAR(way_to(waiting, at(60, 61)), 1, 0.6);
    trigger(shift);
    EXPECT_TRUE(where(squad[0]) == at(90, 29) && where(squad[2]) == at(90, 31));
    select_alone(unit(turncoat));
    assign_selection_group(0);
    trigger(replace);
    EXPECT_EQ(get_selection().count, 0);
    recall_group(0); // the player keeps his groups
    EXPECT_EQ(get_selection().count, 1);
    EXPECT_EQ(std::pair(body(turncoat).collection, body(turncoat).shading_table),
        std::pair(body(squad[0]).collection, body(squad[0]).shading_table));
    EXPECT_TRUE(where(turncoat) == at(90, 29));
    EXPECT_EQ(std::tuple(record(turncoat).experience, record(squad[0]).experience, body(turncoat).vitality),
        std::tuple(5, 0, body(squad[0]).vitality));
    trigger(off_the_map);
    EXPECT_TRUE(point_is_on_mesh(where(squad).x, where(squad).y));
    run(40);
    set_observer_location({cells(80), cells(29), 0});
    set_drawing_enabled(true); // in another's looks
    run(1);
}

} // namespace
