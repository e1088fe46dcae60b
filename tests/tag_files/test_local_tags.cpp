#include "cseries/text.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/tag_table.h"
#include "tests/support/tag_store.h"
#include "tests/support/without_roots_rights.h"

#include <filesystem>

using namespace vask;

using local_tags = tag_store_test;

TEST_F(local_tags, are_found_again_and_keep_their_codes)
{
    EXPECT_EQ(get_tag_subgroup(create_local_tag("mons"_tag, "Great Forest", 1)), "grfo"_tag);
    EXPECT_EQ(get_tag_subgroup(create_local_tag("mons"_tag, "great fox", 1)), "grfp"_tag); // the first is taken
    tag_identifier forest = create_local_tag("mons"_tag, "GREAT forest", 3);               // replaces the first
    ASSERT_TRUE(tag_file_write(forest, 2, 3, "abc"));
    ASSERT_TRUE(set_tag_user_data(forest, 99));

    open_tag_files();
    tag_info info;
    ASSERT_TRUE(get_tag_info(find_tag("mons"_tag, "grfo"_tag), info));
    EXPECT_STREQ(info.name, "GREAT forest");
    EXPECT_EQ(info.version, 3);
    EXPECT_EQ(info.user_data, 99u);
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "grfo"_tag)), std::string("\0\0abc", 5));
    EXPECT_EQ(count_tags_of_group("mons"_tag), 2);
}

TEST_F(local_tags, a_name_in_use_is_refused)
{
    tag_identifier archer = make_tag("mons"_tag, "arch"_tag, "archer", "a");
    make_tag("mons"_tag, "dwar"_tag, "dwarf", "d");
    EXPECT_FALSE(set_tag_name(archer, "Dwarf"));
    EXPECT_FALSE(set_tag_name(archer, ""));
    EXPECT_TRUE(set_tag_name(archer, "Archer"));
    EXPECT_TRUE(set_tag_name(archer, "bow/man"));
    EXPECT_STREQ(get_tag_name(archer), "bow_man");
    open_tag_files();
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "arch"_tag)), "a");
}

TEST_F(local_tags, writing_to_an_installed_tag_makes_a_copy_that_takes_its_place)
{
    // Two tags may share a name in a data file.
    tag_identifier first = make_tag("mons"_tag, "arch"_tag, "archer", "first");
    const tag_identifier second = make_tag("mons"_tag, "bowm"_tag, "bowman", "second");
    ASSERT_TRUE(build_install_files());
    delete_local_tag(first);
    delete_local_tag(second);
    std::string installed;
    ASSERT_TRUE(platform::read_whole_file("tags\\small install", installed));
    installed.replace(installed.find("bowman"), 6, "archer");
    platform::write_whole_file("tags\\small install", installed.data(), installed.size());
    open_tag_files();

    first = find_tag("mons"_tag, "arch"_tag);
    const tag_identifier installed_first = first;
    EXPECT_FALSE(delete_local_tag(first));
    ASSERT_TRUE(tag_file_write(first, 0, 1, "F"));
    EXPECT_NE(first, installed_first);
    EXPECT_EQ(find_tag("mons"_tag, "arch"_tag), first);
    EXPECT_EQ(read_tag(first), "First");
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "bowm"_tag)), "second");

    tag_identifier other = find_tag("mons"_tag, "bowm"_tag);
    EXPECT_FALSE(tag_file_write(other, 0, 1, "S")); // the name of its file is taken
    EXPECT_TRUE(delete_local_tag(first));
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "arch"_tag)), "first");
}

TEST_F(local_tags, files_that_are_none_are_passed_over)
{
    make_tag("mons"_tag, "arch"_tag, "archer", "data");
    std::string original;
    ASSERT_TRUE(platform::read_whole_file("local\\monsters\\archer", original));
    struct {
        size_t offset;
        char byte;
    } const damages[] = {{3, 1}, {36, 'x'}, {47, 65}, {58, 5}, {58, -2}, {59, 0}, {60, 'x'}};
    for (const auto &damage : damages) {
        std::string damaged = original;
        damaged[damage.offset] = damage.byte;
        platform::write_whole_file("local\\monsters\\archer", damaged.data(), damaged.size());
        open_tag_files();
        EXPECT_EQ(count_tags_of_group("mons"_tag), 0) << damage.offset;
    }
    platform::write_whole_file("local\\monsters\\archer", original.data(), 63);
    const std::string long_name = "local\\monsters\\" + std::string(40, 'x');
    platform::write_whole_file(long_name.c_str(), original.data(), original.size());
    open_tag_files();
    EXPECT_EQ(count_tags_of_group("mons"_tag), 0);
    EXPECT_EQ(get_pending_error(), error_none);
}

