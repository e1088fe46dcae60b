#include "input/action_queue.h"

#include "cseries/system_services.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "input/window_services.h"
#include "platform/clock.h"
#include "platform/display.h"
#include "platform/input.h"
#include "platform/window.h"
#include "render/observer.h"
#include "shell/main_loop.h"
#include "simulation/match/game_data.h"
#include "tests/support/tag_store.h"

#include <SDL.h>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <vector>

using namespace vask;

namespace {

std::vector<input_sample> handled;

// A keyboard and a mouse whose time is stepped: 30 samples a second.
class action_queue : public tag_store_test {
protected:
    action_queue()
    {
        platform::use_stepped_clock(1000);
        platform::open_display(640, 480);
        if (!game_data)
            allocate_game_data();
        initialize_keyboard_configurations();
        initialize_action_queue();
        set_input_sampling_enabled(true);
        // Whatever the test before left held is let go.
        for (int i = 0; i < 20; ++i)
            take_sample();
    }
    ~action_queue() override
    {
        set_input_sampling_enabled(false);
        platform::close_display();
        platform::use_real_clock();
    }

    static void press(int16_t key, char32_t character = 0)
    {
        platform::add_key_event(get_platform_keys(key).first, true, character);
    }
    static void release(int16_t key) { platform::add_key_event(get_platform_keys(key).first, false); }
    static int16_t handle()
    {
        handled.clear();
        return process_action_queue([](const input_sample &sample) { handled.push_back(sample); });
    }
    static void pass_samples(uint32_t count)
    {
        platform::step_clock(count * 1000 / 30 + 1);
        run_timer_task();
    }
    static input_sample take_sample()
    {
        platform::step_clock(get_time_until_timer_task());
        run_timer_task();
        EXPECT_EQ(handle(), 1);
        return handled.empty() ? input_sample{} : handled.back();
    }
};

// One letter a sample: down as "d", up as "-".
std::string get_flag_line(const std::string &times, int16_t source, int16_t derived, int16_t held_with = NONE)
{
    std::string line;
    for (char c : times) {
        input_sample sample{};
        if (c == 'd')
            set_action_flag(sample, source);
        if (held_with != NONE)
            set_action_flag(sample, held_with);
        apply_derived_action_flags(sample);
        line += test_action_flag(sample, derived) ? 'X' : '.';
    }
    return line;
}

TEST_F(action_queue, derives_flags_from_presses)
{
    const struct {
        const char *times;
        int16_t source, derived;
        const char *expected;
    } cases[] = {
        {"ddd-d-", action_left_button, action_left_button_pressed, "X...X."},
        {"ddd-d-", action_left_button, action_left_button, "XXX.X."},
        {"dd---------d", action_left_button, action_left_double_click, "...........X"},
        {"dd----------d", action_left_button, action_left_double_click, "............."},
        {"ddd-dd", action_next_group, action_next_group, "X...X."},
        {"ddd-dd", action_give_units_mode, action_give_units_mode, "X...X."},
        {"ddd", action_order_taunt, action_order_taunt, "XXX"},
        {"ddd", action_group_mode, action_group_mode_pressed, "X.."},
    };
    for (const auto &it : cases) {
        get_flag_line(std::string(20, '-'), it.source, it.derived);
        EXPECT_EQ(get_flag_line(it.times, it.source, it.derived), it.expected) << it.source << ' ' << it.derived;
    }
    EXPECT_EQ(get_flag_line("d-", action_move_forward, action_zoom_in, action_camera_alternate), "X.");
    EXPECT_EQ(get_flag_line("d-", action_turn_left, action_turn_left, action_camera_alternate), "..");
}

TEST_F(action_queue, samples_keys_and_repeats_typed_ones)
{
    press(key_w, 'W');
    press(key_shift);
    std::string typed;
    for (int i = 0; i < 22; ++i) {
        const input_sample sample = take_sample();
        EXPECT_TRUE(test_action_flag(sample, action_move_forward));
        typed += sample.typed_character == NONE ? '.' : static_cast<char>(sample.typed_character);
    }
    // Shift is typed too, behind the letter, so nothing repeats until another key comes.
    EXPECT_EQ(typed, "W.....................");
    release(key_shift);
    press(key_4, '4');
    const input_sample digit = take_sample();
    EXPECT_EQ(digit.typed_key, key_4);
    EXPECT_EQ(get_action_flag_field(digit, action_number_key, number_key_bits), 3);
    typed.clear();
    for (int i = 0; i < 20; ++i)
        typed += take_sample().typed_character == '4' ? '4' : '.';
    EXPECT_EQ(typed, ".............4..4..4");
    release(key_4);
    EXPECT_EQ(get_action_flag_field(take_sample(), action_number_key, number_key_bits), NONE);
}

TEST_F(action_queue, types_letters_of_the_games_character_set_in_their_order)
{
    press(key_h, 'h');
    press(key_e, U'é');
    press(key_a, U'ж');
    press(key_slash, '?');
    std::string typed;
    for (int i = 0; i < 4; ++i) {
        const int16_t character = take_sample().typed_character;
        typed += character == NONE ? '.' : static_cast<char>(character);
    }
    EXPECT_EQ(typed, "h\x8E.?");
}

TEST_F(action_queue, keeps_a_click_made_during_a_slow_frame)
{
    platform::add_pointer_event(100, 200);
    platform::add_button_event(platform::right_button, true);
    platform::add_button_event(platform::right_button, false);
    platform::add_pointer_event(300, 200);
    pass_samples(6);
    EXPECT_EQ(handle(), 6);
    std::string line;
    for (const input_sample &sample : handled)
        line += test_action_flag(sample, action_right_button_pressed) ? std::to_string(sample.mouse_x) + ' ' : "- ";
    EXPECT_EQ(line, "100 - - - - - ");
    EXPECT_TRUE(test_action_flag(handled[0], action_first_sample_of_pass));
    EXPECT_FALSE(test_action_flag(handled[1], action_first_sample_of_pass));
    EXPECT_EQ(handled[5].mouse_x, 300);
    EXPECT_EQ(handle(), 0);
}

TEST_F(action_queue, drops_what_does_not_fit_but_counts_its_tick)
{
    const uint32_t start = game_data->real_time_ticks;
    for (int i = 0; i < 40; ++i)
        enqueue_input_sample({});
    EXPECT_EQ(game_data->real_time_ticks, start + 40);
    EXPECT_EQ(handle(), 30);
    EXPECT_EQ(handled[29].time, start + 29);

    // What was due while nobody sampled is no burst of ticks afterwards.
    platform::step_clock(100000);
    flush_action_queue();
    run_timer_task();
    EXPECT_EQ(handle(), 0);
}

TEST_F(action_queue, waits_end_on_a_stepped_clock)
{
    set_input_sampling_enabled(false);
    const uint32_t start = game_data->real_time_ticks;
    wait_for_input_sample();
    EXPECT_EQ(game_data->real_time_ticks, start + 1);
}

TEST_F(action_queue, rests_while_another_program_has_the_focus)
{
    enqueue_input_sample({});
    set_application_inactive(true);
    const uint32_t start = platform::milliseconds();
    wait_for_input_sample();
    EXPECT_GT(platform::milliseconds(), start);
    set_application_inactive(false);
}

TEST_F(action_queue, edges_move_the_camera_once_the_pointer_was_inside)
{
    const rectangle area = {0, 0, 480, 640};
    const auto move = [&](int16_t x, int16_t y) {
        input_sample sample{};
        sample.mouse_x = x;
        sample.mouse_y = y;
        update_camera_from_input(sample, {0, 64}, area, true, false);
        std::string flags;
        for (int16_t flag = 0; flag < 10; ++flag)
            if (test_action_flag(sample, flag))
                flags += std::to_string(flag) + ' ';
        EXPECT_EQ(sample.mouse_y, std::min<int>(y, 479) - 64);
        return flags;
    };
    EXPECT_EQ(move(639, 240), "");
    EXPECT_EQ(move(320, 240), "");
    EXPECT_EQ(move(639, 240), "7 ") << "slides right";
    EXPECT_EQ(move(320, 0), "2 ");
    EXPECT_EQ(move(320, 500), "3 ");
    EXPECT_EQ(move(639, 10), "5 7 ") << "turns in a top corner";
    EXPECT_EQ(move(0, 470), "0 6 ") << "and orbits in a bottom one";
    for (const point2d &edge : {point2d{0, 240}, {639, 240}, {320, 0}, {320, 479}}) {
        float turn, forward, slide, orbit, zoom;
        move(edge.x, edge.y);
        get_observer_analog_controls(turn, forward, slide, orbit, zoom);
        EXPECT_EQ(std::abs(forward) + std::abs(slide), 1) << "at full strength at " << edge.x << ", " << edge.y;
    }
    ASSERT_TRUE(platform::open_window("test"));
    // From outside the window a battle takes the pointer back to the edge, where nobody has put it. While it has the pointer,
    // that only leaves for a notice of the desktop's, which comes up under it.
    constexpr struct {
        int16_t state;
        SDL_WindowEventID way;
        const char *flags;
    } ways[] = {
        {game_state_playing, SDL_WINDOWEVENT_LEAVE, ""},
        {game_state_playing, SDL_WINDOWEVENT_ENTER, "7 "},
        {game_state_main_menu, SDL_WINDOWEVENT_LEAVE, ""},
        {game_state_playing, SDL_WINDOWEVENT_ENTER, ""},
    };
    for (const auto &[state, way, flags] : ways) {
        game_data->state = state;
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = uint8_t(way)}};
        SDL_PushEvent(&event);
        wait_for_input_sample();
        EXPECT_EQ(move(639, 240), flags);
    }
    platform::close_window();
}

