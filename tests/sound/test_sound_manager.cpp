#include "input/application.h"
#include "interface/screen_messages.h"
#include "render/renderer.h"
#include "screens/preferences_dialog.h"
#include "simulation/match/world_checksum.h"
#include "simulation/world/sound_sources.h"
#include "tests/sound/heard_battle.h"
#include "tests/support/dialog_test.h"

#include <map>
#include <set>

using namespace vask;

namespace {

using sounds = heard_battle;

TEST_F(sounds, take_a_free_channel_or_a_weaker_one)
{
    constexpr uint32_t many = sound_can_occupy_multiple_channels, once = sound_cannot_be_restarted;
    const struct {
        uint32_t flags;
        const char *playing; // s: the same sound, w: the same from afar; others: e equal, f from afar, n nearly equal, q quiet
        int16_t channel;
    } cases[] = {
        {0, "ee", 2},
        {0, "eeeee", NONE},
        {0, "eenfq", 3},
        {0, "eeqfe", 2},
        {0, "es", NONE},
        {0, "fw", 1},
        {once, "ew", NONE},
        {many, "es", 2},
        {many, "eswfe", 2},
        {many | once, "eswfe", 3},
    };
    const int16_t other = make_sound(many), quiet = make_sound(many, loudness_quiet);
    const world_point3d near = from_listener(0), nearly = from_listener(8000), far = from_listener(12000);
    for (const auto &it : cases) {
        fade_out_sounds(0);
        const int16_t sound = make_sound(many);
        for (const char *kind = it.playing; *kind; ++kind)
            play_sound(*kind == 's' || *kind == 'w' ? sound
                    : *kind == 'q'                  ? quiet
                                                    : other,
                NONE,
                *kind == 'w' || *kind == 'f' ? &far
                    : *kind == 'n'           ? &nearly
                                             : &near,
                256);

        // It is told from the others by its object, with which it stops.
        sound_definitions.get_for_change(sound)->flags = it.flags | sound_stops_with_its_source;
        play_sound(sound, 900, &near, 256);
        std::vector<int16_t> before;
        for (int16_t channel = 0; channel < number_of_ordinary_channels; ++channel)
            before.push_back(get_channel_sound(channel));
        stop_sounds_of_source(900);
        for (int16_t channel = 0; channel < number_of_ordinary_channels; ++channel)
            EXPECT_EQ(get_channel_sound(channel) != before[channel], channel == it.channel)
                << it.flags << it.playing << channel;
    }
}

TEST_F(sounds, use_each_permutation_before_any_comes_again)
{
    const int16_t sound = load_sound_definition(store(encode(default_sound_definition, 64, 16)));
    for (int32_t round = 0; round < 3; ++round) {
        std::set<int16_t> chosen;
        for (int32_t i = 0; i < 16; ++i)
            chosen.insert(choose_sound_permutation(sound));
        EXPECT_EQ(chosen.size(), 16u);
    }
}

TEST_F(sounds, are_left_out_and_pass_over_permutations_by_their_fractions)
{
    sound_definition settings = default_sound_definition;
    settings.play_fraction = 0x4000;
    std::vector permutations(2, compress_permutation("tone", make_tone(64), 1));
    permutations[1].permutation.skip_fraction = 0xFFFF;
    const int16_t sound = load_sound_definition(store(encode_sound(settings, permutations)));
    std::map<int16_t, int32_t> counts;
    for (int32_t i = 0; i < 4000; ++i)
        ++counts[choose_sound_permutation(sound)];
    EXPECT_NEAR(counts[NONE], 3000, 200);
    EXPECT_LT(counts[1], 5);
}

TEST_F(sounds, are_muffled_under_water_unless_they_cannot_be)
{
    start([](mesh_file &mesh) {
        for (int32_t row = 0; row < mesh.rows() * 8; ++row)
            mesh.media_coverage.insert(mesh.media_coverage.end(), {1, static_cast<uint16_t>(mesh.columns() * 8)});
    });
    const struct {
        uint32_t flags;
        int16_t loudness;
        int32_t distance, above, below;
    } cases[] = {
        {0, loudness_quiet, 8192, 128, 0},
        {0, loudness_normal, 3584, 256, 64},
        {0, loudness_loud, 5120, 256, 96},
        {0, loudness_narration, 12288, 128, 0},
        {sound_cannot_be_obstructed_by_media, loudness_loud, 16384, 128, 128},
    };
    set_observer_location({64 * world_one, 64 * world_one, 0});
    for (const auto &it : cases)
        for (const auto &[height, volume] : {std::pair{10, it.above}, {-10, it.below}}) {
            world_point3d place = from_listener(it.distance);
            place.z = get_mesh_height(place, surface_media) + height;
            const sound_definition &sound = *sound_definitions.get(make_sound(it.flags, it.loudness));
            EXPECT_NEAR(compute_sound_parameters(sound, &place, normal_pitch, true).volume, volume, 1) << &it - cases << height;
        }
}

TEST_F(sounds, in_stereo_keep_their_sides_only_when_they_are_exclusive)
{
    std::vector<int16_t> samples = make_tone(one_second, 2);
    for (size_t right = 1; right < samples.size(); right += 2)
        samples[right] = 0;
    const tag on_the_left = store(encode_sound(default_sound_definition, {{compress_permutation("left", samples, 2)}}));
    const world_point3d right = from_listener(3000, -quarter_circle);
    play_sound(load_sound_definition(on_the_left), NONE, &right, normal_pitch);
    const loudness placed = measure(listen());
    EXPECT_GT(placed.right, 1.7 * placed.left);

    quit_game(); // in a battle that channel is the ambience's
    run_passes(1);
    play_exclusive_sound(make_sound());
    const int16_t playing = load_sound_definition(on_the_left);
    play_exclusive_sound(playing);
    const loudness exclusive = measure(listen());
    EXPECT_GT(exclusive.left, 5000);
    EXPECT_LT(exclusive.right, silence) << "the one before has given way";
    play_exclusive_sound(playing);
    run_passes(40);
    EXPECT_TRUE(sound_is_playing(playing)) << "it follows itself";
    run_passes(20);
    EXPECT_FALSE(sound_is_playing(playing));
}

TEST_F(sounds, echo_with_3d_sound_where_the_map_has_a_reverb)
{
    const struct {
        uint16_t flags;
        int32_t environment;
        bool echoes;
    } cases[] = {{sound_is_3d, 0, true}, {sound_is_3d, NONE, false}, {0, 0, false}};
    static int32_t environment;
    for (const auto &it : cases) {
        environment = it.environment;
        get_sound_preferences()->flags = it.flags; // from the next map on
        start_battle({{swordsman, 0, 60, 60}}, 1, [](mesh_file &mesh) { mesh.header.reverb_environment = environment; });
        run_to(2);
        EXPECT_EQ(get_3d_sound(), it.flags == sound_is_3d);
        play_sound(make_sound(), NONE, nullptr, normal_pitch);
        run_passes(10);
        fade_out_sounds(0);
        EXPECT_EQ(measure(listen()).both() > 10 * silence, it.echoes) << &it - cases;
    }
}

TEST_F(sounds, come_from_where_they_are_seen_and_soften_with_distance)
{
    const int16_t sound = make_sound(0, loudness_loud);
    const auto hear = [&](const world_point3d *location) {
        fade_out_sounds(0);
        play_sound(sound, NONE, location, 256);
        return measure(listen());
    };
    for (const bool is_3d : {false, true})
        for (const angle facing : {0, 21000}) {
            SCOPED_TRACE(testing::Message() << is_3d << ' ' << facing);
            set_3d_sound(is_3d);
            set_observer_location({64 * world_one, 64 * world_one, facing});
            set_drawing_enabled(true);
            run_passes(2);
            set_drawing_enabled(false);
            const world_point3d ahead = from_listener(5120), left = from_listener(3000, quarter_circle),
                                right = from_listener(3000, -quarter_circle), half = from_listener(16384),
                                far = from_listener(24600);
            view_vertex seen[2] = {};
            for (int32_t side = 0; side < 2; ++side) {
                world_point3d point = from_listener(5000, side ? -4000 : 4000);
                point.z = 0;
                seen[side].position = transform_world_point_to_view(*get_current_view(), point);
                project_view_vertex(*get_current_view(), seen[side]);
            }
            ASSERT_LT(seen[0].screen_x, seen[1].screen_x);

            const loudness middle = hear(&ahead), from_left = hear(&left), from_right = hear(&right),
                           everywhere = hear(nullptr);
            EXPECT_GT(middle.left, 2000);
            EXPECT_NEAR(middle.left / middle.right, 1, 0.03);
            EXPECT_GT(from_left.left / from_left.right, 1.7);
            EXPECT_GT(from_right.right / from_right.left, 1.7);
            EXPECT_TRUE(is_3d || from_left.left / from_left.right < 2.3) << from_left.left / from_left.right;
            EXPECT_NEAR(everywhere.left / everywhere.right, 1, 0.03);
            EXPECT_NEAR(hear(&half).both() / middle.both(), 0.71, 0.03);
            EXPECT_LT(hear(&far).both(), silence);
        }
}

TEST_F(sounds, follow_their_object_and_outlive_it)
{
    set_3d_sound(true);
    const int16_t sound = make_sound(), thing = duplicate_object(monsters[0].object);
    const world_point3d home = objects[thing].location;
    objects[thing].location = from_listener(3000, quarter_circle);
    const auto move_to = [&](const world_point3d &place) {
        objects[thing].location = place;
        ++game_data->real_time_ticks;
        update_sound(1);
    };
    play_object_sound(thing, sound);
    move_to(from_listener(20000));
    EXPECT_FALSE(sound_is_playing(sound));

    move_to(from_listener(3000, quarter_circle));
    play_object_sound(thing, sound);
    move_to(from_listener(3000, -quarter_circle));
    objects[thing].location = home;
    delete_object(thing);
    const loudness heard = measure(listen());
    EXPECT_GT(heard.right, 2 * heard.left);
}

TEST_F(sounds, f3_and_f4_change_the_volume_by_a_step_and_with_shift_to_its_limit)
{
    const struct {
        int16_t key;
        bool with_shift;
        int32_t volume;
    } presses[] = {{key_f4, false, 256}, {key_f3, false, 224}, {key_f3, true, 0}, {key_f4, false, 32}, {key_f4, true, 256}};
    for (const auto &it : presses) {
        process_input_action(it.with_shift ? dialog_test::key(it.key, NONE, {action_shift_key}) : dialog_test::key(it.key));
        EXPECT_EQ(get_sound_volume(), it.volume) << &it - presses;
    }
}

TEST_F(sounds, follow_the_volume_slider_at_once_and_go_back_on_cancel)
{
    constexpr int16_t slider = 4;
    play_sound(make_sound(), NONE, nullptr, 256);
    const double full = measure(listen(2)).both();
    dialog *pane = dialog_test::open({{"slid"_tag, slider, {0, 0, 16, 144}}},
        [](dialog *owner, int16_t item) { sound_preferences_pane(owner, pane_item_hit, item); });
    for (const auto &[end, volume] : {std::pair{pane_cancel, 256}, {pane_accept, 128}}) {
        sound_preferences_pane(pane, pane_initialize, NONE);
        dialogs_handle_action(dialog_test::mouse(136, 8, dialog_test::pressed));
        dialogs_handle_action(dialog_test::mouse(72, 8, dialog_test::held));
        dialogs_handle_action(dialog_test::mouse(72, 8, dialog_test::released));
        EXPECT_NEAR(measure(listen(2)).both() / full, 0.71, 0.03);
        sound_preferences_pane(pane, end, NONE);
        EXPECT_EQ(get_sound_volume(), volume);
    }
    dispose_dialog(pane);
}

TEST_F(sounds, obey_the_volume_keys_at_once_and_the_volume_lasts)
{
    play_sound(make_sound(), NONE, nullptr, 256);
    const double full = measure(listen(3)).both();
    for (int32_t i = 0; i < 4; ++i)
        adjust_sound_volume(volume_softer);
    EXPECT_NEAR(measure(listen(3)).both() / full, 0.71, 0.03);
    start_battle({}); // with a fade
    EXPECT_EQ(get_sound_volume(), 128);
    EXPECT_FALSE(sound_is_playing(NONE));

    make_tag("stli"_tag, "subt"_tag, "subtitles", "One\rTwo\r");
    sound_definition spoken = default_sound_definition;
    spoken.subtitle_list_tag = "subt"_tag, spoken.subtitle_index = 1;
    adjust_sound_volume(volume_silent);
    play_sound(load_sound_definition(store(encode(spoken))), NONE, nullptr, 256);
    EXPECT_LT(measure(listen()).both(), silence);
    ASSERT_FALSE(get_message_history().empty());
    EXPECT_STREQ(get_message_history().back().text, "Two");

    spoken.subtitle_index = NONE;
    const size_t messages = get_message_history().size();
    for (int32_t play = 0; play < 3; ++play)
        play_sound(load_sound_definition(store(encode(spoken, 64, 3))), NONE, nullptr, 256);
    EXPECT_EQ(get_message_history().size(), messages);
}

TEST_F(sounds, leave_the_battle_as_it_is)
{
    const auto fight = [](int16_t volume) {
        start_battle({{swordsman, 0, 60, 60}, {bowman, 0, 58, 60}, {swordsman, 1, 63, 60}, {bowman, 1, 66, 60}});
        adjust_sound_volume(volume);
        const int16_t whirr = make_sound();
        for (int16_t index = 0; index < projectile_definitions.count; ++index)
            projectile_definitions.get_for_change(index)->flight_sound = whirr;
        platform::take_sound_mix();
        run_to(300);
        EXPECT_EQ(measure(platform::take_sound_mix()).both() > silence, volume == volume_loudest);
        return checksum_world();
    };
    EXPECT_EQ(fight(volume_loudest), fight(volume_silent));
}

// Ambient sound.

struct ambience : heard_battle {
    static inline std::vector<tag> placed;

