// Behaviours that last: a small scene for each.

#include "tests/simulation/map_actions/scripted_map.h"

#include "simulation/combat/attack_ai.h"
#include "simulation/combat/carried_objects.h"
#include "simulation/combat/damage_reactions.h"

namespace {

struct behaviours : scripted_map {
    identifiers front, rear;

    // Two squads, one four cells behind the other.
    script_action &add_platoon(action_label state, const world_point2d &place)
    {
        front = add_squad(swordsman, dark, 3, place + at(2, -1));
        rear = add_squad(swordsman, dark, 3, place + at(-2, -1));
        const auto squad = [&](const identifiers &units, double x) -> action_label {
            return script.add("squa"_tag)
                .units("subj"_tag, units)
                .point("cent"_tag, at(x, 10))
                .facing("faci"_tag, 0)
                .integer("form"_tag, formation_short_line);
        };
        return always("plat"_tag)
            .actions("stat"_tag, {state})
            .actions("init"_tag, {squad(front, 12), squad(rear, 8)})
            .point("cent"_tag, at(10, 10))
            .facing("faci"_tag, 0);
    }

    script_action &add_legion(double y)
    {
        front = add_squad(swordsman, dark, 4, at(82, y));
        rear = add_squad(swordsman, dark, 4, at(86, y));
        return always("legi"_tag)
            .points("line"_tag, {at(85, y), at(70, y)})
            .integer("coun"_tag, 2)
            .points("grce"_tag, {at(10, 10), at(6, 10)})
            .actions("grun"_tag, {script.add(no_tag).units("subj"_tag, front), script.add(no_tag).units("subj"_tag, rear)});
    }
};

TEST_F(behaviours, a_platoon_walks_its_loop_in_formation_and_attacks_who_comes_near)
{
    const identifiers intruder = peaceful({add_unit(bowman, light, at(20, 100))});
    add_platoon(script.add("plmo"_tag)
                    .points("wayp"_tag, {at(60, 40), at(60, 55), at(45, 55)})
                    .flag("loop"_tag)
                    .distances("radi"_tag, {cells(12), cells(13)}),
        at(58, 40));
    start();
    EXPECT_TRUE(arrives(front, at(60, 57), 1));
    EXPECT_TRUE(arrives(rear, at(60, 53), 1, 200));
    EXPECT_TRUE(arrives(front, at(43, 55), 1));
    EXPECT_TRUE(arrives(front, at(60, 42), 1));
    put(intruder[0], at(69, 40));
    EXPECT_TRUE(run_until([&] { return any_is_hurt(intruder); }, 600));
}

TEST_F(behaviours, a_platoon_steps_along_its_route_and_ends_there)
{
    const action_label done = lamp();
    const action_label state = script.add("plmo"_tag)
                                   .points("wayp"_tag, {at(60, 40), at(60, 52)})
                                   .flag("ntrp"_tag)
                                   .flag("cong"_tag)
                                   .distance("spac"_tag, cells(4))
                                   .distances("radi"_tag, {0, 1})
                                   .actions("acos"_tag, {done});
    const action_label platoon = add_platoon(state, at(48, 40));
    start();
    EXPECT_TRUE(arrives(front, at(54, 40), 0.7));
    EXPECT_TRUE(arrives(front, at(60, 46), 0.7));
    EXPECT_TRUE(run_until([&] { return !is_active(platoon); }));
    EXPECT_TRUE(is_active(done));
    EXPECT_LT(way_to(front, at(60, 54)), 1.5);
}

TEST_F(behaviours, scouts_keep_out_of_reach_of_the_strong_and_fall_on_the_weak)
{
    const identifiers archers = peaceful(add_squad(bowman, light, 18, at(40, 58)));
    add_platoon(script.add("plsc"_tag)
                    .point("wayp"_tag, at(41, 60))
                    .distances("radi"_tag, {0, cells(40)})
                    .flag("chrg"_tag)
                    .flag("loop"_tag),
        at(75, 60));
    peaceful(front);
    peaceful(rear);
    start();
    EXPECT_FALSE(run_until([&] { return way_to(front, at(41, 60)) < 7; }, 1500));
    EXPECT_LT(way_to(front, at(41, 60)), 28);
    std::for_each(archers.begin() + 1, archers.end(), kill);
    EXPECT_TRUE(run_until([&] { return is_hurt(archers[0]); }));
}

// Their prey is too strong for them. They turn toward their friends by a sixteenth of a circle.
TEST_F(behaviours, scouts_shadow_their_prey_with_an_eye_on_their_friends)
{
    const struct {
        std::vector<world_point2d> friends;
        int32_t turn;
    } cases[] = {
        {{at(75, 75)}, -4096}, {{at(75, 45)}, 4096},
        {{at(75, 45), at(55, 86), at(45, 80)}, 4096}, // two of them are too far off to count
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        script = {};
        mesh.markers.resize(2);
        add_squad(prey, light, 18, at(50, 57.5));
        for (const world_point2d &place : it.friends)
            add_unit(bowman, dark, place);
        add_platoon(script.add("plsc"_tag).point("wayp"_tag, at(75, 100)).distances("radi"_tag, {0, cells(40)}), at(75, 60));
        start();
        const nearest_of<spatial_group> enemy = find_nearest_enemy_group(dark, at(75, 60));
        const world_distance berth = enemy->radius + enemy->reach;
        const auto facing = static_cast<angle>(half_circle + it.turn);
        const auto is_sent = [&](const identifiers &squad, world_distance ahead) {
            const world_point2d place = get_point_at(enemy->centre, ahead - berth, facing);
            return std::ranges::any_of(squad, [&](uint16_t scout) { return distance2d(destination_of(scout), place) < 100; });
        };
        EXPECT_TRUE(is_sent(front, cells(2)) && is_sent(rear, -cells(2)));
    }
}

TEST_F(behaviours, a_legion_holds_its_line_and_charges_with_its_ally_when_hurt)
{
    const identifiers enemies = peaceful(add_squad(swordsman, light, 18, at(50, 38)));
    const action_label charged = lamp(), ally_charged = lamp();
    const action_label ally = add_legion(100).distance("vira"_tag, cells(20)).actions("acat"_tag, {ally_charged});
    add_legion(40).actions("acat"_tag, {charged}).actions("alli"_tag, {ally});
    start();
    EXPECT_TRUE(arrives(front, at(70, 40)));
    run(200);
    EXPECT_LT(way_to(rear, at(74, 40)), 1.5);
    EXPECT_FALSE(is_active(charged) || is_active(ally_charged));
    body(front[0]).vitality -= 300;
    EXPECT_TRUE(run_until([&] { return any_is_hurt(enemies); }));
    EXPECT_TRUE(is_active(charged) && is_active(ally_charged));
}

TEST_F(behaviours, a_legion_gives_way_to_archers_and_falls_back_when_its_line_is_lost)
{
    const identifiers archers = peaceful(add_squad(bowman, light, 18, at(62, 38)));
    const action_label fell_back = lamp();
    const action_label legion = add_legion(40).actions("fall"_tag, {fell_back});
    peaceful(front);
    peaceful(rear);
    start();
    run(600);
    EXPECT_NEAR(where(front).x, cells(78), cells(6));
    EXPECT_FALSE(is_active(fell_back));
    for (uint16_t it : archers)
        put(it, where(it) + at(17, 6));
    run(33);
    EXPECT_TRUE(is_active(fell_back) && !is_active(legion));
}

TEST_F(behaviours, a_cornered_legion_fights_when_there_is_nothing_to_fall_back_on)
{
    peaceful(add_squad(bowman, light, 18, at(79, 44)));
    const action_label charged = lamp(), deleted{0x7777};
    const action_label legion = add_legion(40).actions("fall"_tag, {deleted}).actions("acat"_tag, {charged});
    start();
    EXPECT_TRUE(is_active(legion) && is_active(charged));
}

TEST_F(behaviours, a_legion_holds_its_circle_on_the_enemys_side)
{
    peaceful(add_squad(swordsman, light, 5, at(85, 83)));
    add_legion(40).flag("circ"_tag);
    start();
    EXPECT_TRUE(arrives(front, at(85, 55)));
    EXPECT_TRUE(arrives(rear, at(85, 51)));
}

TEST_F(behaviours, a_leader_waits_beckons_flees_and_leads_to_the_goal)
{
    const uint16_t leader = add_unit(swordsman, light, at(41, 60)), follower = add_unit(swordsman, light, at(40, 60));
    const uint16_t enemy = add_unit(swordsman, dark, at(90, 20));
    peaceful({leader, follower, enemy});
    const action_label beckoned = lamp(), fled = lamp(), arrived = lamp();
    const action_label lead = always("lead"_tag)
                                  .units("subj"_tag, {follower})
                                  .units("lead"_tag, {leader})
                                  .distance("mira"_tag, cells(3))
                                  .distance("dera"_tag, cells(6))
                                  .distance("mara"_tag, cells(9))
                                  .integer("type"_tag, 0)
                                  .point("wayp"_tag, at(60, 60))
                                  .integer("bect"_tag, 1)
                                  .actions("beck"_tag, {beckoned})
                                  .actions("flee"_tag, {fled})
                                  .actions("succ"_tag, {arrived});
    start();
    run(400);
    EXPECT_LT(way_to(leader, at(46, 60)), 1);
    EXPECT_TRUE(is_active(beckoned));
    deactivate_map_action(index_of(beckoned));
    run(300);
    EXPECT_FALSE(is_active(beckoned));
    put(enemy, at(49, 60));
    EXPECT_TRUE(run_until([&] { return way_to(leader, at(46, 60)) > 2; }, 200));
    EXPECT_TRUE(is_active(fled));
    kill(enemy);
    for (int32_t step = 0; step < 12 && is_active(lead); ++step) {
        put(follower, where(leader) - at(1, 0));
        run(200);
    }
    EXPECT_TRUE(is_active(arrived));
    EXPECT_LT(way_to(leader, at(60, 60)), 4);
}

TEST_F(behaviours, an_assassin_goes_round_a_group_to_whoever_stands_alone)
{
    const identifiers crowd = peaceful(add_squad(swordsman, light, 4, at(60, 59))),
                      loner = peaceful({add_unit(bowman, light, at(40, 60))});
    const uint16_t assassin = add_unit(swordsman, dark, at(75, 60), unit_marker_waits);
    const action_label action = always("assa"_tag).units("subj"_tag, {assassin}).integer("dela"_tag, 3);
    start();
    ASSERT_TRUE(run_until([&] { return is_there(assassin); }, 100));
    double nearest = 99;
    EXPECT_TRUE(run_until([&] { return nearest = std::min(nearest, way_to(assassin, where(crowd))), any_is_hurt(loner); }));
    EXPECT_GT(nearest, 4);
    kill(assassin);
    EXPECT_EQ(trigger(action), result_deactivates);
}

TEST_F(behaviours, an_assassin_begins_to_go_round_a_group_six_cells_from_its_edge)
{
    add_squad(swordsman, light, 4, at(60, 59));
    const uint16_t assassin = add_unit(swordsman, dark, at(75, 60), unit_marker_waits);
    const action_label action = script.add("assa"_tag).units("subj"_tag, {assassin});
    start();
    kill(mesh.markers[0].identifier); // nobody stands alone
    update_spatial_groups();
    trigger(action);
    const spatial_supergroup &crowd = *find_nearest_enemy_group(dark, at(60, 60))->supergroup;
    for (const world_distance gap : {3073, 3072}) {
        put(assassin, crowd.centre + world_point2d{crowd.radius + gap, 0});
        trigger(action);
        EXPECT_EQ(destination_of(assassin) == crowd.centre, gap > 3072) << gap;
    }
}

TEST_F(behaviours, a_suicide_unit_waits_for_its_gate_and_detonates_among_enemies)
{
    const identifiers crowd = peaceful(add_squad(swordsman, light, 4, at(60, 59)));
    const identifiers squad = add_squad(powder_carrier, dark, 1, at(75, 60), unit_marker_waits);
    const action_label gate = script.add("plan"_tag), mourned = lamp();
    always("suic"_tag)
        .units("subj"_tag, squad)
        .integer("dela"_tag, 30)
        .actions("suin"_tag, {gate})
        .actions("casu"_tag, {mourned});
    start();
    run(1000);
    ASSERT_FALSE(is_there(squad[0]));
    activate_map_action(index_of(gate));
    ASSERT_TRUE(run_until([&] { return is_there(squad[0]); }));
    EXPECT_TRUE(run_until([&] { return is_active(mourned); }));
    EXPECT_TRUE(any_is_hurt(crowd));
}

// The enemy stands alone and looks along x. The unit's index is odd.
TEST_F(behaviours, skirmishers_choose_their_way_round_an_enemy)
{
    const world_point2d centre = at(60, 60);
    const struct {
        tag type, enemy;
        world_point2d offset;
        bool keeps_out_of_reach;
        world_distance margin;
        int32_t bearing;
    } cases[] = {
        {"girl"_tag, bowman, at(8, 1), true, 1024, 16384}, // it flanks
        {"girl"_tag, bowman, at(8, -1), true, 1024, 12288},
        {"girl"_tag, swordsman, at(-2, 0), false, 0, half_circle + 2048}, // it skirts
        {"suic"_tag, bowman, at(10, 0), true, 0, -1600},                  // it dodges, by two cells
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        script = {};
        mesh.markers.resize(2);
        const uint16_t enemy = add_unit(it.enemy, light, centre), skirmisher = add_unit(swordsman, dark, centre + it.offset);
        const action_label action = script.add(it.type).units("subj"_tag, {skirmisher});
        start();
        ASSERT_TRUE(unit(skirmisher) & 1 && is_there(enemy));
        trigger(action);
        const nearest_of<spatial_group> group = find_nearest_enemy_group(dark, centre);
        const world_distance berth = group->radius + (it.keeps_out_of_reach ? group->reach : 0) + it.margin;
        EXPECT_LT(distance2d(destination_of(skirmisher), get_point_at(centre, berth, static_cast<angle>(it.bearing))), 100);
    }
}

// Films depend on which number is drawn for what.
TEST_F(behaviours, random_destinations_take_their_numbers_in_a_fixed_order)
{
    const world_point2d home = at(60, 60);
    using draws = const int32_t *;
    const struct {
        tag type, kind;
        world_point2d (*get_offset)(draws);
    } cases[] = {
        {"wand"_tag, swordsman, [](draws r) { return get_point_at({}, r[1] % 3000, static_cast<angle>(r[0])); }},
        {"chic"_tag, "chic"_tag, [](draws r) { return get_point_at({}, r[1] * 2560 >> 16, static_cast<angle>(r[0])); }},
        {"deer"_tag, "deer"_tag, [](draws r) { return get_point_at({}, (r[1] * 2560 >> 16) + 512, static_cast<angle>(r[0])); }},
        {"peas"_tag, "peas"_tag,
            [](draws r) { return get_point_at({}, (r[1] * 5120 >> 16) + 5120, static_cast<angle>(r[0])); }},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(tag_to_string(it.type));
        script = {};
        mesh.markers.resize(2);
        const uint16_t walker = add_unit(it.kind, dark, home, unit_marker_waits);
        script_action &action = script.add(it.type).units("subj"_tag, {walker});
        if (it.type == "wand"_tag)
            action.point("cent"_tag, home).distance("radi"_tag, 3000);
        start();
        bring_in_monster(walker, NONE);
        int32_t numbers[2];
        std::ranges::generate(numbers, [ahead = game_random_stream]() mutable { return ahead.draw(); });
        trigger(action);
        EXPECT_TRUE(destination_of(walker) == home + it.get_offset(numbers));
    }
}

TEST_F(behaviours, a_harasser_fetches_goes_home_and_picks_a_fight)
{
    const uint16_t harasser = add_unit(gatherer, dark, at(60, 60));
    const identifiers victim = peaceful({add_unit(bowman, light, at(20, 100))});
    add(marker_projectile, pebble, at(66, 60));
    always("girl"_tag).units("subj"_tag, {harasser}).distance("radi"_tag, cells(20)).point("wayp"_tag, at(60, 45));
    start();
    EXPECT_TRUE(run_until([&] { return carries_projectile(unit(harasser), pebble); }));
    EXPECT_TRUE(arrives(harasser, at(60, 45), 5.5));
    put(victim[0], at(44, 45));
    body(victim[0]).facing = half_circle; // from behind
    EXPECT_TRUE(run_until([&] { return any_is_hurt(victim); }));
}

// It comes from behind, and so begins by skirting.
TEST_F(behaviours, a_weak_harasser_that_recovers_beside_its_enemy_presses_on_for_good)
{
    const struct {
        double distance, health, later_health;
        bool presses;
    } cases[] = {{1.5, 0.3, 0.4, true}, {1.5, 0.4, 0.4, false}, {1.5, 0.4, 0.6, false}, {2, 0.3, 0.4, false}};
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        script = {};
        mesh.markers.resize(2);
        const uint16_t enemy = add_unit(swordsman, light, at(60, 60));
        const uint16_t harasser = add_unit(swordsman, dark, at(60 - it.distance, 60));
        const action_label action = script.add("girl"_tag).units("subj"_tag, {harasser});
        start();
        const auto attacks_with = [&](double health) {
            forget_monster_target(record(harasser));
            body(harasser).vitality = static_cast<int16_t>(health * body(harasser).maximum_vitality);
            clear_attack_requests();
            trigger(action);
            update_attack_ai();
            return get_target(record(harasser)) == &record(enemy);
        };
        EXPECT_FALSE(attacks_with(it.health));
        EXPECT_EQ(attacks_with(it.later_health), it.presses);
        EXPECT_EQ(attacks_with(1), it.presses);
    }
}

