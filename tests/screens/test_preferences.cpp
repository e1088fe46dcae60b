#include "tests/support/dialog_test.h"

#include "input/key_sets.h"
#include "screens/keyboard_dialog.h"
#include "screens/preferences_dialog.h"
#include "simulation/match/game_preferences.h"
#include "tests/support/full_disk.h"

using namespace vask;

namespace {

struct preferences_dialogs : dialog_test {
    preferences_dialogs()
    {
        std::string numbers;
        for (int i = 0; i < number_of_keys; ++i)
            numbers += std::to_string(i) + '\r';
        for (tag list : {"inkn"_tag, "inan"_tag, "indl"_tag, "in04"_tag, "innb"_tag})
            make_tag("stli"_tag, list, tag_to_string(list), numbers);
        make_tag("stli"_tag, "inps"_tag, "inps", "%s: %s, %s\r");
    }

    static void wait(int samples)
    {
        for (int i = 0; i < samples; ++i)
            enqueue_input_sample(no_input());
    }
    static void click_later(int16_t x, int16_t y)
    {
        enqueue_input_sample(mouse(x, y, pressed));
        enqueue_input_sample(mouse(x, y, released));
        wait(9);
    }
    static uint32_t get_stored_flags() { return read_big_endian_32(read_tag(find_tag("pref"_tag, "game"_tag)).data()); }
};

const std::vector<test_item> buttons = {{"butt"_tag, 1, {0, 0, 20, 60}}, {"butt"_tag, 2, {0, 70, 20, 130}}};

TEST_F(preferences_dialogs, store_what_was_accepted)
{
    std::vector<test_item> items = buttons;
    for (int16_t box : {22, 16, 23})
        items.push_back(
            {"chek"_tag, box, {static_cast<int16_t>(box == 22 ? 30 : 60), 0, static_cast<int16_t>(box == 22 ? 46 : 76), 100}});
    make_tag("bina"_tag, "pref"_tag, "preferences", encode_layout(items, {0, 0, 480, 640})); // fills the screen
    for (int16_t end : {key_escape, key_enter}) {
        save_game_preferences();
        const uint32_t before = get_stored_flags();
        click_later(5, 35);
        enqueue_input_sample(key(end));
        wait(9);
        run_preferences_dialog();
        EXPECT_EQ(get_stored_flags() ^ before, end == key_enter ? preference_show_status_bar : 0u);
    }
}

TEST_F(preferences_dialogs, tell_when_the_disk_is_full)
{
    std::vector<test_item> items = buttons;
    items.push_back({"stat"_tag, 11, {100, 10, 110, 20}});
    items.push_back({"stat"_tag, 12, {100, 300, 110, 310}});
    for (const tag layout : {"pref"_tag, "kepd"_tag})
        make_tag("bina"_tag, layout, tag_to_string(layout), encode_layout(items, {0, 0, 480, 640}));
    make_tag("bina"_tag, "suyw"_tag, "suyw", encode_layout({{"stat"_tag, 3, {0, 0, 20, 60}}}, {0, 0, 480, 640}));
    for (const bool has_room : {true, false}) {
        testing::internal::CaptureStderr(); // where a notice without a button goes
        {
            const full_disk disk(has_room ? RLIM_INFINITY : 1000); // a notice fits
            click_later(5, 5);
            run_preferences_dialog();
            click_later(5, 5);
            run_keyboard_preferences_dialog();
        }
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(told.find("preferences couldn't be saved") == told.npos, has_room) << told;
        EXPECT_EQ(told.find("keys couldn't be saved") == told.npos, has_room) << told;
    }
}

TEST_F(preferences_dialogs, give_an_action_a_free_key_only)
{
    std::vector<test_item> items = buttons;
    items.push_back({"stat"_tag, 11, {100, 10, 110, 20}});
    items.push_back({"stat"_tag, 12, {100, 300, 110, 310}});
    make_tag("bina"_tag, "kepd"_tag, "keys", encode_layout(items, {0, 0, 480, 640}));
    const key_binding &forward = get_current_input_definition().bindings[8];
    ASSERT_EQ(forward.code, key_w);

    for (int16_t taken : {key_s, key_3}) { // moves backward; names a formation
        enqueue_input_sample(key(taken, 's'));
        click_later(5, 5);
        enqueue_input_sample(key(key_escape));
        wait(9);
        EXPECT_FALSE(run_keyboard_preferences_dialog());
        EXPECT_EQ(forward.code, key_w);
    }

    enqueue_input_sample(key(key_p, 'p'));
    click_later(5, 5);
    EXPECT_TRUE(run_keyboard_preferences_dialog());
    EXPECT_EQ(forward.code, key_p);
    select_key_set(0); // as stored
    EXPECT_EQ(forward.code, key_p);
}

TEST_F(preferences_dialogs, restore_the_default_keys_of_the_shown_set_only)
{
    std::vector<test_item> items = buttons;
    items.push_back({"butt"_tag, 6, {0, 140, 20, 200}});
    items.push_back({"stat"_tag, 11, {100, 10, 110, 20}});
    items.push_back({"stat"_tag, 12, {100, 300, 110, 310}});
    make_tag("bina"_tag, "kepd"_tag, "keys", encode_layout(items, {0, 0, 480, 640}));
    input_definition sets[number_of_key_sets];
    mouse_controls controls[number_of_key_sets];
    load_key_sets(sets, controls);
    sets[0].bindings[8].code = sets[1].bindings[8].code = key_p;
    save_key_sets(sets, controls, 0);

    click_later(145, 5);
    click_later(5, 5);
    EXPECT_TRUE(run_keyboard_preferences_dialog());
    EXPECT_EQ(get_current_input_definition().bindings[8].code, key_w);
    load_key_sets(sets, controls);
    EXPECT_EQ(sets[1].bindings[8].code, key_p);
}

TEST_F(preferences_dialogs, change_to_another_key_set_unless_two_actions_share_a_key)
{
    std::vector<test_item> items = buttons;
    items.push_back({"slst"_tag, 5, {30, 0, 90, 150}});
    items.push_back({"stat"_tag, 11, {100, 10, 110, 20}});
    items.push_back({"stat"_tag, 12, {100, 300, 110, 310}});
    make_tag("bina"_tag, "kepd"_tag, "keys", encode_layout(items, {0, 0, 480, 640}));
    input_definition sets[number_of_key_sets];
    mouse_controls controls[number_of_key_sets];
    for (int16_t i = 0; i < number_of_key_sets; ++i)
        set_default_key_set(sets[i], controls[i], i);
    save_key_sets(sets, controls, 0);
    select_key_set(0);                                       // whatever an earlier test has left in force
    const auto run_with_row = [](int16_t row, int16_t end) { // and the first action's key that results
        click_later(5, static_cast<int16_t>(34 + 4 * row));
        enqueue_input_sample(mouse(end, 5, pressed));
        enqueue_input_sample(mouse(end, 5, released));
        run_keyboard_preferences_dialog();
        return get_current_input_definition().bindings[8].code;
    };
    constexpr int16_t on_ok = 5, on_cancel = 75;
    enqueue_input_sample(key(key_s, 's')); // moves backward
    EXPECT_EQ(run_with_row(1, on_cancel), key_w);
    EXPECT_EQ(run_with_row(1, on_cancel), key_w); // a look at the other set
    enqueue_input_sample(mouse(on_ok, 5, pressed));
    enqueue_input_sample(mouse(on_ok, 5, released));
    run_keyboard_preferences_dialog();
    EXPECT_EQ(get_current_key_set_index(), 0) << "it opens with the set in force";

    EXPECT_EQ(run_with_row(1, on_ok), keypad_8);
    initialize_keyboard_configurations();
    EXPECT_EQ(get_current_key_set_index(), 1) << "at the next start too";
    EXPECT_EQ(run_with_row(0, on_ok), key_w);
}

} // namespace
