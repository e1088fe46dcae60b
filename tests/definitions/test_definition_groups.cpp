#include "definitions/definition_groups.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct creature {
    tag friend_tag;
    int16_t strength;
    int16_t best_friend; // run time
};
constexpr int16_t creature_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _end_bs_array};

struct creature_memory {
    int value = 7;
};

int postprocess_count;
bool postprocess_creature(int16_t index, creature &definition);
bool convert_creature(int16_t stored_version, creature &definition);

definition_group_of<creature, creature_memory> creatures{{.name = "creature",
    .group_tag = "obje"_tag,
    .version = 3,
    .maximum = 3,
    .codes = creature_codes,
    .list_dependencies = [](const creature &it,
                             dependency_report report) { report("obje"_tag, it.friend_tag, &it.best_friend); },
    .postprocess = postprocess_creature,
    .convert = convert_creature}};

bool postprocess_creature(int16_t, creature &definition)
{
    ++postprocess_count;
    definition.best_friend = NONE;
    if (definition.friend_tag != no_tag)
        definition.best_friend = load_definition(creatures, definition.friend_tag);
    return definition.strength > 0;
}

bool convert_creature(int16_t stored_version, creature &definition)
{
    definition.strength = 99;
    return stored_version == 2;
}

struct definition_groups : tag_store_test {
    definition_groups()
    {
        initialize_definitions();
        allocate_definition_group(creatures);
        initialize_definition_group(creatures);
        postprocess_count = 0;
    }
    ~definition_groups() { dispose_definition_group(creatures); }

    void add(tag code, int16_t version, creature value) { make_record_tag("obje"_tag, code, value, creature_codes, version); }
};

TEST_F(definition_groups, load_friends_that_refer_to_each_other_once)
{
    add("ann "_tag, 3, {"bob "_tag, 5, 1234});
    add("bob "_tag, 3, {"ann "_tag, 6, 1234});

    int16_t ann = load_definition(creatures, "ann "_tag);
    int16_t bob = creatures.get(ann)->best_friend;
    EXPECT_EQ(creatures.get_usable(bob)->strength, 6);
    EXPECT_EQ(creatures.get_usable(bob)->best_friend, ann);
    EXPECT_EQ(load_definition(creatures, "bob "_tag), bob);
    EXPECT_EQ(postprocess_count, 2);
    EXPECT_EQ(get_pending_error(), error_none);

    dispose_definition_group(creatures);
    EXPECT_EQ(creatures.get(ann), nullptr);
}

TEST_F(definition_groups, tell_which_definitions_are_usable)
{
    const struct {
        int16_t version;
        int16_t strength;
        bool is_usable;
        error_kind reported;
        int16_t loaded_strength;
    } cases[] = {
        {3, 5, true, error_none, 5}, {3, 0, false, error_unknown, 0}, // the postprocess refuses it
        {2, 5, true, error_none, 99},                                 // converted
        {1, 5, false, error_version_mismatch, 5},                     // too old: stays as stored
        {4, 5, false, error_version_mismatch, 5},                     // too new
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.version * 10 + it.strength);
        initialize_definition_group(creatures);
        add("cat "_tag, it.version, {no_tag, it.strength, 0});
        int16_t index = load_definition(creatures, "cat "_tag);
        ASSERT_NE(creatures.get(index), nullptr);
        EXPECT_EQ(creatures.is_usable(index), it.is_usable);
        EXPECT_EQ(creatures.get(index)->strength, it.loaded_strength);
        EXPECT_EQ(get_pending_error(), it.reported);
        clear_pending_error();
        dispose_definition_group(creatures);
    }
}

TEST_F(definition_groups, report_what_can_not_be_loaded)
{
    make_tag("obje"_tag, "cut "_tag, "cut", "1234567", 3);
    const struct {
        tag code;
        error_kind reported;
    } cases[] = {{no_tag, error_data_corrupted}, {"none"_tag, error_file_open}, {"cut "_tag, error_file_read}};
    for (const auto &it : cases) {
        clear_pending_error();
        EXPECT_EQ(load_definition(creatures, it.code), NONE);
        EXPECT_EQ(get_pending_error(), it.reported) << tag_to_string(it.code);
    }
}

TEST_F(definition_groups, start_afresh_in_a_slot_that_is_used_again)
{
    for (tag code : {"a   "_tag, "b   "_tag, "c   "_tag, "d   "_tag})
        add(code, 3, {no_tag, 5, 0});
    load_definition(creatures, "a   "_tag);
    load_definition(creatures, "b   "_tag);
    int16_t last = load_definition(creatures, "c   "_tag);
    creatures.get_run_time(last)->value = 0;
    EXPECT_EQ(load_definition(creatures, "d   "_tag), NONE);
    EXPECT_EQ(get_pending_error(), error_array_full);

    EXPECT_FALSE(remove_definition(creatures, 0)); // only the last slot comes free
    EXPECT_EQ(creatures.get(0), nullptr);
    EXPECT_TRUE(remove_definition(creatures, last));
    EXPECT_EQ(load_definition(creatures, "d   "_tag), last);
    EXPECT_EQ(creatures.get_run_time(last)->value, 7);
    EXPECT_EQ(postprocess_count, 4);
}

TEST_F(definition_groups, keep_variants_apart_from_what_is_loaded)
{
    add("cat "_tag, 3, {no_tag, 5, 0});
    int16_t original = load_definition(creatures, "cat "_tag);
    int16_t variant = copy_definition(creatures, original);
    creatures.get_for_change(variant)->strength = 6;
    EXPECT_EQ(creatures.get_usable(variant)->strength, 6);
    EXPECT_EQ(load_definition(creatures, "cat "_tag), original);

    detach_definition(creatures, original);
    EXPECT_NE(load_definition(creatures, "cat "_tag), original);
    EXPECT_EQ(creatures.get_usable(original)->strength, 5);
}

TEST_F(definition_groups, list_what_they_refer_to_once)
{
    add("ann "_tag, 3, {"bob "_tag, 5, 0});
    add("bob "_tag, 3, {"bob "_tag, 5, 0});
    load_definition(creatures, "ann "_tag);
    definition_group &group = *find_definition_group("obje"_tag);
    allocate_dependency_list();
    add_dependency("pref"_tag, "game"_tag);
    for (int16_t index = 0; index < group.count; ++index)
        group.list_dependencies(index, add_dependency);
    ASSERT_EQ(count_dependencies(), 1);
    EXPECT_EQ(get_dependency(0).subgroup_tag, "bob "_tag);

    for (tag code = 0; code < 1001; ++code)
        add_dependency("mons"_tag, code);
    EXPECT_EQ(count_dependencies(), 1000);
    dispose_dependency_list();
    group.list_dependencies(0, add_dependency);
    EXPECT_EQ(count_dependencies(), 0);
}

} // namespace
