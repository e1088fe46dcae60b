#include "tag_files/tag_formats.h"

#include "cseries/characters.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>

using namespace vask;

TEST(tag_names, are_cleaned_to_file_names)
{
    struct {
        const char *name, *cleaned;
        bool is_changed;
    } const cases[] = {
        {"Plains", "Plains", false}, {"a\\b/c:d*e?f\"g<h>i", "a_b_c_d_e_f_g_h_i", true},
        {"ends in dots. . ", "ends in dots", false}, {"..", "", false}, {"a | b |", "a _ b _", true},
        {"|bold", "|bold", false}, // a style code
        {"0123456789012345678901234567890", "0123456789012345678901234567890", false},
        {"0123456789012345678901234567890123456789", "0123456789012345678901234567890", true},
        {"012345678901234567890123456789|b", "012345678901234567890123456789", true}, // never half a character
    };
    for (const auto &it : cases) {
        char name[64];
        std::strcpy(name, it.name);
        EXPECT_EQ(clean_tag_name(name), it.is_changed) << it.name;
        EXPECT_STREQ(name, it.cleaned);
    }
}

TEST(tag_names, keep_double_byte_characters_that_hold_a_separator)
{
    set_character_layout(1);
    char name[] = "\x83\x5C.\\"; // the second byte is a backslash
    EXPECT_TRUE(clean_tag_name(name));
    EXPECT_STREQ(name, "\x83\x5C._");
    set_character_layout(0);
}

TEST(tag_names, give_the_codes_of_new_tags)
{
    struct {
        const char *name;
        tag code;
    } const cases[] = {
        {"Great Forest", "grfo"_tag},
        {"the great forest", "thgf"_tag},
        {"game", "game"_tag},
        {"A-b (c) d", "a bc"_tag},
        {"", "    "_tag},
        {" ?!", "    "_tag},
        {"x", "x   "_tag},
    };
    for (const auto &it : cases)
        EXPECT_EQ(derive_subgroup_from_name(it.name), it.code) << it.name;
}
