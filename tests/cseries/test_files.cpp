#include "cseries/files.h"

#include "platform/files.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

using namespace vask;

TEST(files, paths_are_taken_apart)
{
    const char *parts[] = {"", "local\\a.b", "old.Plains", "local\\a.b\\old.Plains", "map", nullptr, "old.Plains.map",
        "local\\a.b\\old.Plains.map"};
    for (uint16_t mode = 0; mode < 8; ++mode)
        EXPECT_TRUE(!parts[mode] || format_file_path(parts[7], mode) == parts[mode]) << mode;
    EXPECT_EQ(format_file_path("a.b\\Plains", path_base_name | path_extension), "Plains");
}

TEST(files, a_scan_enters_folders_when_asked)
{
    temporary_folder folder;
    platform::set_game_folder(folder.path.c_str());
    create_directory("b");
    for (const char *name : {"a", "b\\c", "d"})
        create_file(name, 0);
    EXPECT_EQ(scan_directory("", false), (std::vector<std::string>{"a", "d"}));
    EXPECT_EQ(scan_directory("", true), (std::vector<std::string>{"a", "b\\c", "d"}));
}
