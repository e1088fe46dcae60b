#include "platform/files.h"

#include "cseries/unicode.h"
#include "tests/support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace platform;

namespace {

class files : public testing::Test {
protected:
    temporary_folder folder;

    files() { set_game_folder(folder.path.c_str()); }
    ~files() override
    {
        set_double_byte_test(nullptr);
        set_name_conversion({});
    }

    void write(const std::string &path, const std::string &text)
    {
        std::filesystem::create_directories(std::filesystem::path(folder.path + '/' + path).parent_path());
        std::ofstream(folder.path + '/' + path) << text;
    }
    static std::string read(const char *name)
    {
        std::string content;
        return read_whole_file(name, content) ? content : "(none)";
    }
};

TEST_F(files, names_are_found_whatever_their_letter_case)
{
    write("Local/Meshes/Plains", "upper");
    write("Local/Meshes/plains", "lower");
    write("Local/Meshes/\xD2quoted\xD3", "bytes");
    EXPECT_EQ(read("local\\meshes\\plains"), "lower");
    EXPECT_EQ(read("LOCAL\\Meshes\\Plains"), "upper");
    EXPECT_EQ(read("local\\MESHES\\PLAINS"), "upper") << "the first in byte order";
    EXPECT_EQ(read("local\\meshes\\\xD2QUOTED\xD3"), "bytes");
    EXPECT_EQ(read("local\\meshes\\\xF2quoted\xD3"), "(none)");
}

TEST_F(files, no_name_leads_out_of_the_folder)
{
    write("game/tags/one", "in");
    write("outside", "out");
    ASSERT_TRUE(set_game_folder((folder.path + "/game").c_str()));
    for (const char *name : {"", "\\", "\\tags\\one", "tags\\", "tags\\\\one", "..\\outside", "tags\\..\\..\\outside", ".",
             "tags\\.\\one", "../outside", "tags/one", "/etc/passwd"}) {
        file_handle file;
        EXPECT_EQ(open_file(name, read_access, file), file_name_invalid) << name;
        EXPECT_EQ(file, no_file) << name;
        EXPECT_EQ(create_or_empty_file(name), file_name_invalid) << name;
        EXPECT_EQ(delete_file(name), file_name_invalid) << name;
        EXPECT_EQ(rename_file("tags\\one", name), file_name_invalid) << name;
        EXPECT_EQ(get_system_path(name), "") << name;
    }
    EXPECT_EQ(read("tags\\one"), "in");
}

TEST_F(files, a_backslash_that_is_half_a_character_separates_nothing)
{
    write("\x83\\one", "one file");
    EXPECT_EQ(read("\x83\\one"), "(none)");
    set_double_byte_test([](uint8_t first, uint8_t) { return first == 0x83; });
    EXPECT_EQ(read("\x83\\ONE"), "one file");
}

TEST_F(files, names_are_utf_8_for_other_programs_and_older_ones_are_found)
{
    set_name_conversion({vask::get_shown_text, vask::read_shown_text});
    ASSERT_EQ(create_folder("B\x9Fhne"), file_ok);
    ASSERT_EQ(write_whole_file("b\x9Fhne\\T\x9Fr", "new", 3), file_ok);
    EXPECT_TRUE(std::filesystem::exists(folder.path + "/Bühne/Tür"));
    EXPECT_EQ(get_system_path("B\x9FHNE\\t\x9Fr"), folder.path + "/Bühne/Tür");
    EXPECT_EQ(get_name_of_path(folder.path + "/Bühne/Tür"), "B\x9Fhne\\T\x9Fr");

    write("Bühne/T\x9Fr", "hidden by the other");
    write("Bühne/B\x9Fr", "as older versions wrote it");
    write("Bühne/b\x9Fr", "its neighbour");
    write("Bühne/лук", "of letters that the game lacks");
    write("Bühne/\xC0\xAF", "no UTF-8");
    std::string names;
    for (const folder_entry &entry : list_folder("B\x9Fhne")) {
        names += entry.name + ' ';
        EXPECT_NE(read(("B\x9Fhne\\" + entry.name).c_str()), "(none)") << entry.name;
    }
    EXPECT_EQ(names, "B\x9Fr b\x9Fr T\x9Fr \xC0\xAF лук ");
    EXPECT_EQ(read("b\x9Fhne\\b\x9Fr"), "its neighbour");
    EXPECT_EQ(read("b\x9Fhne\\T\x9Fr"), "new");
    EXPECT_EQ(rename_file("b\x9Fhne\\B\x9Fr", "b\x9Fhne\\B\x9Fr"), file_ok);
    EXPECT_TRUE(std::filesystem::exists(folder.path + "/Bühne/Bür"));
}

TEST_F(files, a_link_stays_a_link_and_its_file_is_written)
{
    write("kept/tag", "old");
    write("game/new", "newest");
    std::filesystem::create_symlink("../kept/tag", folder.path + "/game/link");
    ASSERT_TRUE(set_game_folder((folder.path + "/game").c_str()));
    EXPECT_EQ(write_whole_file("LINK", "new", 3), file_ok);
    EXPECT_EQ(std::ifstream(folder.path + "/kept/tag").get(), 'n');
    EXPECT_EQ(replace_file("new", "link"), file_ok);
    EXPECT_EQ(read("link"), "newest");
    EXPECT_TRUE(std::filesystem::is_symlink(folder.path + "/game/link"));
    EXPECT_EQ(list_folder("").size(), 1u);

    ASSERT_EQ(mkfifo((folder.path + "/device").c_str(), 0600), 0); // stands for /dev/null
    std::filesystem::create_symlink("../device", folder.path + "/game/nowhere");
    EXPECT_EQ(write_whole_file("nowhere", "new", 3), file_access_denied);
    EXPECT_TRUE(std::filesystem::is_fifo(folder.path + "/device"));
}

TEST_F(files, a_folder_may_lie_on_another_disk)
{
    const char *memory = "/dev/shm";
    if (!std::filesystem::exists(memory))
        GTEST_SKIP() << "there is no other disk";
    const temporary_folder other_disk(memory);
    std::filesystem::create_directory_symlink(other_disk.path, folder.path + "/plugins");
    write("new", "newest");
    EXPECT_EQ(replace_file("new", "plugins\\map"), file_ok);
    EXPECT_EQ(read("plugins\\map"), "newest");
    EXPECT_EQ(rename_file("plugins\\map", "new"), file_ok);
    EXPECT_EQ(read("new"), "newest");
    EXPECT_TRUE(list_folder("plugins").empty());
}

TEST_F(files, operations_tell_what_went_wrong)
{
    write("tags/One", "1");
    file_handle file;
    EXPECT_EQ(open_file("tags\\two", read_access, file), file_missing);
    EXPECT_EQ(open_file("none\\two", read_access, file), file_missing);
    EXPECT_EQ(open_file("tags", read_access, file), file_access_denied);
    EXPECT_EQ(create_new_file("tags\\ONE"), file_already_exists);
    EXPECT_EQ(create_folder("TAGS"), file_already_exists);
    EXPECT_EQ(create_new_file("none\\one"), file_missing);
    EXPECT_EQ(mkfifo((folder.path + "/pipe").c_str(), 0600), 0);
    EXPECT_NE(open_file("pipe", read_access, file), file_ok) << "and does not wait for a writer";
}

TEST_F(files, positioned_reads_end_with_the_file)
{
    write("data", "0123456789");
    ASSERT_EQ(chmod((folder.path + "/data").c_str(), 0444), 0);
    file_handle file;
    ASSERT_EQ(open_file("data", read_write_access, file), file_ok) << "a read-only mark does not stop a writer";
    char buffer[100];
    uint32_t count;
    EXPECT_EQ(read_at(file, 7, 100, buffer, &count), file_ok);
    EXPECT_EQ(std::string(buffer, count), "789");
    EXPECT_EQ(write_at(file, 12, 2, "xy"), file_ok);
    EXPECT_EQ(get_file_length(file), 14);
    EXPECT_EQ(set_file_length(file, 3), file_ok);
    close_file(file);
    EXPECT_EQ(read("data"), "012");
}

TEST_F(files, renaming_never_overwrites_and_replacing_does)
{
    write("one", "1");
    write("Two", "2");
    EXPECT_EQ(rename_file("one", "two"), file_already_exists);
    EXPECT_EQ(rename_file("two", "TWO"), file_ok) << "only the letter case changes";
    EXPECT_EQ(copy_file("one", "copy"), file_ok);
    EXPECT_EQ(replace_file("one", "two"), file_ok);
    EXPECT_EQ(write_whole_file("COPY", "new", 3), file_ok);
    std::string names;
    for (const folder_entry &entry : list_folder(""))
        names += entry.name + '=' + read(entry.name.c_str()) + ' ';
    EXPECT_EQ(names, "copy=new TWO=1 ");
}

TEST_F(files, listings_have_one_order_on_every_machine)
{
    for (const char *name : {"b", "B", "a", "Zebra", "_", "\xE4", "yak", "c\\d"})
        write(name, "");
    create_folder("Middle");
    std::string names;
    for (const folder_entry &entry : list_folder(""))
        names += entry.name + (entry.is_folder ? "/ " : " ");
    EXPECT_EQ(names, "_ a B b Middle/ yak Zebra \xE4 ") << "a name that can't be written is left out";
    EXPECT_TRUE(list_folder("none").empty());
}

} // namespace
