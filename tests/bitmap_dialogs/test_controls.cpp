#include "tests/support/dialog_pictures.h"
#include "tests/support/dialog_test.h"

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/pictures.h"
#include "bitmap_dialogs/popups.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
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
    edit_control_set_text(owner, 3, edit.text); // a password may have been typed in a wider field
    EXPECT_TRUE(text_edit_handle_key(*get_edit_control_text_edit(owner, 3), key(key_a, 'a')));
    dispose_dialog(owner);
}

TEST_F(controls, take_text_in_fields_and_lists)
{
    dialog *owner = open({{"edit"_tag, 1, {0, 0, 20, 190}}, {"pass"_tag, 2, {30, 0, 50, 190}},
        {"keyb"_tag, 3, {60, 0, 80, 190}}, {"slst"_tag, 4, {90, 0, 110, 190}}});
    for (const auto &[item, takes_text] : {std::pair(1, true), std::pair(2, true), std::pair(3, false), std::pair(4, true)}) {
        set_dialog_focus(owner, static_cast<uint16_t>(item));
        EXPECT_EQ(dialog_takes_text(), takes_text) << item;
    }
    dispose_dialog(owner);
    EXPECT_FALSE(dialog_takes_text());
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

TEST_F(controls, keep_a_hundred_of_the_strings_that_a_server_may_send_without_end)
{
    dialog *owner = open({{"slst"_tag, 1, {0, 0, 20, 100}}});
    for (int32_t row = 0; row < 150; ++row)
        string_list_add_string(owner, 1, "a", row, true);
    EXPECT_EQ(list_control_get_row_count(owner, 1), 100);
    dispose_dialog(owner);
}

TEST_F(controls, scroll_a_list_by_its_bar)
{
    // 100 of 300 pixels are in view. The arrows and the thumb are 14 high, and the thumb moves by 62.
    dialog *owner = open({{"slst"_tag, 1, {0, 0, 104, 100}}});
    list_control_set_row_height(owner, 1, 10);
    for (int32_t row = 0; row < 30; ++row)
        string_list_add_string(owner, 1, std::to_string(100 + row).c_str(), row, true);
    int32_t &position = get_control_data<list_control_data>(owner, 1)->list.scroll_position;
    for (const int32_t after_choice : {30, 0}) { // a new choice comes into view, an old one lets the player look elsewhere
        string_list_select_value(owner, 1, 12);
        EXPECT_EQ(position, after_choice);
        position = 0;
    }
    const struct {
        const char *what;
        std::vector<point2d> way; // of the held mouse
        int32_t position;
    } drags[] = {
        {"the top is the limit", {{90, 5}}, 0},
        {"an arrow repeats", {{90, 100}, {90, 100}, {90, 100}}, 12},
        {"but not from another part", {{90, 5}, {90, 100}, {90, 60}, {90, 5}}, 4},
        {"pages until the thumb has come", {{90, 40}, {90, 40}, {90, 40}, {90, 40}}, 54},
        {"a page back", {{90, 16}}, 29},
        {"the thumb follows beyond the bar", {{90, 25}, {10, 190}}, 200},
        {"and to the middle", {{90, 80}, {150, 52}}, 100},
    };
    for (const auto &it : drags) {
        for (const point2d &point : it.way)
            dialogs_handle_action(mouse(point.x, point.y, &point == it.way.data() ? pressed : held));
        dialogs_handle_action(mouse(0, 0, released));
        EXPECT_EQ(position, it.position) << it.what;
    }
    EXPECT_EQ(count_samples_until_hit(), 0);

    const dialog_picture picture(owner); // the selected row is the third in view
    EXPECT_EQ(picture.at(50, 21), picture.at(50, 32));
    EXPECT_NE(picture.at(50, 21), picture.at(50, 22));
    EXPECT_EQ(picture.at(50, 22), picture.at(50, 31));
    click(50, 5);
    EXPECT_EQ(string_list_get_selected_value(owner, 1), 10);
    dispose_dialog(owner);
}

TEST_F(controls, scroll_a_popup_menu_that_is_longer_than_its_dialog)
{
    dialog *owner = open({{"popm"_tag, 1, {100, 10, 120, 100}}});
    for (uint32_t entry = 0; entry < 100; ++entry) {
        const popup_menu_entry it = {entry, 1000 + entry, "a"};
        popup_add_entry(owner, 1, &it, sizeof(it));
    }
    EXPECT_EQ(popup_menu_get_selected(owner, 1), nullptr);
    popup_select(owner, 1, 50);
    dialogs_handle_action(mouse(20, 101, pressed));
    const rectangle opened = get_dialog_item_bounds(owner, 1);
    const auto has_triangle = [&](int32_t y) { return dialog_picture(owner).shows(85, y, black_color); };
    const int32_t first_line = opened.top + 1, last_line = opened.bottom - 4;
    EXPECT_TRUE(opened.top >= 0 && opened.bottom <= 200);
    EXPECT_TRUE(has_triangle(first_line) && has_triangle(last_line));
    for (int32_t sample = 0; sample < 100; ++sample)
        dialogs_handle_action(mouse(20, static_cast<int16_t>(last_line), held));
    dialogs_handle_action(mouse(20, static_cast<int16_t>(opened.bottom - 11), held)); // the third from the end
    EXPECT_TRUE(has_triangle(first_line) && !has_triangle(last_line));
    dialogs_handle_action(mouse(20, 101, released));
    EXPECT_EQ(count_samples_until_hit(), 1);
    EXPECT_EQ(popup_menu_get_selected(owner, 1)->second_value, 1097u);

    for (const input_sample &sample : {mouse(20, 101, pressed), mouse(150, 101, held), mouse(20, 101, released)})
        dialogs_handle_action(sample);
    EXPECT_EQ(popup_get_selection(owner, 1), 97) << "back too late to hover over any";
    dispose_dialog(owner);
}

TEST_F(controls, select_a_field_with_the_first_click_and_its_end_with_the_second)
{
    dialog *owner = open({{"edit"_tag, 1, {0, 0, 20, 190}, "aaa"}, {"edit"_tag, 2, {30, 0, 50, 190}}});
    const text_edit &edit = *get_edit_control_text_edit(owner, 1);
    for (int16_t start : {0, 3}) {
        dialogs_handle_action(mouse(5, 5, pressed));
        dialogs_handle_action(mouse(5, 5, held));
        dialogs_handle_action(mouse(5, 5, released));
        EXPECT_EQ(get_dialog_focus(owner), 1);
        EXPECT_EQ(std::pair(edit.selection_start, edit.selection_end), std::pair(start, int16_t{3}));
    }
    EXPECT_EQ(count_samples_until_hit(), 0);
    dispose_dialog(owner);
}

// Game options whose boxes are disabled don't count, whatever was ticked before.
TEST_F(controls, show_their_state_only_while_they_are_enabled)
{
    make_red_and_blue_pictures("stat"_tag, 1, 2, 1);
    dialog *owner = open({{"chek"_tag, 1, {0, 0, 20, 100}}, {"butt"_tag, 2, {30, 0, 50, 20}}});
    for (uint16_t item : {1, 2}) {
        button_set_shape(owner, item, load_collection("stat"_tag), 0);
        button_set_state(owner, item, 1);
        for (const bool is_enabled : {false, true}) {
            set_dialog_item_enabled(owner, item, is_enabled);
            const int32_t redness = dialog_picture(owner).get_redness(10, item == 1 ? 10 : 40);
            EXPECT_GT(is_enabled ? -redness : redness, 0) << item << is_enabled;
        }
    }
    dispose_dialog(owner);
}

TEST_F(controls, lay_the_current_tab_over_its_neighbours)
{
    make_red_and_blue_pictures("tabs"_tag, 1, 1, 2);
    dialog *owner = open({{"tabc"_tag, 1, {0, 0, 20, 100}}});
    tabbed_buttons_set_shape(owner, 1, load_collection("tabs"_tag), 0); // they start at 0, 12, 24 and 36
    tabbed_buttons_set_tab_count(owner, 1, 4);
    for (int16_t tab = 0; tab < 3; ++tab)
        tabbed_buttons_set_tab_name(owner, 1, tab, " ");
    for (const auto &[x, current] : {std::pair(19, 0), {20, 1}, {12, 1}, {32, 2}, {50, 2}, {23, 1}}) {
        click(static_cast<int16_t>(x), 5);
        dialogs_handle_action(no_input());
        EXPECT_EQ(tabbed_buttons_get_current_tab(owner, 1), current) << x;
        const dialog_picture picture(owner);
        for (int32_t column = 0; column < 56; ++column)
            EXPECT_EQ(picture.get_redness(column, 5) > 0, column >= 12 * current && column < 12 * current + 20) << column;
    }
    dialogs_handle_action(mouse(5, 5, pressed));
    dialogs_handle_action(mouse(5, 50, released));
    EXPECT_EQ(tabbed_buttons_get_current_tab(owner, 1), 1) << "let go beside it, a tab is not chosen";
    dispose_dialog(owner);
}

TEST_F(controls, fade_from_one_picture_to_the_next)
{
    make_red_and_blue_pictures("fade"_tag, 1, 1, 2);
    dialog *owner = open({{"bitm"_tag, 1, {0, 0, 20, 20}}});
    bitmap_control_set_shape(owner, 1, load_collection("fade"_tag), 0, 1);
    bitmap_control_set_flags(owner, 1, picture_fades_over);
    std::vector<int32_t> redness;
    for (int32_t tick = 0; tick <= 31; ++tick, count_real_time_tick())
        redness.push_back(dialog_picture(owner).get_redness(10, 10));
    EXPECT_TRUE(std::ranges::is_sorted(redness, std::greater()));
    EXPECT_GT(redness.front(), 25);
    EXPECT_NEAR(redness[15], 0, 5);
    EXPECT_EQ(redness.back(), -31);
    EXPECT_FALSE(find_dialog_item(owner, 1)->flags & item_wants_idle);
    dispose_dialog(owner);
}

TEST_F(controls, take_the_colour_that_is_shown_under_the_mouse)
{
    dialog *owner = open({{"colr"_tag, 1, {10, 10, 93, 93}}}); // the wheel ends at 70, the bar starts at 73
    color_control_set_color(owner, 1, white_color);
    for (const point2d &point : {point2d{60, 30}, {25, 55}, {80, 40}}) {
        const dialog_picture before(owner);
        click(point.x, point.y);
        dialogs_handle_action(no_input());
        EXPECT_TRUE(before.shows(point.x, point.y, color_control_get_color(owner, 1))) << point.x;
        EXPECT_FALSE(before.shows(point.x, point.y, white_color));
    }
    const rgb_color chosen = color_control_get_color(owner, 1);
    for (int16_t y : {10, 40}) // down to black and back
        click(80, y);
    EXPECT_EQ(color_control_get_color(owner, 1), chosen);
    dispose_dialog(owner);
}

} // namespace
