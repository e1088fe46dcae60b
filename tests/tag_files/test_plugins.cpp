#include "cseries/text.h"
#include "platform/clock.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/entry_points.h"
#include "tag_files/plugins.h"
#include "tests/support/tag_store.h"

using namespace vask;

namespace {

struct plugins : tag_store_test {
    // A plug-in with one monster that bears its name.
    static void make_plugin(const std::string &name, bool is_ordered = false, int16_t load_order = 0, const char *url = "")
    {
        const tag_identifier monster = make_tag("mons"_tag, "dwar"_tag, name.c_str(), name);
        ASSERT_TRUE(build_plugin(name.c_str(), url, is_ordered, load_order));
        ASSERT_TRUE(delete_local_tag(monster));
    }

    static void reopen()
    {
        scan_plugin_folder();
        EXPECT_TRUE(open_tag_files());
    }

    static std::string get_dwarf() { return get_tag_name(find_tag("mons"_tag, "dwar"_tag)); }
};

} // namespace

TEST_F(plugins, ordered_ones_are_opened_up_to_the_first_gap)
{
    make_plugin("a three", true, 3);
    make_plugin("b two", true, 2);
    make_plugin("c two", true, 2);
    make_plugin("d five", true, 5);
    reopen();
    EXPECT_EQ(get_highest_plugin_order(), 3);
    EXPECT_EQ(get_dwarf(), "a three");
    EXPECT_TRUE(open_tag_files(false, {}, 2));
    EXPECT_EQ(get_dwarf(), "c two");
    EXPECT_FALSE(open_tag_files(false, {}, 5));
    EXPECT_TRUE(open_tag_files(false, {}, 1));
    EXPECT_EQ(get_dwarf(), "<unknown>");
}

TEST_F(plugins, one_at_a_time_can_be_added_to_the_open_store)
{
    make_plugin("a");
    make_plugin("b");
    reopen();
    EXPECT_GE(load_plugin(0), 0);
    EXPECT_EQ(get_dwarf(), "a");
    EXPECT_GE(load_plugin(1), 0);
    EXPECT_EQ(get_dwarf(), "b");
    EXPECT_EQ(load_plugin(2), NONE);
    EXPECT_EQ(get_dwarf(), "<unknown>");

    // What a game has open anyway is left alone.
    open_tag_files(false, std::vector<int16_t>{0});
    load_plugin(0);
    unload_plugin();
    EXPECT_EQ(get_dwarf(), "a");
}

TEST_F(plugins, lists_name_the_same_files_on_another_machine)
{
    make_plugin("a", false, 0, "example.org/a");
    make_plugin("b", false, 0, "example.org/b");
    reopen();
    uint8_t encoded[encoded_plugin_list_size];
    const std::vector<int16_t> sent = {1, 0};
    const int32_t size = encode_plugin_list(sent, encoded);
    std::vector<int16_t> received;
    std::string missing;
    EXPECT_TRUE(decode_plugin_list(received, encoded, size, &missing));
    EXPECT_EQ(received, sent);
    EXPECT_EQ(missing, "");

    for (int32_t cut = 0; cut < size; ++cut)
        EXPECT_FALSE(decode_plugin_list(received, encoded, cut, &missing)) << cut;
    EXPECT_FALSE(decode_plugin_list(received, encoded, 513));

    encoded[2] ^= 1; // the checksum of "b"
    EXPECT_FALSE(decode_plugin_list(received, encoded, size, &missing));
    EXPECT_EQ(missing, "b - http://example.org/b\r");
    EXPECT_EQ(received, std::vector<int16_t>{0});

    EXPECT_EQ(encode_plugin_list({}, encoded), 2);
    EXPECT_TRUE(decode_plugin_list(received, encoded, 2));
    encoded[1] = 17;
    EXPECT_FALSE(decode_plugin_list(received, encoded, 512));
}

TEST_F(plugins, are_known_by_the_name_that_they_were_made_with)
{
    make_plugin("giants");
    reopen();
    uint8_t encoded[encoded_plugin_list_size], again[encoded_plugin_list_size];
    const int32_t size = encode_plugin_list(std::vector<int16_t>{0}, encoded);
    ASSERT_EQ(platform::rename_file("plugins\\giants", "plugins\\giants (1)"), platform::file_ok);
    reopen();
    std::vector<int16_t> received;
    EXPECT_TRUE(decode_plugin_list(received, encoded, size));
    EXPECT_EQ(encode_plugin_list(received, again), size);
    EXPECT_TRUE(std::equal(encoded, encoded + size, again));
}

