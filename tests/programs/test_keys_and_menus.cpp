// What a player reaches with the function keys and from the main menu, on the starter game's data.

#include "bitmap_dialogs/buttons.h"
#include "bitmap_dialogs/list_control.h"
#include "bitmap_dialogs/static_text.h"
#include "bitmap_dialogs/string_lists.h"
#include "bitmap_dialogs/text_fields.h"
#include "hardware/screen.h"
#include "images/collections.h"
#include "input/key_codes.h"
#include "input/key_sets.h"
#include "interface/command_modes.h"
#include "interface/control_panel.h"
#include "interface/quit_dialog.h"
#include "interface/selected_units.h"
#include "interface/selection_orders.h"
#include "interface/status_bar.h"
#include "networking/modules/network_modules.h"
#include "platform/input.h"
#include "render/auto_camera.h"
#include "screens/epilogue.h"
#include "shell/saved_games.h"
#include "simulation/match/game_preferences.h"
#include "simulation/match/recording.h"
#include "simulation/units/formations.h"
#include "tag_files/local_tags.h"
#include "tag_files/tag_groups.h"
#include "tests/support/network_players.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

struct player_at_home : testing::Test, network_party {
    game_machine &machine = add_machine();

    player_at_home()
    {
        machine.ask([] { set_game_preference(preference_open_information, false); });
        run_for(100);
    }

    template <class question> bool comes_to(question is_so)
    {
        return run_until([&] { return machine.ask(is_so); });
    }

    bool start_battle()
    {
        machine.ask([] { game_machine::errand = [] { start_single_player_map(first_map, true); }; });
        return comes_to([] { return is_in_battle() && game_data->game_time > 2; });
    }

    void type(int16_t key)
    {
        machine.ask([=] { enqueue_input_sample({.mouse_x = 320, .mouse_y = 240, .typed_character = NONE, .typed_key = key}); });
        run_for(70);
    }

    void type_with(int16_t held_key, int16_t key, char32_t character = 0)
    {
        for (const auto &[code, is_down] : {std::pair{held_key, true}, {key, true}, {key, false}, {held_key, false}}) {
            machine.ask([=, code = code, is_down = is_down] {
                platform::add_key_event(get_platform_keys(code).first, is_down, code == key ? character : 0);
            });
            run_for(70);
        }
    }

    std::string get_text(uint16_t item)
    {
        return machine.ask([=] {
            char text[256] = "";
            static_text_get_text(get_front_dialog(), item, text, sizeof(text));
            return std::string(text);
        });
    }

    void leave_battle()
    {
        machine.ask([] { quit_game(); });
        run_for(100);
    }
};

} // namespace

TEST_F(player_at_home, function_keys_switch_there_and_back_while_the_battle_is_drawn)
{
    const struct {
        int16_t there, back;
        int32_t (*get_setting)();
    } keys[] = {
        {key_f2, key_f1, []() -> int32_t { return game_data->speed_index; }},
        {key_f5, key_f5, []() -> int32_t { return screen_is_high_resolution(); }},
        {key_f6, key_f6, []() -> int32_t { return status_bar_is_visible(nullptr); }},
        {key_f11, key_f11, []() -> int32_t { return screen.flags & screen_view_detail; }},
    };
    ASSERT_TRUE(start_battle());
    machine.ask([] { set_drawing_enabled(true); });
    for (const auto &it : keys) {
        const auto get_setting = [get = it.get_setting] { return get(); };
        const int32_t before = machine.ask(get_setting);
        type(it.there);
        EXPECT_NE(machine.ask(get_setting), before) << it.there;
        type(it.back);
        EXPECT_EQ(machine.ask(get_setting), before) << it.back;
    }
}

