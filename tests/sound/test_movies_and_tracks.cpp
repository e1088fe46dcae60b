#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/system_services.h"
#include "input/action_queue.h"
#include "interface/quit_dialog.h"
#include "platform/display.h"
#include "platform/input.h"
#include "platform/movie.h"
#include "screens/cutscenes.h"
#include "sound/cd_audio.h"
#include "starter_game/writers/movie_writer.h"
#include "tests/sound/heard_battle.h"
#include "tests/support/dialog_test.h"

#include <functional>

using namespace vask;

namespace {

constexpr uint8_t escape_key = 41, a_key = 4;

struct movies : heard_battle {
    static inline std::function<void(uint32_t time)> watch; // 30 times a second
    static inline uint32_t start_time;

    movies()
    {
        platform::create_folder("cutscenes");
        quit_game();
        run_passes(1);
        install_timer_task(30, [] {
            if (watch)
                watch(machine_tick_count() - start_time);
            return sample_input_task();
        });
    }

    // Two seconds: red, then blue.
    static void make_movie(const char *path, int32_t width, int32_t height)
    {
        const auto draw = [=](int32_t number, uint8_t *pixels) {
            for (int32_t i = 0; i < 3 * width * height; ++i)
                pixels[i] = i % 3 == (number < 2 ? 0 : 2) ? 255 : 0;
        };
        ASSERT_TRUE(write_movie(path, {width, height, 2, 4, draw}, make_tone(2 * one_second, 2)));
    }

    // How long it took, or NONE. The menu follows.
    static int32_t play(const char *name, int32_t volume = 256)
    {
        set_input_sampling_enabled(true);
        platform::take_sound_mix();
        start_time = machine_tick_count();
        const int32_t time = play_cutscene(name, volume) ? static_cast<int32_t>(machine_tick_count() - start_time) : NONE;
        watch = nullptr;
        set_input_sampling_enabled(false);
        set_next_game_state(game_state_main_menu);
        run_passes(1);
        EXPECT_EQ(game_data->state, game_state_main_menu);
        return time;
    }

