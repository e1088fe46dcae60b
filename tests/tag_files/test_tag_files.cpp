#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tests/support/tag_store.h"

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
