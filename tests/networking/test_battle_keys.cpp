// What only a game with others offers at the keyboard and on the screen.

#include "tests/networking/party.h"

#include "input/key_codes.h"
#include "interface/command_modes.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_preferences.h"

using namespace vask;

TEST_F(party_test, a_line_is_typed_and_an_alliance_offered_by_keys_and_the_results_are_drawn)
{
    gather(3, [](game_description &game) {
        game.parameters.net_game_type = 0;
        game.parameters.time_limit = 150;
        game.parameters.options |= option_alliances;
    });
    game_machine &client = machines[1];
    client.ask([] { set_game_preference(preference_open_information, false); });
    ASSERT_TRUE(get_ready() && press(host(), start_button) && wait_for(client, in_battle));
    run_for(500);
    const auto type = [&](int16_t flag, int16_t key = NONE, int16_t character = NONE) {
        client.ask([=] {
            input_sample sample = {.mouse_x = 320, .mouse_y = 240, .typed_character = character, .typed_key = key};
            if (flag != NONE)
                set_action_flag(sample, flag);
            enqueue_input_sample(sample);
        });
        run_for(40);
    };
    client.ask([] { set_drawing_enabled(true); });
    type(action_chat);
    type(NONE, key_a, 'a');
    type(NONE, key_enter);
    type(action_alliance_mode);
    type(action_number_key); // the first of the other teams
    client.ask([] { set_drawing_enabled(false); });
    run_for(1000);
    const int16_t team = client.ask([] { return get_local_team_index(); }), first_other = team == 0;
    for (game_machine &machine : machines) {
        EXPECT_TRUE(machine.ask([] {
            return std::ranges::any_of(get_message_history(),
                [](const auto &it) { return std::string_view(it.text).ends_with(" a") || it.text == std::string_view("a"); });
        }));
        EXPECT_TRUE(machine.ask([=] { return teams_are_allied(team, first_other); }));
    }

    ASSERT_TRUE(wait_for(client, after_game, 30000));
    for (uint16_t view : {14, 17, 18}) { // a table and two graphs
        EXPECT_TRUE(press(client, view)) << view;
        client.ask(
            [] { game_machine::on_waking = [] { set_drawing_enabled(true), redraw_screen(), set_drawing_enabled(false); }; });
        run_for(100);
    }
}
