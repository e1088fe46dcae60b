// What is written over the view, as seen in the frame.

#include "images/drawing.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "interface/command_line.h"
#include "interface/map_description.h"
#include "interface/screen_messages.h"
#include "platform/input.h"
#include "render/scene.h"
#include "shell/world_update.h"
#include "simulation/presentation.h"
#include "tests/support/played_battle.h"

#include <algorithm>
#include <utility>

using namespace vask;

namespace {

struct screen_overlays : played_battle {
    static inline bool is_training;

    void start(bool trains = false)
    {
        is_training = trains;
        if (find_tag("stli"_tag, "page"_tag) == no_tag_identifier)
            make_tag("stli"_tag, "page"_tag, "pages", "name\ra\raa\r");
        start_battle({{swordsman, 0, 30, 40}}, 1, [](mesh_file &mesh) {
            mesh.header.description_tag = "page"_tag;
            if (is_training)
                mesh.header.flags |= map_is_training_map;
        });
        set_message_history(nullptr, 0);
    }

    // Whether the overlays, drawn on a white view, touch that pixel of it.
    static bool covers(int32_t x, int32_t y)
    {
        static const owned_bitmap pixels = new_bitmap(640, 384, 0, pixel_format_565);
        static bitmap sheet = pixels;
        if (static bool has_hook = false; !std::exchange(has_hook, true))
            add_post_draw_hook(INT32_MAX, [](const view_data &view) {
                if (view.destination == &sheet)
                    fill_rect(sheet, white_color, get_bitmap_bounds(sheet), nullptr);
            });
        view_data view{};
        view.destination = &sheet;
        draw_frame(view, {});
        return *reinterpret_cast<const uint16_t *>(get_bitmap_pixel_address(sheet, x, y)) != 0xFFFF;
    }
    static void pass_ticks(uint32_t ticks) { game_data->real_time_ticks += ticks; }
    static void set_key(int16_t key, bool is_down)
    {
        platform::add_key_event(get_platform_keys(key).first, is_down);
        platform::skip_input();
    }
};

TEST_F(screen_overlays, a_page_goes_after_its_time_or_a_click_but_a_lesson_and_the_reason_of_a_defeat_stay)
{
    for (const auto &[is_lesson, is_lost] : {std::pair{false, false}, {true, false}, {false, true}}) {
        const bool stays = is_lesson || is_lost;
        start(is_lesson);
        game_data->end_state = is_lost ? end_state_over : end_state_none;
        set_map_description_page(0);
        pass_ticks(590);
        EXPECT_TRUE(covers(6, 6));
        pass_ticks(10);
        EXPECT_EQ(covers(6, 6), stays);

        set_map_description_page(0);
        set_game_halted_by_dialog(true);
        update_world(600);
        pass_ticks(600);
        set_game_halted_by_dialog(false);
        EXPECT_TRUE(covers(6, 6)) << "nobody could read it behind a dialog";

        turn_map_description_page(true);
        turn_map_description_page(true); // there is no third
        EXPECT_STREQ(get_map_description_text(), "aa");
        click();
        pass_ticks(150);
        EXPECT_TRUE(covers(6, 6)) << "not before it was read";
        click();
        EXPECT_TRUE(covers(6, 6)) << "it fades";
        pass_ticks(15);
        EXPECT_EQ(covers(6, 6), stays);
    }
}

TEST_F(screen_overlays, six_lines_fade_and_a_key_brings_ten_back)
{
    start();
    const auto count_lines = [] { // by the boxes of their speaker
        int32_t count = 0;
        while (count < 12 && covers(1, 383 - 22 * count))
            ++count;
        return count;
    };
    for (int32_t i = 0; i < 12; ++i)
        add_screen_message_text(false, 0, "a");
    pass_ticks(100);
    EXPECT_EQ(count_lines(), 6);
    add_screen_message_text(true, 0, "a"); // in the place of the newest
    EXPECT_EQ(count_lines(), 6);
    pass_ticks(5);
    EXPECT_EQ(count_lines(), 1);
    set_key(key_up, true);
    EXPECT_EQ(count_lines(), 10);
    set_key(key_up, false);
    EXPECT_EQ(count_lines(), 1);
}

TEST_F(screen_overlays, choices_stand_above_the_caption_that_asks_for_them)
{
    start_battle({{swordsman, 0, 30, 40}, {swordsman, 1, 90, 90}});
    set_command_mode_caption("a", "a");
    set_command_mode_choice(choice_teams);
    ASSERT_NE(get_team_choice(0), NONE);
    EXPECT_TRUE(covers(500, 370)) << "the caption";
    EXPECT_FALSE(covers(500, 351));
    EXPECT_TRUE(covers(500, 349));
}

TEST_F(screen_overlays, the_first_halt_message_blinks_for_good)
{
    start();
    show_halt_message(1);
    show_halt_message(0);
    EXPECT_EQ(get_halt_message(), 1);
    int32_t shown = 0;
    for (int32_t tick = 0; tick < 32; ++tick, pass_ticks(1))
        shown += covers(171, 121);
    EXPECT_EQ(shown, 24);
    start();
    EXPECT_EQ(get_halt_message(), NONE);
}

TEST_F(screen_overlays, a_long_halt_message_takes_more_lines_and_leaves_out_the_overhead_map)
{
    std::string text;
    for (int32_t line = 0; line < 20; ++line)
        text += std::string(80, 'a') + ' ';
    make_tag("stli"_tag, "ince"_tag, "connection errors", text + '\r');
    start();
    show_halt_message(0);
    EXPECT_TRUE(covers(171, 145));
    EXPECT_FALSE(covers(475, 121));
}

TEST_F(screen_overlays, a_key_lists_the_keys_in_two_columns_in_the_place_of_the_page)
{
    for (tag names : {"inan"_tag, "inkn"_tag})
        make_tag("stli"_tag, names, tag_to_string(names), "a\r");
    start();
    const int32_t listed = static_cast<int32_t>(std::ranges::count_if(
        get_current_input_definition().bindings, [](const key_binding &it) { return it.options & binding_is_listed; }));
    const int32_t below_second_column = 3 + listed / 2 * 25;
    constexpr point2d between_columns = {318, 10};
    EXPECT_FALSE(covers(324, below_second_column - 25));
    EXPECT_TRUE(covers(between_columns.x, between_columns.y));
    set_key(key_f8, true);
    EXPECT_FALSE(covers(between_columns.x, between_columns.y));
    EXPECT_TRUE(covers(324, below_second_column - 25));
    EXPECT_FALSE(covers(324, below_second_column));
    EXPECT_EQ(covers(4, below_second_column), listed % 2 == 1);
    set_key(key_f8, false);
}

} // namespace
