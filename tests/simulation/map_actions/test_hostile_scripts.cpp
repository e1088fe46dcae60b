// Scripts that fit a map, and would take minutes or hours for one pass if they were let.

#include "tests/simulation/map_actions/scripted_map.h"

namespace {

struct hostile_scripts : scripted_map {
    using labels = std::vector<action_label>;
    static constexpr action_label nobody{0x7000};
    const identifiers army = add_squad(swordsman, light, 198, at(10, 20)), foes = add_squad(swordsman, dark, 198, at(80, 100));

    static size_t get_log_size()
    {
        std::string log;
        platform::read_whole_file("vask_log.txt", log);
        return log.size();
    }

    script_action &repeat(script_action &action, int32_t lists, tag name, const labels &listed)
    {
        for (int32_t i = 0; i < lists; ++i)
            action.actions(name, listed);
        return action;
    }

    // The last action of the script says whether the pass came as far as that.
    bool runs_to_its_end()
    {
        while (script.count() < maximum_map_actions - 1)
            script.add(no_tag);
        const action_label last = once("plan"_tag);
        start();
        return has(last, map_action_has_succeeded);
    }

    bool gets_past(action_label costly)
    {
        const action_label thirty_times = script.add(no_tag).actions("trsi"_tag, labels(30, costly));
        repeat(once(no_tag), 15, "trsi"_tag, labels(30, thirty_times)); // fewer steps than a tick may take
        return runs_to_its_end();
    }
};

TEST_F(hostile_scripts, of_links_to_nobody_are_cut_short)
{
    EXPECT_FALSE(gets_past(script.add("tuni"_tag).link(labels(30000, nobody))));
}

TEST_F(hostile_scripts, of_countless_lists_are_cut_short)
{
    const action_label heavy = repeat(script.add(no_tag), 2500, "acos"_tag, {nobody});
    EXPECT_FALSE(gets_past(repeat(script.add("mung"_tag), 30, "asuc"_tag, labels(400, heavy))));
}

TEST_F(hostile_scripts, of_endless_polygons_are_cut_short)
{
    const std::vector<world_point2d> corners(7000, at(1, 1));
    EXPECT_FALSE(gets_past(script.add("tuni"_tag).integer("team"_tag, light).points("poly"_tag, corners)));
}

TEST_F(hostile_scripts, that_search_the_whole_map_are_cut_short)
{
    EXPECT_FALSE(gets_past(script.add("mean"_tag).units("subj"_tag, army).flag("thre"_tag).integer("tscw"_tag, 1000)));
}

TEST_F(hostile_scripts, are_cut_short_also_on_a_machine_that_lacks_their_sound)
{
    EXPECT_FALSE(gets_past(script.add("soun"_tag).sound("soun"_tag, no_tag).units("subj"_tag, army)));
}

TEST_F(hostile_scripts, are_cut_no_shorter_on_a_machine_that_traces_them)
{
    const action_label wordy = repeat(script.add(no_tag), 1000, "acos"_tag, {nobody});
    start();
    const auto measure_effort_left = [&](int16_t debugging) {
        set_map_action_debugging(debugging);
        renew_script_effort();
        trigger(wordy);
        int32_t left = 0;
        for (; !script_is_exhausted(); ++left)
            spend_script_effort(500);
        return left;
    };
    EXPECT_EQ(measure_effort_left(debugging_on), measure_effort_left(debugging_off));
}

TEST_F(hostile_scripts, of_countless_faults_dont_fill_the_log)
{
    repeat(script.add("legi"_tag), 8000, "????"_tag, {});
    is_made_elsewhere = true;
    const size_t before = get_log_size();
    set_map_action_debugging(debugging_on);
    start();
    set_map_action_debugging(debugging_off);
    EXPECT_LT(get_log_size() - before, 100'000);
}

TEST_F(hostile_scripts, that_never_stop_talking_dont_fill_the_log)
{
    const action_label asks = script.add("tuni"_tag).integer("___>"_tag, 9999), flickers = lamp();
    start();
    set_map_action_debugging(debugging_on);
    size_t before = get_log_size();
    for (int32_t check = 0; check < 100; ++check)
        trigger(asks);
    EXPECT_LT(get_log_size() - before, 200) << "it says the same each time";
    before = get_log_size();
    for (int32_t turn = 0; turn < 20'000; ++turn) {
        renew_script_effort();
        activate_map_action(index_of(flickers));
        deactivate_map_action(index_of(flickers));
    }
    set_map_action_debugging(debugging_off);
    EXPECT_LT(get_log_size() - before, 1'000'000);
}

TEST_F(hostile_scripts, but_the_largest_one_that_makes_sense_is_not)
{
    const action_label lender = script.add(no_tag).units("subj"_tag, {army.begin(), army.begin() + 100});
    while (script.count() < maximum_map_actions - 1)
        always("tuni"_tag).link({lender}).real("<vit"_tag, 0.5);
    EXPECT_TRUE(runs_to_its_end());
}

} // namespace
