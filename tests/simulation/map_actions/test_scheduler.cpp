#include "tests/simulation/map_actions/scripted_map.h"

namespace {

struct scheduler : scripted_map {
    // Without conditions the phase test succeeds.
    script_action &test(bool succeeds) { return succeeds ? script.add("plan"_tag) : script.add("plan"_tag).flag("over"_tag); }
};

TEST_F(scheduler, deactivates_by_kind_and_outcome)
{
    const action_label never_succeeds = lamp();
    const char *stays_active[] = {"---", "--r", "-fr", "sfr", "s-r", "---"}; // after success, failure, refusal
    std::vector<action_label> actions;
    for (uint16_t kind = 0; kind < std::size(stays_active); ++kind)
        for (int32_t outcome = 0; outcome < 3; ++outcome) {
            script_action &it = test(outcome == 0).starts_active().stops(static_cast<deactivation_kind>(kind));
            actions.push_back(outcome == 2 ? it.actions("prer"_tag, {never_succeeds}) : it);
        }
    start();
    for (size_t i = 0; i < actions.size(); ++i)
        EXPECT_EQ(is_active(actions[i]), stays_active[i / 3][i % 3] != '-') << "kind " << i / 3 << ", outcome " << i % 3;
}

TEST_F(scheduler, acts_on_each_list_at_its_own_event)
{
    const std::vector<tag> names = {"acin"_tag, "acmp"_tag, "acoe"_tag, "acot"_tag, "acoa"_tag, "deoa"_tag, "acod"_tag,
        "deod"_tag, "acos"_tag, "deos"_tag, "acof"_tag, "acer"_tag, "deer"_tag};
    const action_label succeeded = test(true).starts_active(), failed = test(false).starts_active();
    struct scene {
        script_action &action;
        std::string expected;
        std::vector<action_label> lamps;
    } scenes[] = {
        {test(true).actions("prer"_tag, {failed, succeeded}).actions("inhi"_tag, {failed}),
            "acoe acot acoa deoa acod deod acos deos "},
        {test(false).stops(deactivates_never).actions("prer"_tag, {}), "acoe acot acoa deoa acof "},
        {test(true).stops(deactivates_never).actions("inhi"_tag, {succeeded}).actions("prer"_tag, {failed}), "acin acoa deoa "},
        {test(true).stops(deactivates_never).actions("prer"_tag, {failed}), "acmp acoa deoa "},
        {test(true).delay(9999), "acoa deoa acer deer "},
    };
    for (scene &it : scenes)
        for (tag name : names) {
            it.lamps.push_back(name >> 24 == 'd' ? lamp().starts_active() : lamp());
            it.action.actions(name, {it.lamps.back()});
        }
    start();
    for (scene &it : scenes)
        activate_map_action(index_of(it.action));
    map_action_failed(index_of(scenes[4].action));
    run(40);
    for (scene &it : scenes) {
        std::string changed;
        for (size_t i = 0; i < names.size(); ++i)
            if (is_active(it.lamps[i]) != (names[i] >> 24 == 'd'))
                changed += std::string(tag_to_string(names[i])) + ' ';
        EXPECT_EQ(changed, it.expected);
    }
}

TEST_F(scheduler, keeps_delays_and_activates_once_when_told)
{
    const action_label late = test(true).starts_active().only_once().delay(100);
    const action_label early = test(true).starts_active().stops(deactivates_never).no_first_delay().delay(100, 50);
    start();
    EXPECT_TRUE(has(early, map_action_has_succeeded));
    EXPECT_NEAR(get_map_action_record(early.identifier)->next_check_time, 125, 25);
    ASSERT_TRUE(run_until([&] { return has(late, map_action_has_succeeded); }));
    EXPECT_EQ(game_data->game_time, 129);
    activate_map_action(index_of(late));
    EXPECT_FALSE(is_active(late));
}

TEST_F(scheduler, triggers_four_deep_and_never_in_a_circle)
{
    std::vector<action_label> chain, lamps;
    for (int32_t i = 0; i < 5; ++i)
        chain.push_back(script.new_label());
    const action_label after_success = lamp();
    for (size_t i = 0; i < chain.size(); ++i) {
        lamps.push_back(lamp());
        script.add(chain[i], "plan"_tag)
            .actions("acot"_tag, {lamps[i]})
            .actions("trsi"_tag, {chain[i], chain[(i + 1) % 5]})
            .actions("acos"_tag, {after_success});
    }
    start();
    EXPECT_EQ(trigger(chain[0]), result_succeeded);
    EXPECT_TRUE(is_active(lamps[3]));
    EXPECT_FALSE(is_active(lamps[4]));
    EXPECT_FALSE(is_active(after_success));
}

TEST_F(scheduler, comes_to_an_end_whatever_the_lists_say)
{
    const action_label first = script.new_label(), second = script.new_label();
    script.add(first, no_tag).stops(deactivates_never).actions("acoa"_tag, {first, second}).actions("deod"_tag, {second});
    script.add(second, no_tag).stops(deactivates_never).actions("acoa"_tag, {first}).actions("deod"_tag, {first});
    action_label doubling = lamp(); // each level starts and stops the one below it twice
    for (int32_t level = 0; level < 60; ++level)
        doubling = lamp()
                       .actions("acoa"_tag, {doubling})
                       .actions("deoa"_tag, {doubling})
                       .actions("acoa"_tag, {doubling})
                       .actions("deoa"_tag, {doubling});
    const action_label vanishing = script.new_label();
    script.add(vanishing, "plan"_tag)
        .starts_active()
        .actions("trsi"_tag, {script.add("mung"_tag).actions("adel"_tag, {vanishing})});
    start();
    EXPECT_EQ(index_of(vanishing), NONE);
    activate_map_action(index_of(first));
    EXPECT_TRUE(is_active(first) && is_active(second));
    deactivate_map_action(index_of(second));
    EXPECT_FALSE(is_active(first) || is_active(second));
    activate_map_action(index_of(doubling));
    EXPECT_TRUE(is_active(doubling));
}

TEST_F(scheduler, a_demo_runs_no_script_and_sends_the_teams_at_each_other)
{
    const action_label action = test(true).starts_active().delay(10);
    start();
    game_data->type = game_type_demo;
    for (int32_t pass = 1; pass <= 2; ++pass) {
        game_data->game_time = pass * ticks_between_passes;
        update_map_actions();
    }
    game_data->type = game_type_single_player;
    EXPECT_FALSE(has(action, map_action_has_succeeded));
    EXPECT_EQ(record(1000).target, unit(1001));
    EXPECT_EQ(record(1001).target, unit(1000));
}

TEST_F(scheduler, a_script_names_the_teams_that_a_game_type_does_without)
{
    script.add("prta"_tag).integers("one "_tag, {3, 1, 2, 2, 16, -1}).integers("two "_tag, {4, 5}).integers("more"_tag, {3, 7});
    start();
    game_data->net_game_type = 3;
    uint32_t mask;
    uint16_t count;
    excluded_teams_for_game_type(mask, count);
    EXPECT_EQ(mask, 0b10000110u);
    EXPECT_EQ(count, 3);
}

} // namespace
