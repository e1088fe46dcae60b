#include "definitions/preferences.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tests/support/full_disk.h"
#include "tests/support/tag_store.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct volume_preferences {
    uint32_t flags;
    int16_t volume;
    int16_t unused;
};
constexpr int16_t volume_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _end_bs_array};

preferences_of<volume_preferences> settings{{.name = "test volume",
    .version = 2,
    .codes = volume_codes,
    .set_defaults = [](volume_preferences &it) { it.volume = 256; },
    .is_valid = [](const volume_preferences &it) { return it.volume <= 256; }}};

constexpr tag settings_tag = "tevo"_tag;

using preferences = tag_store_test;

TEST_F(preferences, come_back_as_they_were_saved)
{
    volume_preferences *block = load_preferences(settings);
    EXPECT_EQ(block->volume, 256);
    for (int16_t volume : {50, 100}) {
        *block = {3, volume, 0};
        EXPECT_TRUE(save_preferences(settings));
    }
    EXPECT_EQ(count_tags_of_group("pref"_tag), 1);

    dispose_preferences(settings);
    EXPECT_EQ(settings.get(), nullptr);
    open_tag_files();
    block = load_preferences(settings);
    EXPECT_EQ(block->volume, 100);
    EXPECT_EQ(block->flags, 3u);
    dispose_preferences(settings);
}

TEST_F(preferences, are_the_defaults_when_the_stored_ones_are_refused)
{
    const struct {
        int16_t version;
        size_t size;
        int16_t volume;
        int16_t loaded_volume;
    } cases[] = {{2, 8, 50, 50}, {1, 8, 50, 256}, {3, 8, 50, 256}, {2, 7, 50, 256}, {2, 8, 300, 256}};
    for (const auto &it : cases) {
        std::string stored(it.size, 0);
        write_big_endian_16(&stored[4], it.volume);
        make_tag("pref"_tag, settings_tag, settings.name, stored, it.version);
        EXPECT_EQ(load_preferences(settings)->volume, it.loaded_volume) << it.version << ' ' << it.size;
        EXPECT_EQ(get_pending_error(), error_none);
        dispose_preferences(settings);
    }
}

TEST_F(preferences, take_the_place_of_a_damaged_file)
{
    platform::create_folder("preferences");
    const std::string damaged(100, 'x');
    platform::write_whole_file("preferences\\test volume", damaged.data(), damaged.size());
    open_tag_files();
    load_preferences(settings)->volume = 50;
    EXPECT_TRUE(save_preferences(settings));
    open_tag_files();
    EXPECT_EQ(load_preferences(settings)->volume, 50);
    dispose_preferences(settings);
}

TEST_F(preferences, are_never_those_of_a_file_that_was_laid_aside)
{
    load_preferences(settings)->volume = 50;
    ASSERT_TRUE(save_preferences(settings));
    platform::rename_file("preferences\\test volume", "preferences\\old volume");
    open_tag_files();
    EXPECT_EQ(load_preferences(settings)->volume, 256);
    settings.get()->volume = 60;
    ASSERT_TRUE(save_preferences(settings));
    open_tag_files();
    EXPECT_EQ(load_preferences(settings)->volume, 60);
    dispose_preferences(settings);
}

TEST_F(preferences, are_those_of_their_own_file_whatever_copy_or_plugin_has_their_name_or_code)
{
    const tag_identifier packed = make_tag("mons"_tag, "evil"_tag, settings.name, std::string(8, 0), 2);
    ASSERT_TRUE(build_plugin("plug-in", "", true, 2));
    delete_local_tag(packed);
    std::string plugin;
    ASSERT_TRUE(platform::read_whole_file("plugins\\plug-in", plugin));
    plugin.replace(plugin.find("mons"), 4, "pref"); // no program packs one
    platform::write_whole_file("plugins\\plug-in", plugin.data(), plugin.size());

    load_preferences(settings)->volume = 50;
    ASSERT_TRUE(save_preferences(settings));
    platform::copy_file("preferences\\test volume", "preferences\\old");
    rescan_plugins();
    open_tag_files();
    ASSERT_EQ(count_tags_of_group("pref"_tag), 2);
    EXPECT_EQ(load_preferences(settings)->volume, 50);
    dispose_preferences(settings);
}

TEST_F(preferences, stay_as_they_were_when_the_disk_is_full)
{
    load_preferences(settings)->volume = 50;
    ASSERT_TRUE(save_preferences(settings));
    settings.get()->volume = 60;

    {
        const full_disk disk;
        EXPECT_FALSE(save_preferences(settings));
    }
    EXPECT_EQ(get_pending_error(), error_file_write);
    open_tag_files();
    EXPECT_EQ(load_preferences(settings)->volume, 50);
    dispose_preferences(settings);
}

} // namespace
