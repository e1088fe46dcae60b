// What only a game with others offers at the keyboard and on the screen.

#include "tests/multiplayer/party.h"

#include "bitmap_dialogs/buttons.h"
#include "cseries/bit_vectors.h"
#include "input/key_codes.h"
#include "interface/command_modes.h"
#include "interface/control_panel.h"
#include "interface/game_view.h"
#include "interface/overhead_map.h"
#include "interface/overhead_map_picture.h"
#include "interface/selected_units.h"
#include "interface/selection_orders.h"
#include "interface/status_bar.h"
#include "platform/input.h"
#include "simulation/match/alliances.h"
#include "simulation/match/game_preferences.h"
#include "simulation/presentation.h"

using namespace vask;

namespace {

// Three players of one team; the first is its captain. Their keys and mice are the system's.
struct team_mates : party_test {
    void SetUp() override
    {
        gather(3, [](game_description &game) {
            game.parameters.map = first_map;
            game.parameters.net_game_type = net_game_type_single_player;
            game.parameters.options = option_campaign;
        });
        for (game_machine &machine : machines)
            machine.ask([] {
                set_game_preference(preference_open_information, false);
                platform::add_pointer_event(320, 240);
            });
        ASSERT_TRUE(get_ready() && press(host(), start_button) && wait_for(host(), in_battle));
        run_for(1000);
    }

    void type(game_machine &machine, int16_t key)
    {
        for (const bool is_down : {true, false}) {
            machine.ask([=] { platform::add_key_event(get_platform_keys(key).first, is_down); });
            run_for(70);
        }
    }
    void move_mouse(game_machine &machine, point2d to, bool is_pressed)
    {
        machine.ask([=] {
            platform::add_pointer_event(to.x, to.y);
            platform::add_button_event(platform::left_button, is_pressed);
        });
        run_for(70);
    }
    void click(game_machine &machine, dialog *(*get_dialog)(), uint16_t item, uint32_t pause = 600)
    {
        const point2d place = machine.ask([=] {
            rectangle bounds = get_dialog_item_bounds(get_dialog(), item);
            offset_rect(bounds, get_dialog()->bounds.left, get_dialog()->bounds.top);
            return point2d{static_cast<int16_t>(bounds.left + 10), static_cast<int16_t>(bounds.top + 10)};
        });
        move_mouse(machine, place, true);
        move_mouse(machine, place, false);
        run_for(pause);
    }
    void draw_a_frame(game_machine &machine)
    {
        machine.ask([] { set_drawing_enabled(true); });
        run_for(40);
        machine.ask([] { set_drawing_enabled(false); });
    }
};

} // namespace

TEST_F(team_mates, the_captain_gives_a_unit_to_the_one_he_chooses_and_takes_it_back)
{
    const int16_t unit = host().ask([] {
        int16_t own = 0;
        while (!monsters.get(own) || !(get_monster_control_flags(own) & monster_is_commandable))
            ++own;
        select_alone(own);
        return own;
    });
    const auto expect_owner = [&](int16_t player) {
        run_for(600);
        for (game_machine &machine : machines)
            EXPECT_EQ(machine.ask([=] { return monsters[unit].player; }), player);
    };
    expect_owner(0);
    for (const char *dialog : {"opens", "closes"}) {
        type(host(), key_backslash);
        EXPECT_EQ(host().ask([] { return get_command_mode(); }), give_units_mode);
        type(host(), key_escape);
        EXPECT_EQ(host().ask([] { return get_command_mode(); }), no_command_mode) << "Escape " << dialog << " the dialog";
    }
    type(host(), key_backslash);
    draw_a_frame(host());
    type(host(), key_2);
    expect_owner(2);
    EXPECT_EQ(host().ask([] { return get_selection().count; }), 0);

    host().ask([=] { select_alone(unit); });
    type(host(), key_backslash);
    expect_owner(0);
}

TEST_F(team_mates, one_draws_on_the_overhead_map_for_the_others_and_wipes_it)
{
    constexpr uint16_t clear_button = 6, draw_button = 7;
    game_machine &artist = machines[1];
    type(host(), key_tab);
    run_for(600);
    EXPECT_FALSE(host().ask([] { return overhead_map_shown(); }));
    click(artist, get_status_bar_dialog, draw_button);
    run_for(600);
    EXPECT_TRUE(host().ask([] { return overhead_map_shown(); })) << "he is made to look";

    const auto get_pixel = [&](game_machine &machine) { // in the middle of the stroke
        draw_a_frame(machine);
        return machine.ask([] { return get_bitmap_row(get_overhead_picture(), 10)[45]; });
    };
    const uint8_t ground = get_pixel(artist);
    const point2d corner = artist.ask([] {
        rectangle view;
        get_game_view_rectangle(view);
        return point2d{static_cast<int16_t>(view.right - 5 - get_overhead_picture().width), static_cast<int16_t>(view.top + 5)};
    });
    for (int32_t x = 10; x <= 100; x += 3) // more points than one command takes
        move_mouse(artist, {static_cast<int16_t>(corner.x + x), static_cast<int16_t>(corner.y + 10)}, x < 100);
    run_for(600);
    const uint8_t ink = get_pixel(artist);
    EXPECT_NE(ink, ground);
    EXPECT_EQ(get_pixel(host()), ink);
    EXPECT_EQ(host().ask([=] {
        return std::count(
            get_bitmap_row(get_overhead_picture(), 10) + 10, get_bitmap_row(get_overhead_picture(), 10) + 97, ink);
    }),
        87)
        << "without a gap";
    click(artist, get_status_bar_dialog, clear_button);
    EXPECT_EQ(get_pixel(host()), ground);
}

