// The starter game's first battle, played in software and on each back end.

#include "bitmap_dialogs/dialogs.h"
#include "hardware/hardware_renderer.h"
#include "hardware/rendition/rendition.h"
#include "input/action_queue.h"
#include "input/key_codes.h"
#include "interface/control_panel.h"
#include "interface/game_view.h"
#include "interface/status_bar.h"
#include "platform/input.h"
#include "platform/run_options.h"
#include "shell/main_loop.h"
#include "shell/saved_games.h"
#include "shell/shell.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/world_checksum.h"
#include "tests/support/graphics_card.h"
#include "tests/support/passes.h"
#include "tests/support/starter_data.h"
#include "tests/support/temporary_folder.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

using namespace vask;

namespace {

using pixels = std::vector<uint16_t>;

pixels get_shown(const rectangle &r)
{
    const platform::surface shown = platform::get_screen_image();
    pixels part;
    for (int32_t y = r.top; y < r.bottom; ++y)
        part.insert(part.end(), shown.pixels + y * shown.width + r.left, shown.pixels + y * shown.width + r.right);
    return part;
}

int32_t get_brightness(uint16_t pixel) { return (pixel >> 11) + (pixel >> 6 & 31) + (pixel & 31); }

double get_mean_difference(const pixels &a, const pixels &b)
{
    const auto differ = [](uint16_t x, uint16_t y) { return std::abs(get_brightness(x) - get_brightness(y)); };
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0, std::plus(), differ) / static_cast<double>(a.size());
}

struct hardware_battles : testing::TestWithParam<graphics_device_type> {
    static inline temporary_folder folder;

    static void SetUpTestSuite()
    {
        offer_graphics_card();
        copy_starter_game(folder.path);
        ASSERT_TRUE(platform::use_run_options(platform::make_unattended({.game_folder = folder.path})));
        start_program("");
        set_input_sampling_enabled(true);
        ASSERT_EQ(get_screen_device_count(), 3); // no scan offers Rendition
        add_screen_device(describe_rendition_device());
        set_game_preference(preference_open_information, false);
        set_game_preference(preference_show_status_bar, true);
        set_game_preference(preference_show_control_panel, true);
        run_main_loop_pass();
    }

    static void start_battle(uint16_t kind, int16_t width, uint16_t gamma = normal_gamma)
    {
        choose_screen(kind, width, 0, gamma);
        start_single_player_map(first_map, true);
        get_game_setup()->random_seed = 5;
        get_game_setup()->first_team_offset = 0;
        run_main_loop_pass();
        ASSERT_EQ(game_data->state, game_state_playing);
        ASSERT_EQ(screen.device_type, kind);
        platform::set_pointer(300, 300);
        run_passes(2);
    }

    static pixels get_shown_bars()
    {
        rectangle top, bottom;
        EXPECT_TRUE(status_bar_is_visible(&top) && get_control_panel_rectangle(&bottom));
        pixels both = get_shown(top);
        std::ranges::copy(get_shown(bottom), std::back_inserter(both));
        return both;
    }

    static pixels get_shown_view()
    {
        rectangle view;
        get_game_view_rectangle(view);
        return get_shown(view);
    }
};

INSTANTIATE_TEST_SUITE_P(, hardware_battles, each_back_end, name_back_end);