TEST_F(behaviours, a_search_party_roams_notices_steps_and_ends_when_the_hunted_shows)
{
    const uint16_t hunted = add_unit(swordsman, light, at(20, 60));
    const identifiers party = add_squad(bomber, dark, 3, at(70, 60));
    const action_label seen = lamp();
    once("ctrl"_tag).units("subj"_tag, {hunted}).flag("majk"_tag);
    const action_label search = always("invi"_tag)
                                    .units("invi"_tag, {hunted})
                                    .units("subj"_tag, party)
                                    .point("wayp"_tag, at(55, 60))
                                    .actions("visi"_tag, {seen});
    start();
    EXPECT_TRUE(arrives(party, at(55, 60), 3));
    EXPECT_TRUE(run_until(
        [&] {
            if (game_data->game_time % 32 == 0)
                put(hunted, where(party[0]) + at(game_data->game_time % 64 ? 2 : -2, 0));
            body(hunted).vitality = 30000;
            return std::ranges::any_of(party, [](uint16_t it) { return unit(it) != NONE && has_location_order(record(it)); });
        },
        8000));
    set_monster_invisibility(unit(hunted), false);
    run(33);
    EXPECT_TRUE(is_active(seen) && !is_active(search));
}

TEST_F(behaviours, the_script_is_told_of_each_death)
{
    const uint16_t hunted = add_unit(swordsman, light, at(20, 60));
    once("ctrl"_tag).units("subj"_tag, {hunted}).flag("majk"_tag);
    std::vector<std::pair<uint16_t, action_label>> cases;
    for (tag type : {"mean"_tag, "girl"_tag, "invi"_tag}) {
        const identifiers band = add_squad(swordsman, dark, 2, at(70, 40 + 10.0 * cases.size()));
        cases.emplace_back(band[0], lamp());
        script_action &action = always(type).units("subj"_tag, band).actions("casu"_tag, {cases.back().second});
        if (type == "invi"_tag)
            action.units("invi"_tag, {hunted});
    }
    start();
    run(70);
    for (const auto &[victim, is_told] : cases) {
        EXPECT_FALSE(is_active(is_told));
        kill(victim);
    }
    run(33);
    for (const auto &[victim, is_told] : cases)
        EXPECT_TRUE(is_active(is_told)) << victim;
}

