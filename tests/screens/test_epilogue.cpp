#include "bitmap_dialogs/open_dialogs.h"
#include "cseries/text.h"
#include "images/interface_definition.h"
#include "platform/files.h"
#include "screens/epilogue.h"
#include "shell/saved_games.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "tag_files/tag_groups.h"
#include "tests/support/dialog_test.h"
#include "tests/support/full_disk.h"
#include "tests/support/soldiers.h"

#include <optional>

using namespace vask;

namespace {

struct epilogue : battlefield {
    static inline int16_t font = NONE;
    static inline bool shows_decoration;

    epilogue() // of the type "read" are items that hit themselves once they can be read
    {
        register_dialog_control_type("read"_tag, [](const control_event &event) -> int32_t {
            if (event.message == control_idle && get_modal_dialog() == event.owner) {
                font = get_interface_font(system_font);
                shows_decoration = dialog_item_visible(event.owner, epilogue_decoration);
                open_dialogs.run->result = event.item->id;
            }
            return event.message == control_wants_idle;
        });
    }

    static void make_layout(tag code, const std::vector<test_item> &items)
    {
        make_tag("bina"_tag, code, tag_to_string(code), dialog_test::encode_layout(items));
    }

    static void end_battle(int16_t end_state)
    {
        end_game();
        game_data->end_state = end_state;
        game_data->phase_countdown = 1;
        run_passes(10);
    }
};

TEST_F(epilogue, a_battle_is_won_however_the_player_leaves_it)
{
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) { mesh.header.next_mesh_on_success_tag = "next"_tag; });
    end_game();
    game_data->end_state = end_state_success;
    run_passes(1);
    restart_map();
    run_passes(1);
    EXPECT_TRUE(level_is_reached("next"_tag));
}

TEST_F(epilogue, a_victory_without_a_picture_leads_to_the_next_map_too)
{
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) { mesh.header.next_mesh_on_success_tag = "next"_tag; });
    end_battle(end_state_success);
    EXPECT_EQ(get_game_setup()->map, "next"_tag);
}

TEST_F(epilogue, the_next_battle_waits_until_the_disk_has_room_for_its_film)
{
    static std::optional<full_disk> disk;
    register_dialog_control_type("tidy"_tag, [](const control_event &event) -> int32_t {
        if (event.message == control_idle && get_modal_dialog() == event.owner) {
            disk.reset();
            open_dialogs.run->result = 1;
        }
        return event.message == control_wants_idle;
    });
    make_layout("suyw"_tag, {{"butt"_tag, 1, {0, 0, 20, 60}}, {"butt"_tag, 2, {0, 70, 20, 130}}, {"tidy"_tag, 9, {}}});
    start_battle({{swordsman, 0, 40, 60}});
    set_drawing_enabled(true);
    disk.emplace();
    restart_map();
    run_passes(1);
    EXPECT_FALSE(disk);
    EXPECT_EQ(game_data->state, game_state_playing);
    EXPECT_TRUE(recorder_is_recording());
}

TEST_F(epilogue, an_end_screen_without_a_place_for_its_text_is_skipped)
{
    make_layout("inge"_tag, {{"stat"_tag, 1, {0, 0, 40, 200}}});
    make_tag("text"_tag, "epil"_tag, "end", "a");
    make_tag(collection_group, "inge"_tag, "end", read_tag(find_tag(collection_group, "baie"_tag)), collection_version);
    start_battle({{swordsman, 0, 40, 60}});
    end_battle(end_state_success);
    EXPECT_EQ(game_data->state, game_state_main_menu);
}

TEST_F(epilogue, a_damaged_save_is_told_of_legibly_after_the_movie)
{
    make_layout("suyw"_tag, {{"read"_tag, 1, {0, 0, 40, 200}}});
    platform::create_folder("cutscenes");
    platform::write_whole_file("cutscenes\\lost", "?", 1);
    start_battle({{swordsman, 0, 40, 60}}, 1, [](mesh_file &mesh) { copy_text(mesh.header.failure_movie, "lost"); });
    run_to(10);
    ASSERT_NE(write_saved_game("spoilt", make_snapshot(160, 120)), no_tag_identifier);
    create_local_tag(saved_game_group, "spoilt", recording_version);
    set_drawing_enabled(true);
    end_battle(end_state_over);
    EXPECT_NE(font, NONE);
    EXPECT_EQ(game_data->state, game_state_main_menu);
}

TEST_F(epilogue, an_item_that_a_layout_adds_is_a_choice)
{
    make_layout("epdi"_tag,
        {{"butt"_tag, epilogue_main_menu, {0, 0, 40, 200}}, {"stat"_tag, epilogue_decoration, {80, 0, 120, 200}},
            {"read"_tag, 10, {40, 0, 80, 200}}});
    start_battle({{swordsman, 1, 40, 60}}, 1, [](mesh_file &mesh) { mesh.header.post_game_collection_tag = "baie"_tag; });
    set_drawing_enabled(true);
    end_battle(end_state_over);
    EXPECT_EQ(game_data->state, game_state_playing); // once more
    EXPECT_TRUE(shows_decoration);
}

} // namespace
