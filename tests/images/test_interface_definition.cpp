#include "images/interface_definition.h"
#include "images/mouse_cursor.h"
#include "tests/support/images_on_a_map.h"

#include <cstring>

using namespace vask;

namespace {

struct interface_on_a_map : images_on_a_map {
    interface_on_a_map() { initialize_interface(); }
    ~interface_on_a_map() override { dispose_interface(); }

    void add_interface(std::initializer_list<tag> fonts)
    {
        std::string data(256, 0);
        write_big_endian_32(&data[0], "pict"_tag);
        for (int i = 0; i < 8; ++i)
            write_big_endian_32(
                &data[4 + 4 * static_cast<size_t>(i)], i < static_cast<int>(fonts.size()) ? fonts.begin()[i] : no_tag);
        make_tag("inte"_tag, "stin"_tag, "interface", data);
    }
    void add_parts()
    {
        collection_contents contents;
        contents.color_tables.emplace_back() = {};
        contents.color_tables[0].color_count = 256;
        contents.color_tables[0].colors[9] = {1, 2, 3, 0};
        owned_bitmap colors = new_bitmap(57, 1, 0, pixel_format_8_bit);
        colors.pixels[selection_color] = 9;
        add_collection_bitmap(contents, "colours", std::move(colors));
        const int16_t cursor = add_bitmap_instance(
            contents, add_collection_bitmap(contents, "cursor", new_bitmap(16, 16, 0, pixel_format_8_bit)), 0, 0);
        sequence_header header;
        header.view_count = 2;
        header.frame_count = 1;
        for (int i = 0; i <= cursor_sequence; ++i)
            add_collection_sequence(contents, "cursors", header, std::vector<int16_t>{cursor, cursor});
        make_collection_tag("pict"_tag, contents);
        for (tag code : {"sysf"_tag, "high"_tag})
            make_font_tag(code, {10, 3, 4, {no_tag, no_tag, no_tag, no_tag}, {}});
    }
};

TEST_F(interface_on_a_map, gives_colours_and_fonts)
{
    add_parts();
    add_interface({"sysf"_tag, "high"_tag, "high"_tag, no_tag, "none"_tag});
    start_map();
    ASSERT_TRUE(initialize_interface_for_new_map("stin"_tag));
    rgb_color color;
    get_interface_color(selection_color, color);
    EXPECT_EQ(color, (rgb_color{1, 2, 3, 0}));
    get_interface_color(57, color);
    EXPECT_EQ(color, white_color);
    EXPECT_NE(get_interface_brightest_shading(), nullptr);
    EXPECT_EQ(get_font_metrics(get_interface_font(system_font)).leading, 2);
    EXPECT_EQ(get_font_metrics(get_interface_font(high_resolution_font)).leading, 4);
    EXPECT_EQ(get_interface_font(narration_header_font), NONE);
    EXPECT_EQ(get_pending_error(), error_none);

    EXPECT_EQ(get_interface_font(narration_body_font), NONE);
    EXPECT_NE(get_pending_error(), error_none);
    clear_pending_error();
    EXPECT_EQ(get_interface_font(narration_body_font), NONE); // not tried again
    EXPECT_EQ(get_pending_error(), error_none);
}

TEST_F(interface_on_a_map, without_a_font_it_needs_is_missing)
{
    add_parts();
    add_interface({"sysf"_tag, "none"_tag, "high"_tag});
    start_map();
    EXPECT_FALSE(initialize_interface_for_new_map("stin"_tag));
    EXPECT_EQ(get_interface_font(system_font), NONE);
    owned_bitmap frame = new_bitmap(8, 8, 0, pixel_format_565);
    draw_mouse_cursor(frame, {});
}

} // namespace