TEST_F(behaviours, meanderers_roam_between_places_and_run_from_enemies)
{
    const uint16_t roamer = add_unit(swordsman, dark, at(60, 60)), timid = add_unit(swordsman, dark, at(30, 100));
    peaceful({timid, add_unit(swordsman, light, at(28, 100))});
    always("mean"_tag).units("subj"_tag, {roamer}).points("wayp"_tag, {at(80, 60)});
    always("mean"_tag).units("subj"_tag, {timid}).flag("thre"_tag);
    start();
    EXPECT_TRUE(arrives(roamer, at(80, 60), 7.5));
    run(400);
    EXPECT_GT(where(timid).x, cells(37));
}

TEST_F(behaviours, a_melee_marches_on_the_force_that_it_was_told_of)
{
    const identifiers army = add_squad(swordsman, dark, 36, at(70, 60));
    const identifiers near = peaceful(add_squad(swordsman, light, 2, at(70, 80))),
                      wanted = peaceful(add_squad(swordsman, light, 2, at(45, 60)));
    always("mele"_tag).units("subj"_tag, army).units("obje"_tag, {wanted[1]}).integer("form"_tag, formation_box);
    start();
    EXPECT_TRUE(run_until([&] { return any_is_hurt(wanted); }));
    EXPECT_FALSE(any_is_hurt(near));
    EXPECT_LT(where(army.back()).x, cells(65));
}

