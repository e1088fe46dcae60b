#include "input/key_codes.h"
#include "interface/command_modes.h"
#include "interface/selected_units.h"
#include "interface/selection.h"
#include "interface/selection_description.h"
#include "interface/selection_orders.h"
#include "platform/clock.h"
#include "render/picking.h"
#include "simulation/match/commands.h"
#include "simulation/match/world_checksum.h"
#include "tests/support/player_input.h"

#include <algorithm>

using namespace vask;

namespace {

std::vector<int16_t> get_selected()
{
    std::vector<int16_t> units(get_selection().get().begin(), get_selection().get().end());
    std::sort(units.begin(), units.end());
    return units;
}
using units = std::vector<int16_t>;

// Three swordsmen and two bowmen in front of the camera, which looks along x; two enemies far behind.
struct selection : played_battle {
    selection()
    {
        start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 76, 62}, {swordsman, 0, 76, 64}, {bowman, 0, 74, 61},
            {bowman, 0, 74, 63}, {swordsman, 1, 90, 61}, {swordsman, 1, 90, 63}});
        wait(8);
    }

    const uint8_t *click_for_payload() // of the command that it gives
    {
        game_data->speed_index = 0; // so that nothing takes it from the queue
        click();
        static const uint8_t none[32] = {1};
        const command_header *command = dequeue_outgoing_command();
        EXPECT_NE(command, nullptr);
        return command ? reinterpret_cast<const uint8_t *>(command + 1) : none;
    }
};

TEST_F(selection, a_click_selects_and_sends)
{
    click_at(body(1));
    EXPECT_EQ(get_selected(), units{1});
    click_at(ground(80, 66));
    wait(8);
    ASSERT_EQ(monsters[1].waypoint_count, 1);
    EXPECT_LT(distance2d(monsters[1].waypoints[0], {80 * world_one, 66 * world_one}), 64);
    EXPECT_EQ(monsters[0].waypoint_count, 0);

    click_at(body(5));
    wait(8);
    EXPECT_EQ(monsters[1].target, 5);
    EXPECT_EQ(get_selected(), units{1}) << "it stays selected after an order";
}

// Small units are easy to hit. The right button finds room to stand beside them.
TEST_F(selection, a_click_beside_a_friend_selects_him_or_with_the_right_button_sends_others_there)
{
    const auto click_beside = [&](int16_t unit, action_flag button) {
        aim(body(unit));
        pick_query query;
        do {
            --mouse.x;
            start_pick_at_point(query, get_mouse_on_view(), pick_objects);
        } while (pick_next_object(query));
        mouse.x = static_cast<int16_t>(mouse.x - 2);
        press_key(button);
        wait(10);
    };
    click_beside(0, action_left_button);
    EXPECT_EQ(get_selected(), units{0});
    click_beside(1, action_left_button);
    EXPECT_EQ(get_selected(), units{1});
    click_beside(0, action_right_button);
    EXPECT_EQ(get_selected(), units{1});
    EXPECT_EQ(monsters[1].waypoint_count, 1);
}

TEST_F(selection, shift_gathers_waypoints_and_units)
{
    click_at(body(0));
    click_at(body(2), true);
    EXPECT_EQ(get_selected(), (units{0, 2}));
    click_at(body(2), true);
    EXPECT_EQ(get_selected(), units{0});

    click_at(ground(80, 66), true);
    click_at(ground(80, 68), true);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 0) << "not yet sent";
    click_at(ground(78, 68));
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 3);

    for (int32_t cell_y : {58, 56, 58})
        click_at(ground(84, cell_y), true);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 2);
    EXPECT_TRUE(monsters[0].flags & monster_waypoints_loop);
}

TEST_F(selection, a_quick_drag_turns_and_a_slow_one_draws_a_box)
{
    click_at(body(1));
    aim(ground(80, 62));
    hold(action_left_button);
    sample();
    aim(ground(80, 66)); // along +y
    sample();
    release(action_left_button);
    wait(8);
    ASSERT_EQ(monsters[1].waypoint_count, 1);
    EXPECT_LT(angle_difference(monsters[1].final_facing, quarter_circle), 1024);

    start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 76, 68}, {bowman, 0, 74, 61}, {bowman, 0, 74, 63}});
    wait(8);
    const struct {
        const char *what;
        world_point3d from, to;
    } drags[] = {
        {"to the right", ground(78, 59), ground(72, 64)},
        {"to the upper left", ground(72, 64), ground(78, 59)},
    };
    for (const auto &drag : drags) {
        press_key(action_deselect_all);
        aim(drag.from);
        hold(action_left_button);
        sample();
        aim(drag.to);
        wait(8);
        rectangle box;
        EXPECT_TRUE(get_selection_drag_box(box));
        release(action_left_button);
        wait(8);
        EXPECT_FALSE(get_selection_drag_box(box));
        EXPECT_EQ(get_selected(), (units{0, 2, 3})) << drag.what;
        EXPECT_EQ(monsters[0].waypoint_count, 0) << "a box gives no order";
    }
}

TEST_F(selection, a_double_click_and_a_key_select_many)
{
    aim(body(1));
    click();
    click();
    EXPECT_EQ(get_selected(), (units{0, 1, 2}));
    press_key(action_select_all_visible);
    EXPECT_EQ(get_selected(), (units{0, 1, 2, 3, 4}));
    press_key(action_select_all_visible);
    EXPECT_EQ(get_selected(), units{});
}

