#include "input/key_sets.h"

#include "cseries/byte_swapping.h"
#include "cseries/resource_strings.h"
#include "cseries/text.h"
#include "definitions/preferences.h"
#include "input/action_queue.h"
#include "input/key_codes.h"

#include <algorithm>

namespace vask {

namespace {

struct input_preferences { // stored
    uint16_t current_set;
    uint16_t reserved;
    input_definition sets[number_of_key_sets];
    mouse_controls controls[number_of_key_sets];
};
static_assert(sizeof(input_preferences) == 2664);

// clang-format off
constexpr int16_t input_preferences_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte,
    _begin_bs_array, number_of_key_sets, 64, _4byte, 28,
    _begin_bs_array, number_of_key_bindings, _2byte, _2byte, _2byte, _2byte, _end_bs_array, _end_bs_array,
    _begin_bs_array, number_of_key_sets, _4byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte, _2byte,
    _end_bs_array, _end_bs_array,
};
// clang-format on

constexpr bool held = false, once = true; // player_action::counts_once
constexpr uint16_t listed = binding_is_listed;
constexpr uint16_t has_value(uint16_t value) { return binding_has_value | value; }

// Stored key sets keep this order, so a new action stands at the end.
constexpr player_action player_actions[] = {
    {"Left Button", held, {mouse_device, mouse_left, action_left_button, 0}},
    {"Right Button", held, {mouse_device, mouse_right, action_right_button, 0}},
    {"Middle Button", held, {mouse_device, mouse_middle, action_middle_button, 0}},
    {"Zoom In", held, {mouse_device, mouse_unused, action_zoom_in, 0}},
    {"Alt", held, {keyboard_device, key_alt, action_command_key, 0}},
    {"Option", held, {keyboard_device, key_windows, action_option_key, 0}},
    {"Control", held, {keyboard_device, key_control, action_control_key, 0}},
    {"Shift", held, {keyboard_device, key_shift, action_shift_key, 0}},
    {"Move Forward", held, {keyboard_device, key_w, action_move_forward, listed}},
    {"Move Backward", held, {keyboard_device, key_s, action_move_backward, listed}},
    {"Slide Left", held, {keyboard_device, key_z, action_slide_left, listed}},
    {"Slide Right", held, {keyboard_device, key_x, action_slide_right, listed}},
    {"Turn Left", held, {keyboard_device, key_a, action_turn_left, listed}},
    {"Turn Right", held, {keyboard_device, key_d, action_turn_right, listed}},
    {"Orbit Left", held, {keyboard_device, key_q, action_orbit_left, listed}},
    {"Orbit Right", held, {keyboard_device, key_e, action_orbit_right, listed}},
    {"Zoom In", held, {keyboard_device, key_c, action_zoom_in, listed}},
    {"Zoom Out", held, {keyboard_device, key_v, action_zoom_out, listed}},
    {"Deselect All", once, {keyboard_device, key_grave_accent, action_deselect_all, listed}},
    {"Next Group", once, {keyboard_device, key_f, action_next_group, listed}},
    {"Stop", once, {keyboard_device, key_space, action_order_stop, listed}},
    {"Select All Visible, or None", once, {keyboard_device, key_enter, action_select_all_visible, listed}},
    {"Clear Group", held, {keyboard_device, key_backspace, action_clear_group, listed}},
    {"Group", held, {keyboard_device, key_alt, action_group_mode, listed}},
    {"Show Selection", once, {keyboard_device, key_h, action_center_on_selection, listed}},
    {"Scatter", once, {keyboard_device, key_b, action_order_scatter, listed}},
    {"Retreat", once, {keyboard_device, key_r, action_order_retreat, listed}},
    {"Attack Ground", held, {keyboard_device, key_control, action_attack_mode, listed}},
    {"Special Ability", once, {keyboard_device, key_t, action_special_ability_mode, listed}},
    {"Rename Unit", once, {keyboard_device, key_n, action_rename_mode, listed}},
    {"Chat", once, {keyboard_device, key_y, action_chat, listed}},
    {"Give Units", once, {keyboard_device, key_backslash, action_give_units_mode, listed}},
    {"Guard", once, {keyboard_device, key_g, action_order_stand_ground, listed}},
    {"Overhead Map", once, {keyboard_device, key_tab, action_overhead_map_key, listed}},
    {"Quit", once, {keyboard_device, key_escape, action_cancel_key, listed}},
    {"Alliance", once, {keyboard_device, key_equals, action_alliance_mode, 0}},
    {"Minus", held, {keyboard_device, key_minus, action_minus_key, 0}},
    {"Number", held, {keyboard_device, key_1, action_number_key, has_value(0)}},
    {"Number", held, {keyboard_device, key_2, action_number_key, has_value(1)}},
    {"Number", held, {keyboard_device, key_3, action_number_key, has_value(2)}},
    {"Number", held, {keyboard_device, key_4, action_number_key, has_value(3)}},
    {"Number", held, {keyboard_device, key_5, action_number_key, has_value(4)}},
    {"Number", held, {keyboard_device, key_6, action_number_key, has_value(5)}},
    {"Number", held, {keyboard_device, key_7, action_number_key, has_value(6)}},
    {"Number", held, {keyboard_device, key_8, action_number_key, has_value(7)}},
    {"Number", held, {keyboard_device, key_9, action_number_key, has_value(8)}},
    {"Number", held, {keyboard_device, key_0, action_number_key, has_value(9)}},
    {"Other Camera", held, {keyboard_device, keypad_0, action_camera_alternate, 0}},
    {"Taunt", held, {keyboard_device, key_u, action_order_taunt, listed}},
    {"Turn Selection Right", once, {keyboard_device, key_right, action_rotate_selection_right, listed}},
    {"Turn Selection Left", once, {keyboard_device, key_left, action_rotate_selection_left, listed}},
};
static_assert(std::size(player_actions) <= number_of_key_bindings, "stored key sets have no room for so many actions");

// The left-handed set moves the camera from the keypad.
constexpr struct {
    int16_t action;
    uint16_t code;
} left_handed_keys[] = {
    {action_move_forward, keypad_8},
    {action_move_backward, keypad_5},
    {action_slide_left, keypad_1},
    {action_slide_right, keypad_3},
    {action_turn_left, keypad_4},
    {action_turn_right, keypad_6},
    {action_orbit_left, keypad_7},
    {action_orbit_right, keypad_9},
    {action_zoom_in, keypad_plus},
    {action_zoom_out, keypad_minus},
};

constexpr int16_t left_handed_set = 1;

// What the keyboard dialog never changes.
constexpr int first_fixed_binding = 33, end_of_fixed_bindings = 35; // Tab and Escape

constexpr mouse_controls default_mouse_controls = {
    mouse_scrolls_at_edges | mouse_turns_in_top_corners | mouse_orbits_in_bottom_corners, {2, 3, 6, 7, 2, 3, 0, 1}};

void set_default_input_preferences(input_preferences &settings)
{
    settings.current_set = 0;
    for (int16_t i = 0; i < number_of_key_sets; ++i)
        set_default_key_set(settings.sets[i], settings.controls[i], i);
}

preferences_of<input_preferences> preferences{
    {.name = "input", .version = 2, .codes = input_preferences_codes, .set_defaults = set_default_input_preferences}};

struct {
    input_definition definition;
    mouse_controls controls;
} current;

const char *get_key_set_name(int16_t index)
{
    return find_resource_string(first_resource_string_list, static_cast<int16_t>(string_first_key_set + index));
}

// A stored block is never refused, only put right.
input_preferences &load_input_preferences()
{
    input_preferences &settings = *load_preferences(preferences);
    if (settings.current_set >= number_of_key_sets)
        settings.current_set = 0;
    for (uint16_t i = 0; i < number_of_key_sets; ++i) {
        settings.sets[i].name[sizeof settings.sets[i].name - 1] = 0;
        settings.sets[i].index = i;
    }
    return settings;
}

} // namespace

