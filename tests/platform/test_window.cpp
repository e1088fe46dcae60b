#include "platform/clock.h"
#include "platform/display.h"
#include "platform/display_window.h"
#include "platform/input.h"
#include "platform/message_box.h"
#include "platform/run_options.h"
#include "platform/sound_output.h"
#include "platform/window.h"
#include "tests/support/temporary_folder.h"

#include <SDL.h>
#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include <SDL_syswm.h> // with X11's macros, which gtest doesn't stand

using namespace platform;

namespace {

// A whole run with SDL's dummy driver, or with no window at all.
class window : public testing::TestWithParam<bool> {
protected:
    temporary_folder folder;

    window()
    {
        run_options options;
        options.has_window = GetParam();
        options.stepped_clock = true;
        options.game_folder = folder.path;
        use_run_options(options);
    }
    ~window() override
    {
        close_display();
        close_window();
        use_run_options({});
    }
};

INSTANTIATE_TEST_SUITE_P(, window, testing::Values(true, false));

TEST_P(window, shows_copied_parts_of_the_frame)
{
    ASSERT_TRUE(open_window("test")) << get_window_error();
    ASSERT_TRUE(open_display(640, 480));
    const surface frame = get_frame(), shown = get_screen_image();
    for (int32_t i = 0; i < 640 * 480; ++i)
        frame.pixels[i] = uint16_t(i % 640);
    const auto pixel = [&](int32_t x, int32_t y) { return shown.pixels[y * 640 + x]; };

    copy_frame_to_screen({10, 10, 20, 20}, {100, 50, 110, 60});
    EXPECT_EQ(pixel(100, 50), 10);
    EXPECT_EQ(pixel(109, 59), 19);
    EXPECT_EQ(pixel(110, 59), 0);
    copy_frame_to_screen({320, 240, 640, 480}, {0, 0, 640, 480});
    EXPECT_EQ(pixel(0, 0), 320);
    EXPECT_EQ(pixel(639, 479), 639);

    // Parts outside are left out, whatever the sizes.
    copy_frame_to_screen({-5, -5, 5, 5}, {635, 475, 645, 485});
    copy_frame_to_screen({600, 400, 700, 500}, {-50, -50, 5000, 5000});
    SDL_HideWindow(SDL_RenderGetWindow(get_window_renderer())); // some versions of SDL have it in front
    show_screen();
    SDL_RendererInfo renderer{};
    SDL_GetRendererInfo(get_window_renderer(), &renderer);
    EXPECT_FALSE(renderer.flags & SDL_RENDERER_PRESENTVSYNC) << "the network game would wait for a covered window";

    ASSERT_TRUE(open_display(1024, 768));
    EXPECT_EQ(get_screen_image().pixels[0], 0);
    show_screen();
}

TEST_P(window, every_tap_is_seen_where_the_pointer_was)
{
    ASSERT_TRUE(open_window("test"));
    ASSERT_TRUE(open_display(640, 480));
    take_system_events();
    while (take_window_event() != window_event::none) {
    }
    skip_input();

    add_pointer_event(30, 40);
    add_button_event(left_button, true);
    add_pointer_event(300, 400);
    add_button_event(left_button, false);
    add_button_event(left_button, true);
    add_key_event(4, true);
    const uint32_t now = milliseconds();
    step_clock(10);
    add_key_event(4, false);

    int16_t x, y;
    std::string steps;
    for (int step = 0; step < 4; ++step) {
        apply_input_until(now);
        get_pointer(x, y);
        steps +=
            std::string(button_is_down(left_button) ? "down " : "up ") + std::to_string(x) + (key_is_down(4) ? " key, " : ", ");
    }
    EXPECT_EQ(steps, "down 30, up 300, down 300, down 300 key, ");
    EXPECT_TRUE(key_is_down(4)) << "its release is later";
    apply_input_until(now + 10);
    EXPECT_FALSE(key_is_down(4));

    set_pointer(5000, -3);
    get_pointer(x, y);
    EXPECT_EQ(x, 639);
    EXPECT_EQ(y, 0);

    add_button_event(left_button, false);
    add_button_event(right_button, true);
    add_key_event(5, true);
    input_press press;
    ASSERT_TRUE(take_press(press));
    EXPECT_FALSE(press.is_key);
    EXPECT_EQ(press.code, right_button);
    ASSERT_TRUE(take_press(press));
    EXPECT_TRUE(press.is_key);
    EXPECT_FALSE(take_press(press));
    skip_input();
    EXPECT_FALSE(button_is_down(left_button));
}

TEST_P(window, no_button_stays_down_when_another_window_comes_to_the_front)
{
    if (!GetParam())
        return;
    ASSERT_TRUE(open_window("test"));
    take_system_events();
    skip_input();
    add_button_event(left_button, true);
    apply_input_until(milliseconds());
    ASSERT_TRUE(button_is_down(left_button));
    SDL_Event event{};
    event.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_FOCUS_LOST};
    SDL_PushEvent(&event);
    take_system_events();
    apply_input_until(milliseconds());
    EXPECT_FALSE(button_is_down(left_button)) << "its release goes to the other";
}

