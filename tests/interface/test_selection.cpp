#include "cseries/bit_vectors.h"
#include "input/key_codes.h"
#include "interface/command_line.h"
#include "interface/command_modes.h"
#include "interface/quit_dialog.h"
#include "interface/selected_units.h"
#include "interface/selection.h"
#include "interface/selection_description.h"
#include "interface/selection_orders.h"
#include "platform/clock.h"
#include "render/camera_flights.h"
#include "render/object_rendering.h"
#include "render/observer.h"
#include "render/picking.h"
#include "simulation/combat/attacks.h"
#include "simulation/match/alliances.h"
#include "simulation/match/commands.h"
#include "simulation/match/world_checksum.h"
#include "simulation/presentation.h"
#include "tests/support/played_battle.h"

#include <algorithm>
#include <functional>
#include <tuple>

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

    static void keep_commands() // in the queue
    {
        game_data->speed_index = 0;
        while (dequeue_outgoing_command()) {
        }
    }
    static const uint8_t *take_payload(int16_t type)
    {
        static const uint8_t none[32] = {1};
        const command_header *command = dequeue_outgoing_command();
        EXPECT_EQ(command ? command->type : NONE, type);
        return command ? reinterpret_cast<const uint8_t *>(command + 1) : none;
    }
    const uint8_t *click_for_payload(int16_t type)
    {
        keep_commands();
        click();
        return take_payload(type);
    }

    static units get_targets() // of the order just given
    {
        units lit;
        for (int16_t unit = 0; unit < monsters.high_water_count; ++unit)
            if (object_is_highlighted(monsters[unit].object, highlight_targeted))
                lit.push_back(unit);
        return lit;
    }

    void press_group_key(uint64_t group, int32_t samples)
    {
        hold(action_group_mode);
        sample();
        for (int32_t i = 0; i < samples; ++i)
            sample(bit(action_number_key) | group << (action_number_key + 1));
        release(action_group_mode);
        wait(12);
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
    press_key(action_order_stop);
    aim(body(2));
    press_key(action_right_button);
    wait(10);
    EXPECT_EQ(get_selected(), units{1}) << "nor does he himself stand in the way";
    EXPECT_EQ(monsters[1].waypoint_count, 1);
}

TEST_F(selection, a_click_that_slips_is_a_click)
{
    const struct {
        const char *what;
        action_flag button;
        uint64_t key;
        world_point3d place;
        int16_t beside, command; // pixels
        units selected;
    } clicks[] = {
        {"on a man", action_left_button, 0, body(1), 0, NONE, {1}},
        {"beside him", action_left_button, 0, body(1), 8, NONE, {1}},
        {"on an enemy", action_left_button, 0, body(5), 0, command_attack, {0, 1, 2, 3, 4}},
        {"on the ground", action_left_button, 0, ground(80, 70), 0, command_movement, {0, 1, 2, 3, 4}},
        {"with the right button", action_right_button, 0, ground(80, 70), 0, command_movement, {0, 1, 2, 3, 4}},
        {"of a route", action_left_button, bit(action_shift_key), ground(80, 70), 0, NONE, {0, 1, 2, 3, 4}},
    };
    for (const auto &it : clicks) {
        deselect_all();
        for (int16_t unit = 0; unit < 5; ++unit)
            edit_selection(unit, selection_add);
        keep_commands();
        aim(it.place);
        mouse.x = static_cast<int16_t>(mouse.x - it.beside);
        held = it.key;
        hold(it.button);
        sample();
        mouse.y = static_cast<int16_t>(mouse.y + 20);
        wait(2);
        release(it.button);
        wait(10);
        held = 0;
        EXPECT_EQ(get_selected(), it.selected) << it.what;
        EXPECT_EQ(has_waypoints(), it.key != 0) << it.what;
        const command_header *command = dequeue_outgoing_command();
        ASSERT_EQ(command ? command->type : NONE, it.command) << it.what;
        const bool is_march = it.command == command_movement;
        EXPECT_FALSE(is_march && read_big_endian_16(command + 1) & movement_has_facing) << it.what;
    }
}