    static tag make_ambience(int16_t volume, int32_t frames, tag random_sound = no_tag, int16_t volume_range = 0)
    {
        sound_definition settings = default_sound_definition;
        settings.volume_lower_bound = volume, settings.volume_range = volume_range;
        ambient_sound_definition it = default_ambient_sound_definition;
        it.inner_radius = 4096, it.outer_radius = 8192;
        it.background_sound_tag = store(encode(settings, frames));
        it.random_sound_tag = random_sound;
        it.random_period_lower_bound = 60, it.random_period_range = 0;
        make_definition_tag(ambient_sound_definitions, it.background_sound_tag, it);
        return it.background_sound_tag;
    }

    // Their identifiers count from 1; all stand where the listener is.
    static void start_with_sources(std::vector<tag> codes)
    {
        placed = std::move(codes);
        start([](mesh_file &mesh) {
            for (size_t i = 0; i < placed.size(); ++i) {
                mesh.palette.push_back({.type = marker_sound_source, .definition_tag = placed[i]});
                mesh.markers.push_back({.type = marker_sound_source,
                    .palette_index = static_cast<int16_t>(i),
                    .identifier = static_cast<uint16_t>(i + 1)});
            }
        });
        move_sources(0);
    }
    static void move_sources(int32_t distance)
    {
        for (marker_data &marker : get_marker_list())
            if (marker.type == marker_sound_source)
                marker.location = from_listener(distance);
    }
};

TEST_F(ambience, loops_the_two_strongest_without_a_gap)
{
    const tag soft = make_ambience(100, 3200), loud = make_ambience(256, 3200), louder = make_ambience(250, 4480);
    start_with_sources({soft, loud, louder, loud});
    const std::vector<int16_t> mix = listen(60);
    EXPECT_FALSE(sound_is_playing(load_sound_definition(soft)));
    EXPECT_TRUE(sound_is_playing(load_sound_definition(loud)) && sound_is_playing(load_sound_definition(louder)));
    const double level = measure(mix).left;
    EXPECT_GT(level, 3000);
    for (size_t i = 2; i < mix.size(); i += 2)
        ASSERT_LT(std::abs(mix[i] - mix[i - 2]), level / 4) << i;

    move_sources(6144);
    EXPECT_NEAR(measure(listen()).left / level, 0.71, 0.04);
    move_sources(8300);
    EXPECT_LT(measure(listen()).both(), silence);
}

TEST_F(ambience, plays_random_sounds_beside_an_empty_background_until_it_is_switched_off)
{
    const tag bird = store(encode(default_sound_definition, 6400));
    start_with_sources({make_ambience(256, 0, bird)});
    EXPECT_LT(measure(listen(55)).both(), silence);
    EXPECT_GT(measure(listen(15)).both(), 1000);
    get_sound_preferences()->flags = 0;
    run_passes(10);
    EXPECT_LT(measure(listen(100)).both(), silence);
}

TEST_F(ambience, keeps_one_volume_although_its_sound_has_a_range_of_them)
{
    start_with_sources({make_ambience(56, 3200, no_tag, 200)});
    const double level = measure(listen()).left;
    EXPECT_GT(level, 1000);
    for (int32_t i = 0; i < 10; ++i)
        EXPECT_NEAR(measure(listen(2)).left / level, 1, 0.03);
}

TEST_F(ambience, of_the_map_has_its_random_sounds_too)
{
    static tag woods = no_tag;
    woods = make_ambience(256, 0, store(encode(default_sound_definition, 6400)));
    start([](mesh_file &mesh) { mesh.header.ambient_sound_tag = woods; });
    EXPECT_LT(measure(listen(50)).both(), silence);
    EXPECT_GT(measure(listen(15)).both(), 1000);
}

TEST_F(ambience, of_a_source_fades_in_its_time)
{
    start_with_sources({make_ambience(256, 3200)});
    fade_sound_source_volume(1, 0, 0);
    fade_sound_source_volume(1, 256, 60);
    EXPECT_EQ(update_sound_source_volume(sound_sources[0]), 0);
    run_passes(30);
    EXPECT_EQ(update_sound_source_volume(sound_sources[0]), 128);
    run_passes(40);
    EXPECT_EQ(update_sound_source_volume(sound_sources[0]), 256);
}

} // namespace