TEST_P(window, keys_type_what_the_keyboard_layout_makes_of_them)
{
    if (!GetParam())
        return;
    ASSERT_TRUE(open_window("test"));
    take_text_input(true);
    take_system_events();
    skip_input();
    const auto press = [](SDL_Scancode key, const char *text, uint16_t modifiers = 0, bool repeats = false) {
        SDL_Event event{};
        event.key = {.type = SDL_KEYDOWN, .repeat = repeats, .keysym = {key, SDL_GetKeyFromScancode(key), modifiers}};
        SDL_PushEvent(&event);
        take_system_events();
        if (*text)
            take_text(text, milliseconds(), event.key); // newer SDL lets nobody push text
    };
    const auto get_typed = [] {
        std::u32string text;
        for (int step = 0; step < 3; ++step)
            apply_input_until(milliseconds());
        for (typed_key typed; take_typed_key(typed);)
            text += typed.character ? typed.character : U'.';
        return text;
    };
    press(SDL_SCANCODE_Z, "y");
    press(SDL_SCANCODE_EQUALS, ""); // an accent for the next letter
    press(SDL_SCANCODE_E, "é");
    press(SDL_SCANCODE_NONUSBACKSLASH, "<");
    EXPECT_EQ(get_typed(), U"y.é<");
    take_text("à¨", milliseconds(), {});
    EXPECT_EQ(get_typed(), U"à¨") << "newer SDL tells of no key that an accent has changed";
    press(SDL_SCANCODE_RALT, "", KMOD_RALT);
    press(SDL_SCANCODE_E, "é", 0, true);
    press(SDL_SCANCODE_W, "W", KMOD_RALT | KMOD_SHIFT);
    EXPECT_EQ(get_typed(), U".W");
    EXPECT_TRUE(key_is_down(SDL_SCANCODE_RALT));
    press(SDL_SCANCODE_P, "", KMOD_LALT);
    EXPECT_EQ(get_typed(), U"p") << "newer SDL sends no text with Alt";
    press(SDL_SCANCODE_RALT, "", KMOD_MODE);
    press(SDL_SCANCODE_Q, "@", KMOD_MODE);
    EXPECT_EQ(get_typed(), U"@");
    EXPECT_FALSE(key_is_down(SDL_SCANCODE_RALT)) << "it is no Alt where the layout makes it AltGr";
    take_text_input(false);
    press(SDL_SCANCODE_B, "");
    press(SDL_SCANCODE_C, "", KMOD_SHIFT);
    press(SDL_SCANCODE_LEFT, "");
    EXPECT_EQ(get_typed(), U"bC.") << "a key means its own sign where nothing takes text";
}

TEST(sound_output, plays_queued_blocks_to_their_end)
{
    use_stepped_clock(0);
    ASSERT_TRUE(open_sound_output(2));
    const std::vector<int16_t> samples(sound_rate / 10, 1000);
    queue_samples(1, samples.data(), int32_t(samples.size()), false); // 100 ms
    queue_samples(1, samples.data(), int32_t(samples.size()), true);  // 50 ms
    queue_samples(0, samples.data(), int32_t(samples.size()), false);
    set_voice_balance(1, -1);
    set_voice_place(0, 1, 2, 3);
    set_reverb(0.5f, 1.5f, 0.5f);
    stop_voice(0);
    EXPECT_EQ(count_queued_blocks(0), 0);
    for (const auto &[step, left] : {std::pair(90u, 2), std::pair(20u, 1), std::pair(30u, 1), std::pair(20u, 0)}) {
        step_clock(step);
        EXPECT_EQ(count_queued_blocks(1), left) << milliseconds();
        pause_sound_output(true);
        step_clock(500);
        EXPECT_EQ(count_queued_blocks(1), left) << "it waits";
        pause_sound_output(false);
    }
    EXPECT_EQ(count_queued_blocks(7), 0);
    close_sound_output();
    queue_samples(0, samples.data(), 1, false);
    use_real_clock();
}