TEST_F(selection, groups_are_stored_and_recalled)
{
    const auto press_digit = [&](int32_t samples) {
        hold(action_group_mode);
        sample();
        for (int32_t i = 0; i < samples; ++i)
            sample(bit(action_number_key) | uint64_t{2} << (action_number_key + 1));
        release(action_group_mode);
        wait(12);
    };
    click_at(body(3));
    press_digit(16);
    click_at(body(1));
    press_digit(3);
    EXPECT_EQ(get_selected(), units{3});
    EXPECT_EQ(get_command_mode(), no_command_mode);
}

TEST_F(selection, keys_name_a_unit_turn_a_line_and_bring_the_camera)
{
    start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 76, 62}, {swordsman, 0, 76, 64}, {swordsman, 1, 10, 110}});
    wait(8);
    click_at(body(0));
    press_key(action_rename_mode);
    for (const auto &[key, character] : {std::pair<int16_t, int16_t>{key_a, 'a'}, {key_enter, NONE}}) {
        enqueue_input_sample({.mouse_x = mouse.x, .mouse_y = mouse.y, .typed_character = character, .typed_key = key});
        wait(8);
    }
    EXPECT_STREQ(get_monster_name(0), "a");

    click_at(body(2), true);
    const world_point3d middle = where_is(1);
    press_key(action_center_on_selection);
    EXPECT_NEAR(get_observer_location().y, middle.y, 64);
    press_key(action_rotate_selection_left);
    wait(60);
    EXPECT_GT(where_is(0).x, middle.x);
    EXPECT_LT(where_is(2).x, middle.x);
}

TEST_F(selection, an_enemy_is_only_looked_at)
{
    click_at(body(5));
    EXPECT_TRUE(selection_is_foreign());
    press_key(action_order_scatter);
    set_command_mode(attack_mode);
    EXPECT_EQ(get_command_mode(), no_command_mode);
    wait(8);
    EXPECT_EQ(monsters[5].waypoint_count, 0);
    click_at(ground(80, 62));
    EXPECT_EQ(get_selected(), units{});
}

TEST_F(selection, nothing_names_a_unit_that_has_left)
{
    aim(body(1));
    click();
    click();
    aim(ground(80, 62));
    hold(action_left_button);
    sample();
    delete_monster(1, false);
    release(action_left_button);
    wait(8);
    EXPECT_EQ(get_selected(), (units{0, 2}));
    EXPECT_EQ(monsters[0].waypoint_count, 1);
    for (int16_t unit : {0, 2})
        delete_monster(unit, false);
    wait(10);
    EXPECT_EQ(get_selected(), units{});
}

// Whatever the player does short of an order, the battle goes on as without him.
TEST_F(selection, selecting_does_not_change_the_battle)
{
    const auto run = [&](bool plays) {
        start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 78, 90}, {swordsman, 1, 82, 90}});
        for (int32_t round = 0; round < 10 && plays; ++round) {
            wait(8);
            click_at(body(0));
            press_key(action_select_all_visible);
            held = bit(round & 1 ? action_orbit_right : action_orbit_left);
            wait(3);
            held = 0;
        }
        run_to(300);
        return std::pair(checksum_world(), get_game_random_seed());
    };
    EXPECT_EQ(run(true), run(false));
}

TEST_F(selection, a_unit_that_is_not_solid_is_lit_and_boxed_and_needs_no_portrait)
{
    object &ghost = objects[monsters[0].object];
    game_data->speed_index = 0; // standing, he would be solid again
    ghost.flags &= ~object_is_solid;
    aim(body(0));
    platform::step_clock(300);
    wait(2);
    EXPECT_TRUE(ghost.flags & object_is_under_cursor);
    aim(ground(78, 58));
    hold(action_left_button);
    sample();
    aim(ground(75, 61));
    wait(8);
    release(action_left_button);
    wait(1);
    EXPECT_TRUE(get_selection().contains(0));

    const unit_picture portrait = get_selection_portrait();
    EXPECT_NE(portrait.collection, NONE);
    EXPECT_EQ(portrait.sequence, NONE);
}

TEST_F(selection, a_shot_at_a_bank_aims_at_the_ground_not_at_the_water_below_it)
{
    click_at(body(3));
    aim(ground(80, 66));
    for (int32_t y = 64; y < 69; ++y)
        for (int32_t x = 78; x < 83; ++x) {
            get_mesh_cell(x, y)->media_height = -150;
            get_mesh_cell(x, y)->flags |= cell_has_media_mask;
        }
    set_command_mode(attack_mode);
    hold(action_attack_mode);
    EXPECT_EQ(read_big_endian_32(click_for_payload() + offsetof(attack_location_payload, location) + 8), 0u);
}

TEST_F(selection, a_captain_sends_a_team_mates_units_in_the_formation_that_he_chose)
{
    click_at(body(1));
    monsters[1].player = 2;
    set_selection_formation(formation_staggered_line);
    aim(ground(80, 66));
    const uint8_t *payload = click_for_payload();
    EXPECT_EQ(read_big_endian_16(payload), movement_takes_formation);
    EXPECT_EQ(read_big_endian_16(payload + 2), formation_staggered_line);
}

} // namespace
