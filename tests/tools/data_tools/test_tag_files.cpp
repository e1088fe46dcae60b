// Zirnel's catalogue and Pelhune's headers.

#include "tag_files/tag_groups.h"
#include "tests/support/starter_data.h"
#include "tests/support/system_files.h"
#include "tests/support/tag_store.h"
#include "tools/pelhune/header_text.h"
#include "tools/zirnel/catalogue.h"

#include <map>

using namespace vask;

namespace {

struct data_file_catalogue : tag_store_test {
    zirnel::CZirnelDoc document;

    static std::map<std::pair<tag, tag>, std::string> describe_store()
    {
        open_tag_files();
        std::map<std::pair<tag, tag>, std::string> tags;
        for (const tag_identifier it : search_tags({}))
            tags[{get_tag_group(it), get_tag_subgroup(it)}] = get_tag_name(it) + std::to_string(get_tag_version(it)) + " " +
                std::to_string(get_tag_user_data(it)) + " " + std::to_string(std::hash<std::string>()(read_tag(it)));
        return tags;
    }
};

TEST_F(data_file_catalogue, every_tag_of_the_starter_game_loads_as_a_local_one_with_the_same_bytes)
{
    copy_starter_game(folder.path);
    initialize_tag_files();
    const auto installed = describe_store();
    ASSERT_GT(installed.size(), 100u);
    close_tag_files();
    std::filesystem::rename(folder.path + "/tags", folder.path + "/elsewhere");
    for (const auto &file : std::filesystem::directory_iterator(folder.path + "/elsewhere")) {
        ASSERT_EQ(open_tag_archive(document, file.path()), "");
        for (const zirnel::CTagGroup &group : document.groups)
            for (const tag_header &entry : group.entries) {
                platform::create_folder(get_group_folder_specification(group.group).c_str());
                const std::string name = get_group_folder_specification(group.group) + "\\" + entry.name;
                ASSERT_EQ(extract_tag_to_file(document, entry, platform::get_system_path(name.c_str())), "");
            }
    }
    EXPECT_EQ(describe_store(), installed);
}

TEST_F(data_file_catalogue, takes_counts_as_unsigned_and_believes_no_offset)
{
    const std::string path = folder.path + "/large", extracted = folder.path + "/extracted";
    std::string file(128 + 112 + 0x9000 * 64, 'a');
    file.replace(100, 4, "\x00\x01\x90\x00", 4).replace(124, 4, "dng2").replace(240 + 64 + 36, 4, "bbbb");
    put_content(path, file);
    ASSERT_EQ(open_tag_archive(document, path), "");
    ASSERT_EQ(document.groups.size(), 2u);
    EXPECT_EQ(document.groups[0].entries.size(), 0x9000u - 1);

    tag_header entry = document.groups[1].entries[0];
    for (const auto &[offset, size] : {std::pair(0x61616161, 0), {0, 0x61616161}, {-1, 1}, {1, -1}}) {
        entry.data_offset = offset, entry.data_size = size;
        EXPECT_NE(extract_tag_to_file(document, entry, extracted), "");
    }
    EXPECT_FALSE(std::filesystem::exists(extracted));
    entry.data_size = 0;
    EXPECT_NE(extract_tag_to_file(document, entry, folder.path + "/./large"), "");
    EXPECT_EQ(extract_tag_to_file(document, entry, extracted), "");
    EXPECT_EQ(get_content(extracted),
        std::string(4, 0) + std::string(32, 'a') +
            std::string("bbbbaaaa\0\0\0\x40\0\0\0\0aaaaaaa\xFF"
                        "aaaa",
                28));
    EXPECT_EQ(get_content(path), file);

    for (const std::string &damaged : {file.substr(0, file.size() - 1), file.substr(0, 100), std::string(200, 0)}) {
        put_content(path, damaged);
        EXPECT_EQ(open_tag_archive(document, path), "Invalid file format!");
    }
}

TEST(header_text, joins_either_layout_from_either)
{
    using namespace pelhune;
    const std::string name = "ab-c" + std::string(28, 0), new_name = "Z 9" + std::string(29, 0), zero(1, 0);
    const std::string older = name + "GRUP##p#VVvvWWXFoffssizeuservask",
                      current = "IIFT" + name + "GRUP##p#offssizeuservvDXvsk2";
    const struct {
        std::string opened;
        HeaderLayout target;
        std::string expected;
    } cases[] = {
        {older, older_layout, new_name + "GRUPnew_VVvvWWXFoffssizeuservask"},
        {older, current_layout, std::string(4, 0) + new_name + "GRUPnew_offssizeuservv\x01\xFFvsk2"},
        {current, current_layout, "IIFT" + new_name + "GRUPnew_offssizeuservvDXvsk2"},
        {current, older_layout, new_name + "GRUPnew_" + zero + zero + "vv" + zero + "\x89" + zero + "Foffssizeuservask"},
    };
    for (const auto &it : cases) {
        const header_text header = split_header(it.opened);
        EXPECT_EQ(get_name(header) + "/" + get_tag_id(header), "abc/p");
        EXPECT_EQ(join_header(header, "Z. 9", "new_", it.target), it.expected);
    }
    EXPECT_EQ(split_header(std::string(60, 'a') + "VSK2").layout, no_layout);
}

} // namespace