TEST_F(selection, keys_pressed_during_a_click_count_after_it)
{
    press_key(action_select_all_visible);
    keep_commands();
    aim(ground(80, 66));
    hold(action_left_button);
    wait(4);
    hold(action_attack_mode);
    sample(bit(action_order_stop));
    sample(bit(action_order_scatter));
    release(action_left_button);
    wait(10);
    for (const int16_t type : {command_movement, command_monster_order, command_monster_order})
        take_payload(type);
    click_for_payload(command_attack_location);
    wait(10);
    press_key(action_order_stop);
    click_for_payload(command_attack_location); // for as long as its key is down
    release(action_attack_mode);
    wait(10);
    constexpr uint64_t formation = 3; // pressed at once with the button
    sample(bit(action_left_button) | bit(action_number_key) | formation << (action_number_key + 1));
    sample();
    EXPECT_EQ(read_big_endian_16(take_payload(command_movement) + offsetof(movement_payload, formation_type)), formation);
    wait(10);
    sample(bit(action_left_button) | bit(action_order_stop));
    sample();
    take_payload(command_monster_order);
    take_payload(command_movement);
}

TEST_F(selection, control_and_shift_count_for_a_click_that_they_come_with)
{
    for (const auto &[key, command] :
        {std::pair{action_attack_mode, int16_t{command_attack_location}}, {action_shift_key, int16_t{NONE}}}) {
        deselect_all();
        press_key(action_select_all_visible);
        keep_commands();
        aim(ground(80, 66));
        hold(action_left_button);
        sample();
        hold(key); // the other hand was slower
        sample();
        release(action_left_button);
        wait(2);
        release(key);
        wait(12);
        const command_header *given = dequeue_outgoing_command();
        EXPECT_EQ(given ? given->type : NONE, command);
        EXPECT_EQ(has_waypoints(), key == action_shift_key);
    }
}

TEST_F(selection, shift_gathers_waypoints_and_units)
{
    click_at(body(0));
    click_at(body(2), true);
    EXPECT_EQ(get_selected(), (units{0, 2}));
    click_at(body(2), true);
    EXPECT_EQ(get_selected(), units{0});

    for (int32_t cell_y : {66, 66, 68}) // twice is once
        click_at(ground(80, cell_y), true);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 0) << "not yet sent";
    click_at(ground(78, 68));
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 3);

    click_at(body(2), true);
    for (int32_t cell_y : {66, 68})
        click_at(ground(80, cell_y), true);
    delete_monster(2, false);
    set_selection_formation(formation_staggered_line);
    wait(8);
    click_at(ground(78, 68));
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 3) << "he goes the way that was laid for both, in whatever formation";

    for (int32_t cell_y : {58, 56, 58})
        click_at(ground(84, cell_y), true);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 2);
    EXPECT_TRUE(monsters[0].flags & monster_waypoints_loop);

    press_key(action_order_stop);
    click_at(ground(84, 58), true);
    aim(body(0));
    press_key(action_right_button);
    wait(8);
    EXPECT_EQ(monsters[0].waypoint_count, 2) << "there and back";
    EXPECT_TRUE(monsters[0].flags & monster_waypoints_loop);
}