TEST_F(team_mates, f9_shows_the_army_on_the_overhead_map_in_its_own_colour_and_in_green_again)
{
    const auto count_green_dots = [&] {
        run_for(600);
        draw_a_frame(host());
        return host().ask([] {
            const bitmap &map = get_overhead_picture();
            const bitmap screen_like = {.pixel_format = pixel_format_565};
            const auto *colors = static_cast<const uint16_t *>(get_overhead_shading(overhead_shows_sides, screen_like));
            ptrdiff_t count = 0;
            for (int16_t y = 0; y < map.height; ++y)
                count += std::count_if(get_bitmap_row(map, y), get_bitmap_row(map, y) + map.width,
                    [=](uint8_t pixel) { return colors[pixel] == 0x07E0; });
            return count;
        });
    };
    EXPECT_GT(count_green_dots(), 0);
    type(host(), key_f9);
    EXPECT_EQ(count_green_dots(), 0);
    type(host(), key_f9);
    EXPECT_GT(count_green_dots(), 0);
}

TEST_F(team_mates, the_control_panel_opens_a_line_to_the_team_which_a_click_closes)
{
    constexpr uint16_t chat_button = 1;
    host().ask([] { set_control_panel_visible(true); });
    EXPECT_EQ(host().ask([] { return std::string(button_get_text(get_control_panel_dialog(), chat_button)); }), "Team");
    click(host(), get_control_panel_dialog, chat_button);
    EXPECT_EQ(host().ask([] { return get_command_mode(); }), team_chat_mode);
    move_mouse(host(), {320, 240}, true);
    EXPECT_EQ(host().ask([] { return get_command_mode(); }), no_command_mode);
    move_mouse(host(), {320, 240}, false);

    // A quick click comes before the line, which it would close, but after an order.
    constexpr uint16_t vanguard_button = 19;
    click(host(), get_control_panel_dialog, vanguard_button, 0);
    move_mouse(host(), {320, 240}, true);
    EXPECT_EQ(host().ask([] { return get_current_formation(); }), formation_vanguard);
    move_mouse(host(), {320, 240}, false);
    click(host(), get_control_panel_dialog, chat_button, 0);
    move_mouse(host(), {320, 240}, true);
    move_mouse(host(), {320, 240}, false);
    run_for(600);
    EXPECT_EQ(host().ask([] { return get_command_mode(); }), team_chat_mode);
}

TEST_F(team_mates, the_chat_button_names_those_who_read_the_line)
{
    constexpr struct {
        int16_t player_count;
        command_mode mode; // of the line that is being typed
        const char *label;
    } cases[] = {{3, no_command_mode, "Team"}, {3, public_chat_mode, "Chat"}, {1, team_chat_mode, "Team"},
        {1, no_command_mode, "Chat"}, {2, no_command_mode, "Team"}};
    host().ask([] { set_control_panel_visible(true); });
    for (const auto &[player_count, mode, label] : cases)
        EXPECT_EQ(host().ask([=] {
            teams[get_local_team_index()].player_count = player_count;
            set_command_mode(mode);
            update_control_panel();
            return std::string(button_get_text(get_control_panel_dialog(), 1));
        }),
            label);
}

TEST_F(party_test, a_line_is_typed_and_an_alliance_made_by_keys_and_the_results_are_drawn)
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
    const int16_t unit = client.ask([] {
        set_drawing_enabled(true);
        int16_t own = 0;
        while (!monsters.get(own) || monsters[own].player != get_local_player_index())
            ++own;
        select_alone(own);
        return own;
    });
    type(NONE, key_escape); // the battle goes on while he is asked whether he leaves
    type(action_chat);
    client.ask([=] { remove_monster_from_selection(unit); }); // he falls while the player types
    type(NONE, key_a, 'a');
    type(NONE, key_enter);
    type(NONE, key_escape);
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
    client.ask([] { set_control_panel_visible(true); });
    for (const bool has_lost : {true, false})
        EXPECT_EQ(client.ask([=] {
            constexpr uint16_t alliance_button = 10;
            set_flags(teams[first_other].flags, team_is_out_of_the_game, has_lost);
            update_control_panel();
            return dialog_item_enabled(get_control_panel_dialog(), alliance_button);
        }),
            !has_lost);

    ASSERT_TRUE(wait_for(client, after_game, 30000));
    for (uint16_t view : {14, 17, 18}) { // a table and two graphs
        EXPECT_TRUE(press(client, view)) << view;
        client.ask(
            [] { game_machine::on_waking = [] { set_drawing_enabled(true), redraw_screen(), set_drawing_enabled(false); }; });
        run_for(100);
    }
}
