#include "tests/support/dialog_test.h"
#include "tests/support/soldiers.h"

#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/system_services.h"
#include "interface/information_dialog.h"
#include "interface/quit_dialog.h"
#include "interface/status_bar.h"
#include "interface/unit_trading_dialog.h"
#include "screens/film_dialogs.h"
#include "screens/narration.h"
#include "screens/player_list.h"
#include "screens/replay_report_dialog.h"
#include "shell/saved_games.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "simulation/match/world_checksum.h"
#include "simulation/presentation.h"
#include "simulation/units/unit_command_codes.h"
#include "simulation/units/unit_markers.h"
#include "simulation/world/markers.h"
#include "tag_files/data_file_builds.h"
#include "tag_files/plugins.h"
#include "tag_files/tag_groups.h"

using namespace vask;

namespace {

struct panels : battlefield {
    panels()
    {
        constexpr rectangle place = {0, 0, 20, 20};
        make_layout("isb6"_tag, {{"butt"_tag, 1, place}, {"butt"_tag, 5, place}, {"butt"_tag, 10, place}});
        make_layout("qudi"_tag,
            {{"butt"_tag, 1, place}, {"butt"_tag, 2, place}, {"butt"_tag, 3, place}, {"butt"_tag, 4, place},
                {"butt"_tag, 5, place}});
        make_layout(
            "gati"_tag, {{"butt"_tag, 1, place}, {"chek"_tag, 2, place}, {"slst"_tag, 4, place}, {"tabc"_tag, 6, place}});
        for (tag layout : {"sagd"_tag, "gspo"_tag, "suyw"_tag, "su01"_tag})
            make_layout(layout,
                {{"butt"_tag, 1, place}, {"butt"_tag, 2, place}, {"edit"_tag, 3, {30, 0, 50, 200}}, {"lstg"_tag, 4, place},
                    {"butt"_tag, 6, place}});
        make_tag("stli"_tag, "ingt"_tag, "tips", "tips\rhints\rone\rtwo\r");
        make_tag("stli"_tag, "inrf"_tag, "names", "last battle\rfirst save\r");
        for (tag pictures : {"isb6"_tag, "ingp"_tag, "ingh"_tag})
            make_toggle_pictures(pictures);
        set_game_preference(preference_open_information, true);
    }
    ~panels() override // other tests go on without a halt, and without a save
    {
        set_game_preference(preference_open_information, false);
        delete_local_tag(find_tag_by_name(saved_game_group, "first save"));
    }

    static void make_layout(tag layout, const std::vector<test_item> &items)
    {
        make_tag("bina"_tag, layout, tag_to_string(layout), dialog_test::encode_layout(items));
    }

    static void make_toggle_pictures(tag collection)
    {
        collection_contents pictures;
        pictures.color_tables.push_back({.color_count = 256});
        const int16_t picture = add_collection_bitmap(pictures, "button", new_bitmap(20, 20, 20, pixel_format_8_bit));
        const int16_t instance = add_bitmap_instance(pictures, picture, 10, 10), states[] = {instance, instance};
        sequence_header header;
        header.view_count = 2;
        header.frame_count = 1;
        for (int32_t sequence = 0; sequence < 10; ++sequence)
            add_collection_sequence(pictures, "toggle", header, states);
        make_collection_tag(collection, pictures);
    }

    static void wait_for_tips() // which open by themselves
    {
        run_to(1);
        run_passes(2);
    }

    static void press(int16_t key)
    {
        enqueue_input_sample(dialog_test::key(key));
        run_passes(12); // until flashing buttons have acted
    }

    // A control "hand" clicks as soon as its dialog is there.
    static void register_hand()
    {
        register_dialog_control_type("hand"_tag, [](const control_event &event) {
            if (event.message == control_initialize)
                enqueue_input_sample(dialog_test::mouse(320, 240, dialog_test::pressed));
            return 0;
        });
    }