TEST_F(behaviours, creatures_live_each_in_its_own_way)
{
    const uint16_t chicken = add_unit("chic"_tag, dark, at(30, 30)), deer = add_unit("deer"_tag, dark, at(90, 30));
    const uint16_t peasant = add_unit("peas"_tag, dark, at(40, 90)), bird = add_unit("soar"_tag, dark, at(90, 90));
    const uint16_t man = peaceful({add_unit(swordsman, light, at(60, 10))})[0];
    always("deer"_tag).units("subj"_tag, {chicken, bird, man}); // none of them has a deer's state
    start();
    EXPECT_GE(body(bird).location.z, 1200);
    const std::pair<uint16_t, world_point2d> homes[] = {
        {chicken, at(30, 30)}, {deer, at(90, 30)}, {peasant, at(40, 90)}, {bird, at(90, 90)}};
    double farthest[4] = {};
    for (int32_t second = 0; second < 100; ++second) {
        run(30);
        for (size_t i = 0; i < 4; ++i)
            farthest[i] = std::max(farthest[i], way_to(homes[i].first, homes[i].second));
    }
    EXPECT_NEAR(farthest[0], 3.5, 2);
    EXPECT_NEAR(farthest[1], 3.7, 2.8);
    EXPECT_NEAR(farthest[2], 15, 5.5);
    EXPECT_GT(farthest[3], 12);
    EXPECT_EQ(way_to(man, at(60, 10)), 0);

    for (uint16_t shy : {chicken, deer}) {
        put(man, where(shy) - at(1, 0));
        EXPECT_TRUE(run_until([&] { return way_to(shy, where(man)) > 3; }, 300));
    }
    for (uint16_t creature : {deer, bird})
        teleport_out_monster(creature, NONE);
    run(900);
    EXPECT_TRUE(body(deer).flags & body(bird).flags & object_is_hidden) << "who is out of play is not led";
}