TEST_F(local_tags, a_file_that_never_got_its_header_holds_no_name)
{
    platform::create_folder("recordings");
    platform::create_new_file("recordings\\last game");
    const std::string other(sizeof(tag_header), 'x');
    platform::write_whole_file("recordings\\notes", other.data(), other.size());
    open_tag_files();
    EXPECT_NE(create_local_tag("reco"_tag, "Last game", 1), no_tag_identifier);
    EXPECT_EQ(create_local_tag("reco"_tag, "notes", 1), no_tag_identifier) << "what may be somebody's stays";
}

TEST_F(local_tags, that_a_full_store_does_not_know_are_not_written_over)
{
    const uint8_t reached = 7, beginning = 0;
    remove_tag_header(write_whole_local_tag("pref"_tag, "progress", 1, {&reached, 1}));
    tag_header other{.group = "reco"_tag};
    while (count_free_tag_slots())
        ++other.subgroup, add_tag_header(other);
    EXPECT_EQ(write_whole_local_tag("pref"_tag, "progress", 1, {&beginning, 1}), no_tag_identifier);
    open_tag_files();
    EXPECT_EQ(read_tag(find_tag_by_name("pref"_tag, "progress")), "\a");
}

TEST_F(local_tags, a_copy_beside_a_file_never_takes_its_place)
{
    make_tag("mons"_tag, "arch"_tag, "archer", "as it was");
    for (const char *copy : {"archer (copy)", "archer.bak", "a copy of archer"})
        platform::copy_file("local\\monsters\\archer", ("local\\monsters\\" + std::string(copy)).c_str());
    make_tag("mons"_tag, "arch"_tag, "archer", "as it is");
    open_tag_files();
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "arch"_tag)), "as it is");
    std::string log;
    platform::read_whole_file("vask_log.txt", log);
    EXPECT_NE(log.find("archer (copy)"), std::string::npos);
    EXPECT_EQ(count_hidden_local_tags(), 0);

    make_tag("mons"_tag, "arch"_tag, "bow and arrow", "another");
    open_tag_files();
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "arch"_tag)), "another") << "the last of those that are no copies";
    EXPECT_EQ(count_hidden_local_tags(), 4);
}

TEST_F(local_tags, copied_recordings_stay_apart)
{
    make_tag("reco"_tag, "last"_tag, "last game", "recording");
    platform::copy_file("recordings\\last game", "recordings\\last game 2");
    open_tag_files();
    EXPECT_EQ(count_tags_of_group("reco"_tag), 2);
    EXPECT_STREQ(get_tag_name(find_tag("reco"_tag, "lasu"_tag)), "last game 2");
}

TEST_F(local_tags, searches_take_any_for_what_is_not_asked)
{
    for (int16_t version : {1, 2, 3})
        create_local_tag("unit"_tag, ("unit " + std::to_string(version)).c_str(), version);
    make_tag("mons"_tag, "arch"_tag, "unit 2", "data");
    tag_info criteria;
    criteria.version = 2;
    EXPECT_EQ(search_tags(criteria).size(), 2u);
    criteria = {};
    criteria.size = 0;
    EXPECT_EQ(search_tags(criteria, 2).size(), 2u);
    criteria = {};
    copy_text(criteria.name, "UNIT 2");
    EXPECT_EQ(search_tags(criteria).size(), 2u);
    EXPECT_STREQ(get_tag_name(get_nth_tag_of_group("unit"_tag, 2)), "unit 3");
    EXPECT_EQ(get_nth_tag_of_group("unit"_tag, 3), no_tag_identifier);
    EXPECT_EQ(find_tag_by_name("unit"_tag, ""), no_tag_identifier) << "no name is not any name";
    EXPECT_STREQ(get_tag_name(no_tag_identifier), "<unknown>");
}

TEST_F(local_tags, reading_leaves_a_file_protected)
{
    const tag_identifier film = make_tag("reco"_tag, "film"_tag, "film", "data");
    flush_tag_files();
    const std::string path = platform::get_system_path("recordings\\film");
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    const without_roots_rights rights;
    EXPECT_EQ(read_tag(film), "data");
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms::owner_read);
}

TEST_F(local_tags, a_copy_never_takes_the_file_of_another_tag)
{
    const tag_identifier packed = make_tag("mons"_tag, "pack"_tag, "foo_x", "installed");
    ASSERT_TRUE(build_install_files());
    delete_local_tag(packed);
    std::string installed;
    ASSERT_TRUE(platform::read_whole_file("tags\\small install", installed));
    installed.replace(installed.find("foo_x"), 5, "foo.\0", 5);
    platform::write_whole_file("tags\\small install", installed.data(), installed.size());
    make_tag("mons"_tag, "mine"_tag, "foo", "mine");
    open_tag_files();

    tag_identifier other = find_tag("mons"_tag, "pack"_tag);
    ASSERT_NE(other, no_tag_identifier);
    EXPECT_FALSE(tag_file_write(other, 0, 1, "x"));
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "mine"_tag)), "mine");
}