TEST_F(selection, only_those_who_would_obey_get_an_order)
{
    click_at(body(0));
    click_at(body(1), true);
    monsters[1].status_flags |= monster_is_confused;
    aim(ground(80, 66));
    const uint8_t *payload = click_for_payload(command_movement);
    EXPECT_EQ(payload[9], 1) << "units";

    game_data->phase = phase_planning;
    click();
    press_key(action_order_stop);
    aim(body(5));
    click();
    EXPECT_EQ(dequeue_outgoing_command(), nullptr);
    game_data->phase = phase_time_limit;
    monsters[1].status_flags &= ~monster_is_confused;
    EXPECT_EQ(get_selected(), (units{0, 1}));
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
    select_alone(1);
    aim(drags[0].from);
    hold(action_left_button);
    sample();
    aim(drags[0].to);
    sample();
    release(action_left_button);
    wait(8);
    EXPECT_EQ(get_selected(), (units{0, 2, 3})) << "quickly, but around units";
    EXPECT_EQ(monsters[1].waypoint_count, 0);
}

TEST_F(selection, a_double_click_and_a_key_select_many)
{
    monsters[2].unit_definition = monsters[5].unit_definition;
    aim(body(1));
    click();
    click();
    EXPECT_EQ(get_selected(), (units{0, 1, 2})) << "with the one who came under another tag";
    press_key(action_select_all_visible);
    EXPECT_EQ(get_selected(), (units{0, 1, 2, 3, 4}));
    press_key(action_select_all_visible);
    EXPECT_EQ(get_selected(), units{});
}

TEST_F(selection, groups_are_stored_and_recalled)
{
    click_at(body(3));
    press_group_key(2, 16);
    click_at(body(1));
    press_group_key(2, 15);
    EXPECT_EQ(get_selected(), units{3});
    EXPECT_EQ(get_command_mode(), no_command_mode);

    click_at(body(1));
    press_group_key(3, 16);
    hold(action_group_mode);
    for (const auto &[group, unit] : {std::pair<uint64_t, int16_t>{2, 3}, {3, 1}}) {
        sample(bit(action_number_key) | group << (action_number_key + 1));
        wait(2);
        EXPECT_EQ(get_selected(), units{unit}) << "one after the other";
    }
    sample(bit(action_number_key) | uint64_t{2} << (action_number_key + 1));
    aim(ground(80, 66));
    keep_commands();
    sample(bit(action_left_button) | bit(action_number_key) | uint64_t{2} << (action_number_key + 1));
    sample();
    EXPECT_EQ(get_selected(), units{3}) << "though the click was quicker";
    take_payload(command_movement);

    const std::tuple<uint64_t, int16_t, int16_t> held_groups[] = {
        {2, 3, command_monster_order}, {5, 1, command_selection}}; // the second is empty, and stored
    for (const auto &[group, unit, command] : held_groups) {
        select_alone(1);
        keep_commands();
        for (int32_t held = 0; held < 20; ++held)
            sample(bit(action_number_key) | group << (action_number_key + 1) | (held == 3 ? bit(action_order_stop) : 0));
        sample();
        EXPECT_EQ(get_selected(), units{unit}) << "though the order key was quicker";
        take_payload(command);
    }
    release(action_group_mode);
    wait(12);

    select_alone(1);
    keep_commands();
    hold(action_group_mode);
    sample(bit(action_group_mode_pressed));
    click();
    EXPECT_FALSE(dequeue_outgoing_command()) << "without a number the click only leaves the mode";
    aim(body(5));
    for (const uint64_t shift : {uint64_t{0}, bit(action_shift_key)}) {
        select_alone(1);
        for (int32_t held = 0; held < 20; ++held) { // with a click while the number may be about to store
            const uint64_t button = held == 10 || held == 11;
            sample(shift | bit(action_number_key) | uint64_t{2} << (action_number_key + 1) | button << action_left_button);
        }
        sample();
        EXPECT_EQ(get_selected(), units{3}) << "who are still the group";
        EXPECT_FALSE(dequeue_outgoing_command()) << "and are sent nowhere";
    }
}

