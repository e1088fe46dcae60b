#include "platform/settings.h"

#include "platform/system.h"
#include "tests/support/temporary_folder.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace platform;

TEST(settings, the_environment_goes_before_the_users_file)
{
    temporary_folder folder;
    setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);
    EXPECT_EQ(get_setting("install_folder"), "");
    EXPECT_TRUE(set_setting("install_folder", "/games/a=b c"));
    EXPECT_TRUE(set_setting("other", "1"));
    EXPECT_TRUE(set_setting("other", ""));
    EXPECT_EQ(get_setting("install_folder"), "/games/a=b c");
    EXPECT_EQ(get_setting("other"), "");
    setenv("VASK_INSTALL_FOLDER", "/elsewhere", 1);
    EXPECT_EQ(get_setting("install_folder"), "/elsewhere");
    unsetenv("VASK_INSTALL_FOLDER");

    const std::filesystem::path file = folder.path + "/vask2/settings"; // some keep theirs elsewhere, and link it
    std::filesystem::rename(file, folder.path + "/kept");
    std::filesystem::create_symlink("../kept", file);
    EXPECT_TRUE(set_setting("install_folder", "/new"));
    EXPECT_TRUE(std::filesystem::is_symlink(file));
    EXPECT_EQ(get_setting("install_folder"), "/new");

    std::filesystem::remove(folder.path + "/kept");
    ASSERT_EQ(mknod((folder.path + "/kept").c_str(), S_IFSOCK | 0600, 0), 0); // stands for /dev/null
    EXPECT_FALSE(set_setting("install_folder", "/newer"));
    EXPECT_TRUE(std::filesystem::is_socket(folder.path + "/kept"));
}

TEST(system, only_web_addresses_are_opened)
{
    for (const char *address : {"", "file:///etc/passwd", "-x", "/bin/sh", "javascript:alert(1)"})
        EXPECT_FALSE(open_web_address(address)) << address;
}