    // Waits in the queue until a dialog takes it.
    static void press_later(std::initializer_list<int16_t> keys)
    {
        for (int16_t key : keys)
            enqueue_input_sample(dialog_test::key(key));
    }
};

TEST_F(panels, one_way_out_or_one_help_is_open_at_a_time)
{
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 1, 80, 60}});
    wait_for_tips();
    const struct {
        const char *what;
        int16_t key;
        bool quits, informs;
    } steps[] = {
        {"tips refuse the way out, and Escape closes them", key_escape, false, false},
        {"Escape opens the way out", key_escape, true, false},
        {"which refuses the tips", key_slash, true, false},
        {"and closes with Escape", key_escape, false, false},
        {"tips open", key_slash, false, true},
        {"and close", key_escape, false, false},
        {"open again", key_escape, true, false},
        {"Enter chooses nothing", key_enter, true, false},
        {"Escape goes on", key_escape, false, false},
    };
    for (const auto &it : steps) {
        press(it.key);
        EXPECT_EQ(quit_dialog_is_open(), it.quits) << it.what;
        EXPECT_EQ(tabbed_info_dialog_is_open(), it.informs) << it.what;
        EXPECT_EQ((game_data->flags & game_is_halted_by_dialog) != 0, it.quits || it.informs) << it.what;
    }
}

TEST_F(panels, damaged_layouts_hold_nobody_in_a_battle)
{
    make_layout("gati"_tag, {});
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 1, 80, 60}});
    wait_for_tips();
    EXPECT_FALSE(tabbed_info_dialog_is_open());
    game_data->options &= ~option_campaign;
    open_replay_report_dialog(); // it has no layout here
    EXPECT_FALSE(replay_report_dialog_is_open());
    EXPECT_FALSE(game_data->flags & game_is_halted_by_dialog);

    make_layout("suyw"_tag, {}); // or its notice would wait for a click
    const std::pair<tag, std::vector<test_item>> layouts[] = {{"isb6"_tag, {}}, {"qudi"_tag, {}},
        {"qudi"_tag, {{"butt"_tag, 1, {5000, 0, 5020, 20}}}}}; // the last one's is out of sight
    for (const auto &[layout, items] : layouts) {
        make_layout(layout, items);
        start_single_player_map(map, true);
        run_passes(2);
        EXPECT_EQ(game_data->state, game_state_main_menu) << tag_to_string(layout) << items.size();
        make_layout(layout, {{"butt"_tag, 1, {0, 0, 20, 20}}});
    }
}

TEST_F(panels, a_battle_is_saved_and_restored_from_its_screens)
{
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 1, 80, 60}});
    wait_for_tips();
    press(key_escape); // closes them
    run_to(200);
    const int32_t time = game_data->game_time;
    const uint32_t state = checksum_world();
    press_later({key_escape});
    EXPECT_TRUE(save_game());
    EXPECT_EQ(count_saved_games(), 0);
    press_later({key_enter});
    EXPECT_TRUE(save_game());
    EXPECT_TRUE(has_last_saved_game());
    EXPECT_EQ(game_data->game_time, time);
    EXPECT_EQ(checksum_world(), state);

    run_to(time + 1);
    const uint32_t next_state = checksum_world();
    run_to(300);
    press_later({key_enter});
    load_game();
    run_passes(1); // the battle goes on at once
    ASSERT_EQ(game_data->type, game_type_single_player);
    EXPECT_EQ(game_data->game_time, time + 1);
    EXPECT_EQ(checksum_world(), next_state);
    quit_game();
    run_passes(1);
}

TEST_F(panels, the_way_out_saves_and_goes_back_to_the_save)
{
    constexpr uint16_t restore = 3, restart = 4, save = 5;
    const auto choose = [](uint16_t item) {
        press(key_escape);
        ASSERT_TRUE(quit_dialog_is_open());
        dialog *way_out = open_dialogs.dialogs.back().get();
        EXPECT_EQ(dialog_item_enabled(way_out, restore), item != save);
        hit_dialog_item(way_out, nullptr, item);
        press_later({NONE, key_enter}); // the hit is reported, and the save takes the name that it offers
        run_passes(1);
        EXPECT_FALSE(quit_dialog_is_open());
    };
    set_game_preference(preference_open_information, false);
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 1, 80, 60}});
    run_to(100);
    choose(save);
    ASSERT_TRUE(has_last_saved_game());
    run_to(300);
    choose(restore);
    run_passes(1);
    EXPECT_TRUE(game_data->game_time >= 100 && game_data->game_time < 130) << game_data->game_time;
    choose(restart);
    run_passes(1);
    EXPECT_LT(game_data->game_time, 100);
    EXPECT_FALSE(has_last_saved_game()) << "that was another try";
    quit_game();
    run_passes(1);
}

