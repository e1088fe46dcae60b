#include "tests/support/images_on_a_map.h"

#include <algorithm>
#include <cstring>

using namespace vask;

namespace {

constexpr tag plain_font = "plai"_tag, bold_font = "bold"_tag;

// Every letter is a bar of ink 2 pixels wide and 3 above the baseline, with a pixel behind it.
font_source make_font(int16_t advance)
{
    font_source font = {3, 1, 1, {no_tag, no_tag, no_tag, no_tag}, {}};
    for (int code : {int{'a'}, int{'b'}, int{'c'}, int{'.'}, int{'|'}, int{'x'}, 0x82A0})
        font.glyphs.push_back({static_cast<uint16_t>(code), advance, 2, 3, 0, 3, std::vector<uint8_t>(6, 0)});
    return font;
}

struct text : images_on_a_map {
    int16_t font = NONE;

    void start(const char *layout = "0")
    {
        font_source plain = make_font(3);
        plain.style_fonts[bold_text] = bold_font;
        make_font_tag(plain_font, plain);
        make_font_tag(bold_font, make_font(5));
        start_map(layout);
        font = load_font(plain_font);
        ASSERT_NE(font, NONE);
        ASSERT_EQ(get_pending_error(), error_none);
    }

    // Where ink is: the first column of each bar, row by row at the baselines.
    std::string draw(const char *content, const rectangle &r, uint32_t flags, point2d *pen = nullptr)
    {
        owned_bitmap image = new_bitmap(30, 12, 0, pixel_format_565);
        draw_text(image, pen, r, nullptr, font, plain_text, white_color, content, flags);
        std::string result;
        for (int y = 0; y < image.height; ++y) {
            const uint16_t *row = reinterpret_cast<uint16_t *>(get_bitmap_row(image, y));
            const uint16_t *below = y + 1 < image.height ? row + image.width : nullptr;
            for (int x = 0; x < image.width; ++x)
                if (row[x] && (!below || !below[x]) && (x == 0 || !row[x - 1]))
                    result += std::to_string(x) + "," + std::to_string(y) + " ";
        }
        return result;
    }
};

TEST_F(text, style_codes_change_the_font_and_take_no_room)
{
    start();
    EXPECT_EQ(get_text_width(font, plain_text, "a|bb"), 8);
    EXPECT_EQ(get_text_width(font, plain_text, "a|Bb|pb"), 11);
    EXPECT_EQ(get_text_width(font, plain_text, "|xa"), 9);
    EXPECT_EQ(get_text_width(font, plain_text, "a a"), 10); // the space is built in
    EXPECT_EQ(get_text_width(font, plain_text, "aa\raaa"), 6);
    EXPECT_EQ(get_text_width(font, bold_text, "aa"), 10);
    EXPECT_EQ(get_text_width(NONE, plain_text, "aa"), 0);
}

TEST_F(text, is_placed_as_its_flags_say)
{
    start();
    const rectangle r = {0, 0, 12, 30};
    const struct {
        const char *what, *content;
        uint32_t flags;
        const char *expected;
    } cases[] = {
        {"left", "ab", 0, "0,2 3,2 "},
        {"centred", "ab", text_is_centered, "12,2 15,2 "},
        {"right", "ab", text_is_right_aligned, "24,2 27,2 "},
        {"both", "ab", text_is_centered | text_is_right_aligned, "0,2 3,2 "},
        {"in the middle", "ab", text_is_centered_vertically, "0,6 3,6 "},
        {"in the middle, with a return at the end", "ab\r", text_is_centered_vertically, "0,6 3,6 "},
        {"two lines in the middle", "a\rb", text_is_centered_vertically, "0,4 0,9 "},
        {"upward", "a\rb", text_grows_upward, "0,5 0,10 "},
        {"two lines", "a\rb", 0, "0,2 0,7 "},
        {"lines below the bottom", "a\rb\rc", text_stays_above_bottom, "0,2 0,7 "},
    };
    for (const auto &it : cases)
        EXPECT_EQ(draw(it.content, r, it.flags), it.expected) << it.what;

    point2d pen = {4, 1};
    EXPECT_EQ(draw("ab", r, 0, &pen), "4,3 7,3 ");
    EXPECT_EQ(pen, (point2d{10, 1}));
}

TEST_F(text, that_is_too_wide_is_cut_or_wrapped)
{
    start();
    const struct {
        const char *what, *content;
        int16_t width;
        uint32_t flags;
        const char *expected;
    } cases[] = {
        {"fits", "abcab", 16, 0, "0,2 3,2 6,2 9,2 12,2 "},
        {"one letter and the ellipsis", "abcab", 15, 0, "0,2 3,2 6,2 9,2 "},
        {"no space before the ellipsis", "a abbb", 18, 0, "0,2 3,2 6,2 9,2 "},
        {"nothing would be left", "abcab", 8, 0, "0,2 3,2 6,2 "},
        {"breaks after the space", "ab ab", 14, text_wraps, "0,2 3,2 0,7 3,7 "},
        {"before a word whose space doesn't fit", "ab ab ab", 16, text_wraps, "0,2 3,2 0,7 3,7 10,7 13,7 "},
        {"after the letter that crosses the edge", "abcab", 9, text_wraps, "0,2 3,2 6,2 0,7 "},
        {"style goes on", "a|bb ab", 14, text_wraps, "0,2 3,2 0,7 5,7 "},
    };
    uint16_t height;
    for (const auto &it : cases) {
        EXPECT_EQ(draw(it.content, {0, 0, 12, it.width}, it.flags), it.expected) << it.what;
        measure_wrapped_text(it.content, font, it.width, height);
        EXPECT_TRUE(height == 4 + 5 || !(it.flags & text_wraps)) << it.what;
    }

    EXPECT_EQ(measure_wrapped_text("ab ab ab", font, 11, height), 4);
    EXPECT_EQ(height, 4 + 2 * 5);
    measure_wrapped_text(std::string(600, 'a').insert(300, " ").c_str(), font, 901, height);
    EXPECT_EQ(height, 4 + 5);
    measure_wrapped_text("abcabcabc ab", font, 10, height);
    EXPECT_EQ(height, 4 + 3 * 5);
    std::string long_text = "ab";
    for (int word = 1; word < 4000; ++word)
        long_text += " ab";
    measure_wrapped_text(long_text.c_str(), font, 101, height); // in one line, more pixels than 16 bits count
    EXPECT_EQ(height, 4 + 399 * 5);
}

TEST_F(text, has_the_same_ink_on_every_kind_of_bitmap)
{
    start();
    for (const auto &[format, ink] : {std::pair{pixel_format_555, 0x7C00u}, {pixel_format_8888, 0xFFFF0000u}}) {
        owned_bitmap image = new_bitmap(4, 4, 0, format);
        draw_text(image, nullptr, {0, 0, 4, 4}, nullptr, font, plain_text, {65535, 0, 0, 0}, "a", 0);
        uint32_t pixel = 0;
        std::memcpy(&pixel, get_bitmap_pixel_address(image, 1, 2), 1u << image.pixel_shift);
        EXPECT_EQ(pixel, ink);
    }
}

TEST_F(text, double_byte_characters_are_found_and_not_torn)
{
    start("1");
    EXPECT_EQ(get_text_width(font, plain_text,
                  "\x82\xA0"
                  "a"),
        6);
    EXPECT_EQ(get_text_width(font, plain_text,
                  "\x82\x7F"
                  "a"),
        3);
    EXPECT_STREQ(get_list_symbol_text(), "!");
    EXPECT_TRUE(character_in_list(0x82A0, "a\x82\xA0"));
    EXPECT_FALSE(character_in_list(0xA0, "a\x82\xA0"));
}

TEST_F(text, damaged_fonts_are_refused_with_one_report)
{
    const std::vector<uint8_t> sound = encode_font(make_font(3));
    const struct {
        const char *what;
        size_t position;
        uint8_t value;
        error_kind report;
    } cases[] = {
        {"more characters than there are", 15, 9, error_data_corrupted},
        {"characters behind the end", 19, 65, error_file_read},
        {"negative offset", 16, 0x80, error_file_read},
        {"negative size", 20, 0x80, error_file_read},
        {"glyph larger than the data", 64 + 6, 0x7F, error_data_corrupted},
        {"negative width", 64 + 4, 0x80, error_data_corrupted},
    };
    start_map();
    tag code = "aaaa"_tag;
    for (const auto &damage : cases) {
        std::string data(sound.begin(), sound.end());
        data[damage.position] = static_cast<char>(damage.value);
        make_tag("font"_tag, ++code, "damaged", data);
        EXPECT_EQ(load_font(code), NONE) << damage.what;
        EXPECT_EQ(get_pending_error(), damage.report) << damage.what;
        EXPECT_EQ(load_font(code), NONE) << damage.what;
        clear_pending_error();
    }
}

TEST_F(text, glyph_cache_starts_again_when_it_is_full)
{
    font_source font_of_blocks = {60, 0, 0, {no_tag, no_tag, no_tag, no_tag}, {}};
    for (uint16_t code = 'A'; code < 'A' + 20; ++code)
        font_of_blocks.glyphs.push_back({code, 60, 60, 60, 0, 60, std::vector<uint8_t>(3600, static_cast<uint8_t>(code))});
    make_font_tag(plain_font, font_of_blocks);
    start_map();
    int16_t blocks = load_font(plain_font);
    const bitmap *image = create_glyph_cache(blocks);
    cache_text_glyphs("ABCDEFGHIJKLMNOP"); // 4 x 4 fill it
    EXPECT_EQ(get_changed_glyph_cache_bitmap(), image);
    EXPECT_EQ(get_changed_glyph_cache_bitmap(), nullptr);
    auto check = [&](uint16_t code, int16_t expected_x, int16_t expected_y) {
        int16_t x, y;
        get_cached_glyph_position(*get_font_character(blocks, plain_text, code), x, y);
        EXPECT_EQ(x, expected_x) << char(code);
        EXPECT_EQ(y, expected_y) << char(code);
        EXPECT_EQ(*get_bitmap_pixel_address(*image, x + 59, y + 59), 255 - code) << char(code);
    };
    check('P', 180, 180);
    EXPECT_EQ(get_changed_glyph_cache_bitmap(), nullptr);
    check('Q', 0, 0);
    check('E', 0, 60); // still there
    check('A', 60, 0); // had to go
    dispose_glyph_cache();
}

} // namespace
