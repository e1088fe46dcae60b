#include "tests/simulation/map_actions/busy_map.h"

#include "platform/sound_output.h"
#include "shell/saved_games.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "sound/sound_manager.h"
#include "tests/support/system_files.h"

#include <random>
#include <set>

namespace {

struct whole_scripts : busy_map {
    static constexpr int32_t end = 1200;

    static void fight_until(int32_t time) { run(time - game_data->game_time); }
    static std::string get_state()
    {
        return testing::PrintToString(std::tuple{game_data->game_time, get_game_random_seed(), checksum_world()});
    }
    void start_fight()
    {
        start(7);
        fight_until(100);
        const monster_list own = find_all_units([](const monster &it) { return it.team == light; });
        send_units(issued_by_player, own, at(66, 60));
    }

    // A program has sound or not from its start, so that is another run of this one.
    static std::string run_with_sound(const std::string &test)
    {
        const std::string printed = run_in(".",
            quote(build_folder / "test_map_actions") + " --gtest_also_run_disabled_tests --gtest_filter=with_sound.DISABLED_" +
                test);
        EXPECT_FALSE(printed.ends_with("failed")) << printed;
        return printed;
    }
};

struct sound_switch {
    sound_switch() { scripted_map::has_sound = true; }
};
template <class fixture> struct heard : sound_switch, fixture {
};

TEST_F(whole_scripts, end_alike_live_from_the_film_and_from_a_saved_game_with_and_without_sound_and_drawing)
{
    start_fight();
    std::set<tag> types;
    for (int16_t index = 0; index < map_actions.high_water_count; ++index)
        types.insert(map_actions[index].type);
    for (const map_action_type &it : get_map_action_types())
        EXPECT_TRUE(types.contains(it.type)) << tag_to_string(it.type);

    fight_until(900);
    ASSERT_NE(write_saved_game("scripted", make_snapshot(160, 120)), no_tag_identifier);
    fight_until(end);
    const std::string live = get_state();
    leave();

    ASSERT_TRUE(open_recording_for_playback(find_last_recording(), *get_game_setup()));
    set_next_game_state(game_state_playing);
    ASSERT_TRUE(enter_map());
    fight_until(end);
    EXPECT_EQ(get_state(), live) << "the film";

    reload_game();
    run_main_loop_pass();
    ASSERT_TRUE(game_is_single_player());
    fight_until(end);
    EXPECT_EQ(get_state(), live) << "the saved game";
    EXPECT_NE(run_with_sound("battle").find(live), std::string::npos);
}

TEST_F(whole_scripts, end_alike_when_they_are_traced)
{
    std::set<std::string> states;
    for (const int16_t mode : {debugging_on, debugging_off}) {
        start_fight();
        set_map_action_debugging(mode);
        fight_until(500);
        states.insert(get_state());
    }
    EXPECT_EQ(states.size(), 1u);
}

struct with_sound : heard<whole_scripts> {
    static bool is_heard(action_label action)
    {
        run(150);
        platform::take_sound_mix();
        trigger(action);
        run(30);
        return std::ranges::any_of(platform::take_sound_mix(), [](int16_t sample) { return std::abs(sample) > 100; });
    }
};

TEST_F(with_sound, DISABLED_battle)
{
    ASSERT_TRUE(sound_is_available());
    start_fight();
    while (game_data->game_time < end) {
        set_drawing_enabled(game_data->game_time % 16 == 0);
        run(1);
    }
    std::puts(get_state().c_str());
}

TEST_F(with_sound, DISABLED_sounds_and_music)
{
    script = {};
    mesh.markers.resize(2);
    mesh.header.particle_system_tag = no_tag;
    add(marker_observer, no_tag, at(50, 64));
    const uint16_t herald = add_unit(swordsman, light, at(60, 64));
    const auto sound = [&](tag code) -> script_action & { return script.add("soun"_tag).sound("soun"_tag, code); };
    const std::pair<action_label, bool> cases[] = {{sound(no_tag), false}, {sound("horn"_tag).units("subj"_tag, {77}), false},
        {sound("horn"_tag).units("subj"_tag, {1001, herald}), true}, {sound("horn"_tag), true},
        {script.add("cdau"_tag).flag("faou"_tag), false}, {script.add("cdau"_tag).integer("trak"_tag, 2), true}};
    start();
    for (const auto &it : cases)
        EXPECT_EQ(is_heard(it.first), it.second) << &it - cases;
}

TEST_F(whole_scripts, sounds_and_music_are_heard) { run_with_sound("sounds_and_music"); }

TEST_F(scripted_map, every_type_answers_as_it_should_without_parameters_and_without_living_units)
{
    const std::string succeed = "soun tuni ctrl look plan ngty lpgr moma cdau miss rout",
                      stop = "rout atta plat surr lead knot foll suic mele girl assa mean";
    is_made_elsewhere = true;
    std::vector<action_label> actions;
    for (const map_action_type &it : get_map_action_types())
        actions.insert(actions.end(), {script.add(it.type), script.add(it.type).units("subj"_tag, {77, 78})});
    start();
    for (action_label action : actions) {
        const std::string type = tag_to_string(get_map_action_record(action.identifier)->type);
        const bool has_men = has_parameter(index_of(action), "subj"_tag) || type != "rout";
        const uint32_t expected = succeeds_if(has_men && succeed.find(type) != std::string::npos) |
            (stop.find(type) != std::string::npos ? uint32_t{result_deactivates} : 0);
        EXPECT_EQ(trigger(action), expected) << type;
    }
}

// For a longer search, repeat it with --gtest_shuffle and --gtest_repeat; tests/fuzz/fuzz_scripts.cpp does it with guidance.
TEST_F(whole_scripts, survive_damage_while_they_run)
{
    const int seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
    std::mt19937 dice(seed);
    for (int32_t round = 0; round < 6; ++round) {
        std::vector<uint8_t> plan(4 * 300);
        std::ranges::generate(plan, std::ref(dice));
        start();
        damage_script(plan);
        set_drawing_enabled(true);
        run(2);
        set_drawing_enabled(false);
        EXPECT_GT(game_data->game_time, 0);
    }
}

} // namespace