std::span<const player_action> get_player_actions() { return player_actions; }

void set_default_key_set(input_definition &set, mouse_controls &controls, int16_t index)
{
    set = {};
    copy_text(set.name, get_key_set_name(index));
    set.options = input_option_always_set;
    set.index = static_cast<uint16_t>(index);
    std::ranges::transform(player_actions, set.bindings, &player_action::binding);
    if (index == left_handed_set)
        for (key_binding &binding : set.bindings)
            for (const auto &key : left_handed_keys)
                if (binding.device == keyboard_device && binding.action == key.action)
                    binding.code = key.code;
    controls = default_mouse_controls;
}

void initialize_keyboard_configurations() { select_key_set(static_cast<int16_t>(load_input_preferences().current_set)); }

void select_key_set(int16_t index)
{
    const input_preferences &settings = load_input_preferences();
    if (index < 0 || index >= number_of_key_sets)
        index = 0;
    current.definition = settings.sets[index];
    current.controls = settings.controls[index];
    dispose_preferences(preferences);
}

int16_t get_current_key_set_index() { return static_cast<int16_t>(current.definition.index); }
const input_definition &get_current_input_definition() { return current.definition; }
const mouse_controls &get_current_mouse_controls() { return current.controls; }

bool current_key_set_uses(int16_t key_code)
{
    return std::ranges::any_of(current.definition.bindings,
        [=](const key_binding &it) { return it.device == keyboard_device && it.code == key_code; });
}

bool key_is_fixed(int16_t key_code)
{
    constexpr int16_t others[] = {key_escape, key_equals, key_tab, key_slash, key_delete, keypad_0};
    return (key_code >= key_f1 && key_code <= key_f15) || (key_code >= key_1 && key_code <= key_0) ||
        std::ranges::find(others, key_code) != std::end(others);
}

void load_key_sets(input_definition (&sets)[number_of_key_sets], mouse_controls (&controls)[number_of_key_sets])
{
    const input_preferences &settings = load_input_preferences();
    for (int16_t i = 0; i < number_of_key_sets; ++i) {
        sets[i] = settings.sets[i];
        controls[i] = settings.controls[i];
        copy_text(sets[i].name, get_key_set_name(i));
        for (int binding = first_fixed_binding; binding < end_of_fixed_bindings; ++binding)
            sets[i].bindings[binding].options = 0;
    }
    dispose_preferences(preferences);
}

bool save_key_sets(const input_definition (&sets)[number_of_key_sets], const mouse_controls (&controls)[number_of_key_sets],
    int16_t current_index)
{
    input_preferences &settings = load_input_preferences();
    settings.current_set = static_cast<uint16_t>(current_index);
    std::copy(std::begin(sets), std::end(sets), settings.sets);
    for (input_definition &set : settings.sets) // hidden from the dialog only, not from the key help
        for (int binding = first_fixed_binding; binding < end_of_fixed_bindings; ++binding)
            set.bindings[binding].options = player_actions[binding].binding.options;
    std::copy(std::begin(controls), std::end(controls), settings.controls);
    const bool is_saved = save_preferences(preferences);
    dispose_preferences(preferences);
    return is_saved;
}

void renew_mouse_control_values(mouse_controls &controls)
{
    for (int index : {2, 3, 6, 7}) // the other four stay as they were stored
        controls.values[index] = default_mouse_controls.values[index];
}

} // namespace vask
