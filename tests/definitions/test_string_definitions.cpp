#include "definitions/definition_groups.h"
#include "definitions/string_definitions.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

using namespace vask;

namespace {

struct string_definitions : tag_store_test {
    string_definitions()
    {
        initialize_definitions();
        initialize_string_definitions();
        initialize_string_definitions_for_new_map();
    }
    ~string_definitions() { dispose_string_definitions(); }
};

void add_text(tag group, tag code, const char *text) { make_tag(group, code, tag_to_string(code), text); }

std::vector<std::string> get_strings(int16_t list)
{
    std::vector<std::string> result;
    for (int32_t n = 0; n < get_string_list_count(list); ++n)
        result.push_back(get_string_from_list(list, n));
    return result;
}

TEST_F(string_definitions, split_lists_into_lines)
{
    using strings = std::vector<std::string>;
    const struct {
        const char *text;
        strings list, dialog;
    } cases[] = {
        {"one\r\ntwo\r\n\r\nthree", {"one", "two", "three"}, {"one", "", "two", "", "", "", "three"}},
        {"first|rsecond\rthird", {"first|rsecond", "third"}, {"first\r\nsecond", "third"}},
        {"\rlast\r", {"last"}, {"", "last", ""}},
        {"a|", {"a|"}, {"a|"}},
        {"", {}, {""}},
    };
    tag code = "aaaa"_tag;
    for (const auto &it : cases) {
        add_text("stli"_tag, ++code, it.text);
        EXPECT_EQ(get_strings(load_string_list(code)), it.list) << it.text;
        add_text("temp"_tag, ++code, it.text);
        EXPECT_EQ(get_strings(load_template_string_list(code)), it.list) << it.text;
        add_text("ditl"_tag, ++code, it.text);
        EXPECT_EQ(get_strings(load_dialog_string_list(code)), it.dialog) << it.text;
    }
    EXPECT_EQ(get_pending_error(), error_none);
}

TEST_F(string_definitions, answer_nothing_for_what_is_missing)
{
    EXPECT_EQ(load_dialog_string_list("none"_tag), NONE);
    EXPECT_EQ(get_pending_error(), error_none);
    EXPECT_EQ(load_string_list("none"_tag), NONE);
    EXPECT_EQ(get_pending_error(), error_file_read);
    EXPECT_EQ(get_string_list_count(NONE), 0);

    add_text("stli"_tag, "one "_tag, "one");
    int16_t list = load_string_list("one "_tag);
    for (int32_t n : {-1, 1})
        EXPECT_STREQ(get_string_from_list(list, n), "");
    EXPECT_STREQ(get_string_from_list(NONE, 0), "");
    EXPECT_STREQ(get_string_text(NONE), "");
}

TEST_F(string_definitions, keep_texts_that_others_may_hold)
{
    add_text("stli"_tag, "one "_tag, "one");
    add_text("stli"_tag, "two "_tag, "two");
    int16_t one = load_string_list("one "_tag);
    const char *text = get_string_from_list(one, 0);
    int16_t two = load_string_list("two "_tag);
    detach_string_list(two);
    int16_t again = load_string_list("two "_tag);
    EXPECT_NE(again, two);
    EXPECT_STREQ(get_string_from_list(two, 0), "two");

    unload_string_list(one);
    EXPECT_EQ(get_string_list_count(one), 0);
    unload_string_list(again);
    unload_string_list(two);
    load_string_list("two "_tag); // in the slot that comes free
    EXPECT_STREQ(text, "one");
}

} // namespace