TEST_F(behaviours, a_deer_that_is_shot_runs_from_its_hunter_and_grazes_elsewhere)
{
    const uint16_t deer = add_unit("deer"_tag, dark, at(60, 60));
    const uint16_t hunter = peaceful({add_unit(bowman, light, at(40, 60))})[0]; // too far off to frighten it
    start();
    const auto grazes = [&] {
        return !(record(deer).flags & monster_has_order);
    }; // on its way it would not look for the hunter
    ASSERT_TRUE(run_until([&] { return grazes() && game_data->game_time % ticks_between_passes == ticks_between_passes - 2; }));
    put(deer, at(60, 60));
    damage_context shot{.owner = unit(hunter), .owner_identifier = hunter, .amount = 64};
    monster_hit_by_damage(
        {.type = damage_kinetic, .flags = damage_is_from_missile | damage_causes_no_flinch}, shot, unit(deer));
    ASSERT_TRUE(is_hurt(deer));
    run(3);
    EXPECT_LT(distance2d(destination_of(deer), at(75, 60)), cells(0.5));
    ASSERT_TRUE(run_until([&] { return distance2d(destination_of(deer), at(75, 60)) > cells(0.5); }));
    const world_point2d new_home = where(deer);
    EXPECT_GT(new_home.x, cells(67));
    EXPECT_FALSE(run_until([&] { return way_to(deer, new_home) > 6.5; }));
}