TEST(sound_output, lets_a_stopped_voice_fade_and_keeps_its_settings_for_the_next_sound)
{
    use_stepped_clock(0);
    ASSERT_TRUE(open_sound_output(1));
    set_voice_volume(0, 0.5f);
    const std::vector<int16_t> samples(sound_rate, 8000);
    for (int sound = 0; sound < 3; ++sound) {
        queue_samples(0, samples.data(), int32_t(samples.size()), false);
        step_clock(50);
        take_sound_mix();
        step_clock(50);
        const int16_t level = take_sound_mix().back();
        EXPECT_NEAR(level, 2382, 50) << sound;
        stop_voice(0);
        step_clock(50);
        const std::vector<int16_t> end = take_sound_mix();
        for (size_t i = 2; i < end.size(); ++i)
            ASSERT_LT(std::abs(end[i] - end[i - 2]), level / 10) << i;
    }
    close_sound_output();
    use_real_clock();
}

TEST(sound_output, has_as_many_voices_as_the_systems_settings_allow)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // a process reads them only once
    const std::filesystem::path settings = std::string(std::getenv("XDG_CONFIG_HOME")) + "/alsoft.conf";
    std::ofstream(settings) << "sources = 16\n"; // newer versions of the system take no fewer
    const auto listen = [] {
        use_stepped_clock(0);
        const std::vector<int16_t> samples(sound_rate, 8000);
        for (const int16_t count : {15, 17}) {
            open_sound_output(count);
            for (int16_t i = 0; i < 2 * count; ++i) {
                queue_samples(i % count, samples.data(), int32_t(samples.size()), false);
                step_clock(50);
                take_sound_mix();
                step_clock(1);
                std::fputs(take_sound_mix().back() > 1000 ? "heard " : "silent ", stderr);
                stop_voice(i % count);
                step_clock(50);
            }
        }
        close_sound_output();
        std::exit(0);
    };
    EXPECT_EXIT(listen(), testing::ExitedWithCode(0), "^(heard ){46}silent (heard ){16}silent $");
    std::filesystem::remove(settings);
}

TEST(sound_output, stereo_is_heard_on_a_mono_device)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // a process reads the settings only once
    const std::string folder = std::getenv("XDG_CONFIG_HOME"), settings = folder + "/alsoft.conf",
                      heard = folder + "/heard.wav";
    std::ofstream(settings) << "channels = mono\nsample-type = int16\n[wave]\nfile = " << heard << '\n';
    const auto listen = [&] {
        setenv("ALSOFT_DRIVERS", "wave", 1);
        open_sound_output(1);
        const std::vector<int16_t> samples(sound_rate / 5, 8000);
        queue_samples(0, samples.data(), int32_t(samples.size()), true);
        while (count_queued_blocks(0) > 0)
            sleep_milliseconds(10);
        close_sound_output();
        std::vector<int16_t> mix(20 * sound_rate); // on a busy machine it begins late
        std::ifstream file(heard, std::ios::binary);
        file.ignore(100); // its header
        file.read(reinterpret_cast<char *>(mix.data()), std::streamsize(2 * mix.size()));
        std::exit(*std::ranges::max_element(mix) > 5000 ? 0 : 1);
    };
    EXPECT_EXIT(listen(), testing::ExitedWithCode(0), "");
    std::filesystem::remove(settings);
}

TEST(sound_output, plays_by_itself_on_a_device)
{
    ASSERT_TRUE(open_sound_output(1));
    const std::vector<int16_t> samples(sound_rate / 20, 1000);
    queue_samples(0, samples.data(), int32_t(samples.size()), false);
    for (int wait = 0; wait < 6000 && count_queued_blocks(0) > 0; ++wait) // however busy the machine is
        sleep_milliseconds(10);
    EXPECT_EQ(count_queued_blocks(0), 0);
    close_sound_output();
}

TEST(message_box, is_written_out_without_a_display)
{
    testing::internal::CaptureStderr();
    show_message_box("Title", "100% of it");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Title: 100% of it\n");
}