TEST_F(selection, a_key_goes_round_the_groups_and_another_clears_one)
{
    for (const auto &[group, unit] : {std::pair{0, 0}, {2, 3}, {7, 1}}) {
        select_alone(static_cast<int16_t>(unit));
        press_group_key(static_cast<uint64_t>(group), 16);
    }
    deselect_all();
    const struct {
        const char *what;
        uint64_t keys;
        units selected;
    } steps[] = {
        {"from nobody to the first", bit(action_next_group), {0}},
        {"past an empty one", bit(action_next_group), {3}},
        {"on", bit(action_next_group), {1}},
        {"round", bit(action_next_group), {0}},
        {"back", bit(action_next_group) | bit(action_shift_key), {1}},
        {"further back", bit(action_next_group) | bit(action_shift_key), {3}},
        {"cleared", bit(action_clear_group), {}},
        {"to the first again", bit(action_next_group), {0}},
        {"past the cleared one", bit(action_next_group), {1}},
    };
    for (const auto &it : steps) {
        sample(it.keys);
        sample();
        EXPECT_EQ(get_selected(), it.selected) << it.what;
    }
    EXPECT_NEAR(get_observer_location().y, where_is(1).y, 64) << "the camera follows";
    delete_monster(0, false);
    press_key(action_next_group);
    EXPECT_EQ(get_selected(), units{1}) << "the dead leave their groups";
    press_key(action_deselect_all);
    press_key(action_next_group);
    EXPECT_EQ(get_selected(), units{1}) << "from nobody to the first that has men";
}

TEST_F(selection, keys_give_the_simple_orders)
{
    click_at(body(1));
    keep_commands();
    for (const auto &[key, order] :
        {std::pair{action_order_stop, order_stop}, {action_order_scatter, order_scatter}, {action_order_retreat, order_retreat},
            {action_order_stand_ground, order_stand_ground}, {action_order_taunt, order_taunt}}) {
        press_key(key);
        EXPECT_EQ(read_big_endian_16(take_payload(command_monster_order) + offsetof(monster_order_payload, order)), order);
    }
}

TEST_F(selection, a_drag_from_a_selected_unit_turns_them_all_and_a_click_on_him_leaves_him_alone)
{
    press_key(action_select_all_visible);
    keep_commands();
    aim(body(1));
    hold(action_left_button);
    sample();
    aim(ground(76, 58)); // along -y
    wait(20);            // however long it takes, it draws no box
    release(action_left_button);
    wait(10);
    const uint8_t *payload = take_payload(command_movement);
    EXPECT_EQ(read_big_endian_16(payload), movement_has_facing);
    EXPECT_LT(angle_difference(read_big_endian_16(payload + offsetof(movement_payload, facing)), 3 * quarter_circle), 2048);
    EXPECT_EQ(get_selected().size(), 5u);

    click_at(body(1));
    EXPECT_EQ(get_selected(), units{1});
    EXPECT_FALSE(dequeue_outgoing_command());
}

TEST_F(selection, a_drag_that_rests_becomes_a_box_and_a_key_takes_the_box_back)
{
    click_at(body(1));
    keep_commands();
    for (const bool with_shift : {true, false}) {
        held = with_shift ? bit(action_shift_key) : 0;
        aim(ground(78, 59));
        hold(action_left_button);
        wait(3); // before the mouse has moved, this is no rest
        aim(ground(75, 61));
        sample();
        rectangle box;
        EXPECT_EQ(get_selection_drag_box(box), with_shift);
        wait(2);
        EXPECT_TRUE(get_selection_drag_box(box));
        EXPECT_TRUE(get_selection().contains(0));
        EXPECT_EQ(get_selection().contains(1), with_shift);
        press_key(action_deselect_all);
        held = 0;
        wait(10);
        EXPECT_EQ(get_selected(), with_shift ? units{1} : units{});
    }
    EXPECT_FALSE(dequeue_outgoing_command());
}