TEST_F(plugins, are_found_by_the_name_that_older_films_know)
{
    make_plugin("K\x9Fste");
    platform::set_name_conversion({}); // as older versions read names
    scan_plugin_folder();
    uint8_t encoded[encoded_plugin_list_size];
    const int32_t size = encode_plugin_list(std::vector<int16_t>{0}, encoded);
    initialize_tag_files();
    plugin_info info;
    ASSERT_TRUE(get_plugin_info(0, info));
    EXPECT_STREQ(info.name, "K\x9Fste");
    std::vector<int16_t> received;
    EXPECT_TRUE(decode_plugin_list(received, encoded, size));
}

TEST_F(plugins, lists_leave_out_what_does_not_fit)
{
    const std::string url(63, 'u');
    std::vector<int16_t> all;
    for (int16_t i = 0; i < 16; ++i) {
        make_plugin("a plug-in with a long name " + std::to_string(i), false, 0, url.c_str());
        all.push_back(i);
    }
    reopen();
    uint8_t encoded[encoded_plugin_list_size];
    std::vector<int16_t> received;
    EXPECT_TRUE(decode_plugin_list(received, encoded, encode_plugin_list(all, encoded)));
    all.erase(all.end() - 3, all.end() - 1);
    EXPECT_EQ(received, all) << "without addresses, but with the last, which may hold the map";
}

TEST_F(plugins, checksums_tell_whether_two_players_have_the_same_data)
{
    make_tag("stli"_tag, "text"_tag, "texts", "local texts change no game");
    make_tag("pref"_tag, "soun"_tag, "sound", "volume");
    make_tag("prel"_tag, "map1"_tag, "map1", "its tags on the disc");
    reopen();
    EXPECT_EQ(get_tag_checksum(), 258u);
    make_plugin("ordered", true, 2);
    make_plugin("plain");
    reopen();
    const uint32_t with_ordered_plugin = get_tag_checksum();
    EXPECT_NE(with_ordered_plugin, 258u);
    open_tag_files(false, std::vector<int16_t>{1});
    EXPECT_EQ(get_tag_checksum(), with_ordered_plugin);
    platform::copy_file("plugins\\ordered", "plugins\\ordered (1)");
    reopen();
    EXPECT_EQ(get_tag_checksum(), with_ordered_plugin);

    make_tag("mons"_tag, "arch"_tag, "archer", "much stronger");
    platform::use_stepped_clock(1000);
    open_tag_files();
    const uint32_t one_run = get_tag_checksum();
    platform::step_clock(1);
    open_tag_files();
    EXPECT_NE(get_tag_checksum(), one_run);
    platform::use_real_clock();
}

TEST_F(plugins, that_a_game_names_for_its_map_stay_behind_later_ones_that_are_open)
{
    make_plugin("a", true, 2);
    make_plugin("b", true, 3);
    reopen();
    EXPECT_TRUE(open_tag_files(false, std::vector<int16_t>{0}));
    EXPECT_EQ(get_dwarf(), "b");
}

struct maps : plugins {
    static void make_local_map(tag code, const char *name, const char *printed_name)
    {
        make_tag("stli"_tag, code, name, printed_name);
        std::string mesh(mesh_description_offset + sizeof(tag), 0);
        write_big_endian_32(&mesh[mesh_description_offset], code);
        make_tag("mesh"_tag, code, name, mesh);
    }
    template <class build> static void make_packed_map(tag code, const char *name, const char *printed_name, build pack)
    {
        make_local_map(code, name, printed_name);
        ASSERT_TRUE(pack());
        delete_local_tag(find_tag("stli"_tag, code));
        delete_local_tag(find_tag("mesh"_tag, code));
    }
    static void make_map_plugin(const char *file, tag code, const char *name, const char *printed_name, int16_t load_order = 0)
    {
        make_packed_map(code, name, printed_name, [=] { return build_plugin(file, "", load_order > 0, load_order); });
    }

    static std::string list(tag left_out = no_tag)
    {
        std::string names;
        for (const entry_point_info &map : get_entry_point_list([=](const auto &it) { return it.subgroup != left_out; }))
            names += std::string(map.name) + '/' + map.printed_name + ' ';
        return names;
    }
};

