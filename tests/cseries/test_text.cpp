#include "cseries/characters.h"
#include "cseries/codes.h"
#include "cseries/text.h"

#include <gtest/gtest.h>

using namespace vask;

TEST(codes, a_readable_name_stands_for_a_code)
{
    const struct {
        const char *text;
        tag code;
    } cases[] = {
        {"game", "game"_tag},
        {"networking", "netw"_tag},
        {"Screen Preferences", "scpr"_tag},
        {" one (two) three", "ontt"_tag},
        {"  ", no_tag},
        {"", no_tag},
        {"ab", 0x6162FFFF},
        {"a b c", 0x61FF6263},
    };
    for (const auto &test : cases)
        EXPECT_EQ(string_to_tag(test.text), test.code) << test.text;
}

TEST(codes, six_texts_of_codes_live_side_by_side)
{
    const char *first = tag_to_string("mesh"_tag);
    EXPECT_STREQ(tag_to_string(no_tag), "");
    EXPECT_STREQ(tag_to_string(0x61620000), "  ab");
    for (int i = 0; i < 3; ++i)
        tag_to_string("unit"_tag);
    EXPECT_STREQ(first, "mesh");
    EXPECT_EQ(tag_to_string("unit"_tag), first);
}

TEST(text, names_compare_without_regard_to_case)
{
    EXPECT_EQ(compare_strings_ignoring_case("Alpha", "alpha"), 0);
    EXPECT_EQ(compare_strings_ignoring_case("a", "B"), -1);
    EXPECT_EQ(compare_strings_ignoring_case("\xE9", "z"), 1);
    EXPECT_EQ(compare_strings_ignoring_case("ab", "a"), 1);
}

TEST(text, what_does_not_fit_is_replaced_or_cut)
{
    char text[256];
    EXPECT_STREQ(bounded_sprintf(text, "%s", std::string(300, 'x').c_str()), "string too long");
    EXPECT_STREQ(bounded_sprintf(text, "%0300d", 1), "string too long");
    EXPECT_STREQ(bounded_sprintf(text, "%s is %d%%", "This", 100), "This is 100%");

    char small[8] = "abc";
    EXPECT_STREQ(append_sprintf(small, sizeof(small), "%s", "defghijk"), "abcdefg");
}

TEST(text, texts_from_data_are_filled_but_never_obeyed)
{
    const struct {
        const char *text;
        std::initializer_list<text_argument> arguments;
        const char *result;
    } cases[] = {
        {"Loading %s...", {"The Ford"}, "Loading The Ford..."},
        {"%s has %d of %d", {"Ann", 3, 10}, "Ann has 3 of 10"},
        {"[%5d|%-5d|%03d]", {42, 42, 7}, "[   42|42   |007]"},
        {"%.1f %.2s", {2.25, "abc"}, "2.2 ab"},
        {"100% sure, %s", {"yes"}, "100% sure, yes"},
        {"%%s", {"x"}, "%s"},
        {"%n%x%p%s", {"x"}, "%n%x%px"},
        {"%s %s", {"once"}, "once %s"},
        {"%d", {"text"}, "%d"},
        {"%99999999999d", {1}, nullptr},
        {"50%", {1}, "50%"},
    };
    for (const auto &test : cases) {
        const std::string result = fill_text(test.text, test.arguments);
        if (test.result)
            EXPECT_EQ(result, test.result);
        else
            EXPECT_LT(result.size(), 1000u);
    }
    char small[6];
    EXPECT_STREQ(fill_text(small, sizeof(small), "%s!", {"abcdefgh"}), "abcde");
}

TEST(characters, bytes_that_belong_together_are_one_character)
{
    // clang-format off
    const struct { int16_t layout; const char *text; std::initializer_list<uint16_t> characters; } cases[] = {
        {0, "a\x82\xA0", {'a', 0x82, 0xA0}},
        {1, "\x82\xA0" "a", {0x82A0, 'a'}},
        {1, "\x82\x7F", {0x82, 0x7F}},
        {1, "\x83\\x", {0x835C, 'x'}},
        {1, "a\x82", {'a', 0x82}},
        {0, "|bx|x|", {'|' << 8 | 'b', 'x', '|', 'x', '|'}},
        {2, "|I\xA1\xFE", {'|' << 8 | 'I', 0xA1FE}},
        {4, "\x81\x5B\x81\x61", {0x81, 0x5B, 0x8161}},
        {5, "\x84\x41\xD4\x41", {0x8441, 0xD4, 0x41}},
    };
    // clang-format on
    for (const auto &test : cases) {
        set_character_layout(test.layout);
        const char *position = test.text;
        for (const uint16_t character : test.characters) {
            const char *start = position;
            EXPECT_EQ(get_next_character(position), character) << test.text;
            const char *end = position;
            EXPECT_EQ(get_previous_character(test.text, end), character) << test.text;
            EXPECT_EQ(end, start);
        }
        EXPECT_EQ(get_next_character(position), 0);
        EXPECT_EQ(*position, 0);
    }
    set_character_layout(0);
}