TEST_F(panels, a_captain_trades_swordsmen_for_a_bowman)
{
    constexpr int16_t rows = 20; // apart; the dearer kind comes first
    make_layout("untr"_tag,
        {{"butt"_tag, 1, {100, 0, 120, 60}}, {"butt"_tag, 3, {120, 0, 140, 60}}, {"numb"_tag, 15, {0, 0, rows, 60}},
            {"numb"_tag, 19, {rows, 0, 2 * rows, 60}}});
    set_game_preference(preference_open_information, false);
    start_battle({{swordsman, 0, 40, 60}, {swordsman, 0, 44, 60}, {swordsman, 0, 48, 60}, {bowman, 0, 52, 60},
        {bowman, 0, 56, 60}, {swordsman, 1, 80, 60}});
    for (int16_t kind : {swordsman, bowman}) {
        get_marker_palette_entry(marker_unit, kind)->flags |= unit_palette_can_be_traded;
        get_monster_definition(monsters[kind == swordsman ? 0 : 4].definition)->cost = kind == swordsman ? 2 : 4;
    }
    for (marker_data &marker : get_marker_list())
        if (marker.type == marker_unit && marker.instance == 4) { // this one waits beside the map
            delete_monster(4, false);
            marker.instance = NONE;
            marker.flags |= unit_marker_waits;
        }

    open_unit_trading_dialog();
    EXPECT_FALSE(get_unit_trading_dialog_rectangle(nullptr)) << "not in this game";
    game_data->options |= option_unit_trading;
    game_data->phase = phase_planning;
    game_data->phase_countdown = 9000;
    open_unit_trading_dialog();
    ASSERT_TRUE(get_unit_trading_dialog_rectangle(nullptr));
    EXPECT_FALSE(status_bar_is_visible(nullptr));
    EXPECT_TRUE(game_preference_is_set(preference_show_status_bar)) << "the player's setting stays";

    auto click_arrow = [](int16_t row, bool up) {
        dialog_test::click(50, static_cast<int16_t>(row * rows + (up ? 4 : 16)));
        dialogs_handle_action(dialog_test::no_input());
    };
    auto press_button = [](int16_t y) {
        dialog_test::click(30, y);
        for (int32_t sample = 0; sample < 20; ++sample) // it flashes first
            dialogs_handle_action(dialog_test::no_input());
    };
    for (int32_t sold = 0; sold < 3; ++sold)
        click_arrow(1, false);
    click_arrow(0, false);
    press_button(130);    // reset
    click_arrow(0, true); // there are no points for it yet
    click_arrow(1, false);
    click_arrow(1, false);
    click_arrow(0, true);
    press_button(110); // accept
    EXPECT_TRUE(status_bar_is_visible(nullptr));

    auto opens_when_captain_leaves = [](int16_t team) {
        const int16_t leaver = teams[team].captain = new_datum(players);
        players[leaver].team = team;
        alignas(4) uint8_t buffer[4096];
        execute_command(*build_player_quit_command(buffer, leaver), issued_by_player);
        return get_unit_trading_dialog_rectangle(nullptr);
    };
    EXPECT_FALSE(opens_when_captain_leaves(1)) << "another team's";
    EXPECT_TRUE(opens_when_captain_leaves(0));
    close_unit_trading_dialog();
    run_passes(12);
    int32_t bowmen = 0;
    for (int16_t i = 0; i < monsters.high_water_count; ++i)
        bowmen += monsters.get(i) && get_definition_of(monsters[i])->monster_class == class_missile;
    EXPECT_EQ(bowmen, 2);
    EXPECT_EQ(count_team(0), 3);

    players[1].team = 0; // as if he had led it
    teams[0].captain = 1;
    alignas(4) uint8_t quit[4096];
    execute_command(*build_player_quit_command(quit, 1), issued_by_player);
    EXPECT_TRUE(get_unit_trading_dialog_rectangle(nullptr)) << "an heir trades too";
    close_unit_trading_dialog();
}

TEST_F(panels, a_story_is_told_before_its_battle)
{
    make_layout(
        "prdi"_tag, {{"bitm"_tag, 1, {0, 0, 40, 200}}, {"bitm"_tag, 6, {0, 0, 40, 200}}, {"prol"_tag, 3, {0, 0, 40, 200}}});
    make_tag("text"_tag, "tale"_tag, "tale", "a");
    const uint32_t before = machine_tick_count();
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) {
        mesh.header.pre_game_collection_tag = "ingp"_tag;
        mesh.header.storyline_tags[0] = "tale"_tag;
    });
    EXPECT_GT(machine_tick_count() - before, 8000u); // 150 ticks for the picture, 3 for each row of the text

    // A click in the first fade is the second of a double click in the menu. A key ends it after that fade.
    register_hand();
    register_dialog_control_type("keys"_tag, [](const control_event &event) {
        if (event.message == control_initialize)
            press_later({key_space});
        return 0;
    });
    for (const auto &[who, is_told] : {std::pair("hand"_tag, true), {"keys"_tag, false}}) {
        make_layout("prdi"_tag, {{who, 1, {0, 0, 200, 200}}, {"prol"_tag, 3, {0, 0, 40, 200}}});
        const uint32_t start = game_data->real_time_ticks;
        run_pregame_narration(get_game_setup()->map);
        EXPECT_EQ(game_data->real_time_ticks - start > 30, is_told) << tag_to_string(who);
    }
}

