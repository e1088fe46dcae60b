#include "tests/support/dialog_test.h"

#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/popups.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "bitmap_dialogs/text_prompts.h"
#include "bitmap_dialogs/value_controls.h"

using namespace vask;

namespace {

struct controls : dialog_test {};

TEST_F(controls, edit_a_line)
{
    dialog *owner = open({{"edit"_tag, 1, {0, 0, 20, 190}}, {"edit"_tag, 2, {30, 0, 50, 190}, "", edit_takes_numbers_only},
        {"pass"_tag, 3, {60, 0, 80, 190}}});
    const struct {
        uint16_t item;
        const char *text;
        int16_t start, end;
        input_sample sample;
        bool is_used;
        const char *result;
        int16_t new_start, new_end;
    } cases[] = {
        {1, "abc", 1, 1, key(key_x, 'x'), true, "axbc", 2, 2},
        {1, "abc", 1, 3, key(key_x, 'x'), true, "ax", 2, 2},
        {1, "abc", 0, 0, key(key_backspace), false, "abc", 0, 0},
        {1, "abc", 2, 2, key(key_backspace), true, "ac", 1, 1},
        {1, "abc", 0, 2, key(key_backspace), true, "c", 0, 0},
        {1, "abcdefgh", 5, 5, key(key_left, NONE, {action_shift_key}), true, "abcdefgh", 4, 5},
        {1, "abcdefgh", 3, 5, key(key_right), true, "abcdefgh", 6, 6},
        {1, "abc", 3, 3, key(key_right), true, "abc", 3, 3},
        {1, "abc", 3, 3, key(key_f1), false, "abc", 3, 3},
        {2, "12", 0, 2, key(key_a, 'a'), false, "", 0, 0},
        {2, "12", 0, 0, key(key_minus, '-'), true, "-12", 1, 1},
        {3, "abc", 3, 3, key(key_x, 'x'), true, "abcx", 4, 4},
    };
    for (const auto &it : cases) {
        text_edit &edit = *get_edit_control_text_edit(owner, it.item);
        edit_control_set_text(owner, it.item, it.text);
        edit_control_set_selection(owner, it.item, it.start, it.end);
        EXPECT_EQ(text_edit_handle_key(edit, it.sample), it.is_used) << it.text << it.result;
        EXPECT_STREQ(edit.text, it.result);
        EXPECT_EQ(std::pair(edit.selection_start, edit.selection_end), std::pair(it.new_start, it.new_end)) << it.result;
    }

    text_edit &edit = *get_edit_control_text_edit(owner, 1);
    edit_control_set_text(owner, 1, std::string(300, 'b').c_str()); // cut, and of no width in the test's font
    EXPECT_EQ(std::strlen(edit.text), 255);
    EXPECT_FALSE(text_edit_handle_key(edit, key(key_b, 'b')));
    edit_control_set_text(owner, 1, std::string(253, 'b').c_str());
    EXPECT_TRUE(text_edit_handle_key(edit, key(key_b, 'b')));
    EXPECT_FALSE(text_edit_handle_key(edit, key(key_b, 'b')));
    edit_control_set_text(owner, 1, std::string(61, 'a').c_str()); // 3 pixels each
    EXPECT_TRUE(text_edit_handle_key(edit, key(key_a, 'a')));
    EXPECT_FALSE(text_edit_handle_key(edit, key(key_a, 'a')));
    dispose_dialog(owner);
}

TEST_F(controls, choose_rows_of_a_sorted_list)
{
    dialog *owner = open({{"slst"_tag, 1, {0, 0, 20, 100}}, {"stat"_tag, 2, {100, 0, 120, 100}}});
    list_control_set_row_height(owner, 1, 4); // four rows in view
    for (const char *text : {"b", "a", "c", "ba", "d", "e", "f", "g"})
        string_list_add_string(owner, 1, text, text[0] * 256 + text[1], text[0] != 'd');
    list_control_set_flags(owner, 1, list_takes_the_focus, true);
    string_list_select_first(owner, 1);
    EXPECT_EQ(string_list_get_selected_value(owner, 1), 'a' * 256);
    EXPECT_FALSE(string_list_select_value(owner, 1, 'd' * 256));

    set_dialog_focus(owner, 1);
    const struct {
        input_sample sample;
        int32_t value;
    } keys[] = {{key(key_down), 'b' * 256}, {key(key_b, 'b'), 'b' * 256}, {key(key_a, 'a'), 'b' * 256 + 'a'},
        {key(key_down), 'c' * 256}, {key(key_down), 'e' * 256}, {key(key_up), 'c' * 256}, {key(key_end), 'g' * 256},
        {key(key_down), 'g' * 256}, {key(key_home), 'a' * 256}};
    for (const auto &it : keys) {
        EXPECT_TRUE(dialogs_handle_action(it.sample));
        EXPECT_EQ(string_list_get_selected_value(owner, 1), it.value);
    }

    const list_engine &list = get_control_data<list_control_data>(owner, 1)->list;
    EXPECT_TRUE(list.options & list_needs_scroll_bar);
    dialogs_handle_action(key(key_end));
    EXPECT_EQ(list.scroll_position, 16); // of 8 rows of 4 pixels, 16 are in view
    click(10, 3);                        // the first row in view is disabled "d"
    EXPECT_EQ(string_list_get_selected_value(owner, 1), 'g' * 256);
    hits.clear();
    click(10, 7);
    EXPECT_EQ(string_list_get_selected_value(owner, 1), 'e' * 256);
    EXPECT_EQ(count_samples_until_hit(), 1);

    hits.clear();
    list_control_set_double_click_item(owner, 1, 2);
    click(10, 7, {action_left_double_click});
    EXPECT_EQ(count_samples_until_hit(), 1);
    EXPECT_EQ(hits, (std::vector<int16_t>{2}));

    string_list_set_string(owner, 1, 'e' * 256, std::string(400, 'x').c_str());
    list_control_set_max_rows(owner, 1, 4);
    EXPECT_EQ(string_list_add_string(owner, 1, "zz", 1, true), 3);
    EXPECT_EQ(list_control_get_row_count(owner, 1), 4);
    list_control_remove_all(owner, 1);
    EXPECT_EQ(list.scroll_position, 0);
    EXPECT_EQ(string_list_get_selected_value(owner, 1), NONE);
    EXPECT_FALSE(dialogs_handle_action(key(key_down)));
    dispose_dialog(owner);
}

TEST_F(controls, keep_a_popup_within_its_dialog_and_its_entries)
{
    dialog *owner = open({{"popu"_tag, 1, {10, 10, 30, 100}}});
    for (const char *text : {"a", "b", "c", "d", "e", "f"})
        popup_add_string(owner, 1, text);
    EXPECT_EQ(popup_get_selection(owner, 1), NONE);
    popup_select(owner, 1, 2);
    popup_select(owner, 1, 7);
    EXPECT_EQ(popup_get_selection(owner, 1), 2);

    const rectangle closed = get_dialog_item_bounds(owner, 1);
    dialogs_handle_action(mouse(20, 12, pressed));
    const rectangle opened = get_dialog_item_bounds(owner, 1);
    EXPECT_LT(opened.top, closed.top);
    dialogs_handle_action(mouse(20, static_cast<int16_t>(opened.bottom - 1), held)); // its shadow
    EXPECT_EQ(popup_get_selection(owner, 1), 5);
    dialogs_handle_action(mouse(150, 150, held));
    EXPECT_EQ(popup_get_selection(owner, 1), NONE);
    dialogs_handle_action(mouse(150, 150, released));
    EXPECT_EQ(popup_get_selection(owner, 1), 2);
    EXPECT_EQ(get_dialog_item_bounds(owner, 1), closed);
    EXPECT_EQ(count_samples_until_hit(), 1);

    popup_remove_all(owner, 1);
    EXPECT_EQ(popup_get_selection(owner, 1), NONE);
    run_passes(1);
    dispose_dialog(owner);
}

TEST_F(controls, step_and_drag_values)
{
    dialog *owner = open({{"numb"_tag, 1, {0, 0, 20, 80}}, {"slid"_tag, 2, {30, 0, 46, 116}}, {"colr"_tag, 3, {60, 0, 61, 1}},
        {"chek"_tag, 4, {100, 0, 116, 80}}});
    const number_step steps[] = {{100, 1}, {1000, 10}};
    number_field_set_steps(owner, 1, steps);
    const struct {
        int32_t value;
        int16_t y;
        std::initializer_list<int16_t> flags;
        int32_t result;
    } clicks[] = {{100, 5, {}, 110}, {100, 15, {}, 99}, {1996, 5, {}, 2000}, {3, 15, {action_shift_key}, 0},
        {3, 5, {action_shift_key}, 2000}};
    for (const auto &it : clicks) {
        number_field_set(owner, 1, 0, 2000, it.value);
        click(70, it.y, it.flags);
        EXPECT_EQ(number_field_get_value(owner, 1), it.result) << it.value;
        count_samples_until_hit();
    }

    char text[256];
    const struct {
        int32_t ticks;
        const char *text;
    } times[] = {{0, "0:00"}, {-5, "0:00"}, {1830, "1:01"}, {200000, "99:59"}};
    for (const auto &it : times) {
        format_ticks_as_time(text, it.ticks);
        EXPECT_STREQ(text, it.text);
    }

    const struct {
        int32_t minimum, maximum, value;
        int16_t from, to;
        int32_t result;
    } drags[] = {{0, 256, 0, 8, 58, 128}, {0, 256, 0, 8, 200, 256}, {0, 256, 256, 108, 0, 0}, {0, 256, 0, 60, 100, 0},
        {5, 5, 5, 8, 60, 5}};
    for (const auto &it : drags) {
        slider_set_range(owner, 2, it.minimum, it.maximum);
        slider_set_value(owner, 2, it.value);
        dialogs_handle_action(mouse(it.from, 35, pressed));
        dialogs_handle_action(mouse(it.to, 35, held));
        dialogs_handle_action(mouse(it.to, 35, released));
        EXPECT_EQ(slider_get_value(owner, 2), it.result) << it.to;
        count_samples_until_hit();
    }
    color_control_set_color(owner, 3, white_color);
    click(0, 60);
    run_passes(1);
    dispose_dialog(owner);
}

void answer_prompts(std::initializer_list<int16_t> keys)
{
    for (int16_t code : keys) {
        enqueue_input_sample(dialog_test::key(code));
        for (int i = 0; i < 9; ++i)
            enqueue_input_sample(dialog_test::no_input());
    }
}

TEST_F(controls, ask_before_a_tag_is_replaced)
{
    const std::vector<test_item> question = {
        {"butt"_tag, 1, {0, 0, 20, 60}}, {"butt"_tag, 2, {0, 70, 20, 130}}, {"stat"_tag, 3, {30, 0, 60, 130}}};
    make_tag("bina"_tag, "suyw"_tag, "suyw", encode_layout(question));
    std::vector<test_item> prompt = question;
    prompt[2] = {"edit"_tag, 3, {30, 0, 60, 190}};
    prompt.push_back({"lstg"_tag, 4, {70, 0, 150, 190}});
    make_tag("bina"_tag, "stpt"_tag, "stpt", encode_layout(prompt));
    make_tag(film_group, "film"_tag, "My_Film", "old");

    EXPECT_TRUE(confirm_tag_replacement(film_group, "another"));
    answer_prompts({key_escape});
    EXPECT_FALSE(confirm_tag_replacement(film_group, "my/film ")); // stored, the names are the same
    answer_prompts({key_enter});
    EXPECT_TRUE(confirm_tag_replacement(film_group, "MY_FILM"));

    answer_prompts({key_enter, key_escape, key_escape}); // the name is taken: no, then cancel
    EXPECT_EQ(save_tag_as_prompt("title", film_group, "my_film", 1), no_tag_identifier);

    tag_identifier renamed = make_tag(film_group, "new_"_tag, "newer", "new");
    answer_prompts({key_enter, key_enter});
    EXPECT_EQ(read_tag(renamed), "new");
    set_tag_user_data(renamed, 5);
    rename_tag_prompt(renamed, "title", film_group); // to its own name: nothing is asked
    EXPECT_STREQ(get_tag_name(renamed), "newer");
    clear_pending_error();
}

TEST_F(controls, rows_that_cannot_be_selected_are_only_looked_at)
{
    dialog *owner = open({{"slst"_tag, 1, {0, 0, 20, 100}}, {"stat"_tag, 2, {100, 0, 120, 100}}});
    list_control_set_row_height(owner, 1, 4);
    for (int32_t row = 0; row < 8; ++row)
        string_list_add_string(owner, 1, "a", row, false);
    list_control_set_double_click_item(owner, 1, 2);
    click(10, 7);
    click(10, 7, {action_left_double_click});
    EXPECT_EQ(count_samples_until_hit(), 0);

    list_control_set_flags(owner, 1, list_takes_the_focus, true);
    set_dialog_focus(owner, 1);
    for (const auto &[code, position] : {std::pair(key_end, 16), std::pair(key_home, 0)}) {
        dialogs_handle_action(key(code));
        EXPECT_EQ(get_control_data<list_control_data>(owner, 1)->list.scroll_position, position);
    }
    dispose_dialog(owner);
}

} // namespace