TEST_F(player_at_home, a_new_game_starts_on_the_first_map_until_there_is_a_choice)
{
    constexpr uint16_t new_game = 2, accept = 1, cancel = 2, maps = 3;
    const auto tells_story_of = [&](tag map) {
        return machine.ask([=] { return get_state_under_dialogs() == game_state_before_map && get_game_setup()->map == map; });
    };
    ASSERT_TRUE(press(machine, new_game));
    EXPECT_TRUE(tells_story_of(first_map));
    type(key_escape);
    ASSERT_TRUE(comes_to([] { return is_in_battle(); }));
    leave_battle();

    machine.ask([] { mark_level_reached("l2"_tag); });
    ASSERT_TRUE(press(machine, new_game));
    EXPECT_EQ(machine.ask([] { return list_control_get_row_count(get_front_dialog(), maps); }), 2) << "not the third";
    ASSERT_TRUE(press(machine, cancel));
    EXPECT_EQ(machine.ask([] { return game_data->state; }), game_state_main_menu);

    ASSERT_TRUE(press(machine, new_game));
    machine.ask([] { list_control_select_row(get_front_dialog(), maps, 1); });
    ASSERT_TRUE(press(machine, accept));
    EXPECT_TRUE(tells_story_of("l2"_tag));
    EXPECT_FALSE(machine.ask([] { return get_game_setup()->options & option_series_goes_on; })) << "without veterans";
}

TEST_F(player_at_home, a_battle_is_saved_and_taken_up_again_from_the_quit_dialog)
{
    constexpr uint16_t restore = 3, save = 5, accept = 1, cancel = 2, menu_load = 4, delete_save = 6;
    const auto get_time = [] { return game_data->game_time; };
    ASSERT_TRUE(start_battle());
    type(key_escape);
    run_for(500);
    const int32_t saved_at = machine.ask(get_time);
    EXPECT_FALSE(machine.ask([] { return dialog_item_enabled(get_front_dialog(), restore); }));
    ASSERT_TRUE(press(machine, save) && press(machine, accept));
    EXPECT_EQ(machine.ask([] { return count_saved_games(); }), 1);

    ASSERT_TRUE(comes_to([=] { return game_data->game_time > saved_at + 60; }));
    type(key_escape);
    ASSERT_TRUE(press(machine, restore));
    EXPECT_NEAR(machine.ask(get_time), saved_at + 10, 10);
    EXPECT_TRUE(machine.ask([] { return is_in_battle() && game_is_single_player() && !quit_dialog_is_open(); }));

    leave_battle();
    ASSERT_TRUE(press(machine, menu_load) && press(machine, delete_save) && press(machine, accept) && press(machine, cancel));
    EXPECT_FALSE(machine.ask([] { return dialog_item_enabled(get_front_dialog(), menu_load); })) << "the only one is deleted";
}

TEST_F(player_at_home, a_saved_games_level_is_the_chosen_one_from_then_on)
{
    constexpr uint16_t save = 5, accept = 1, menu_load = 4;
    const auto get_level = [] { return game_data->difficulty; };
    const auto choose_level = [&](uint16_t level) { machine.ask([=] { game_preferences->difficulty = level; }); };
    choose_level(4);
    ASSERT_TRUE(start_battle());
    type(key_escape);
    ASSERT_TRUE(press(machine, save) && press(machine, accept));
    leave_battle();

    choose_level(1);
    ASSERT_TRUE(press(machine, menu_load) && press(machine, accept) && comes_to([] { return is_in_battle(); }));
    EXPECT_EQ(machine.ask(get_level), 4);
    machine.ask([] { game_machine::errand = restart_map; });
    run_for(500);
    EXPECT_EQ(machine.ask(get_level), 4);
    leave_battle();
    EXPECT_EQ(machine.ask([] { return game_preferences->difficulty; }), 4) << "as the preferences show";
    ASSERT_TRUE(start_battle());
    EXPECT_EQ(machine.ask(get_level), 4);
}

TEST_F(player_at_home, each_screen_size_has_its_control_panel)
{
    constexpr uint16_t preferences = 8, accept = 1, modes = 19;
    const struct {
        int32_t mode, width;
        uint16_t special_ability, vanguard;
    } sizes[] = {{2, 640, 6, 12}, {1, 800, 6, 16}, {0, 1024, 9, 19}};
    const auto click = [&](uint16_t item) {
        machine.ask([=] { hit_dialog_item(get_control_panel_dialog(), nullptr, item); });
        run_for(500);
    };
    for (const auto &it : sizes) {
        SCOPED_TRACE(it.width);
        ASSERT_TRUE(press(machine, preferences));
        machine.ask([=] { string_list_select_value(get_front_dialog(), modes, it.mode); });
        ASSERT_TRUE(press(machine, accept) && start_battle());
        EXPECT_EQ(machine.ask([] { return screen.width; }), it.width);
        machine.ask([] {
            for (int16_t unit = 0; unit < monsters.high_water_count; ++unit)
                if (monsters.get(unit) && monsters[unit].player == get_local_player_index())
                    edit_selection(unit, selection_add);
        });
        click(it.vanguard);
        EXPECT_EQ(machine.ask([] { return get_current_formation(); }), formation_vanguard);
        click(it.special_ability);
        EXPECT_EQ(machine.ask([] { return get_command_mode(); }), special_ability_mode);
        leave_battle();
    }
}