TEST(window_input, what_happens_during_a_slow_frame_keeps_its_time)
{
    for (const bool server_tells : {false, true}) {
        use_stepped_clock(1000);
        ASSERT_TRUE(open_window("test")) << get_window_error();
        take_system_events();
        const auto tell = [=](uint32_t time, bool is_raw_move = false) { // as an X server does
            SDL_SysWMmsg message{.subsystem = SDL_SYSWM_X11};
            struct {
                XGenericEvent head;
                Time time;
            } move{{.evtype = 17}, time};
            if (is_raw_move)
                message.msg.x11.event.xcookie = {.type = GenericEvent, .data = &move};
            else
                message.msg.x11.event.xkey = {.type = KeyPress, .time = time};
            SDL_Event event{.syswm = {.type = SDL_SYSWMEVENT, .msg = &message}};
            if (server_tells)
                SDL_PushEvent(&event);
        };
        tell(1000);
        step_clock(7000);
        tell(1500, true);
        SDL_Event move{.motion = {.type = SDL_MOUSEMOTION, .timestamp = SDL_GetTicks() - (server_tells ? 0 : 6500)}};
        ASSERT_EQ(SDL_PeepEvents(&move, 1, SDL_ADDEVENT, 0, 0), 1);
        for (const auto &[type, age] : {std::pair(SDL_KEYDOWN, 6000u), std::pair(SDL_KEYUP, 3000u)}) {
            tell(milliseconds() - age);
            SDL_Event event{.key = {.type = type, .timestamp = SDL_GetTicks() - (server_tells ? 0 : age)}};
            event.key.keysym.scancode = SDL_SCANCODE_1;
            ASSERT_EQ(SDL_PeepEvents(&event, 1, SDL_ADDEVENT, 0, 0), 1);
        }
        take_system_events();
        for (const auto &[time, is_down] : {std::pair(2500u, true), std::pair(3500u, true), std::pair(5500u, false)}) {
            apply_input_until(time);
            EXPECT_EQ(key_is_down(SDL_SCANCODE_1), is_down) << time << " " << server_tells;
        }
        close_window();
        use_real_clock();
    }
}

TEST(window_input, a_click_means_the_pixel_that_is_shown_there)
{
    ASSERT_TRUE(open_window("test")) << get_window_error();
    ASSERT_TRUE(open_display(640, 480));
    SDL_SetWindowSize(SDL_RenderGetWindow(get_window_renderer()), 1000, 240); // half the size, 340 from the left
    take_system_events();
    const struct {
        SDL_Point in_window, in_image;
        uint8_t system_button;
        mouse_button button;
        bool is_beside_image;
    } cases[] = {{{350, 100}, {20, 200}, SDL_BUTTON_LEFT, left_button, false},
        {{5, 0}, {0, 0}, SDL_BUTTON_RIGHT, right_button, true},
        {{659, 239}, {638, 478}, SDL_BUTTON_MIDDLE, middle_button, false}};
    for (const auto &it : cases)
        for (const uint32_t type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event event{.button = {.type = type, .button = it.system_button, .x = it.in_window.x, .y = it.in_window.y}};
            ASSERT_EQ(SDL_PushEvent(&event), 1);
            take_system_events();
            skip_input();
            int16_t x, y;
            get_pointer(x, y);
            EXPECT_EQ(std::pair(x, y), (std::pair<int16_t, int16_t>(it.in_image.x, it.in_image.y)));
            EXPECT_EQ(button_is_down(it.button), type == SDL_MOUSEBUTTONDOWN && !it.is_beside_image);
            EXPECT_EQ(pointer_is_away(), it.is_beside_image);
        }
    for (const SDL_WindowEventID way : {SDL_WINDOWEVENT_LEAVE, SDL_WINDOWEVENT_ENTER}) {
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = uint8_t(way)}};
        ASSERT_EQ(SDL_PushEvent(&event), 1);
        take_system_events();
        EXPECT_EQ(pointer_is_away(), way == SDL_WINDOWEVENT_LEAVE);
    }
    for (const auto &[width, before, kept] : {std::tuple(1000, 0, 340), std::tuple(640, 600, 479)}) {
        SDL_SetWindowSize(SDL_RenderGetWindow(get_window_renderer()), width, 240);
        SDL_WarpMouseInWindow(SDL_RenderGetWindow(get_window_renderer()), before, 100);
        keep_input_in_window(true);
        int x;
        SDL_GetMouseState(&x, nullptr);
        EXPECT_EQ(x, kept) << width;
    }
    keep_input_in_window(false);
    close_display();
    close_window();
}

} // namespace