// Swordsmen take on whoever stands near the target, bowmen the target alone. A second click keeps to his kind.
TEST_F(selection, an_attack_finds_its_targets_around_the_one_clicked)
{
    start_battle(
        {{swordsman, 0, 76, 60}, {swordsman, 0, 76, 62}, {swordsman, 0, 76, 64}, {bowman, 0, 74, 60}, {bowman, 0, 74, 62},
            {bowman, 0, 74, 64}, {swordsman, 1, 86, 60}, {bowman, 1, 86, 62}, {swordsman, 1, 87, 58}, {swordsman, 1, 86, 68}});
    wait(2);
    keep_commands();
    for (const bool shoot : {false, true}) {
        deselect_all();
        select_similar_units(shoot ? 3 : 0, false);
        aim(body(6));
        click();
        EXPECT_EQ(read_big_endian_16(take_payload(command_attack)), 0);
        EXPECT_EQ(get_targets(), (shoot ? units{6} : units{6, 7, 8}));
        click();
        EXPECT_EQ(read_big_endian_16(take_payload(command_attack)), attack_with_secondary);
        EXPECT_EQ(get_targets(), (shoot ? units{6} : units{6, 8}));
        remove_monster_from_selection(6); // as when it is charmed
        EXPECT_EQ(get_targets(), (shoot ? units{} : units{8}));
        wait(10);
        EXPECT_EQ(get_targets(), units{});
    }
    get_monster_definition(monsters[7].definition)->monster_class = class_ambient_life;
    deselect_all();
    select_similar_units(0, false);
    click();
    EXPECT_EQ(get_targets(), (units{6, 8})) << "not the hens around him";
}

TEST_F(selection, comrades_of_the_friend_clicked_are_healed_if_wounded_and_never_struck_down_with_him)
{
    start_battle({{swordsman, 0, 76, 60}, {swordsman, 0, 76, 62}, {swordsman, 0, 76, 64}, {swordsman, 0, 84, 60},
        {swordsman, 0, 84, 62}, {swordsman, 0, 85, 64}, {swordsman, 0, 86, 62}, {swordsman, 1, 10, 110}});
    wait(8);
    get_monster_attack(0, 0)->flags |= attack_is_special_ability;
    get_monster_attack(0, 0)->is_marked_special_ability = 1; // it heals
    const struct {
        const char *what;
        monster_class kind;
        units wounded;
        bool is_berserk;
        units targets;
    } orders[] = {
        {"healing him among healthy men", class_special, {6}, false, {6}},
        {"among wounded ones who are nearer", class_special, {3, 4, 5, 6}, false, {3, 4, 6}},
        {"by those who fight too", class_melee, {3, 4, 5, 6}, false, {3, 4, 6}},
        {"striking him down", class_special, {}, true, {6}},
    };
    for (const auto &it : orders) {
        keep_commands();
        get_monster_definition(monsters[0].definition)->monster_class = it.kind;
        for (int16_t unit = 3; unit < 7; ++unit)
            get_body(monsters[unit]).vitality = std::ranges::count(it.wounded, unit) ? 100 : 512;
        set_flags(monsters[6].status_flags, monster_is_berserk, it.is_berserk);
        deselect_all();
        for (int16_t unit = 0; unit < 3; ++unit)
            edit_selection(unit, selection_add);
        aim(body(6));
        if (!it.is_berserk)
            press_key(action_special_ability_mode);
        click();
        take_payload(command_attack);
        EXPECT_EQ(get_targets(), it.targets) << it.what;
        wait(10);
    }
}

