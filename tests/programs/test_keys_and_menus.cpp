// What a player reaches with the function keys and from the main menu, on the starter game's data.

#include "bitmap_dialogs/text_fields.h"
#include "hardware/screen.h"
#include "input/key_codes.h"
#include "interface/status_bar.h"
#include "screens/lock_dialogs.h"
#include "shell/recording.h"
#include "shell/saved_games.h"
#include "simulation/match/game_preferences.h"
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
        const auto type = [&](int16_t key) {
            machine.ask(
                [=] { enqueue_input_sample({.mouse_x = 320, .mouse_y = 240, .typed_character = NONE, .typed_key = key}); });
            run_for(70);
            return machine.ask(get_setting);
        };
        const int32_t before = machine.ask(get_setting);
        EXPECT_NE(type(it.there), before) << it.there;
        EXPECT_EQ(type(it.back), before) << it.back;
    }
}

TEST_F(player_at_home, the_last_battle_is_kept_as_a_film_and_watched_from_the_menu)
{
    constexpr uint16_t films = 5, accept = 1, keep_last = 7;
    ASSERT_TRUE(start_battle());
    run_for(2000);
    machine.ask([] { quit_game(); });
    run_for(100);
    const auto count_films = [] { return count_tags_of_group(film_group); };
    const auto before = machine.ask(count_films);
    ASSERT_TRUE(press(machine, films) && press(machine, keep_last) && press(machine, accept));
    EXPECT_EQ(machine.ask(count_films), before + 1);
    ASSERT_TRUE(press(machine, accept));
    EXPECT_TRUE(comes_to([] { return is_in_battle() && game_is_replay(); }));
}

TEST_F(player_at_home, the_gore_lock_takes_a_password_typed_twice_and_opens_to_no_other)
{
    const auto enter = [&](const char *password, const char *repeated) { // true: the dialog has gone
        machine.ask([=] {
            edit_control_set_text(get_front_dialog(), 3, password);
            edit_control_set_text(get_front_dialog(), 4, repeated);
        });
        return press(machine, 1) && !machine.ask([] { return modal_dialog_is_running(); });
    };
    machine.ask([] { game_machine::errand = ask_new_lock_password; });
    run_for(100);
    EXPECT_FALSE(enter("owl", "awl"));
    EXPECT_TRUE(enter("owl", "owl"));
    machine.ask([] { game_machine::errand = ask_lock_password; });
    run_for(100);
    EXPECT_FALSE(enter("awl", ""));
    EXPECT_TRUE(enter("owl", ""));
}
