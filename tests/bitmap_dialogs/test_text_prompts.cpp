#include "tests/support/dialog_test.h"

#include "bitmap_dialogs/text_prompts.h"

#include <deque>

using namespace vask;

namespace {

// Each prompt has an item that presses the next key whenever the prompt is ready for one.
struct prompts : dialog_test {
    static inline std::deque<input_sample> keys;

    prompts()
    {
        register_dialog_control_type("hand"_tag, press_next_key);
        const test_item question = {"stat"_tag, 3, {30, 0, 60, 130}}, list = {"lstg"_tag, 4, {70, 0, 150, 190}};
        make_prompt("suyw"_tag, {question});
        make_prompt("su01"_tag, {question});
        make_prompt("stgt"_tag, {question, list});
        make_prompt("stpt"_tag, {{"edit"_tag, 3, {30, 0, 60, 190}}, list});
        tag_info films;
        films.group = film_group;
        for (tag_identifier film : search_tags(films))
            delete_local_tag(film);
    }
    ~prompts() override { EXPECT_TRUE(keys.empty()) << "a question was not asked"; }

    static void make_prompt(tag layout, std::vector<test_item> items)
    {
        items.insert(items.end(), {{"butt"_tag, 1, {0, 0, 20, 60}}, {"butt"_tag, 2, {0, 70, 20, 130}}, {"hand"_tag, 9, {}}});
        make_tag("bina"_tag, layout, tag_to_string(layout), encode_layout(items));
    }

    static int32_t press_next_key(const control_event &event)
    {
        if (event.message != control_idle || event.owner->pending_hit_item != no_item)
            return event.message == control_wants_idle;
        if (keys.empty())
            return 0;
        input_sample sample = keys.front();
        sample.mouse_x = static_cast<int16_t>(sample.mouse_x + event.owner->bounds.left);
        sample.mouse_y = static_cast<int16_t>(sample.mouse_y + event.owner->bounds.top);
        enqueue_input_sample(sample);
        keys.pop_front();
        return 0;
    }

    static std::string read_film(const char *name) { return read_tag(find_tag_by_name(film_group, name)); }

    const input_sample yes = key(key_enter), no = key(key_escape);
};

TEST_F(prompts, ask_before_a_tag_is_replaced)
{
    make_tag(film_group, "film"_tag, "My_Film", "old");
    EXPECT_TRUE(confirm_tag_replacement(film_group, "another"));
    keys = {no};
    EXPECT_FALSE(confirm_tag_replacement(film_group, "my/film ")); // stored, the names are the same
    keys = {yes};
    EXPECT_TRUE(confirm_tag_replacement(film_group, "MY_FILM"));

    keys = {yes, no, no};
    EXPECT_EQ(save_tag_as_prompt("title", film_group, "my_film", 1), no_tag_identifier);
    keys = {yes, no, key(key_right), key(key_x, 'x'), yes}; // refused, the name is still there to be changed
    EXPECT_STREQ(get_tag_name(save_tag_as_prompt("title", film_group, "my_film", 1)), "my_filmx");
    EXPECT_EQ(read_film("My_Film"), "old");
}

TEST_F(prompts, take_the_name_of_a_tag_that_is_clicked_twice_even_of_the_first)
{
    make_tag(film_group, "old_"_tag, "a", "old");
    make_tag(film_group, "own_"_tag, "mine", "own");
    constexpr int16_t x = 5, y = 74; // in the first row
    keys = {mouse(x, y, pressed), mouse(x, y, released), mouse(x, y, pressed, {action_left_double_click}),
        mouse(x, y, released), yes};
    EXPECT_EQ(ask_for_tag_name("title", film_group, "mine"), "a");
}

TEST_F(prompts, give_a_tag_the_name_of_another_only_when_that_may_go)
{
    make_tag(film_group, "old_"_tag, "a", "old");
    tag_identifier renamed = make_tag(film_group, "new_"_tag, "b", "new");
    keys = {yes}; // its own name: nothing is asked
    rename_tag_prompt(renamed, "title", film_group);
    keys = {key(key_a, 'a'), yes, no, no};
    rename_tag_prompt(renamed, "title", film_group);
    EXPECT_EQ(read_film("a") + read_film("b"), "oldnew");
    keys = {key(key_a, 'a'), yes, yes};
    rename_tag_prompt(renamed, "title", film_group);
    EXPECT_EQ(read_film("a"), "new");
    EXPECT_EQ(find_tag_by_name(film_group, "b"), no_tag_identifier);
}

TEST_F(prompts, offer_the_tags_that_pass_the_filter)
{
    for (const char *name : {"c", "B", "a"})
        make_tag(film_group, static_cast<tag>(name[0]), name, name);
    const auto is_not_first = [](tag_identifier it, void *) { return read_tag(it) != "a"; };
    keys = {yes};
    EXPECT_EQ(read_tag(choose_tag_prompt("title", film_group, is_not_first, nullptr)), "B");
    keys = {key(key_c, 'c'), yes};
    const tag_identifier chosen = choose_tag_prompt("title", film_group, nullptr, nullptr);
    EXPECT_EQ(read_tag(chosen), "c");
    keys = {no, no, yes};
    EXPECT_EQ(choose_tag_prompt("title", film_group, nullptr, nullptr), no_tag_identifier);
    EXPECT_FALSE(confirm_tag_deletion(chosen, film_group));
    EXPECT_TRUE(confirm_tag_deletion(chosen, film_group));

    for (tag code = 1000; code < 1500; ++code)
        make_tag(film_group, code, std::to_string(code).c_str(), "old");
    make_tag(film_group, "new "_tag, "new", "new");
    keys = {key(key_n, 'n'), yes};
    EXPECT_EQ(read_tag(choose_tag_prompt("title", film_group, nullptr, nullptr)), "new");

    delete_local_tag(find_tag("bina"_tag, "su01"_tag));
    EXPECT_FALSE(confirm_tag_deletion(chosen, film_group)) << "a question that can't be asked is refused";
}

} // namespace