TEST_F(selection, only_those_who_have_a_special_ability_are_told_to_use_it)
{
    get_monster_attack(3, 0)->flags |= attack_is_special_ability; // the bowmen's
    const struct {
        world_point3d place;
        int16_t command;
        size_t size; // of what comes before the units
    } clicks[] = {{body(5), command_attack, sizeof(attack_payload)},
        {ground(80, 62), command_attack_location, sizeof(attack_location_payload)}};
    for (const auto &it : clicks) {
        keep_commands();
        select_alone(0);
        edit_selection(3, selection_add);
        press_key(action_special_ability_mode);
        aim(it.place);
        click();
        const uint8_t *payload = take_payload(it.command);
        EXPECT_EQ(read_big_endian_16(payload + it.size), 1);
        EXPECT_EQ(read_big_endian_16(payload + it.size + 2), monsters[3].identifier);
        wait(10);
    }

    for (const action_flag button : {action_left_button, action_right_button}) {
        keep_commands();
        press_key(action_special_ability_mode);
        aim(body(1));
        press_key(button);
        EXPECT_EQ(get_selected(), units{1}) << "nobody throws at a friend who is clicked on";
        EXPECT_FALSE(dequeue_outgoing_command());
        wait(10);
        select_alone(0);
        edit_selection(3, selection_add);
    }
    press_key(action_special_ability_mode);
    hold(action_attack_mode);
    sample(bit(action_attack_mode_pressed));
    EXPECT_EQ(get_command_mode(), attack_mode) << "he has thought better of it";
    release(action_attack_mode);
    wait(12);

    get_monster_attack(3, 0)->is_marked_special_ability = 1; // it heals
    for (const auto &[target, command] : {std::pair<int16_t, int16_t>{5, NONE}, {1, command_attack}}) {
        keep_commands();
        press_key(action_special_ability_mode);
        aim(body(target));
        click();
        const command_header *given = dequeue_outgoing_command();
        EXPECT_EQ(given ? given->type : NONE, command) << target;
        EXPECT_EQ(get_selected(), target == 1 ? units{3} : (units{0, 3})) << target << ": the next click is for who helps";
        wait(10);
    }
}