TEST_F(player_at_home, a_look_at_another_display_leaves_the_fog)
{
    constexpr uint16_t preferences = 8, devices = 10, fog = 21;
    ASSERT_TRUE(press(machine, preferences));
    machine.ask([] {
        checkbox_set_state(get_front_dialog(), fog, true);
        hit_dialog_item(get_front_dialog(), nullptr, devices); // the processor draws no fog
    });
    run_for(500);
    EXPECT_TRUE(machine.ask([] { return checkbox_get_state(get_front_dialog(), fog); }));
}

TEST_F(player_at_home, the_last_battle_is_kept_as_a_film_watched_renamed_and_deleted)
{
    constexpr uint16_t films = 5, accept = 1, keep_last = 7, delete_film = 8, rename = 13, name_field = 3;
    ASSERT_TRUE(start_battle());
    run_for(2000);
    leave_battle();
    const auto count_films = [] { return count_tags_of_group(film_group); };
    const auto before = machine.ask(count_films);
    ASSERT_TRUE(press(machine, films) && press(machine, keep_last) && press(machine, accept));
    EXPECT_EQ(machine.ask(count_films), before + 1);
    ASSERT_TRUE(press(machine, accept));
    EXPECT_TRUE(comes_to([] { return is_in_battle() && game_is_replay(); }));
    machine.ask([] { set_game_preference(preference_automatic_camera, true); }); // as it may be in others' battles
    type(key_f12);
    EXPECT_TRUE(machine.ask([] { return get_camera_mode() & camera_is_automatic; }));
    EXPECT_TRUE(machine.ask([] { return game_preference_is_set(preference_automatic_camera); }));

    leave_battle(); // the films are listed again
    ASSERT_TRUE(press(machine, rename));
    machine.ask([] { edit_control_set_text(get_front_dialog(), name_field, "a rout"); });
    ASSERT_TRUE(press(machine, accept));
    EXPECT_TRUE(machine.ask([] { return find_tag_by_name(film_group, "a rout") != no_tag_identifier; }));
    ASSERT_TRUE(press(machine, delete_film) && press(machine, accept));
    EXPECT_EQ(machine.ask(count_films), before);
}

TEST_F(player_at_home, a_film_that_cannot_be_shown_says_why)
{
    constexpr uint16_t films = 5, accept = 1, play_last = 9, notice = 3;
    const auto change_last_film = [&](void (*change)(recording_header & header)) {
        machine.ask([=] {
            const tag_identifier film = find_last_recording();
            std::vector<uint8_t> data;
            read_tag_data(film, 0, get_tag_size(film), data);
            change(*reinterpret_cast<recording_header *>(data.data()));
            write_whole_local_tag(film_group, std::string(get_tag_name(film)).c_str(), recording_version, data);
        });
    };
    ASSERT_TRUE(start_battle());
    leave_battle();
    change_last_film([](recording_header &header) { header.setup.map = "lost"_tag; });
    ASSERT_TRUE(press(machine, films) && press(machine, play_last));
    EXPECT_TRUE(get_text(notice).starts_with("The film's map")) << get_text(notice);
    ASSERT_TRUE(press(machine, accept)); // the films are listed again

    change_last_film([](recording_header &header) { header.version = 0x7777; });
    ASSERT_TRUE(press(machine, play_last));
    EXPECT_TRUE(get_text(notice).starts_with("The film \"last battle\" is damaged")) << get_text(notice);
}

