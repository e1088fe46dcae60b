// A data file made by hand is what the program writes; a damaged one is refused.

#include "tag_files/data_file_builds.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"
#include "tests/support/tag_store.h"

#include <zlib.h>

using namespace vask;

namespace {

std::string big_endian(uint32_t value, int size)
{
    std::string bytes;
    while (size-- > 0)
        bytes += static_cast<char>(value >> size * 8);
    return bytes;
}

std::string text(std::string content, size_t size)
{
    content.resize(size);
    return content;
}

uint32_t checksum(const std::string &data)
{
    return ~static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef *>(data.data()), static_cast<uInt>(data.size())));
}

const std::string mesh_data = std::string(140, 'm') + "plai";
const std::string monster_data = "archer";

std::string stored_tag(
    uint32_t identifier, const char *name, const char *codes, uint32_t offset, size_t size, uint32_t user_data)
{
    return big_endian(identifier, 2) + std::string("\0\1", 2) + text(name, 32) + codes + big_endian(offset, 4) +
        big_endian(static_cast<uint32_t>(size), 4) + big_endian(user_data, 4) + big_endian(1, 2) + std::string("\0\xFF", 2) +
        "vsk2";
}

// A plug-in with one map and one monster.
std::string make_data_file()
{
    constexpr uint32_t data_start = 128 + 112 + 2 * 64;
    const std::string data = mesh_data + monster_data;
    const std::string entry_points =
        "plai" + std::string(8, 0) + big_endian(7, 4) + text("Plains", 32) + text("The Wide Plains", 64);
    const std::string tags = stored_tag(0x8001, "Plains", "meshplai", data_start, mesh_data.size(), 7) +
        stored_tag(0x8002, "archer", "monsarch", data_start + static_cast<uint32_t>(mesh_data.size()), monster_data.size(), 0);
    const std::string start = big_endian(1, 2) + big_endian(0, 2) + text("maps", 32) + text("example.org/maps", 64) +
        big_endian(1, 2) + big_endian(2, 2) + big_endian(checksum(data), 4) + big_endian(1, 4) +
        big_endian(static_cast<uint32_t>(data_start + data.size()), 4);
    const std::string end = std::string(4, 0) + "dng2";
    return start + big_endian(checksum(start + std::string(4, 0) + end), 4) + end + entry_points + tags + data;
}

void write_file(const char *name, const std::string &content)
{
    ASSERT_EQ(platform::write_whole_file(name, content.data(), content.size()), platform::file_ok);
}

struct data_files : tag_store_test {
    std::string original = make_data_file();

    // Whether a plug-in with this content is taken, and its tags with it.
    bool accepts(const std::string &content)
    {
        write_file("plugins\\maps", content);
        clear_pending_error();
        scan_plugin_folder();
        const bool is_listed = get_plugin_list().size() == 1;
        EXPECT_EQ(get_pending_error(), is_listed ? error_none : error_data_corrupted);
        open_tag_files(false, std::vector<int16_t>{0});
        EXPECT_EQ(search_tags({}).size(), is_listed ? 2u : 0u);
        for (tag_identifier identifier : search_tags({}))
            EXPECT_NE(read_tag(identifier), "unreadable");
        return is_listed;
    }
};

} // namespace

TEST_F(data_files, are_written_as_the_format_says_and_read_back)
{
    make_tag("stli"_tag, "plai"_tag, "plains texts", "The Wide Plains\rand more");
    tag_identifier mesh = make_tag("mesh"_tag, "plai"_tag, "Plains", mesh_data);
    set_tag_user_data(mesh, 7);
    const tag_identifier monster = make_tag("mons"_tag, "arch"_tag, "archer", monster_data);
    const tag_identifier preferences = make_tag("pref"_tag, "soun"_tag, "sound", "never packed");
    ASSERT_TRUE(write_tag_file("plugins\\maps", "example.org/maps", plugin_file, 0, std::vector{mesh, preferences, monster}));

    std::string written;
    ASSERT_TRUE(platform::read_whole_file("plugins\\maps", written));
    EXPECT_EQ(written, original);

    delete_local_tag(mesh);
    delete_local_tag(monster);
    scan_plugin_folder();
    ASSERT_TRUE(open_tag_files(false, std::vector<int16_t>{0}));
    EXPECT_EQ(read_tag(find_tag("mesh"_tag, "plai"_tag)), mesh_data);
    EXPECT_EQ(read_tag(find_tag("mons"_tag, "arch"_tag)), monster_data);
    EXPECT_EQ(get_tag_user_data(find_tag("mesh"_tag, "plai"_tag)), 7u);
}