TEST_F(selection, where_some_can_shoot_at_a_place_the_others_stay_away_from_it)
{
    press_key(action_select_all_visible);
    hold(action_attack_mode);
    sample(bit(action_attack_mode_pressed));
    aim(ground(80, 66));
    const uint8_t *payload = click_for_payload(command_attack_location) + sizeof(attack_location_payload);
    EXPECT_EQ(read_big_endian_16(payload), 2);
    EXPECT_EQ(
        read_big_endian_16(payload + 2) + read_big_endian_16(payload + 4), monsters[3].identifier + monsters[4].identifier);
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

TEST_F(selection, a_line_that_is_typed_has_every_key_until_escape)
{
    click_at(body(0));
    press_key(action_rename_mode);
    delete_monster(0, false);
    keep_commands();
    for (const int16_t key : {key_r, key_slash, key_escape}) {
        EXPECT_TRUE(text_entry_is_open()) << key;
        enqueue_input_sample({.mouse_x = mouse.x, .mouse_y = mouse.y, .typed_character = 'r', .typed_key = key});
        wait(12);
    }
    EXPECT_FALSE(text_entry_is_open());
    EXPECT_FALSE(quit_dialog_is_open());
    EXPECT_EQ(get_command_mode(), no_command_mode);

    click_at(body(1));
    press_key(action_rename_mode);
    keep_commands();
    hold(action_order_taunt); // its key types the last letter, and is let go after Enter
    sample();
    input_sample enter = {.mouse_x = mouse.x, .mouse_y = mouse.y, .typed_character = NONE, .typed_key = key_enter};
    set_action_flag(enter, action_order_taunt);
    enqueue_input_sample(enter);
    wait(2);
    release(action_order_taunt);
    sample();
    EXPECT_FALSE(text_entry_is_open());
    EXPECT_FALSE(dequeue_outgoing_command());
    press_key(action_order_taunt);
    EXPECT_TRUE(dequeue_outgoing_command());
}

TEST_F(selection, a_click_beside_the_view_is_no_order)
{
    click_at(body(0));
    keep_commands();
    rectangle view;
    get_game_view_rectangle(view);
    mouse = {320, static_cast<int16_t>(view.top - 20)}; // on the status bar
    press_key(action_right_button);
    wait(10);
    EXPECT_FALSE(dequeue_outgoing_command());
}

// The player aims at what he saw.
TEST_F(selection, a_script_that_flies_the_camera_takes_no_order_along)
{
    click_at(body(0));
    aim(ground(80, 62));
    const point2d aimed_at = mouse;
    keep_commands(); // the flight stands still too
    const auto fly = [] { start_scripted_camera_motion({.linear_step = 32, .angular_step = 512, .longest_ticks = INT32_MAX}); };
    const auto press = [&] { return hold(action_left_button), wait(2); };
    const auto let_go = [&] { return release(action_left_button), wait(12); };
    const struct {
        const char *what;
        std::function<void()> gesture;
        bool is_order;
    } cases[] = {
        {"a click", [&] { fly(), press(), let_go(); }, false},
        {"a press that outlasts the flight", [&] { fly(), press(), set_camera_mode(0), let_go(); }, false},
        {"a click from before", [&] { press(), fly(), let_go(); }, true},
        {"a drag from before", [&] { press(), fly(), mouse.x += 60, wait(2), let_go(); }, false},
        {"a click into a view that is held at rest",
            [&] {
                start_scripted_camera_motion({.linear_step = 32, .keeps_control = true});
                update_scripted_camera_motion();
                update_scripted_camera_motion();
                press(), let_go();
            },
            true},
    };
    for (const auto &it : cases) {
        mouse = aimed_at;
        it.gesture();
        EXPECT_EQ(dequeue_outgoing_command() != nullptr, it.is_order) << it.what;
        EXPECT_EQ(get_selected(), units{0}) << it.what;
        set_camera_mode(0);
    }
}

TEST_F(selection, a_click_attacks_whom_the_players_team_does_not_spare)
{
    game_data->options |= option_alliances;
    for (const int16_t ally : {0, 1}) {
        set_team_alliance(ally, 1 - ally, true);
        select_alone(0);
        keep_commands();
        aim(body(5));
        click();
        const command_header *command = dequeue_outgoing_command();
        EXPECT_EQ(command ? command->type : NONE, ally == 1 ? command_attack : NONE);
        set_team_alliance(ally, 1 - ally, false);
        wait(12); // no double click
    }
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
    object &ghost = get_body(monsters[0]);
    game_data->speed_index = 0; // standing, he would be solid again
    ghost.flags &= ~object_is_solid;
    aim(body(0));
    platform::step_clock(300);
    wait(2);
    EXPECT_TRUE(object_is_highlighted(monsters[0].object, highlight_under_cursor));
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
    EXPECT_EQ(
        read_big_endian_32(click_for_payload(command_attack_location) + offsetof(attack_location_payload, location) + 8), 0u);
}

TEST_F(selection, a_captain_sends_a_team_mates_units_in_the_formation_that_he_chose)
{
    click_at(body(1));
    monsters[1].player = 2;
    set_selection_formation(formation_staggered_line);
    aim(ground(80, 66));
    const uint8_t *payload = click_for_payload(command_movement);
    EXPECT_EQ(read_big_endian_16(payload), movement_takes_formation);
    EXPECT_EQ(read_big_endian_16(payload + 2), formation_staggered_line);
}

TEST_F(selection, units_of_different_formations_keep_their_places_unless_they_stand_apart)
{
    for (const auto &[gap, options] : {std::pair<int32_t, uint16_t>{9, 0}, {11, movement_takes_formation}}) {
        start_battle({{swordsman, 0, 80, 56}, {swordsman, 0, 80, 58}, {swordsman, 0, 80, 58 + gap}, {swordsman, 1, 10, 110}});
        wait(8);
        click_at(body(0));
        set_selection_formation(formation_staggered_line);
        wait(12);
        press_key(action_select_all_visible);
        ASSERT_EQ(get_selected(), (units{0, 1, 2}));
        aim(ground(80, 64));
        EXPECT_EQ(read_big_endian_16(click_for_payload(command_movement)), options) << gap;
    }
}

} // namespace