TEST_F(player_at_home, without_a_network_the_menu_warns_until_it_is_told_not_to)
{
    constexpr uint16_t accept = 1, never_again = 2, warning = 3, network_game = 3;
    const auto is_warned = [&] {
        machine.ask([] { set_next_game_state(game_state_main_menu); });
        run_for(100);
        return machine.ask([] { return modal_dialog_is_running(); });
    };
    EXPECT_FALSE(is_warned());
    machine.ask([] { close_all_network_modules(); });
    for (const uint16_t answer : {accept, never_again}) {
        ASSERT_TRUE(is_warned());
        EXPECT_TRUE(get_text(warning).starts_with("This machine has no network"));
        ASSERT_TRUE(press(machine, answer));
    }
    EXPECT_FALSE(is_warned());
    EXPECT_FALSE(machine.ask([] { return dialog_item_enabled(get_front_dialog(), network_game); }));
}

TEST_F(player_at_home, the_tips_go_round_and_open_again_where_they_were_closed)
{
    constexpr uint16_t close = 1, objectives = 4, next = 5, counter = 7;
    ASSERT_TRUE(start_battle());
    type(key_slash);
    run_for(500);
    EXPECT_GT(machine.ask([] { return list_control_get_row_count(get_front_dialog(), objectives); }), 0);
    const std::string first = get_text(counter), total = first.substr(4);
    ASSERT_EQ(first, "1 / " + total);
    for (int32_t page = 0; page <= std::stoi(total); ++page)
        ASSERT_TRUE(press(machine, next));
    ASSERT_TRUE(press(machine, close));
    run_for(500);
    type(key_slash);
    run_for(500);
    EXPECT_EQ(get_text(counter), "2 / " + total);
}

TEST_F(player_at_home, a_battle_given_up_by_its_key_waits_for_a_choice_and_lets_its_film_be_kept_once)
{
    constexpr uint16_t accept = 1;
    ASSERT_TRUE(start_battle());
    type(keypad_minus);
    EXPECT_FALSE(machine.ask([] { return game_data->flags & game_has_ended; })) << "only with Control";
    machine.ask([] { select_key_set(1); }); // left-handed players draw back with it, and aim with Control
    type_with(key_control, keypad_minus);
    EXPECT_FALSE(machine.ask([] { return game_data->flags & game_has_ended; }));
    machine.ask([] { select_key_set(0); });
    type_with(key_control, keypad_minus);
    ASSERT_TRUE(machine.ask([] { return game_data->flags & game_has_ended; }));
    run_for(12000);
    ASSERT_TRUE(press(machine, epilogue_save_film) && press(machine, accept));
    EXPECT_EQ(machine.ask([] { return count_tags_of_group(film_group); }), 2);
    EXPECT_FALSE(machine.ask([] { return dialog_item_enabled(get_front_dialog(), epilogue_save_film); }));
    ASSERT_TRUE(press(machine, epilogue_main_menu));
    EXPECT_TRUE(comes_to([] { return game_data->state == game_state_main_menu; }));

    type_with(key_alt, key_q, 'q');
    EXPECT_TRUE(comes_to([] { return game_data->state == game_state_leave_main_loop; }));
}

TEST_F(player_at_home, the_gore_lock_takes_a_password_typed_twice_and_opens_to_no_other)
{
    constexpr uint16_t preferences = 8, lock = 15, accept = 1, password_field = 3, second_field = 4;
    const auto enter = [&](const char *password, const char *repeated) { // true: gore is hidden then
        machine.ask([=] {
            edit_control_set_text(get_front_dialog(), password_field, password);
            edit_control_set_text(get_front_dialog(), second_field, repeated);
        });
        EXPECT_TRUE(press(machine, accept));
        return machine.ask([] { return game_preference_is_set(preference_reduced_gore); });
    };
    ASSERT_TRUE(press(machine, preferences) && press(machine, lock));
    EXPECT_FALSE(enter("owl", "awl"));
    EXPECT_TRUE(enter("owl", "owl"));
    ASSERT_TRUE(press(machine, lock));
    EXPECT_TRUE(machine.ask([] { return get_front_dialog()->background_collection == find_collection("innb"_tag); }));
    EXPECT_TRUE(enter("awl", ""));
    EXPECT_FALSE(enter("owl", ""));
}