TEST_F(panels, a_story_is_told_from_the_plug_in_of_its_map)
{
    make_layout("prdi"_tag, {{"bitm"_tag, 1, {0, 0, 40, 200}}, {"prol"_tag, 3, {0, 0, 40, 200}}});
    make_tag("text"_tag, "tale"_tag, "tale", "a");
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) {
        mesh.header.pre_game_collection_tag = "ingp"_tag;
        mesh.header.storyline_tags[0] = "tale"_tag;
    });
    leave_battle();
    ASSERT_TRUE(build_plugin("story", "", false, 0, [](const tag_header &it) { return it.subgroup == map; }));
    for (tag group : {"mesh"_tag, collection_group})
        delete_tag_if_there(group, map);
    rescan_plugins();
    ASSERT_TRUE(open_tag_files());

    ASSERT_TRUE(start_single_player_map(map, false));
    const int16_t plugin = 0;
    encode_plugin_list({&plugin, 1}, get_game_setup()->plugins);
    const uint32_t before = machine_tick_count();
    run_passes(1);
    EXPECT_GT(machine_tick_count() - before, 8000u);
    EXPECT_EQ(game_data->state, game_state_playing);
    leave_battle();
    open_tag_files();
}

TEST_F(panels, players_are_listed_with_their_captains)
{
    dialog *owner = dialog_test::open({{"plli"_tag, 1, {0, 0, 200, 200}}});
    auto make_player = [](int32_t identifier, int32_t captain) {
        player_information player{};
        player.identifier = identifier;
        player.captain_identifier = captain;
        return player;
    };
    // Team rows are negative.
    auto expect_order = [&](const std::vector<int32_t> &expected, const char *what) {
        std::vector<int32_t> listed;
        for (int32_t i = 0; const auto *row = list_control_get_record<player_list_row>(owner, 1, i); ++i)
            listed.push_back(row->flags & player_row_is_team ? -static_cast<int32_t>(row->id) : static_cast<int32_t>(row->id));
        EXPECT_EQ(listed, expected) << what;
    };
    const struct {
        int32_t identifier, captain;
        bool is_selectable;
    } joined[] = {{5, 5, false}, {3, 1, true}, {4, 4, true}, {2, 1, true}, {1, 1, true}};
    for (const auto &it : joined)
        player_list_add_player(
            owner, 1, make_player(it.identifier, it.captain), static_cast<uint32_t>(it.identifier), 0, it.is_selectable);
    expect_order({-1, 1, 2, 3, -4, 4, -5, 5}, "by teams, those who can't be chosen last");
    player_list_update_player(owner, 1, make_player(4, 1), 4);
    expect_order({-1, 1, 2, 3, 4, -5, 5}, "a captain who joins another has no team");
    player_list_remove_player(owner, 1, 1);
    player_list_remove_player(owner, 1, 9);
    EXPECT_EQ(player_list_get_player(owner, 1, 1), nullptr);
    EXPECT_NE(player_list_get_player(owner, 1, 4), nullptr);
    dispose_dialog(owner);
}

TEST_F(panels, a_story_without_a_place_for_its_text_is_skipped)
{
    register_hand(); // one that is told ends after its two fades
    make_layout("prdi"_tag, {{"hand"_tag, 1, {0, 0, 200, 200}}, {"stat"_tag, 3, {0, 0, 40, 200}}});
    make_tag("text"_tag, "tale"_tag, "tale", "a");
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) {
        mesh.header.pre_game_collection_tag = "ingp"_tag;
        mesh.header.storyline_tags[0] = "tale"_tag;
    });
    const uint32_t start = game_data->real_time_ticks;
    run_pregame_narration(get_game_setup()->map);
    EXPECT_LT(game_data->real_time_ticks - start, 5u);
}

} // namespace