TEST_F(data_files, hold_local_tags_as_another_program_left_them)
{
    const tag_identifier story = make_tag("text"_tag, "stor"_tag, "story", "short");
    write_file("local\\text\\story", std::string(sizeof(tag_header), '?') + "short no more"); // an older header, perhaps
    ASSERT_TRUE(write_tag_file("plugins\\maps", "", plugin_file, 0, {&story, 1}));
    write_file("local\\text\\story", "");
    EXPECT_FALSE(write_tag_file("plugins\\maps", "", plugin_file, 0, {&story, 1})) << "it is no tag now";
    delete_local_tag(story);
    scan_plugin_folder();
    ASSERT_TRUE(open_tag_files(false, std::vector<int16_t>{0}));
    EXPECT_EQ(read_tag(find_tag("text"_tag, "stor"_tag)), "short no more");
}

TEST_F(data_files, damaged_ones_are_refused)
{
    struct {
        const char *what;
        size_t offset;
        std::string bytes;
        bool is_accepted = false;
    } const cases[] = {
        {"nothing", 0, "", true},
        {"header checksum", 116, "????", true},
        {"the name it had", 4, "another", true},
        {"signature", 124, "dng1"},
        {"file size", 112, big_endian(static_cast<uint32_t>(original.size()) + 1, 4)},
        {"negative tag count", 102, big_endian(0xFFFF, 2)},
        {"too many tags", 102, big_endian(9999, 2)},
        {"negative entry point count", 100, big_endian(0xFFFF, 2)},
        {"too many entry points", 100, big_endian(1000, 2)},
        {"one entry point less", 100, big_endian(0, 2)},
        {"a tag's signature", 240 + 60, "vsk1"},
        {"a tag's name", 240 + 4, "Pl*ins"},
        {"a tag's negative size", 240 + 48, big_endian(0xFFFFFFFF, 4)},
        {"a tag behind the end", 304 + 48, big_endian(static_cast<uint32_t>(monster_data.size()) + 1, 4)},
        {"offset and size beyond 32 bits", 304 + 44, big_endian(0x7FFFFFFF, 4)},
        {"a tag in the headers", 304 + 44, big_endian(300, 4)},
        {"a name without end", 304 + 4, std::string(32, 'x'), true},
        {"a stored slot", 304 + 58, std::string("\x7F\x7F", 2), true},
        {"an url without end", 36, std::string(64, 'x'), true},
    };
    for (const auto &it : cases) {
        std::string damaged = original;
        damaged.replace(it.offset, it.bytes.size(), it.bytes);
        EXPECT_EQ(accepts(damaged), it.is_accepted) << it.what;
    }
    for (size_t length = 0; length < original.size(); ++length)
        EXPECT_FALSE(accepts(original.substr(0, length))) << length;
    EXPECT_FALSE(accepts(original + 'x'));

    std::string shared = original + std::string(1000, 'x');
    shared.replace(112, 4, big_endian(static_cast<uint32_t>(shared.size()), 4));
    shared.replace(304 + 48, 4, big_endian(1000, 4));
    EXPECT_TRUE(accepts(shared));
    shared.replace(240 + 48, 4, big_endian(1000, 4));
    EXPECT_FALSE(accepts(shared)) << "tags that are larger together than their file";
}

TEST_F(data_files, a_tag_ends_where_the_next_begins)
{
    ASSERT_TRUE(accepts(original));
    char buffer[8];
    const tag_identifier mesh = find_tag("mesh"_tag, "plai"_tag);
    EXPECT_TRUE(tag_file_read(mesh, 140, 4, buffer));
    EXPECT_FALSE(tag_file_read(mesh, 140, 5, buffer));
    EXPECT_FALSE(tag_file_read(mesh, 0xFFFFFFFF, 2, buffer));
    EXPECT_FALSE(tag_file_read(find_tag("mons"_tag, "arch"_tag), 0, 7, buffer));
}

TEST_F(data_files, that_no_reader_would_take_are_not_written)
{
    write_file("plugins\\maps", original);
    tag_identifier sound = make_tag("soun"_tag, "larg"_tag, "large", std::string(maximum_tag_size + 1, 's'));
    EXPECT_FALSE(build_plugin("maps", "", false, 0));
    sound = make_tag("soun"_tag, "larg"_tag, "large", "small");
    EXPECT_FALSE(write_tag_file("plugins\\maps", "", plugin_file, 0, std::vector<tag_identifier>(10000, sound)));
    delete_local_tag(sound);
    EXPECT_TRUE(accepts(original)); // the old file is still whole
    EXPECT_EQ(platform::list_folder("tags").size(), 0u);
}

TEST_F(data_files, all_installed_ones_are_built_and_hold_maps_on_offer)
{
    make_tag("mesh"_tag, "plai"_tag, "Plains", mesh_data);
    make_tag("mesh"_tag, "hill"_tag, "Hills", mesh_data);
    make_tag(".256"_tag, "arch"_tag, "archer", "pictures");
    ASSERT_TRUE(build_install_files());
    EXPECT_EQ(platform::list_folder("tags").size(), 5u);
    for (tag_identifier identifier : search_tags({}))
        delete_local_tag(identifier);
    ASSERT_TRUE(open_tag_files());
    EXPECT_EQ(get_tag_destination(find_tag(".256"_tag, "arch"_tag)), large_install);
    EXPECT_EQ(get_entry_point_list().size(), 2u);
}
