// Actions that test, choose, edit and end.

#include "tests/simulation/map_actions/scripted_map.h"

namespace {

struct logic : scripted_map {
    const std::vector<world_point2d> west = {at(30, 30), at(30, 50), at(41.5, 50), at(41.5, 30)};
};

TEST_F(logic, geometry_filter_finds_what_is_inside_and_outside)
{
    const uint16_t a = add_unit(gatherer, light, at(40, 40)), b = add_unit(swordsman, light, at(43, 40));
    const uint16_t waiting = add_unit(swordsman, light, at(40, 45), unit_marker_waits);
    add_unit(swordsman, dark, at(100, 20), unit_marker_is_taken_out);
    const uint16_t held = add(marker_projectile, pebble, at(40, 41)), lying = add(marker_projectile, pebble, at(39, 40));
    once("ctrl"_tag).units("subj"_tag, {a}).objects("proj"_tag, {held}).real("hefr"_tag, 0.5);
    const auto filter = [&]() -> script_action & {
        return script.add("geom"_tag).field_name("insi"_tag, "in  "_tag).field_name("outs"_tag, "out "_tag);
    };
    const auto of_units = [&]() -> script_action & { return filter().units("subj"_tag, {a, b, waiting}); };
    const struct {
        action_label action;
        identifiers inside, outside;
        int16_t type = parameter_monster;
    } cases[] = {
        {of_units().points("poly"_tag, west).flag("clpo"_tag), {a}, {b}},
        {of_units().points("poly"_tag, west).flag("_map"_tag, false), {a, b}},
        {of_units().point("cent"_tag, at(44, 40)).distance("radi"_tag, cells(4)), {b}, {a}},
        {of_units().units("cemo"_tag, {a}).distance("radi"_tag, cells(2)), {a}, {b}},
        {of_units().flag("_map"_tag).integer("_max"_tag, 1), {a}},
        {of_units().flag("_map"_tag).integer("coun"_tag, 1), {a}, {b}},
        {of_units().flag("_map"_tag).flag("mark"_tag).flag("uncr"_tag), {waiting}},
        {of_units().flag("_map"_tag).field_name("hold"_tag, pebble), {a}},
        {of_units().flag("_map"_tag).field_name("noho"_tag, pebble), {b}},
        {of_units().flag("_map"_tag).real("hef>"_tag, 0.6), {b}},
        {of_units()},
        {of_units().flag("_map"_tag).field_name("type"_tag, pebble)},
        {filter().integer("team"_tag, dark), {1001}},
        {filter().field_name("type"_tag, pebble).flag("_map"_tag), {lying}, {}, parameter_object},
        {filter().objects("obje"_tag, {held, lying}).integer("coun"_tag, 0), {}, {lying}, parameter_object},
    };
    const action_label receiver = lamp();
    const action_label places = script.add("geom"_tag)
                                    .units("subj"_tag, {b})
                                    .flag("_map"_tag)
                                    .field_name("inlo"_tag, "wayp"_tag)
                                    .actions("resu"_tag, {receiver});
    start();
    for (const auto &it : cases) {
        SCOPED_TRACE(&it - cases);
        EXPECT_EQ(trigger(it.action), succeeds_if(!it.inside.empty() || !it.outside.empty()));
        EXPECT_EQ(listed_in(it.action, "in  "_tag, it.type), it.inside);
        EXPECT_EQ(listed_in(it.action, "out "_tag, it.type), it.outside);
    }
    trigger(places);
    EXPECT_TRUE(read_point(index_of(receiver), "wayp"_tag) == where(b));
    EXPECT_FALSE(is_active(receiver));
}

TEST_F(logic, unit_test_holds_each_condition_against_the_units)
{
    const uint16_t a = add_unit(gatherer, light, at(40, 40)), b = add_unit(swordsman, light, at(43, 40));
    const uint16_t enemy = peaceful({add_unit(swordsman, dark, at(50, 40))})[0];
    once("ctrl"_tag)
        .units("subj"_tag, {a})
        .objects("proj"_tag, {add(marker_projectile, pebble, at(40, 41))})
        .flag("user"_tag)
        .integer("ammo"_tag, 3);
    once("ctrl"_tag).units("subj"_tag, peaceful({a, b})).real("hefr"_tag, 0.5);
    once("move"_tag).units("subj"_tag, {b}).point("wayp"_tag, at(43, 60));
    const auto both = [&]() -> script_action & { return script.add("tuni"_tag).units("subj"_tag, {a, b}); };
    const action_label past_planning = script.add("plan"_tag).flag("plan"_tag);
    const std::pair<action_label, bool> cases[] = {
        {both().integer("___="_tag, 2).integer("___>"_tag, 1).integer("___<"_tag, 3), true},
        {both().integer("___>"_tag, 2), false},
        {script.add("tuni"_tag).integer("team"_tag, light).integer("___="_tag, 3), true},
        {both().points("poly"_tag, west).flag("clpo"_tag).field_name("hold"_tag, pebble).flag("_all"_tag), true},
        {both().points("poly"_tag, west).flag("repo"_tag).field_name("hold"_tag, pebble), false},
        {both().field_name("hold"_tag, pebble).flag("_all"_tag), false},
        {both().points("radi"_tag, {at(44, 40), at(46, 40)}).integer("___="_tag, 1).point("fwan"_tag, at(43, 61)), true},
        {both().point("radi"_tag, at(40, 40)).distance("crad"_tag, cells(1)).integer("ammo"_tag, 2).integer("___="_tag, 1),
            true},
        {both().point("fwan"_tag, at(43, 61)), false},
        {both().integer("ammo"_tag, 2), false},
        {both().real(">vit"_tag, 0.4).real("<vit"_tag, 0.55), true},
        {both().real("<vit"_tag, 0.4), false},
        {both().real(">pow"_tag, 0.5), true},
        {both().units("subj"_tag, {enemy}).real("por>"_tag, 1.9).real("por<"_tag, 2.1), true},
        {both().units("subj"_tag, {enemy}).real("por<"_tag, 1.9), false},
        {both().flag("sele"_tag), false},
        {both().flag("taun"_tag), false},
        {both().integer("___="_tag, 9).flag("user"_tag), true},
        {both().flag("user"_tag).integer("diff"_tag, 3), false},
        {both().integer("<dif"_tag, 2).integer(">dif"_tag, 2).integer("=dif"_tag, 2), true},
        {both().integer("diff"_tag, 3).distance("clos"_tag, cells(8)), true},
        {both().distances("clos"_tag, {cells(2), cells(6)}), false},
        {both().distance("clos"_tag, cells(8)).units("enem"_tag, {1001}), false},
        {past_planning, true},
        {script.add("plan"_tag).flag("deth"_tag), false},
        {script.add("plan"_tag).integer("time"_tag, 60), false}, // there is no time limit
        {script.add("ngty"_tag).integers("type"_tag, {2, net_game_type_single_player}), true},
        {script.add("ngty"_tag).integer("type"_tag, 2), false},
        {script.add("ngty"_tag).integer("team"_tag, light), false},
        {script.add("ngty"_tag).integer("team"_tag, light).flag("ties"_tag), true},
        {script.add("ngty"_tag).integer("team"_tag, light).flag("ties"_tag).integer("scor"_tag, 99999), false},
        {script.add("look"_tag).units("subj"_tag, {a}), false},
        {script.add("look"_tag).units("subj"_tag, {1000, b, a}), true},
        {script.add("look"_tag).units("subj"_tag, {77}), true},
    };
    const action_label change = both().starts_active().stops(deactivates_on_success).real("devi"_tag, 0.1);
    start();
    for (const auto &it : cases)
        EXPECT_EQ(trigger(it.first), succeeds_if(it.second)) << "case " << &it - cases;
    const int16_t phase = std::exchange(game_data->phase, phase_planning);
    EXPECT_EQ(trigger(past_planning), 0u);
    game_data->phase = phase;
    run(70);
    EXPECT_TRUE(is_active(change));
    kill(b); // the dead count as 0
    run(33);
    EXPECT_TRUE(has(change, map_action_has_succeeded));
}

TEST_F(logic, units_are_handed_over_each_at_its_own_time)
{
    const identifiers squad = add_squad(swordsman, dark, 4, at(60, 60));
    const action_label receiver = script.add(no_tag);
    const action_label delay = once("dela"_tag)
                                   .stops(deactivates_on_success)
                                   .units("subj"_tag, squad)
                                   .real("time"_tag, 8)
                                   .flag("dist"_tag)
                                   .actions("resu"_tag, {receiver});
    start();
    kill(squad[1]);
    for (const auto &[time, expected] : {std::pair{64, 0}, {128, 0}, {192, 2}, {256, 3}}) {
        run(time + 1 - game_data->game_time);
        EXPECT_EQ(listed_in(receiver, "subj"_tag), identifiers{squad[expected]}) << time;
    }
    EXPECT_TRUE(is_active(receiver));
    run(32);
    EXPECT_TRUE(has(delay, map_action_has_succeeded));
}

TEST_F(logic, units_that_leave_as_they_are_handed_over_are_all_there_in_the_end)
{
    const identifiers squad = add_squad(swordsman, dark, 4, at(60, 60));
    const action_label leave = script.add("ctrl"_tag).flag("invi"_tag);
    const action_label delay = once("dela"_tag)
                                   .stops(deactivates_on_success)
                                   .units("subj"_tag, squad)
                                   .real("time"_tag, 8)
                                   .flag("dist"_tag)
                                   .actions("resu"_tag, {leave});
    start();
    run(100);
    kill(squad[3]);
    run(100);
    EXPECT_TRUE(is_active(delay));
    run(150);
    EXPECT_TRUE(has(delay, map_action_has_succeeded));
}

TEST_F(logic, the_log_tells_each_change_once)
{
    const uint16_t man = add_unit(swordsman, dark, at(60, 60)), enemy = add_unit(swordsman, light, at(60, 61));
    peaceful({man, enemy});
    always("look"_tag).units("subj"_tag, {man}); // says nothing when it fails
    always("tuni"_tag)
        .units("subj"_tag, {man})
        .point("radi"_tag, at(60, 60))
        .distance("crad"_tag, cells(3))
        .integer("___>"_tag, 0);
    const auto read_log = [] {
        std::string log;
        platform::read_whole_file("vask_log.txt", log);
        return log;
    };
    const size_t before = read_log().size();
    set_map_action_debugging(debugging_on);
    start();
    for (const world_point2d &place : {at(90, 90), at(60, 60), at(90, 90)}) {
        run(100);
        put(man, place);
        put(enemy, at(60, 61));
    }
    run(100);
    set_map_action_debugging(debugging_off);
    const std::string log = read_log().substr(before);
    for (const char *answer : {"test action successful", "test action failed", "look <unnamed action>: succeeded"}) {
        int32_t count = 0;
        for (size_t at = log.find(answer); at != log.npos; at = log.find(answer, at + 1))
            ++count;
        EXPECT_EQ(count, 2) << log;
    }
}

TEST_F(logic, the_game_ends_as_the_script_says)
{
    const action_label victory = script.add("endg"_tag).flag("ligh"_tag).flag("noce"_tag);
    const action_label failure = script.add("endg"_tag).flag("ligh"_tag).flag("fail"_tag), defeat = script.add("endg"_tag);
    for (const auto &[action, winner, state] :
        {std::tuple{victory, light, end_state_success}, {failure, light, end_state_failure}, {defeat, dark, end_state_over}}) {
        start();
        trigger(action);
        trigger(defeat);
        EXPECT_TRUE(game_data->flags & game_has_ended);
        EXPECT_EQ(game_data->winning_team, winner);
        EXPECT_EQ(game_data->end_state, state);
        EXPECT_EQ(static_cast<bool>(record(1000).flags & monster_has_celebrated), state == end_state_success);
    }
}

TEST_F(logic, action_lists_start_all_one_or_by_chance)
{
    const std::vector<action_label> lamps = {lamp().only_once(), lamp(), lamp()};
    const auto list = [&]() -> script_action & { return script.add("acli"_tag).actions("acti"_tag, lamps); };
    const std::pair<action_label, std::string> cases[] = {
        {list().flag("only"_tag), "x--"},
        {list().flag("only"_tag), "-x-"}, // the first is used up
        {list(), "-xx"},
        {list().reals("acch"_tag, {1, 0, 1}), "--x"},
        {list().reals("acch"_tag, {0, 0}), "-xx"},
        {list().reals("acch"_tag, {0, 0, 0}), "---"},
        {list().flag("rand"_tag).reals("acch"_tag, {1, 0, 1}), "--x"},
        {list().actions("deac"_tag, lamps).reals("dech"_tag, {0, 0, 1}), "-x-"},
    };
    start();
    for (const auto &[action, expected] : cases) {
        EXPECT_EQ(trigger(action), succeeds_if(expected != "---"));
        std::string lit;
        for (action_label it : lamps) {
            lit += is_active(it) ? 'x' : '-';
            deactivate_map_action(index_of(it));
        }
        EXPECT_EQ(lit, expected);
    }
}

TEST_F(logic, the_munger_edits_other_actions)
{
    const auto holder = [&]() -> script_action & { return lamp().units("subj"_tag, {1}); };
    const action_label a = holder(), b = holder(), c = holder(), d = holder().starts_active(), e = holder();
    once("mung"_tag)
        .actions("pins"_tag, {a, b})
        .units("subj"_tag, {2})
        .units("subj"_tag, {3})
        .actions("papp"_tag, {a})
        .units("subj"_tag, {4})
        .actions("prep"_tag, {c})
        .units("subj"_tag, {5, 6})
        .actions("pdel"_tag, {d})
        .units("subj"_tag, {})
        .actions("adea"_tag, {d})
        .actions("aact"_tag, {a})
        .actions("asuc"_tag, {b})
        .actions("adel"_tag, {e})
        .actions("pins"_tag, {a});
    start();
    EXPECT_EQ(listed_in(a, "subj"_tag), (identifiers{1, 4, 2}));
    EXPECT_EQ(listed_in(b, "subj"_tag), (identifiers{1, 3}));
    EXPECT_EQ(listed_in(c, "subj"_tag), (identifiers{5, 6}));
    EXPECT_EQ(listed_in(d, "subj"_tag), identifiers{});
    EXPECT_TRUE(is_active(a) && !is_active(d) && has(b, map_action_has_succeeded));
    EXPECT_EQ(index_of(e), NONE);
}

TEST_F(logic, a_lock_opens_with_enough_keys_unless_it_is_inhibited)
{
    const identifiers men = add_squad(swordsman, light, 3, at(20, 20));
    const auto plate = [&](double x) -> action_label {
        return script.add("tuni"_tag)
            .units("subj"_tag, men)
            .point("radi"_tag, at(x, 60))
            .distance("crad"_tag, cells(2))
            .integer("___>"_tag, 0);
    };
    const action_label pressed = lamp(), open = lamp();
    const auto switch_for = [&](tag name, action_label it) -> action_label {
        return script.add("acli"_tag).actions(name, {it});
    };
    const action_label nothing = script.add(no_tag);
    always("lock"_tag)
        .actions("keys"_tag, {plate(40), plate(50)})
        .actions("acti"_tag, {switch_for("acti"_tag, pressed), nothing})
        .actions("deac"_tag, {switch_for("deac"_tag, pressed), nothing})
        .actions(string_to_tag("2"), {switch_for("acti"_tag, open), plate(60)});
    start();
    const auto step = [&](uint16_t man, double x) {
        put(man, at(x, 60));
        run(33);
        return std::pair{is_active(pressed), is_active(open)};
    };
    EXPECT_EQ(step(men[2], 60), std::pair(false, false));
    EXPECT_EQ(step(men[0], 40), std::pair(true, false));
    EXPECT_EQ(step(men[1], 50), std::pair(true, false));
    EXPECT_EQ(step(men[2], 70), std::pair(true, true));
    EXPECT_EQ(step(men[0], 30), std::pair(false, true));
}

} // namespace