TEST_F(behaviours, a_leader_heads_for_a_unit_or_a_thing_until_it_is_gone_or_taken)
{
    const uint16_t follower = add_unit(gatherer, light, at(40, 60)), quarry = add_unit(swordsman, dark, at(40, 100));
    const uint16_t leader = add_unit(swordsman, light, at(41, 60)), thing = add(marker_projectile, pebble, at(40, 20));
    const action_label gone = lamp(), taken = lamp(), died = lamp();
    const auto lead = [&](int32_t type) -> action_label {
        return script.add("lead"_tag)
            .units("subj"_tag, {follower})
            .units("lead"_tag, {leader})
            .distance("mira"_tag, cells(3))
            .distance("dera"_tag, cells(6))
            .distance("mara"_tag, cells(9))
            .integer("type"_tag, type)
            .units("mons"_tag, {quarry})
            .objects("obje"_tag, {thing})
            .actions("gone"_tag, {gone})
            .actions("succ"_tag, {taken})
            .actions("died"_tag, {died});
    };
    const action_label to_unit = lead(1), to_thing = lead(2);
    start();
    EXPECT_EQ(trigger(to_unit), 0u);
    EXPECT_TRUE(destination_of(leader) == at(40, 66));
    EXPECT_EQ(trigger(to_thing), 0u);
    EXPECT_TRUE(destination_of(leader) == at(40, 54));

    ASSERT_TRUE(monster_pick_up_object(unit(follower), find_object_in_use(thing)));
    EXPECT_EQ(trigger(to_thing), result_deactivates);
    EXPECT_TRUE(is_active(taken) && !is_active(gone));
    kill(quarry);
    EXPECT_EQ(trigger(to_unit), result_deactivates);
    EXPECT_TRUE(is_active(gone) && !is_active(died));
    kill(leader);
    EXPECT_EQ(trigger(to_unit), result_deactivates);
    EXPECT_TRUE(is_active(died));
}

TEST_F(behaviours, a_search_party_attacks_who_wades_before_its_eyes)
{
    const uint16_t hunted = add_unit(swordsman, light, at(66, 60)), searcher = add_unit(swordsman, dark, at(70, 60));
    const action_label search = script.add("invi"_tag).units("invi"_tag, {hunted}).units("subj"_tag, {searcher});
    once("ctrl"_tag).units("subj"_tag, {hunted}).flag("majk"_tag);
    start();
    forget_monster_target(record(searcher));
    for (int32_t step = 0; step < 8; ++step) {
        put(hunted, at(66, 60 + step % 2));
        body(hunted).flags |= object_is_in_media;
        trigger(search);
    }
    EXPECT_EQ(get_target(record(searcher)), &record(hunted));
}

} // namespace
