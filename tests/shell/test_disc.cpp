// A map whose pictures lie only on the disc.

#include "tests/support/soldiers.h"

#include "input/key_codes.h"
#include "platform/input.h"
#include "simulation/match/world_checksum.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_groups.h"

#include <filesystem>

using namespace vask;

namespace {

struct disc : battlefield {
    temporary_folder drive;

    ~disc() override { platform::set_disc_folder(""); }

    static bool start()
    {
        start_single_player_map(map, false);
        get_game_setup()->random_seed = 3;
        get_game_setup()->first_team_offset = 0;
        run_passes(1);
        return game_data->state == game_state_playing;
    }
    static uint32_t fight()
    {
        run_to(200);
        return checksum_world();
    }
    static void hold_space(bool is_held)
    {
        platform::add_key_event(get_platform_keys(key_space).first, is_held);
        platform::skip_input();
    }
    static int16_t get_landscape_source() { return get_tag_file_type(find_tag(collection_group, map)); }
};

} // namespace

TEST_F(disc, a_map_plays_from_it_and_from_its_cache)
{
    hold_space(true);
    start_battle({{swordsman, 0, 60, 60}, {bowman, 1, 63, 60, 32768}}, 3);
    EXPECT_EQ(find_tag("prel"_tag, map), no_tag_identifier) << "there is no disc yet";
    hold_space(false);
    const uint32_t battle = fight();
    const std::string large = get_install_file_path(large_install), cache = platform::get_system_path("tags\\cache");
    const tag_identifier landscape = find_tag(collection_group, map);
    ASSERT_TRUE(write_tag_file(large, "", install_file, 0, {&landscape, 1}));
    ASSERT_TRUE(build_plugin("other land", "", false, 0, [&](const tag_header &it) {
        return tag_is_in_list(it, {&landscape, 1});
    }));
    delete_local_tag(landscape);
    std::filesystem::create_directory(drive.path + "/TAGS");
    std::filesystem::rename(platform::get_system_path(large.c_str()), drive.path + "/TAGS/Large Install");
    EXPECT_FALSE(start());

    platform::set_disc_folder(drive.path.c_str());
    const uint32_t without_disc = get_tag_checksum();
    compute_tag_checksum();
    EXPECT_EQ(get_landscape_source(), install_file);
    EXPECT_NE(get_tag_checksum(), without_disc);
    ASSERT_TRUE(start());
    EXPECT_EQ(fight(), battle);
    EXPECT_FALSE(std::filesystem::exists(cache));

    hold_space(true);
    ASSERT_TRUE(start());
    hold_space(false);
    ASSERT_TRUE(start());
    EXPECT_EQ(get_landscape_source(), cache_file);
    EXPECT_EQ(fight(), battle);

    const auto long_ago = std::filesystem::last_write_time(cache) - std::chrono::hours(1);
    std::filesystem::last_write_time(cache, long_ago);
    ASSERT_TRUE(start());
    EXPECT_EQ(std::filesystem::last_write_time(cache), long_ago) << "it is written once";
    EXPECT_EQ(get_landscape_source(), cache_file);
    EXPECT_EQ(fight(), battle);

    rescan_plugins();
    const int16_t plugin = 0;
    ASSERT_TRUE(open_tag_files(false, {&plugin, 1}));
    EXPECT_TRUE(read_tag_cache_file());
    EXPECT_EQ(get_landscape_source(), plugin_file) << "the cache hides only the disc";

    delete_local_tag(find_tag("prel"_tag, map));
    quit_game();
    run_passes(1);
}