TEST_F(action_queue, key_sets_are_put_right_when_loaded)
{
    input_definition sets[number_of_key_sets];
    mouse_controls controls[number_of_key_sets];
    load_key_sets(sets, controls);
    EXPECT_STREQ(sets[1].name, "Left Handed");
    EXPECT_EQ(sets[1].bindings[8].code, keypad_8);
    EXPECT_EQ(sets[0].bindings[33].options, 0) << "Tab is not the dialog's";
    EXPECT_EQ(get_current_input_definition().bindings[33].options, binding_is_listed);
    sets[2].bindings[8].code = key_p;
    memset(sets[2].name, 'x', sizeof sets[2].name);
    save_key_sets(sets, controls, 7);
    initialize_keyboard_configurations();
    EXPECT_EQ(get_current_key_set_index(), 0);
    select_key_set(2);
    EXPECT_EQ(get_current_key_set_index(), 2);
    EXPECT_EQ(get_current_input_definition().bindings[8].code, key_p);
    EXPECT_EQ(strlen(get_current_input_definition().name), 63u);
    EXPECT_EQ(get_current_input_definition().bindings[33].options, binding_is_listed) << "Tab stays in the key help";
}

TEST_F(action_queue, a_wait_for_the_player_ends_with_a_key_a_click_or_its_time)
{
    press(key_a);
    release(key_a);
    EXPECT_EQ(wait_for_click_or_key(1000), 'A');
    platform::add_button_event(platform::left_button, true);
    platform::add_button_event(platform::left_button, false);
    const uint32_t start = machine_tick_count();
    EXPECT_EQ(wait_for_click_or_key(1000), -1);
    EXPECT_EQ(machine_tick_count(), start);
    EXPECT_EQ(wait_for_click_or_key(1000), -1);
    EXPECT_EQ(machine_tick_count(), start + 1000);
}

} // namespace