TEST_F(maps, take_the_place_of_namesakes_only_while_they_are_offered_and_plain_plugins_have_theirs_beside)
{
    make_packed_map("inst"_tag, "Hills", "River\rtext", build_install_files);
    make_map_plugin("a", "plna"_tag, "Plains", "first");
    make_map_plugin("b", "plnb"_tag, "plains", "second");
    make_map_plugin("c", "plnc"_tag, "Hills", "River");
    reopen();
    EXPECT_EQ(list(), "Plains/first plains/second Hills/River Hills/River ");

    make_map_plugin("d", "orde"_tag, "Valley", "river", 2);
    make_local_map("loca"_tag, "valley", "Dale");
    make_local_map("copy"_tag, "valley copy", "Dale");
    make_local_map("plnc"_tag, "my hills", "Mine"); // what one would get for that of the plug-in
    reopen();
    EXPECT_EQ(list(), "Plains/first plains/second Hills/River my hills/Mine valley/Dale valley copy/Dale ");
    EXPECT_EQ(list("loca"_tag), "Plains/first plains/second Valley/river my hills/Mine valley copy/Dale ");
    open_tag_files(true);
    EXPECT_EQ(list(), "Plains/first plains/second Hills/River Valley/river ");
}

TEST_F(maps, of_two_plugins_may_have_one_code)
{
    make_map_plugin("a", "thlv"_tag, "lost valley", "The Lost Valley");
    make_map_plugin("b", "thlv"_tag, "long voyage", "The Long Voyage");
    reopen();
    uint8_t encoded[encoded_plugin_list_size];
    for (const auto &[plugin, name] : {std::pair{0, "The Lost Valley"}, {1, "The Long Voyage"}}) {
        const auto index = static_cast<int16_t>(plugin);
        const auto size = static_cast<size_t>(encode_plugin_list({&index, 1}, encoded));
        EXPECT_EQ(get_entry_point_name("thlv"_tag, {encoded, size}), name);
    }
    EXPECT_EQ(get_entry_point_name("thlv"_tag, {}), "");
}

TEST_F(maps, of_plugins_never_push_out_the_games_own)
{
    for (tag code = 1; code <= 520; ++code)
        make_tag("mesh"_tag, code, std::to_string(code).c_str(), "");
    ASSERT_TRUE(build_plugin("many", "", false, 0));
    for (tag code = 1; code <= 520; ++code)
        delete_local_tag(find_tag("mesh"_tag, code));
    make_local_map("mine"_tag, "mine", "Mine");
    reopen();
    EXPECT_EQ(get_entry_point_list().size(), 521u);

    std::string file;
    ASSERT_TRUE(platform::read_whole_file("plugins\\many", file));
    for (size_t entry = 0; entry < 520; ++entry) // a list of maps that the file doesn't hold
        file[sizeof(tag_file_header) + entry * sizeof(tag_file_entry_point)] = 'x';
    platform::write_whole_file("plugins\\many", file.data(), file.size());
    reopen();
    EXPECT_EQ(list(), "mine/Mine ");
}

TEST_F(plugins, are_read_ahead_as_they_are_read)
{
    for (char first : {'a', 'b'}) { // the second file takes the first one's place
        std::string data(40000, 0);
        for (size_t i = 0; i < data.size(); ++i)
            data[i] = static_cast<char>(first + i % 251);
        const tag_identifier local = make_tag("mons"_tag, "long"_tag, "long", data);
        ASSERT_TRUE(build_plugin("long", "", true, 2));
        delete_local_tag(local);
        rescan_plugins();
        open_tag_files();
        const std::pair<uint32_t, uint32_t> reads[] = {
            {0, 100}, {16300, 100}, {20000, 100}, {5, 20000}, {39990, 10}, {40000, 0}, {3, 16384}, {0, 1}};
        for (const auto &[offset, size] : reads) {
            std::string read(size, 0);
            EXPECT_TRUE(tag_file_read_ahead(find_tag("mons"_tag, "long"_tag), offset, size, read.data()));
            EXPECT_TRUE(read == data.substr(offset, size)) << offset;
        }
        EXPECT_FALSE(tag_file_read_ahead(find_tag("mons"_tag, "long"_tag), 39990, 11, data.data()));
    }
}
