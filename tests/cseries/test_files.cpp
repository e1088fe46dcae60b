#include "cseries/files.h"

#include "cseries/checksums.h"
#include "cseries/file_kinds.h"
#include "cseries/system_services.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "tests/support/temporary_folder.h"

#include <ctime>
#include <fstream>
#include <gtest/gtest.h>
#include <numeric>

using namespace vask;

namespace {

struct files : testing::Test {
    temporary_folder folder, desktop;
    const std::string search_path = getenv("PATH");

    files() { platform::set_game_folder(folder.path.c_str()); }
    ~files() override { setenv("PATH", search_path.c_str(), 1); }

    void give_desktop_a_program(const std::string &name, const std::string &script)
    {
        std::ofstream(desktop.path + '/' + name) << "#!/bin/sh\n" << script << '\n';
        std::filesystem::permissions(desktop.path + '/' + name, std::filesystem::perms::owner_all);
        setenv("PATH", desktop.path.c_str(), 1);
    }
};

} // namespace

TEST_F(files, paths_are_taken_apart)
{
    const char *parts[] = {"", "local\\a.b", "old.Plains", "local\\a.b\\old.Plains", "map", nullptr, "old.Plains.map",
        "local\\a.b\\old.Plains.map"};
    for (uint16_t mode = 0; mode < 8; ++mode)
        EXPECT_TRUE(!parts[mode] || format_file_specification_path(parts[7], mode) == parts[mode]) << mode;
    EXPECT_EQ(format_file_specification_path("a.b\\Plains", path_base_name | path_extension), "Plains");
}

TEST_F(files, a_scan_enters_folders_when_asked)
{
    create_directory("b");
    for (const char *name : {"a", "b\\c", "d"})
        create_file(name, 0);
    EXPECT_EQ(scan_directory("", false), (std::vector<std::string>{"a", "d"}));
    EXPECT_EQ(scan_directory("", true), (std::vector<std::string>{"a", "b\\c", "d"}));
}

TEST_F(files, numbers_positions_and_checksums)
{
    file_reference file, second;
    EXPECT_EQ(open_file_for_reading("missing", &file), 2);
    EXPECT_EQ(file, NONE);

    ASSERT_EQ(create_file("Data.bin", "data"_tag), 0);
    ASSERT_EQ(open_file_read_write("data.BIN", &file), 0);
    EXPECT_EQ(calculate_crc_for_opened_file(file), 0u);
    std::vector<uint8_t> bytes(1000);
    std::iota(bytes.begin(), bytes.end(), uint8_t{1});
    ASSERT_EQ(write_file(file, 1000, bytes.data()), 0);
    ASSERT_EQ(set_file_position(file, 990), 0);
    uint8_t small[64] = {};
    EXPECT_EQ(calculate_file_crc(small, sizeof(small), file), calculate_data_crc(bytes.data(), 1000));
    EXPECT_EQ(get_file_position(file), 990u);
    EXPECT_EQ(read_file(file, 64, small), 0) << "fewer bytes at the end are no error";
    EXPECT_EQ(small[9], bytes[999]);
    EXPECT_EQ(get_file_position(file), 1000u);

    ASSERT_EQ(open_file_for_reading("data.bin", &second), 0);
    EXPECT_NE(second, file);
    EXPECT_EQ(close_file(file), 0);
    EXPECT_NE(close_file(file), 0);
    EXPECT_NE(read_file(file, 1, small), 0);
    const file_reference freed = file;
    ASSERT_EQ(open_file_for_reading("data.bin", &file), 0);
    EXPECT_EQ(file, freed);
    close_file(file);
    close_file(second);

    EXPECT_TRUE(rename_file("data.bin", "other.bin"));
    EXPECT_FALSE(file_exists("data.bin"));
    EXPECT_EQ(delete_file("other.bin"), 0);
}

TEST_F(files, paths_of_the_data_files)
{
    char path[maximum_path_length], name[maximum_path_length];
    EXPECT_EQ(convert_colon_path("C:tags:local", path), 2);
    EXPECT_STREQ(path, "C:tags\\local");
    EXPECT_EQ(build_path("c:\\game", ":tags:cache", path), 2);
    EXPECT_STREQ(path, "C:\\GAME\\TAGS\\CACHE");
    get_file_name_from_path(path, name);
    EXPECT_STREQ(name, "CACHE");
    set_file_name_in_path(path, "other");
    EXPECT_STREQ(path, "C:\\GAME\\TAGS\\other");
}

