#include "platform/file_chooser.h"

#include "tests/support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace platform;

// A program of the desktop's that always answers with its own title.
TEST(file_chooser, the_answer_of_the_desktop_is_the_path)
{
    temporary_folder folder;
    const std::string program = folder.path + "/zenity";
    std::ofstream(program) << "#!/bin/sh\n[ \"$2\" = '--title=$(no) shell' ] && echo '/a b/c.txt'\n";
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    const std::string path_before = getenv("PATH");
    setenv("PATH", folder.path.c_str(), 1);
    EXPECT_EQ(choose_file({.title = "$(no) shell"}), "/a b/c.txt");
    EXPECT_EQ(choose_file({.title = "cancelled"}), "");
    std::filesystem::remove(program);
    EXPECT_EQ(choose_file({.title = "no such program"}), "");
    setenv("PATH", path_before.c_str(), 1);
}
