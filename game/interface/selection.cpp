#include "interface/selection.h"

#include "cseries/system_services.h"
#include "hardware/screen.h"
#include "input/action_queue.h"
#include "input/key_sets.h"
#include "interface/command_line.h"
#include "interface/command_modes.h"
#include "interface/overhead_map.h"
#include "interface/selected_units.h"
#include "interface/selection_orders.h"
#include "render/camera_flights.h"
#include "render/observer.h"
#include "render/picking.h"
#include "render/renderer.h"
#include "simulation/combat/attacks.h"
#include "simulation/match/game_data.h"
#include "simulation/match/players.h"
#include "simulation/presentation.h"
#include "simulation/units/monsters.h"
#include "simulation/world/mesh.h"
#include "simulation/world/mesh_file.h"
#include "simulation/world/objects.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

namespace vask {

namespace {

constexpr uint32_t milliseconds_between_hovers = 250;
constexpr uint32_t double_click_ticks = 10, longest_facing_drag_ticks = 15;
constexpr uint32_t latest_modifier_ticks = 3; // after the press that it belongs to
constexpr int32_t double_click_distance = 8, longest_facing_drag = 250, resting_distance = 5; // pixels
constexpr int32_t drag_distance = 8, longest_slip = 24; // pixels; the second counts where a click would have a meaning too
constexpr int32_t resting_samples = 1;                  // more, and a drag becomes a box
constexpr size_t most_late_keys = 8;
constexpr uint16_t has_not_moved = 0xFFFF;
constexpr angle rotation_step = 4096;

enum selection_state : int16_t {
    selection_is_idle,
    selection_gives_order, // pressed with a selection: an order, or another selection, on release
    selection_drags_facing,
    selection_may_box,
    selection_drags_box,
    selection_waits_for_release,
    selection_closed_line, // waits too; the keys still belong to what was typed
    selection_is_off,      // no game
};

// What a second click would mean.
enum click_kind : int16_t { clicked_nothing = NONE, clicked_target, clicked_own_unit };

struct pressed_place {
    pick_result kind;
    world_point2d ground;
    int16_t object;
    bool is_on_overhead_map;
};

struct {
    selection_state state = selection_is_off;
    click_kind last_click;
    bool has_modifier;   // the press had the option key or the right button
    bool attacks_places; // the key of the attack mode is down
    uint16_t resting;    // samples
    input_sample press, previous;
    input_sample typed;                // the keys of a typed line that are still down: they are no orders
    input_sample late[most_late_keys]; // with keys that were pressed while a button was down: they count after its release
    size_t late_count;
    pressed_place place;
    int16_t pending_unit; // under the press; selected on release unless a drag follows
    selection_list before_box;
    int16_t attack_target;
    selection_list attackers;
    int16_t last_own_unit;
    uint32_t last_hover; // milliseconds
} input;

// Small questions.

point2d get_mouse(const input_sample &sample) { return {sample.mouse_x, sample.mouse_y}; }

int32_t get_mouse_distance(const input_sample &a, const input_sample &b)
{
    const int32_t dx = a.mouse_x - b.mouse_x, dy = a.mouse_y - b.mouse_y;
    return integer_square_root(static_cast<uint32_t>(dx * dx + dy * dy));
}

int32_t get_larger_mouse_distance(const input_sample &a, const input_sample &b)
{
    return std::max(std::abs(a.mouse_x - b.mouse_x), std::abs(a.mouse_y - b.mouse_y));
}

bool is_commandable(int16_t unit) { return get_monster_control_flags(unit) & monster_is_commandable; }

void answer_selection(int16_t unit) { play_unit_response_sound(&unit, 1, sound_selection); }

rectangle get_box()
{
    const auto [left, right] = std::minmax(input.press.mouse_x, input.previous.mouse_x);
    const auto [top, bottom] = std::minmax(input.press.mouse_y, input.previous.mouse_y);
    return {top, left, bottom, right};
}

world_point3d get_ground_with_height(const world_point2d &point) // or the media above it
{
    const int32_t ground = point_is_on_mesh(point.x, point.y) ? get_mesh_height(point, surface_ground) : no_height;
    if (ground == no_height)
        return {point.x, point.y, 0};
    const mesh_cell &cell = *get_cell_at_point(point.x, point.y);
    return {point.x, point.y, cell_has_media(cell) ? std::max<int32_t>(ground, cell.media_height) : ground};
}

int16_t find_unit_under_mouse(const input_sample &sample)
{
    pick_query query;
    start_pick_at_point(query, get_mouse(sample), pick_objects | pick_ground_point | pick_model_point);
    while (pick_next_object(query) == picked_object)
        if (const int16_t unit = get_unit_of_object(query.object); unit != NONE)
            return unit;
    return NONE;
}

// A press on a unit.

bool special_abilities_help_friends() // some do
{
    return std::ranges::any_of(get_selection().get(), monster_has_marked_special_ability);
}

// The others go on with what they do. Whoever helps friends would do an enemy good, unless healing harms him.
selection_list get_users_of_special_ability_on(const monster_definition &target, bool is_helped)
{
    const bool can_be_healed = target.healing_fraction & 0xFF;
    selection_list users = get_users_of_special_ability(false);
    for (int16_t user : get_selection().get())
        if (monster_has_marked_special_ability(user) ? !is_helped && can_be_healed : is_helped)
            users.edit(user, selection_remove);
    return users;
}

void keep_helpers_of_friends_selected()
{
    const selection_list selection = get_selection();
    for (int16_t unit : selection.get())
        if (!monster_has_marked_special_ability(unit))
            edit_selection(unit, selection_remove);
}

// Some units may be attacked though they are no enemies.
bool target_is_forced(const monster &it, const monster_definition &definition, bool is_own, const input_sample &sample)
{
    if (it.status_flags & monster_is_berserk || definition.flags & monster_is_inanimate)
        return true;
    if (is_own)
        return false;
    return (test_action_flag(sample, action_option_key) && test_action_flag(sample, action_shift_key)) ||
        (game_data->net_game_type == scoring_assassination && it.status_flags & monster_is_key_unit) ||
        (game_data->net_game_type == scoring_hunting && it.status_flags & monster_is_target);
}

void attack_unit(int16_t unit, const monster_definition &definition, bool is_helped, const input_sample &sample)
{
    const bool with_ability = get_command_mode() == special_ability_mode;
    const selection_list attackers =
        with_ability ? get_users_of_special_ability_on(definition, is_helped) : get_units_for_order();
    if (!attackers.count)
        return set_command_mode(no_command_mode);
    if (is_helped)
        keep_helpers_of_friends_selected();
    const bool spreads =
        !is_helped && get_dominant_class(attackers) == class_melee && !test_action_flag(sample, action_shift_key);
    attack_with_selection(attackers, unit, with_ability ? attack_with_special_ability : 0, spreads);
    if (!(definition.flags & monster_is_inanimate))
        play_unit_response_sound(attackers.units, attackers.count, sound_attack_order);
    if (!with_ability) {
        input.attack_target = unit;
        input.attackers = attackers;
        input.last_click = clicked_target;
    }
    close_selection_order();
}

selection_state press_own_unit(int16_t unit)
{
    const bool is_selected = get_selection().contains(unit);
    if (is_selected) {
        input.pending_unit = unit;
    } else {
        select_alone(unit);
        answer_selection(unit);
    }
    input.last_click = clicked_own_unit;
    input.last_own_unit = unit;
    input.resting = has_not_moved;
    return is_selected ? selection_gives_order : selection_may_box; // a drag from a selected one turns them all
}

void toggle_unit(int16_t unit)
{
    if (is_commandable(unit)) {
        edit_selection(unit, selection_toggle);
        if (get_selection().contains(unit))
            answer_selection(unit);
    }
    input.last_own_unit = unit;
    input.last_click = clicked_own_unit;
}

using press_outcome = std::optional<selection_state>;
constexpr press_outcome press_goes_on; // to what lies behind

press_outcome press_unit(int16_t unit, bool is_near_miss, const input_sample &sample)
{
    const monster &it = monsters[unit];
    const monster_definition &definition = *get_definition_of(it);
    const bool is_ambient = definition.monster_class == class_ambient_life;
    const bool is_own = !is_ambient && it.team == get_local_team_index();
    const bool is_forced = target_is_forced(it, definition, is_own, sample);
    const bool is_helped =
        get_command_mode() == special_ability_mode && is_own && !is_forced && special_abilities_help_friends();
    if (is_ambient && !is_forced)
        return is_near_miss ? press_goes_on : selection_waits_for_release;

    const bool is_allied = get_monster_control_flags(unit) & monster_is_allied;
    if (selection_takes_orders() && (!is_allied || is_forced || is_helped)) {
        attack_unit(unit, definition, is_helped, sample);
        return selection_waits_for_release;
    }
    if (!is_commandable(unit)) {
        if (is_near_miss && selection_takes_orders())
            return press_goes_on; // to the place beside him
        inspect_unit(unit);
        return selection_waits_for_release;
    }
    if (test_action_flag(sample, action_shift_key)) {
        toggle_unit(unit);
        return selection_may_box;
    }
    if (is_near_miss) {
        if (!input.has_modifier)
            input.pending_unit = unit;
        return press_goes_on;
    }
    return press_own_unit(unit);
}

// The right button sends units to where a friend stands, or at the enemy behind him, but throws nothing there.
bool press_reaches(int16_t object)
{
    const int16_t unit = get_unit_of_object(object);
    if (unit == NONE || !input.has_modifier || !selection_takes_orders())
        return unit != NONE;
    if (get_command_mode() == special_ability_mode &&
        (special_abilities_help_friends() || find_unit_under_mouse(input.press) == unit))
        return true; // or a charge would fall at the feet of the friend who was clicked
    const monster &it = monsters[unit];
    const monster_definition &definition = *get_definition_of(it);
    const bool ends_patrol =
        has_waypoints() && !test_action_flag(input.press, action_shift_key) && get_selection().contains(unit);
    const bool is_peaceful =
        get_monster_control_flags(unit) & monster_is_allied || definition.monster_class == class_ambient_life;
    return !is_peaceful || ends_patrol || target_is_forced(it, definition, it.team == get_local_team_index(), input.press);
}

press_outcome press_units(const input_sample &sample)
{
    pick_query query;
    start_pick_at_point(query, get_mouse(sample),
        pick_objects | pick_solid_objects_only | pick_is_tolerant | pick_model_point | pick_ground_point);
    query.is_wanted = press_reaches;
    if (pick_next_object(query) != picked_object)
        return press_goes_on;
    input.place = {picked_object, {}, query.object, false};
    return press_unit(get_unit_of_object(query.object), query.is_near_miss, sample);
}

// A press on anything else.

bool mode_attacks_places() { return get_command_mode() == attack_mode || get_command_mode() == special_ability_mode; }

selection_state press_ground(const world_point2d &point, bool is_on_overhead_map, const input_sample &sample)
{
    input.place = {picked_ground_point, point, NONE, is_on_overhead_map};
    if (test_action_flag(sample, action_shift_key) || !selection_takes_orders())
        return selection_may_box;
    if (!mode_attacks_places()) {
        input.resting = has_not_moved;
        return input.pending_unit == NONE ? selection_gives_order : selection_may_box;
    }
    const bool with_ability = get_command_mode() == special_ability_mode;
    attack_location_with_selection(get_ground_with_height(point), with_ability ? attack_location_with_special_ability : 0);
    return selection_waits_for_release;
}

selection_state press_model(const world_point3d &point, const input_sample &sample)
{
    input.place = {picked_model_point, {point.x, point.y}, NONE, false};
    if (test_action_flag(sample, action_shift_key) || test_action_flag(sample, action_command_key) ||
        !selection_takes_orders() || !mode_attacks_places())
        return selection_may_box;
    const bool with_ability = get_command_mode() == special_ability_mode;
    attack_location_with_selection(
        point, static_cast<uint16_t>(attack_location_past_models | (with_ability ? attack_location_with_special_ability : 0)));
    return selection_waits_for_release;
}

press_outcome press_thing(int16_t index)
{
    if (get_command_mode() == no_command_mode && selection_can_pick_up(index)) {
        order_pick_up(index);
        return selection_waits_for_release;
    }
    if (!selection_takes_orders() && objects[index].flags & object_is_solid)
        deselect_all();
    return press_goes_on;
}

selection_state press_ground_and_things(const input_sample &sample)
{
    pick_query query;
    uint32_t flags = pick_model_point | pick_ground_point;
    if (get_command_mode() != attack_mode)
        flags |= pick_objects;
    start_pick_at_point(query, get_mouse(sample), flags);
    while (const pick_result hit = pick_next_object(query)) {
        if (hit == picked_ground_point)
            return press_ground(query.ground_point, false, sample);
        if (hit == picked_model_point)
            return press_model(query.model_point, sample);
        if (const press_outcome outcome = get_unit_of_object(query.object) == NONE ? press_thing(query.object) : press_goes_on)
            return *outcome;
    }
    deselect_all();
    return selection_waits_for_release;
}

void interpret_click(const input_sample &sample)
{
    if (selection_is_foreign())
        deselect_all();
    input.press = sample;
    input.has_modifier = test_action_flag(sample, action_option_key) || test_action_flag(sample, action_right_button);
    input.pending_unit = NONE;
    input.last_click = clicked_nothing;
    input.resting = 0;
    clear_target_highlights();
    if (const world_point2d *point = get_overhead_map_move_request())
        input.state = press_ground(*point, true, sample);
    else if (camera_is_flying())
        input.state = selection_waits_for_release;
    else if (const press_outcome outcome = get_command_mode() == attack_mode ? press_goes_on : press_units(sample))
        input.state = *outcome;
    else
        input.state = press_ground_and_things(sample);
}

// Control or Shift meant for this click, but the finger on the mouse was quicker.
void take_late_modifiers(const input_sample &sample)
{
    if (input.state != selection_gives_order || input.place.kind != picked_ground_point ||
        sample.time - input.press.time > latest_modifier_ticks)
        return;
    if (test_action_flag(sample, action_shift_key))
        set_action_flag(input.press, action_shift_key);
    if (test_action_flag(input.press, action_shift_key) || get_command_mode() == attack_mode)
        input.state = press_ground(input.place.ground, input.place.is_on_overhead_map, input.press);
}

// A drag.

selection_list find_units_in_box()
{
    selection_list found;
    pick_query query;
    start_pick_in_rect(query, get_box(), pick_objects);
    while (pick_next_object(query))
        if (const int16_t unit = get_unit_of_object(query.object); unit != NONE && is_commandable(unit))
            found.edit(unit, selection_add);
    return found;
}

void select_box()
{
    deselect_all();
    select_all(input.before_box);
    const selection_edit edit = test_action_flag(input.press, action_command_key) ? selection_remove : selection_add;
    const selection_list boxed = find_units_in_box();
    for (int16_t unit : boxed.get())
        edit_selection(unit, edit);
}

void note_rest(const input_sample &sample)
{
    if (get_mouse_distance(sample, input.previous) >= resting_distance)
        input.resting = 0;
    else if (input.resting != has_not_moved)
        ++input.resting;
}

void track_selection_drag(const input_sample &sample)
{
    const bool has_meaning_as_click = selection_takes_orders() || input.pending_unit != NONE;
    const int32_t shortest_drag = has_meaning_as_click ? longest_slip : drag_distance;
    const int32_t scale = screen_is_high_resolution() ? 1 : 2; // the view's pixels are as large
    const bool is_dragged = scale * get_larger_mouse_distance(sample, input.press) >= shortest_drag;
    if (camera_is_flying()) { // a click from before is still one, but a drag would end somewhere else
        if (is_dragged)
            input.state = selection_waits_for_release;
        return;
    }
    const bool is_sure = input.has_modifier || input.place.kind == picked_object;
    if ((input.state == selection_gives_order || input.state == selection_drags_facing) && !is_sure) {
        note_rest(sample);
        const bool rests = input.resting != has_not_moved && input.resting > resting_samples;
        if (sample.time - input.press.time > longest_facing_drag_ticks || rests ||
            get_mouse_distance(sample, input.press) > longest_facing_drag)
            input.state = selection_may_box;
    }
    if (input.state == selection_gives_order && is_dragged) {
        input.state = selection_drags_facing;
    } else if (input.state == selection_may_box && is_dragged) {
        input.state = selection_drags_box;
        if (!test_action_flag(input.press, action_shift_key))
            deselect_all();
        input.before_box = get_selection();
    }
    if (input.state == selection_drags_box) {
        input.previous = sample; // the box reaches to the mouse
        select_box();
    }
}

// The release.

// Facing is the right button's where a drag of the left one would do as a box.
bool finish_quick_box()
{
    if (input.state != selection_drags_facing || input.has_modifier || input.place.kind != picked_ground_point)
        return false;
    const selection_list boxed = find_units_in_box();
    if (!boxed.count)
        return false;
    deselect_all();
    select_all(boxed);
    return true;
}

void finish_selection_click()
{
    if (finish_quick_box())
        return;
    uint16_t options = 0;
    angle facing = 0;
    selection_order_drag drag;
    const bool is_dragged = get_selection_order_drag(drag);
    if (is_dragged) {
        facing = get_direction(drag.start, drag.end);
        options = movement_has_facing;
    } else if ((input.state == selection_gives_order || input.state == selection_may_box) && input.pending_unit != NONE &&
        !input.has_modifier) {
        const int16_t unit = input.pending_unit;
        select_alone(unit);
        answer_selection(unit);
        input.last_own_unit = unit;
        input.last_click = clicked_own_unit;
        return;
    }
    if (!selection_takes_orders() || input.state == selection_drags_box)
        return;

    if (input.place.kind == picked_ground_point) {
        const waypoint_answer answer = add_waypoint(input.place.ground);
        if (answer == waypoint_added && test_action_flag(input.press, action_shift_key))
            return preview_movement();
        if (answer != waypoint_added)
            options |= answer == waypoint_closes_loop ? movement_loops : movement_loops | movement_turns_back;
        move_selection(options, facing);
    } else if (input.place.kind == picked_object && is_dragged) {
        forget_waypoints();
        move_selection_unformed(options, facing);
    } else if (input.place.kind == picked_object && has_waypoints()) {
        move_selection_unformed(static_cast<uint16_t>(options | movement_loops | movement_comes_back), facing);
    }
}

// Keys.

struct key_command {
    action_flag flag;
    void (*run)(const input_sample &sample);
};
constexpr key_command key_commands[] = {
    {action_next_group, [](const input_sample &sample) { select_next_group(test_action_flag(sample, action_shift_key)); }},
    {action_clear_group, [](const input_sample &) { clear_selected_group(); }},
    {action_select_all_visible, [](const input_sample &) { select_all_visible(); }},
    {action_center_on_selection, [](const input_sample &) { center_camera_on_selection(); }},
    {action_group_mode_pressed, [](const input_sample &) { set_command_mode(group_mode); }},
    {action_rename_mode, [](const input_sample &) { set_command_mode(rename_mode); }},
    {action_chat, [](const input_sample &) { start_chat_message(); }},
    {action_give_units_mode, [](const input_sample &) { set_command_mode(give_units_mode); }},
    {action_alliance_mode, [](const input_sample &) { set_command_mode(alliance_mode); }},
    {action_order_scatter, [](const input_sample &) { order_selection(order_scatter); }},
    {action_order_retreat, [](const input_sample &) { order_selection(order_retreat); }},
    {action_order_stand_ground, [](const input_sample &) { order_selection(order_stand_ground); }},
    {action_order_taunt, [](const input_sample &) { order_selection(order_taunt); }},
    {action_special_ability_mode, [](const input_sample &) { set_command_mode(special_ability_mode); }},
    {action_order_stop, [](const input_sample &) { order_selection(order_stop); }},
    {action_rotate_selection_right, [](const input_sample &) { rotate_selection(static_cast<angle>(-rotation_step)); }},
    {action_rotate_selection_left, [](const input_sample &) { rotate_selection(rotation_step); }},
};

const key_command *find_key_command(const input_sample &sample)
{
    const key_command *command = std::find_if(std::begin(key_commands), std::end(key_commands),
        [&](const key_command &it) { return test_action_flag(sample, it.flag) && !test_action_flag(input.typed, it.flag); });
    return command == std::end(key_commands) ? nullptr : command;
}

void handle_keys(const input_sample &sample)
{
    if (text_entry_is_open()) // since a moment ago
        return;
    time_out_command_mode(sample);
    const key_command *command = find_key_command(sample);
    if (command)
        recall_tapped_group();
    if (test_action_flag(sample, action_number_key_pressed) || get_command_mode() == group_mode)
        handle_number_keys(sample);
    else if (command)
        command->run(sample);
}

// At once with the button, a key comes before the click, unless the click would end what it opens. Later ones wait.
void handle_keys_of_click(const input_sample &sample)
{
    if (get_command_mode() >= rename_mode || input.state == selection_closed_line)
        return;
    constexpr action_flag openers[] = {action_rename_mode, action_chat, action_give_units_mode, action_alliance_mode};
    const bool opens = std::ranges::any_of(openers, [&](action_flag flag) { return test_action_flag(sample, flag); });
    if (input.state == selection_is_idle && !opens)
        handle_keys(sample);
    else if (input.late_count < most_late_keys &&
        (test_action_flag(sample, action_number_key_pressed) || find_key_command(sample)))
        input.late[input.late_count++] = sample;
}

void handle_late_keys()
{
    for (const input_sample &late : std::span(input.late, std::exchange(input.late_count, 0)))
        handle_keys(late);
}

// Its key counts for as long as it is down, whatever other keys and clicks do meanwhile.
void hold_attack_mode(const input_sample &sample)
{
    const bool is_new = test_action_flag(sample, action_attack_mode_pressed);
    input.attacks_places =
        selection_takes_orders() && test_action_flag(sample, action_attack_mode) && (input.attacks_places || is_new);
    const command_mode mode = get_command_mode();
    if (input.attacks_places && (mode == no_command_mode || mode == formation_mode || (is_new && mode == special_ability_mode)))
        set_command_mode(attack_mode);
}

// A sample.

bool is_double_click(const input_sample &sample)
{
    return test_action_flag(sample, action_left_double_click) &&
        get_larger_mouse_distance(sample, input.press) <= double_click_distance &&
        sample.time - input.press.time < double_click_ticks;
}

void handle_double_click(const input_sample &sample)
{
    if (input.last_click == clicked_target && input.attackers.count && monsters.get(input.attack_target))
        attack_with_selection(input.attackers, input.attack_target, attack_with_secondary, false);
    else if (input.last_click == clicked_own_unit)
        select_similar_units(
            input.last_own_unit, test_action_flag(sample, action_command_key) || test_action_flag(sample, action_shift_key));
    input.state = selection_waits_for_release;
    input.last_click = clicked_nothing;
}

void handle_button(const input_sample &sample)
{
    if (get_command_mode() == group_mode && !leave_group_mode(sample)) {
        input.state = selection_waits_for_release;
    } else if (get_command_mode() >= rename_mode) {
        set_command_mode(no_command_mode);
        input.state = selection_closed_line;
    } else if (input.state == selection_is_idle) {
        interpret_click(sample);
    } else if (input.state <= selection_drags_box) {
        take_late_modifiers(sample);
        track_selection_drag(sample);
    }
}

bool button_is_down(const input_sample &sample)
{
    const bool is_new = input.state == selection_is_idle;
    return test_action_flag(sample, is_new ? action_left_button_pressed : action_left_button) ||
        test_action_flag(sample, is_new ? action_right_button_pressed : action_right_button);
}

void handle_mouse_and_keys(const input_sample &sample)
{
    hold_attack_mode(sample);
    if (test_action_flag(sample, action_deselect_all)) {
        input.late_count = 0;
        deselect_all();
        if (input.state == selection_drags_box)
            select_all(input.before_box);
        input.state = selection_waits_for_release;
        return;
    }
    const bool is_pressed = button_is_down(sample);
    if (is_pressed)
        handle_keys_of_click(sample);
    if (is_double_click(sample))
        return handle_double_click(sample);
    if (test_action_flag(sample, action_right_button_pressed) &&
        get_current_input_definition().options & input_right_button_deselects)
        deselect_all();
    if (is_pressed)
        return handle_button(sample);
    if (input.state >= selection_gives_order && input.state <= selection_drags_box)
        finish_selection_click();
    input.state = selection_is_idle;
    handle_late_keys();
    handle_keys(sample);
}

void update_hover(const input_sample &sample)
{
    const uint32_t now = machine_tick_count();
    if (now - input.last_hover <= milliseconds_between_hovers)
        return;
    input.last_hover = now;
    update_hovered_unit(find_unit_under_mouse(sample));
}

} // namespace

void initialize_selection()
{
    initialize_player_formations();
    add_monster_removal_hook(remove_monster_from_selection_and_groups);
}

bool initialize_selection_for_new_map()
{
    initialize_player_formations_for_new_map();
    input = {};
    input.last_click = clicked_nothing;
    input.pending_unit = input.attack_target = input.last_own_unit = NONE;
    input.place.object = NONE;
    initialize_selected_units_for_new_map();
    initialize_selection_orders_for_new_map();
    initialize_command_modes_for_new_map();
    input.state = selection_is_idle;
    return true;
}

void dispose_selection_for_map()
{
    if (input.state != selection_is_off)
        dispose_player_formations();
    input.state = selection_is_off;
}

void process_selection_input(const input_sample &sample)
{
    if (input.state == selection_is_off)
        return;
    update_order_feedback_before_input();
    drop_unseen_foreign_unit();
    update_hover(sample);
    for (size_t word = 0; word < std::size(sample.flags); ++word)
        input.typed.flags[word] &= sample.flags[word];
    if (text_entry_handle_input(sample)) {
        input.typed = sample;
    } else {
        handle_camera_keys(sample);
        handle_mouse_and_keys(sample);
    }
    update_order_feedback_after_input();
    take_entered_text();
    input.previous = sample;
}

bool get_selection_drag_box(rectangle &box)
{
    if (input.state != selection_drags_box)
        return false;
    box = get_box();
    return true;
}

bool get_selection_order_drag(selection_order_drag &drag)
{
    const view_data *view = get_current_view();
    if (input.state != selection_drags_facing || input.place.is_on_overhead_map || !view)
        return false;
    drag.is_on_object = input.place.kind == picked_object;
    if (drag.is_on_object) {
        const object *pressed = objects.get(input.place.object);
        if (!pressed)
            return false;
        drag.start = pressed->location;
    } else {
        drag.start = get_ground_with_height(input.place.ground);
    }
    pick_query query;
    const point2d mouse = {std::clamp<int16_t>(input.previous.mouse_x, 0, static_cast<int16_t>(view->width - 1)),
        std::clamp<int16_t>(input.previous.mouse_y, 0, static_cast<int16_t>(view->height - 1))};
    start_pick_at_point(query, mouse, pick_ground_point);
    if (!pick_next_object(query))
        return false;
    drag.end = {query.ground_point.x, query.ground_point.y, drag.start.z};
    return true;
}

int16_t get_unit_of_object(int16_t index)
{
    const object *it = objects.get(index);
    return it && get_monster_of(*it) ? it->owner : NONE;
}

void remove_monster_from_selection(int16_t unit)
{
    if (get_selection().contains(unit)) {
        lose_selected_unit(unit);
        leave_mode_of_lost_selection();
    }
    input.before_box.edit(unit, selection_remove);
    remove_target_highlight(unit);
    if (input.pending_unit == unit) {
        input.pending_unit = NONE;
        if (input.state == selection_gives_order || input.state == selection_may_box)
            input.state = selection_waits_for_release; // the place where he was isn't meant
    }
    input.attackers.edit(unit, selection_remove);
    if (input.attack_target == unit)
        input.attack_target = NONE;
    if (input.last_own_unit == unit) {
        input.last_own_unit = NONE;
        if (input.last_click == clicked_own_unit)
            input.last_click = clicked_nothing;
    }
}

} // namespace vask
