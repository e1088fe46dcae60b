#include "tests/support/dialog_pictures.h"
#include "tests/support/dialog_test.h"

#include "cseries/text.h"
#include "images/drawing.h"
#include "screens/banners.h"
#include "screens/map_lists.h"
#include "screens/player_list.h"
#include "screens/plugin_lists.h"
#include "screens/snapshots.h"
#include "simulation/match/game_preferences.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/tag_store.h"

using namespace vask;

namespace {

constexpr rectangle whole = {0, 0, 100, 200};

struct game_controls : dialog_test {
    ~game_controls() override
    {
        remove_entry_points(false);
        add_local_entry_points();
    }

    static void make_map(tag map, uint32_t flags, tag picture = no_tag)
    {
        mesh_file mesh;
        build_new_mesh(mesh, first_map, "dry"_tag, 1, 1);
        mesh.header.flags = flags;
        mesh.header.pre_game_collection_tag = picture;
        tag_identifier made = create_local_tag_with_subgroup("mesh"_tag, map, tag_to_string(map), mesh_version);
        EXPECT_TRUE(write_mesh_file(made, mesh));
    }

    static void offer_map(tag map, const std::string &name, const std::string &printed_name, int16_t load_order = 0)
    {
        tag_file_entry_point entry_point = {.subgroup = map};
        copy_text(entry_point.name, name.c_str());
        copy_text(entry_point.printed_name, printed_name.c_str());
        add_entry_points({entry_point}, NONE, load_order);
    }