TEST_F(files, are_changed_in_place_and_copied)
{
    file_reference file;
    create_file("one", 0);
    ASSERT_EQ(open_file_write_only("one", &file), 0);
    EXPECT_EQ(write_file_at_position(file, 1, 5, "abcde"), 0);
    EXPECT_EQ(set_file_length(file, 4), 0);
    char text[8] = {};
    EXPECT_NE(read_file_at_position(file, 2, 7, text), 0);
    close_file(file);

    ASSERT_EQ(copy_file("one", "two"), 0);
    ASSERT_EQ(open_file_for_reading("two", &file), 0);
    EXPECT_EQ(read_file_at_position(file, 2, 7, text), 0);
    EXPECT_STREQ(text, "bc");
    close_file(file);

    uint32_t made, free_bytes;
    EXPECT_EQ(get_file_creation_time("two", &made), 0);
    EXPECT_NEAR(made, static_cast<double>(std::time(nullptr)), 600);
    EXPECT_EQ(get_file_creation_time("three", &made), 2);
    EXPECT_TRUE(get_free_disk_space("", &free_bytes) && free_bytes > 0);
}

TEST_F(files, are_opened_by_the_desktop_in_their_own_folder)
{
    give_desktop_a_program("xdg-open", "echo \"$# $1\" > opened");
    create_directory("Manuals");
    create_file("Manuals\\$(read) me", 0);
    EXPECT_EQ(open_with_shell("manuals\\none"), 2);
    EXPECT_EQ(open_with_shell("/bin/sh"), 2);
    ASSERT_EQ(open_with_shell("manuals\\$(READ) me"), 0);
    std::string told;
    for (int wait = 0; wait < 6000 && !told.ends_with('\n'); ++wait) { // however busy the machine is
        platform::sleep_milliseconds(10);
        platform::read_whole_file("manuals\\opened", told);
    }
    EXPECT_EQ(told, "1 " + platform::get_game_folder() + "/Manuals/$(read) me\n");
}

TEST_F(files, are_chosen_only_in_the_game_folder)
{
    create_directory("texts");
    create_file("texts\\a.txt", 0);
    char path[maximum_path_length];
    give_desktop_a_program(
        "zenity", "[ \"$4\" = '--file-filter=Text Files (*.TXT) | *.TXT *.txt' ] && echo \"${3#*=}texts/a.txt\"");
    ASSERT_TRUE(choose_file_to_open(path, "TEXT"_tag));
    EXPECT_STREQ(path, "texts\\a.txt");

    give_desktop_a_program("zenity", "echo \"${3#*=}\"");
    for (const bool is_there : {true, false}) {
        bool exists;
        ASSERT_TRUE(choose_file_to_save(path, "Save", is_there ? "texts\\a.txt" : "new", &exists));
        EXPECT_EQ(exists, is_there);
    }

    static std::string hooks;
    set_alert_hooks([] { hooks += "before "; }, [] { hooks += "after"; });
    give_desktop_a_program("zenity", "echo /etc/passwd");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(choose_file_to_open(path, 0));
    EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("The file must be in the game folder"));
    EXPECT_EQ(std::exchange(hooks, ""), "before after");
    set_alert_hooks(nullptr, nullptr);
}

TEST_F(files, tags_are_sought_in_the_installed_game_too_and_preferences_are_not)
{
    for (const char *name : {"/tags/small install", "/preferences/game"}) {
        std::filesystem::create_directories(std::filesystem::path(desktop.path + name).parent_path());
        std::ofstream(desktop.path + name) << "data";
    }
    char path[maximum_path_length];
    EXPECT_EQ(find_file_location(path, 0), 2);
    setenv("VASK_INSTALLED_PROGRAM", (desktop.path + "/vask2").c_str(), 1);
    EXPECT_EQ(find_file_location(path, 1), 2);
    EXPECT_EQ(find_file_location(path, 2), 2);
    EXPECT_EQ(find_file_location(path, 0), 0);
    EXPECT_EQ(path, desktop.path + "/tags/small install");

    create_directory("tags");
    create_file("tags\\small install", 0);
    EXPECT_EQ(find_file_location(path, 0), 0);
    EXPECT_STREQ(path, "TAGS\\SMALL INSTALL");
    unsetenv("VASK_INSTALLED_PROGRAM");
}