TEST_P(hardware_battles, look_and_go_as_in_software_at_each_size)
{
    for (const int16_t width : {640, 800, 1024}) {
        if (width == 1024 && GetParam() == glide_device)
            continue;
        SCOPED_TRACE(width);
        struct {
            pixels bars, view, snapshot, dialog;
            uint32_t checksum;
        } results[2];
        for (const uint16_t kind : {software_device, GetParam()}) {
            auto &result = results[kind != software_device];
            start_battle(kind, width);
            result.snapshot = make_snapshot(160, 120).pixels;
            run_passes(1);
            result.bars = get_shown_bars();
            result.view = get_shown_view();

            dialog *question = new_dialog("prdn"_tag, nullptr, nullptr, no_idle_period, dialog_has_no_background);
            set_dialog_fill_color(question, {20000, 30000, 40000, 0});
            set_dialog_bounds(question, {40, 20, 200, 290}); // over the status bar too
            run_passes(2);
            result.dialog = get_shown(get_dialog_bounds(question));
            dispose_dialog(question);
            run_passes(1);
            EXPECT_TRUE(get_shown_bars() == result.bars);

            question = new_dialog("prdn"_tag, nullptr, nullptr, no_idle_period, 0);
            set_dialog_bounds(question, {0, 0, 32767, 32767}); // as a damaged layout has them
            run_passes(1);
            EXPECT_LE(question->image.height, 768);
            dispose_dialog(question);
            result.checksum = checksum_world();
        }
        EXPECT_TRUE(results[0].bars == results[1].bars);
        EXPECT_TRUE(results[0].dialog == results[1].dialog);
        EXPECT_LT(get_mean_difference(results[0].view, results[1].view), 3);
        EXPECT_LT(get_mean_difference(results[0].snapshot, results[1].snapshot), 4);
        EXPECT_EQ(results[0].checksum, results[1].checksum);
    }
}

TEST_P(hardware_battles, gamma_brightens_the_screen_but_no_snapshot)
{
    double shown[2], saved[2];
    for (const bool is_bright : {false, true}) {
        start_battle(GetParam(), 640, is_bright ? highest_gamma : normal_gamma);
        const pixels view = get_shown_view(), black(view.size());
        shown[is_bright] = get_mean_difference(view, black);
        saved[is_bright] = get_mean_difference(make_snapshot(160, 120).pixels, black);
    }
    EXPECT_EQ(shown[1] > 1.15 * shown[0], GetParam() != rendition_device);
    EXPECT_NEAR(saved[0], saved[1], 0.2);
}

TEST_P(hardware_battles, delete_shows_statistics_clear_of_the_overhead_map_and_the_wireframe_of_the_setting)
{
    static constexpr uint16_t white = 0xFFFF, red = 0xF800;
    const auto press_delete = [] {
        for (const bool is_down : {true, false}) {
            platform::add_key_event(get_platform_keys(key_delete).first, is_down);
            run_passes(1);
        }
    };
    const auto count_white_in_corner = [] {
        rectangle view;
        get_game_view_rectangle(view);
        const pixels corner = get_shown({250, 440, view.bottom, view.right});
        return std::ranges::count(corner, white);
    };
    for (const uint16_t kind : {software_device, GetParam()}) {
        start_battle(kind, 640);
        for (const char *mode : {"", "4", "99"}) {
            SCOPED_TRACE(mode);
            setenv("VASK_WIREFRAME_MODE", mode, 1);
            press_delete();
            EXPECT_GT(count_white_in_corner(), 500);
            EXPECT_EQ(std::ranges::count(get_shown_view(), red) > 1000, *mode == '4');
            press_delete();
            EXPECT_LT(count_white_in_corner() + std::ranges::count(get_shown_view(), red), 50);
        }
    }
}

TEST_P(hardware_battles, bars_come_back_whole)
{
    start_battle(GetParam(), 640);
    const pixels bars = get_shown_bars();
    for (const bool is_shown : {false, true}) {
        set_status_bar_visible(is_shown);
        set_control_panel_visible(is_shown);
        run_passes(2);
    }
    EXPECT_TRUE(get_shown_bars() == bars);
}

TEST_P(hardware_battles, only_3dfx_draws_the_cursor_and_it_leaves_no_trail)
{
    start_battle(GetParam(), 640);
    const pixels bars = get_shown_bars();
    platform::set_pointer(320, 30);
    run_passes(2);
    EXPECT_EQ(get_shown_bars() != bars, GetParam() == glide_device);
    platform::set_pointer(300, 300);
    set_application_inactive(true);
    set_application_inactive(false);
    run_passes(2);
    EXPECT_TRUE(get_shown_bars() == bars);
}

} // namespace