    static player_information make_captain(int32_t identifier)
    {
        player_information player{};
        player.identifier = player.captain_identifier = identifier;
        player.appearance.order_key = no_rank;
        return player;
    }
};

TEST_F(game_controls, maps_are_listed_by_level_as_far_as_they_were_reached)
{
    constexpr uint32_t solo = map_is_single_player | map_is_complete, for_teams = 1;
    const struct {
        tag map;
        const char *name;
        uint32_t flags;
    } maps[] = {{"thrd"_tag, "30", solo}, {"scnd"_tag, "2", solo}, {"frst"_tag, "1", solo}, {tutorial_map, "0", solo},
        {"raw_"_tag, "4", map_is_single_player}, {"team"_tag, "5", for_teams | map_is_complete},
        {"trai"_tag, "6", for_teams | map_is_complete | map_is_training_map}};
    remove_entry_points(false);
    for (const auto &it : maps) {
        make_map(it.map, it.flags);
        offer_map(it.map, it.name, it.name);
    }
    make_map("copy"_tag, solo); // nobody has reached it
    offer_map("copy"_tag, "1 copy", "1", local_load_order);
    const struct {
        tag newly_reached;
        uint32_t mask;
        tag wanted;
        std::string listed, selected;
        bool leaves_no_choice;
    } cases[] = {
        {"raw_"_tag, map_is_single_player, "frst"_tag, "1 ", "1", true},
        {tutorial_map, map_is_single_player, "frst"_tag, "1 ", "1", true},
        {"thrd"_tag, map_is_single_player, "frst"_tag, "1 30 ", "1", false}, // though the first is offered last
        {"thrd"_tag, map_is_single_player, "scnd"_tag, "2 30 ", "2", false},
        {"frst"_tag, for_teams, "frst"_tag, "5 ", "5", false},
        {"frst"_tag, every_map, "team"_tag, "0 1 5 30 ", "5", false},
    };
    dialog *owner = open({{"lstm"_tag, 1, whole}});
    for (const auto &it : cases) {
        mark_level_reached(it.newly_reached);
        list_control_remove_all(owner, 1);
        EXPECT_EQ(map_list_fill(owner, 1, it.mask, it.wanted, false), it.leaves_no_choice) << it.listed;
        std::string listed;
        for (int32_t i = 0; const auto *row = list_control_get_record<map_list_row>(owner, 1, i); ++i)
            listed += std::string(row->printed_name) + ' ';
        EXPECT_EQ(listed, it.listed);
        EXPECT_EQ(map_list_get_selected(owner, 1)->printed_name, it.selected);
        run_passes(1);
    }

    for (int32_t level = 100; level < 250; ++level) {
        const std::string name = std::to_string(level);
        const tag map = string_to_tag(("m" + name).c_str());
        make_map(map, for_teams | map_is_complete);
        offer_map(map, name, level < 248 ? name : "Twins");
    }
    list_control_remove_all(owner, 1);
    map_list_fill(owner, 1, for_teams, "m249"_tag, false);
    EXPECT_EQ(list_control_get_row_count(owner, 1), 151);
    EXPECT_STREQ(map_list_get_selected(owner, 1)->shown_name, "Twins (249)");
    dispose_dialog(owner);
}

TEST_F(game_controls, plugins_move_between_their_lists_in_the_order_of_their_folder)
{
    for (const char *name : {"a", "b", "c"})
        ASSERT_TRUE(build_plugin(name, "", false, 0, [](const tag_header &it) { return it.group == "font"_tag; }));
    rescan_plugins();
    ASSERT_TRUE(open_tag_files());
    dialog *owner = open({{"lstp"_tag, 1, {0, 0, 50, 200}}, {"lstp"_tag, 2, {50, 0, 100, 200}}});
    const auto get_names = [=](uint16_t item) {
        std::string names;
        for (int32_t i = 0; const auto *row = list_control_get_record<plugin_list_row>(owner, item, i); ++i)
            names += row->name;
        return names;
    };
    for (int16_t plugin : {2, 1, 0})
        EXPECT_TRUE(plugin_list_add_plugin(owner, 1, plugin));
    EXPECT_FALSE(plugin_list_add_plugin(owner, 1, 3));
    EXPECT_TRUE(plugin_list_remove_plugin(owner, 1, 1));
    EXPECT_FALSE(plugin_list_remove_plugin(owner, 1, 1));
    uint8_t encoded[encoded_plugin_list_size];
    EXPECT_EQ(plugin_list_encode(owner, 1, encoded), 2);
    list_control_remove_all(owner, 1);
    plugin_list_fill(owner, 1, encoded, list_active_plugins);
    plugin_list_fill(owner, 2, encoded, list_inactive_plugins);
    EXPECT_EQ(get_names(1) + '/' + get_names(2), "ac/b");
    run_passes(1);
    dispose_dialog(owner);
}

TEST_F(game_controls, a_player_without_a_row_changes_nothing)
{
    dialog *owner = open({{"plli"_tag, 1, whole}});
    player_list_add_player(owner, 1, make_captain(1), 1, 0, true);
    player_list_select_player(owner, 1, 1);
    player_list_update_player(owner, 1, make_captain(2), 2);
    player_list_set_player_display_data(owner, 1, make_captain(2).appearance, 2);
    player_list_select_player(owner, 1, 2);
    EXPECT_EQ(list_control_get_row_count(owner, 1), 2);
    EXPECT_EQ(list_control_get_selection(owner, 1), 1);
    dispose_dialog(owner);
}

TEST_F(game_controls, a_player_half_scrolled_out_is_cut_off_with_all_his_pictures)
{
    make_red_and_blue_pictures("nepi"_tag, 5, 1, 2);
    dialog *owner = open({{"plli"_tag, 1, whole}});
    EXPECT_NE(find_collection("nepi"_tag), NONE) << "or it is read anew for each row of each frame";

    font_source letters = {8, 1, 1, {no_tag, no_tag, no_tag, no_tag}, {{'T', 5, 4, 8, 0, 8, std::vector<uint8_t>(32, 0)}}};
    make_tag("font"_tag, "talk"_tag, "letters", to_text(encode_font(letters)));
    player_list_row row = {.player = make_captain(1), .flags = player_row_is_host};
    row.player.flags = player_has_pattern;
    row.player.appearance.order_key = last_rank;
    dialog_picture picture(owner);
    fill_rect(picture.image, paper, whole, nullptr);
    constexpr rectangle area = {0, 0, 21, 200}, in_view = {12, 0, 21, 200};
    draw_player_row(
        picture.image, area, in_view, &row, sizeof(row), load_font("talk"_tag), row_is_selected | row_is_selectable);
    int32_t drawn[2] = {};
    for (int32_t y = area.top; y < area.bottom; ++y)
        for (int32_t x = area.left; x < area.right; ++x)
            drawn[y >= in_view.top] += !picture.shows(x, y, paper);
    EXPECT_EQ(drawn[false], 0);
    EXPECT_GT(drawn[true], 0);
    dispose_dialog(owner);
    EXPECT_EQ(find_collection("nepi"_tag), NONE);
}

TEST_F(game_controls, pictures_of_saved_games_and_of_maps_stand_in_the_middle)
{
    make_red_and_blue_pictures("view"_tag, 2, 1, 1);
    make_map("seen"_tag, 0, "view"_tag);
    dialog *owner = open({{"snap"_tag, 1, {0, 0, 11, 12}}, {"map_"_tag, 2, {20, 0, 60, 40}}});
    snapshot_control_set_pixels(owner, 1, {2, 1, pixel_format_555, {0x7C00, 0x001F}});
    map_control_set_map(owner, 2, "seen"_tag);
    const dialog_picture shown(owner);
    EXPECT_TRUE(shown.shows(5, 5, red) && shown.shows(6, 5, blue));
    EXPECT_TRUE(shown.shows(10, 30, red) && shown.shows(9, 30, paper));

    snapshot_control_set_saved_game(owner, 1, no_tag_identifier);
    map_control_set_map(owner, 2, "none"_tag);
    const dialog_picture empty(owner);
    EXPECT_EQ(empty.get_redness(5, 5), 0);
    EXPECT_TRUE(empty.shows(10, 30, paper));
    EXPECT_EQ(find_collection("view"_tag), NONE);
    dispose_dialog(owner);
}

} // namespace