    static uint16_t get_pixel(int32_t x, int32_t y)
    {
        const platform::surface image = platform::get_screen_image();
        return image.pixels[y * image.bytes_per_row / 2 + x];
    }
};

TEST_F(movies, play_in_the_middle_in_time_and_at_their_volume)
{
    const struct {
        int32_t width, height, left, top, volume;
    } cases[] = {{400, 320, 120, 80, 256}, {1280, 720, 0, 60, 128}};
    for (const auto &it : cases) {
        make_movie("cutscenes\\colors.smk", it.width, it.height);
        int32_t looks = 0;
        watch = [&](uint32_t time) {
            if (time % 1000 < 100 || time % 1000 > 950)
                return;
            ++looks;
            for (const uint16_t pixel : {get_pixel(it.left, it.top), get_pixel(639 - it.left, 479 - it.top)})
                EXPECT_GT(time < 1000 ? pixel >> 11 : pixel & 31, 28) << time;
            EXPECT_EQ(get_pixel(320, it.top - 1) | get_pixel(320, 480 - it.top), 0);
            EXPECT_TRUE(it.left == 0 || (get_pixel(it.left - 1, 240) | get_pixel(640 - it.left, 240)) == 0);
        };
        EXPECT_NEAR(play("Colors.smk", it.volume), 2000, 20);
        EXPECT_GT(looks, 40);
        EXPECT_NEAR(measure(platform::take_sound_mix()).left / 5657, it.volume == 256 ? 1 : 0.71, 0.04);
    }
}

TEST_F(movies, end_by_escape_or_a_click_but_not_by_an_earlier_or_another_key)
{
    make_movie("cutscenes\\short.smk", 32, 32);
    const struct {
        void (*press)(bool is_down);
        bool ends;
    } cases[] = {
        {[](bool is_down) { platform::add_key_event(escape_key, is_down); }, true},
        {[](bool is_down) { platform::add_button_event(platform::right_button, is_down); }, true},
        {[](bool is_down) { platform::add_key_event(a_key, is_down); }, false},
    };
    for (const auto &it : cases) {
        it.press(true), it.press(false);
        watch = [&, is_pressed = false](uint32_t time) mutable {
            if (time > 500 && !std::exchange(is_pressed, true))
                it.press(true), it.press(false);
        };
        EXPECT_NEAR(play("short.smk"), it.ends ? 560 : 2000, 60);
    }
}

TEST_F(movies, are_found_on_the_disc_and_nowhere_else)
{
    platform::create_folder("disc");
    platform::create_folder("disc\\cutscenes");
    make_movie("disc\\cutscenes\\far.smk", 32, 32);
    for (const char *name : {"far.smk", "", "..\\disc\\cutscenes\\far.smk", "../disc/cutscenes/far.smk"})
        EXPECT_FALSE(cutscene_exists(name)) << name;
    platform::set_disc_folder((platform::get_game_folder() + "/disc").c_str());
    EXPECT_GT(play("far.smk"), 0);
    platform::set_disc_folder("");
}

TEST_F(movies, are_read_in_the_format_of_their_names)
{
    // Ten pictures of 40 x 40 pixels in a second. One code table says that every block has the first colour.
    using namespace std::string_literals;
    const std::string colors = "\x02\x3F\0\0\xFF\xFE\0\0"s;          // the first is red, the other 255 stay
    const std::string sound = "\x0C\0\0\0\x9D\x08\0\0\x01\x02\0\0"s; // 2205 samples, each 16 above the last
    const std::string picture = colors + sound + std::string(4, 0);
    constexpr uint32_t count = 10, table_size = 8, has_compressed_sound = 0xC0000000;
    std::vector<uint32_t> words(26);
    words[0] = 'S' | 'M' << 8 | 'K' << 16 | '2' << 24;
    words[1] = words[2] = 40;
    words[3] = count;
    words[4] = 100; // milliseconds
    words[13] = table_size;
    words[17] = 16;
    words[18] = has_compressed_sound | 22050;
    words.insert(words.end(), count, picture.size());
    std::string content(reinterpret_cast<const char *>(words.data()), words.size() * 4);
    content += std::string(count, 3) + "\x08" + std::string(table_size - 1, 0);
    for (uint32_t i = 0; i < count; ++i)
        content += picture;
    ASSERT_EQ(platform::write_whole_file("cutscenes\\old.smk", content.data(), content.size()), platform::file_ok);
    uint16_t shown = 0;
    watch = [&](uint32_t time) { shown = time < 900 ? get_pixel(320, 240) : shown; };
    EXPECT_NEAR(play("old.smk"), 1000, 20);
    EXPECT_EQ(shown, 31 << 11);
    EXPECT_GT(measure(platform::take_sound_mix()).left, 10000);
}

TEST_F(movies, that_are_damaged_or_name_other_files_are_logged_and_not_shown)
{
    make_movie("cutscenes\\other.mkv", 32, 32);
    std::string whole;
    platform::read_whole_file("cutscenes\\other.mkv", whole);
    const std::string other = platform::get_system_path("cutscenes\\other.mkv");
    for (const std::string &content : {std::string(), whole.substr(0, 200), "SMK2" + std::string(300, '\x7F'),
             std::string("ffconcat version 1.0\nfile other.mkv\n"),
             "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nfile:" + other + "\n#EXT-X-ENDLIST\n"}) {
        platform::write_whole_file("cutscenes\\bad.smk", content.data(), content.size());
        const size_t lines = count_in_log("bad.smk");
        EXPECT_EQ(play("bad.smk"), NONE) << content.substr(0, 8);
        EXPECT_EQ(count_in_log("bad.smk"), lines + 1);
    }
}

using tracks = heard_battle;

TEST_F(tracks, fade_in_loop_and_stop)
{
    play_cd_track(2, false, false, 0);
    EXPECT_LT(measure(listen()).both(), silence) << "without the folder";

    platform::create_folder("music");
    ASSERT_TRUE(write_music("music\\02.flac", make_tone(one_second / 2, 2)));
    platform::write_whole_file("music\\03.wav", "RIFF", 4);
    initialize_cd_audio();
    const auto hear = [](int32_t ticks) { return measure(listen(ticks)).left / 5657; };
    EXPECT_NEAR(hear(6), 1, 0.03);
    run_passes(10);
    EXPECT_NEAR(hear(6), 0, 0.01) << "it has ended";

    play_cd_track(2, false, false, 0);
    pass_over_requested_track();
    EXPECT_NEAR(hear(6), 0, 0.01);

    play_cd_track(2, true, true, 60);
    pass_over_requested_track();
    run_passes(28);
    EXPECT_NEAR(hear(2), 0.5, 0.05);
    run_passes(30);
    EXPECT_NEAR(hear(150), 1, 0.01);
    play_cd_track(2, true, true, 60);
    run_passes(28);
    EXPECT_NEAR(hear(2), 0.5, 0.05) << "one that fades in can follow another";
    run_passes(40);
    stop_cd_audio(60);
    run_passes(27);
    EXPECT_NEAR(hear(2), 0.5, 0.05);

    play_cd_track(2, true, false, 0);
    EXPECT_NEAR(hear(150), 1, 0.01);
    constexpr int16_t load = 7;
    make_tag(
        "bina"_tag, "qudi"_tag, "quit", dialog_test::encode_layout({{"butt"_tag, 1, {}}, {"butt"_tag, load, {0, 0, 20, 20}}}));
    open_quit_dialog();
    hit_dialog_item(open_dialogs.dialogs.back().get(), nullptr, load);
    EXPECT_NEAR(hear(70), 1, 0.01) << "no saved game was chosen";
    quit_game();
    run_passes(61);
    EXPECT_NEAR(hear(6), 0, 0.01) << "in the menu";

    play_cd_track(3, true, false, 0);
    EXPECT_NEAR(hear(30), 0, 0.01);
    EXPECT_EQ(count_in_log("Failed to play track"), 1u);

    play_cd_track(2, true, false, 0);
    EXPECT_NEAR(hear(6), 1, 0.03);
    close_cd_audio();
    EXPECT_NEAR(hear(6), 0, 0.01);
}

TEST_F(tracks, of_any_rate_and_width_become_stereo)
{
    using namespace std::string_literals;
    const std::string file = "RIFF\x35\x2B\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x11\x2B\0\0\x11\x2B\0\0\1\0\x08\0data\x11\x2B\0\0"s +
        std::string(11025, '\xA0'); // a second of 8 bits, mono
    platform::write_whole_file("old.wav", file.data(), file.size());
    platform::sound_reader reader;
    ASSERT_TRUE(reader.open("old.wav", platform::file_root::game_folder));
    std::vector<int16_t> samples;
    ASSERT_TRUE(reader.read(samples, 30000));
    EXPECT_NEAR(samples.size(), 2 * 22050, 8);
    EXPECT_GT(samples[20000], 5000);
    EXPECT_EQ(samples[20000], samples[20001]);
    EXPECT_FALSE(reader.read(samples, 30000));
    EXPECT_EQ(reader.get_fault(), nullptr);
}

} // namespace
