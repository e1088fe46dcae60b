#include "tests/support/dialog_test.h"

#include "bitmap_dialogs/open_dialogs.h"
#include "bitmap_dialogs/popups.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/text_fields.h"

using namespace vask;

namespace {

struct dialogs : dialog_test {};

constexpr rectangle first_place = {10, 10, 30, 60}, second_place = {40, 10, 60, 60}, third_place = {70, 10, 90, 60};

TEST_F(dialogs, keep_the_sound_items_of_damaged_layouts)
{
    const std::string sound = encode_layout(
        {{"butt"_tag, 1, first_place, "a"}, {"none"_tag, 2, second_place, "b"}, {"stat"_tag, 3, third_place, "c"}});
    auto with_count = [&sound](uint16_t count) {
        std::string data = sound;
        write_big_endian_16(&data[2], count);
        return data;
    };
    const struct {
        std::string data;
        int32_t items;
    } cases[] = {
        {sound, 3},
        {sound.substr(0, sound.size() - 1), 3}, // the last text lacks its end
        {sound.substr(0, 12 + 3 * 24), 3},      // no texts at all
        {sound.substr(0, 12 + 3 * 24 - 1), 0},
        {sound.substr(0, 11), 0},
        {"", 0},
        {with_count(0), 0},
        {with_count(4), 0},
        {with_count(0xFFFF), 0},
        {with_count(0x7FFF), 0},
    };
    for (const auto &it : cases) {
        dialog *owner = open_data(it.data);
        EXPECT_EQ(count_dialog_items(owner), it.items) << it.data.size();
        click(20, 50); // on the item of an unknown type
        run_passes(1);
        dispose_dialog(owner);
        clear_pending_error();
    }
}

TEST_F(dialogs, report_a_click_once_after_the_flash)
{
    dialog *owner = open({{"butt"_tag, 1, first_place, "push"}, {"stat"_tag, 2, second_place, "text"}});
    dialogs_handle_action(mouse(20, 20, pressed));
    EXPECT_TRUE(find_dialog_item(owner, 1)->hilite);
    dialogs_handle_action(mouse(20, 100, held));
    EXPECT_FALSE(find_dialog_item(owner, 1)->hilite);
    dialogs_handle_action(mouse(20, 20, held));
    EXPECT_TRUE(find_dialog_item(owner, 1)->hilite);
    dialogs_handle_action(mouse(20, 20, released));
    EXPECT_EQ(count_samples_until_hit(), 9);
    click(20, 50);
    hits.clear();
    EXPECT_EQ(count_samples_until_hit(), 1);
    EXPECT_EQ(hits, (std::vector<int16_t>{2}));

    hits.clear();
    dialogs_handle_action(mouse(20, 20, pressed));
    EXPECT_TRUE(dialogs_handle_action(mouse(20, 100, released)));
    EXPECT_TRUE(dialogs_handle_action(mouse(100, 100, pressed))); // inside the dialog, on nothing
    EXPECT_FALSE(dialogs_handle_action(mouse(300, 300, pressed)));
    EXPECT_EQ(count_samples_until_hit(), 0);
    dispose_dialog(owner);
}

TEST_F(dialogs, take_each_quick_click_and_letter_in_its_turn)
{
    dialog *owner = open({{"butt"_tag, 1, first_place}, {"edit"_tag, 2, second_place}});
    set_dialog_default_item(owner, 1);
    for (int i = 0; i < 3; ++i)
        click(20, 20);
    for (const input_sample &sample : {key(key_enter), key(key_a, 'a')})
        EXPECT_TRUE(dialogs_handle_action(sample));
    EXPECT_EQ(hits, (std::vector<int16_t>{1, 1, 1, 1, 2}));

    click(20, 20);
    for (const auto &[flag, hit_count] : {std::pair<uint16_t, size_t>{0, 5}, {item_precedes_clicks, 6}}) {
        find_dialog_item(owner, 1)->flags |= flag;
        EXPECT_FALSE(dialogs_handle_action(mouse(600, 400, pressed)));
        EXPECT_EQ(hits.size(), hit_count);
    }

    owner->item_hit = nullptr;
    for (const input_sample &sample : {key(key_enter), key(key_b, 'b')})
        enqueue_input_sample(sample);
    for (const auto &[item, text] : {std::pair(1, "a"), {2, "ab"}}) {
        EXPECT_EQ(run_modal_dialog(), item);
        EXPECT_EQ(get_field_text(owner, 2), text);
    }

    owner->item_hit = [](dialog *, int16_t item) { // as the main menu shows the films
        dialog *inner = open({{"stat"_tag, 7, second_place}}, nullptr, 0);
        run_modal_dialog();
        dispose_dialog(inner);
        hits.push_back(item);
    };
    hits.clear();
    click(20, 20);
    click(20, 20);
    for (int sample = 0; sample < 12; ++sample)
        dialogs_handle_action(no_input());
    EXPECT_EQ(hits, (std::vector<int16_t>{1})) << "it doesn't open again with the second click";

    owner->item_hit = [](dialog *closed, int16_t) { dispose_dialog(closed); };
    click(20, 20);
    EXPECT_TRUE(dialogs_handle_action(mouse(20, 20, pressed))) << "the second click is not for what lay behind";
    EXPECT_TRUE(open_dialogs.dialogs.empty() || open_dialogs.dialogs.back().get() != owner);
}

TEST_F(dialogs, may_be_closed_by_their_item_hit_procedure)
{
    static dialog *other;
    auto close_both = [](dialog *owner, int16_t item) {
        hits.push_back(item);
        dispose_dialog(other);
        dispose_dialog(owner);
    };
    const input_sample samples[] = {mouse(20, 20, pressed), key(key_enter), key(key_a, 'a'), no_input()};
    const int16_t reported[] = {1, 1, 2, NONE};
    for (size_t i = 0; i < std::size(samples); ++i) {
        hits.clear();
        other = open({{"butt"_tag, 1, first_place}});
        dialog *owner = open({{"butt"_tag, 1, first_place}, {"edit"_tag, 2, second_place}}, close_both,
            reported[i] == NONE ? int16_t{1} : no_idle_period);
        set_dialog_default_item(owner, 1);
        dialogs_handle_action(samples[i]);
        if (i == 0)
            dialogs_handle_action(mouse(20, 20, released));
        if (hits.empty())
            count_samples_until_hit();
        EXPECT_EQ(hits, (std::vector<int16_t>{reported[i]}));
        EXPECT_FALSE(rectangle_touches_dialogs({0, 0, 200, 200}));
    }
}

TEST_F(dialogs, run_modally_within_each_other)
{
    const int16_t state = game_data->state;
    dialog *outer = open({{"stat"_tag, 1, first_place}}, nullptr, 0);
    EXPECT_EQ(run_modal_dialog(), no_item); // the time is over

    static uint16_t inner_result;
    outer->idle_period = no_idle_period;
    outer->item_hit = [](dialog *, int16_t) {
        dialog *inner = open({{"stat"_tag, 7, second_place}}, nullptr);
        enqueue_input_sample(mouse(20, 50, pressed));
        enqueue_input_sample(mouse(20, 50, released));
        inner_result = run_modal_dialog();
        EXPECT_EQ(game_data->state, game_state_modal_dialog);
        dispose_dialog(inner);
    };
    enqueue_input_sample(mouse(20, 20, pressed));
    enqueue_input_sample(mouse(20, 20, released));
    EXPECT_EQ(run_modal_dialog(), 1);
    EXPECT_EQ(inner_result, 7);
    EXPECT_EQ(game_data->state, state);

    outer->item_hit = [](dialog *owner, int16_t) { dispose_dialog(owner); };
    enqueue_input_sample(mouse(20, 20, pressed));
    enqueue_input_sample(mouse(20, 20, released));
    EXPECT_EQ(run_modal_dialog(), no_item);
    EXPECT_EQ(game_data->state, state);
    EXPECT_FALSE(modal_dialog_is_running());
}

TEST_F(dialogs, end_a_modal_run_with_escape_unless_cancel_is_withheld)
{
    const struct {
        tag cancel_type;
        bool is_hidden;
        uint16_t result;
    } cases[] = {{"butt"_tag, false, 2}, {"none"_tag, false, 2}, {no_tag, false, 2}, {"butt"_tag, true, no_item}};
    for (const auto &it : cases) {
        std::vector<test_item> items = {{"butt"_tag, 1, first_place}};
        if (it.cancel_type != no_tag)
            items.push_back({it.cancel_type, 2, second_place});
        dialog *owner = open(items, nullptr, 20);
        set_dialog_cancel_item(owner, 2);
        set_dialog_item_visible(owner, 2, !it.is_hidden);
        enqueue_input_sample(key(key_escape));
        EXPECT_EQ(run_modal_dialog(), it.result) << &it - cases;
        dispose_dialog(owner);
    }
}

TEST_F(dialogs, report_each_hit_of_a_slow_pass_with_the_state_it_had)
{
    dialog *owner = open({{"edit"_tag, 1, first_place}, {"stat"_tag, 2, second_place}}, nullptr, 0);
    set_dialog_default_item(owner, 2);
    for (const input_sample &sample : {key(key_a, 'a'), key(key_enter), no_input(), key(key_b, 'b')})
        enqueue_input_sample(sample);
    for (const auto &[item, text] : {std::pair(1, "a"), {2, "a"}, {1, "ab"}, {no_item, "ab"}}) {
        EXPECT_EQ(run_modal_dialog(), item);
        EXPECT_EQ(get_field_text(owner, 1), text);
    }

    for (const input_sample &sample : {key(key_a, 'a'), key(key_a, 'a')})
        enqueue_input_sample(sample);
    EXPECT_EQ(run_modal_dialog(), 1);
    dispose_dialog(owner);
    owner = open({{"edit"_tag, 1, first_place}}, nullptr, 0);
    EXPECT_EQ(run_modal_dialog(), no_item) << "what was meant for one dialog doesn't reach the next";
    dispose_dialog(owner);
}

TEST_F(dialogs, take_more_items_from_another_layout_and_give_them_up)
{
    make_tag("bina"_tag, "more"_tag, "more", encode_layout({{"edit"_tag, 1, third_place, "own"}, {"edit"_tag, 2, {}, "own"}}));
    make_tag("ditl"_tag, "more"_tag, "more", "one\rtwo\rthree\r");
    dialog *owner = open({{"edit"_tag, 1, first_place, "first"}, {"edit"_tag, 2, second_place}});
    append_dialog_definition(owner, "more"_tag);
    EXPECT_EQ(get_field_text(owner, 3) + '/' + get_field_text(owner, 4), "three/");
    dialogs_handle_action(mouse(20, 80, pressed));
    remove_dialog_items_after(owner, 2); // one of them is held, and has the focus
    dialogs_handle_action(mouse(20, 80, released));
    EXPECT_FALSE(dialogs_handle_action(key(key_a, 'a')));
    EXPECT_EQ(count_dialog_items(owner), 2);
    EXPECT_EQ(get_field_text(owner, 1), "first");
    dispose_dialog(owner);
}

TEST_F(dialogs, give_keys_to_the_focus_and_to_enabled_equivalents)
{
    dialog *owner = open({{"edit"_tag, 1, first_place}, {"butt"_tag, 2, second_place}, {"edit"_tag, 3, third_place},
        {"butt"_tag, 4, {100, 10, 120, 60}}});
    EXPECT_EQ(get_dialog_focus(owner), 3);
    const struct {
        bool is_backwards;
        uint16_t focus;
    } steps[] = {{false, 1}, {false, 3}, {true, 1}, {true, 3}};
    for (const auto &step : steps) {
        dialogs_handle_action(step.is_backwards ? key(key_tab, NONE, {action_shift_key}) : key(key_tab));
        EXPECT_EQ(get_dialog_focus(owner), step.focus);
    }

    EXPECT_FALSE(dialogs_handle_action(key(key_enter)));
    set_dialog_default_item(owner, 2);
    set_dialog_cancel_item(owner, 4);
    set_dialog_item_key(owner, 4, 'q', action_command_key);
    const struct {
        input_sample sample;
        int16_t hit;
    } keys[] = {{key(key_enter), 2}, {key(key_escape), 4}, {key(key_period, '.', {action_command_key}), 4},
        {key(key_q, 'Q', {action_command_key}), 4}};
    for (const auto &it : keys) {
        hits.clear();
        EXPECT_TRUE(dialogs_handle_action(it.sample));
        count_samples_until_hit();
        EXPECT_EQ(hits, (std::vector<int16_t>{it.hit}));
    }
    hits.clear();
    edit_control_set_flags(owner, 3, edit_is_chat, true);
    edit_control_set_text(owner, 3, "half a line");
    dialogs_handle_action(key(key_escape));
    EXPECT_EQ(count_samples_until_hit(), 0) << "it gives up the line, not the dialog";
    EXPECT_EQ(get_field_text(owner, 3), "");
    set_dialog_item_enabled(owner, 2, false);
    set_dialog_item_visible(owner, 4, false);
    dialogs_handle_action(key(key_enter));
    dialogs_handle_action(key(key_escape));
    EXPECT_EQ(count_samples_until_hit(), 0);
    dispose_dialog(owner);
}

// Whatever changed, the screen is what drawing everything anew gives.
TEST_F(dialogs, draw_what_changed_and_what_it_covers)
{
    owned_bitmap screen = new_bitmap(300, 300, 0, pixel_format_565);
    dialog *below = open({{"stat"_tag, 1, {0, 0, 60, 60}, "aaaa"}, {"edit"_tag, 2, {40, 40, 80, 120}},
                             {"slid"_tag, 3, {70, 100, 90, 180}}, {"popu"_tag, 4, {110, 10, 130, 100}}},
        nullptr);
    popup_add_string(below, 4, "a");
    popup_add_string(below, 4, "aa");
    dialog *above = open({{"edit"_tag, 1, {0, 0, 30, 30}}}, nullptr);
    set_dialog_bounds(above, {50, 50, 100, 100});
    for (dialog *owner : {below, above}) {
        set_dialog_background(owner, int16_t{NONE}, 0);
        set_dialog_fill_color(owner, {40000, 50000, 60000, 0});
    }
    auto check = [&](const char *what) {
        draw_dialogs(screen);
        const std::vector<uint8_t> changed(screen.pixels, screen.pixels + screen.bytes_per_row * screen.height);
        invalidate_all_dialogs();
        draw_dialogs(screen);
        EXPECT_TRUE(std::equal(changed.begin(), changed.end(), screen.pixels)) << what;
        EXPECT_FALSE(draw_dialogs(screen)) << what;
    };
    check("first");
    set_dialog_item_visible(below, 2, false);
    check("hidden");
    set_dialog_item_visible(below, 2, true);
    check("shown");
    set_dialog_item_bounds(below, 2, {20, 100, 60, 180});
    check("moved");
    static_text_set_text(below, 1, "a\ra");
    check("another text");
    set_dialog_focus(below, 2);
    edit_control_set_text(below, 2, "aaa");
    check("focus");
    set_dialog_item_bounds(below, 2, {20, 110, 60, 180});
    check("moved with the focus");
    set_dialog_item_visible(below, 2, false);
    check("hidden with the focus");
    dialogs_handle_action(mouse(20, 111, pressed));
    check("popup");
    dialogs_handle_action(mouse(20, 111, released));
    check("closed popup");
    dispose_dialog(above);
    check("closed above");
    dispose_dialog(below);
}

} // namespace
