#include "tests/support/dialog_test.h"

#include "multiplayer/chat_list.h"
#include "screens/banners.h"
#include "screens/icon_popup.h"

using namespace vask;

namespace {

struct network_controls : dialog_test {
    // Sequences with that many frames of 10 x 10 pixels, each shown for two ticks.
    static int16_t load_pictures(tag code, std::initializer_list<int16_t> frame_counts)
    {
        collection_contents pictures;
        pictures.color_tables.push_back({.color_count = 256});
        const int16_t picture = add_collection_bitmap(pictures, "picture", new_bitmap(10, 10, 12, pixel_format_8_bit, 0));
        const int16_t instance = add_bitmap_instance(pictures, picture, 5, 5);
        for (int16_t count : frame_counts) {
            sequence_header header;
            header.view_count = 1;
            header.frame_count = count;
            header.ticks_per_frame = 2;
            add_collection_sequence(pictures, std::to_string(count).c_str(), header, std::vector<int16_t>(count, instance));
        }
        make_collection_tag(code, pictures);
        return load_collection(code);
    }

    static void drag_to(int16_t x, int16_t y)
    {
        hits.clear();
        for (const input_sample &sample : {mouse(5, 5, pressed), mouse(x, y, held), mouse(x, y, released), no_input()})
            dialogs_handle_action(sample);
    }
};

TEST_F(network_controls, a_long_line_becomes_rows_and_the_oldest_rows_go)
{
    dialog *owner = open({{"chat"_tag, 1, {0, 0, 100, 24 + 20}}});
    const auto get_text = [=](int32_t row) { return std::string(list_control_get_record<chat_row>(owner, 1, row)->text); };
    EXPECT_EQ(chat_add_line(owner, 1, chat_system_line, nullptr, nullptr, "aaaa aaaaa aaa"), 2);
    EXPECT_EQ(get_text(0) + '/' + get_text(1) + '/' + get_text(2), "aaaa/aaaaa/aaa");
    EXPECT_EQ(chat_add_line(owner, 1, 3, nullptr, nullptr, "a"), NONE);
    EXPECT_EQ(chat_add_line(owner, 1, chat_system_line, nullptr, nullptr, "a\raa\r\n\naaa\n"), 6);
    EXPECT_EQ(get_text(3) + '/' + get_text(4) + '/' + get_text(5) + '/' + get_text(6), "a/aa//aaa");

    const std::string endless(1000, 'a');
    EXPECT_EQ(chat_add_line(owner, 1, chat_system_line, nullptr, nullptr, endless.c_str()), 10);
    for (int32_t line = 0; line < 16; ++line)
        chat_add_line(owner, 1, chat_player_line, endless.c_str(), &white_color, endless.c_str());
    EXPECT_EQ(list_control_get_row_count(owner, 1), maximum_chat_rows);
    std::string said;
    for (int32_t row = maximum_chat_rows - 4; row < maximum_chat_rows; ++row)
        said += get_text(row);
    EXPECT_EQ(said, endless);

    make_font_tag("tall"_tag, {9, 1, 0, {no_tag, no_tag, no_tag, no_tag}, {{'a', 3, 2, 3, 0, 3, std::vector<uint8_t>(6, 0)}}});
    get_control_data<list_control_data>(owner, 1)->list.font = load_font("tall"_tag);
    chat_add_line(owner, 1, chat_system_line, nullptr, nullptr, "aa aaa");
    EXPECT_EQ(get_text(maximum_chat_rows - 1), "aaa") << "its margins leave no room for both";
    run_passes(1);
    dispose_dialog(owner);
}

TEST_F(network_controls, the_icon_under_the_release_is_selected)
{
    dialog *owner = open({{"ipop"_tag, 1, {0, 0, 14, 30}}});
    EXPECT_FALSE(icon_popup_setup(owner, 1, NONE, 0, NONE, 0));
    ASSERT_TRUE(icon_popup_setup(owner, 1, load_pictures("icon"_tag, {9}), 0, NONE, 4));
    constexpr struct {
        int16_t x, y, selected;
        bool is_hit;
    } drags[] = {
        {25, 17, 5, true},   // three columns
        {25, 17, 0, true},   // the first entry has taken the selected one's place
        {5, 5, 0, false},    // itself
        {150, 17, 0, false}, // outside
        {15, 29, 7, true},
    };
    for (const auto &drag : drags) {
        drag_to(drag.x, drag.y);
        EXPECT_EQ(icon_popup_get_selection(owner, 1), drag.selected);
        EXPECT_EQ(!hits.empty(), drag.is_hit);
        EXPECT_EQ(get_dialog_item_bounds(owner, 1), (rectangle{0, 0, 14, 30}));
    }

    icon_popup_show_entry(owner, 1, 1, false);
    EXPECT_EQ(icon_popup_get_selection(owner, 1), 7);
    drag_to(15, 5);
    EXPECT_EQ(icon_popup_get_selection(owner, 1), 2);
    icon_popup_set_enabled_proc(owner, 1, [](int16_t) { return false; });
    drag_to(25, 17);
    EXPECT_EQ(icon_popup_get_selection(owner, 1), 2);
    dispose_dialog(owner);
}

TEST_F(network_controls, a_banner_plays_its_sequences_in_turn)
{
    dialog *owner = open({{"bann"_tag, 1, {0, 0, 20, 20}}});
    banner_set_sequence(owner, 1, load_pictures("bann"_tag, {2, 1}), 0);
    std::string shown;
    for (int32_t pass = 0; pass < 12; ++pass) {
        count_real_time_tick();
        idle_dialogs();
        shown += banner_get_sequence_name(owner, 1);
    }
    EXPECT_EQ(shown, "222221112222");
    dispose_dialog(owner);
}

} // namespace
