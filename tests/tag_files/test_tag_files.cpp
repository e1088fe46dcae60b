#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tests/support/tag_store.h"

#include <filesystem>

using namespace vask;

TEST_F(tag_store_test, the_right_copy_of_a_tag_wins_and_deleting_it_shows_the_next)
{
    make_tag("mons"_tag, "dwar"_tag, "dwarf", "installed");
    ASSERT_TRUE(build_install_files());
    make_tag("mons"_tag, "dwar"_tag, "dwarf", "plug-in");
    ASSERT_TRUE(build_plugin("new dwarfs", "", false, 0));
    make_tag("mons"_tag, "dwar"_tag, "dwarf", "local");

    scan_plugin_folder();
    ASSERT_TRUE(open_tag_files(false, std::vector<int16_t>{0}));
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "dwar"_tag)), "local");
    EXPECT_EQ(count_tags_of_group("mons"_tag), 1);
    EXPECT_TRUE(delete_local_tag(find_tag("mons"_tag, "dwar"_tag)));
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "dwar"_tag)), "plug-in");
    ASSERT_TRUE(open_tag_files());
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "dwar"_tag)), "installed");
}

TEST_F(tag_store_test, the_cache_holds_the_discs_tags_in_their_order_and_hides_no_plugin)
{
    for (const char *name : {"zulu", "alfa", "kilo"})
        make_tag("mons"_tag, string_to_tag(name), name, name);
    ASSERT_TRUE(build_install_files());
    for (tag_identifier identifier : search_tags({}))
        delete_local_tag(identifier);
    const tag_identifier changed = make_tag("mons"_tag, "kilo"_tag, "kilo", "plug-in");
    ASSERT_TRUE(build_plugin("new", "", false, 0));
    delete_local_tag(changed);

    const temporary_folder disc;
    std::filesystem::rename(folder.path + "/tags", disc.path + "/tags");
    initialize_tag_files();
    open_tag_files();
    EXPECT_EQ(count_tags_of_group("mons"_tag), 0);
    platform::set_disc_folder(disc.path.c_str());
    const uint32_t without_disc = get_tag_checksum();
    compute_tag_checksum(); // the disc has come
    EXPECT_NE(get_tag_checksum(), without_disc);

    std::vector<tag_codes> needed;
    for (tag code : {"kilo"_tag, "none"_tag, "alfa"_tag, "zulu"_tag, "alfa"_tag})
        needed.push_back({"mons"_tag, code});
    EXPECT_TRUE(write_tag_cache_file(needed, nullptr));
    std::string cache;
    platform::read_whole_file("tags\\cache", cache);
    EXPECT_TRUE(cache.ends_with("vsk2zulualfakilo"));

    open_tag_files(false, std::vector<int16_t>{0});
    EXPECT_TRUE(read_tag_cache_file());
    EXPECT_EQ(get_tag_file_type(find_tag("mons"_tag, "alfa"_tag)), cache_file);
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "kilo"_tag)), "plug-in");
    platform::set_disc_folder("");
}
