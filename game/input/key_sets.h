// What the player can do, and with which keys.
//
// There are five key sets, each with its mouse controls; the player chooses one. They are kept in the
// "input" preferences.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

namespace vask {

enum binding_device : uint16_t { no_device, keyboard_device, mouse_device };
enum mouse_code : uint16_t { mouse_unused = 2, mouse_left, mouse_right, mouse_middle };
enum binding_options : uint16_t {
    binding_value_mask = 0x0F,
    binding_has_value = 0x20, // its flag carries the value in the low bits
    binding_is_listed = 0x80, // in the key help and the keyboard dialog
};

struct key_binding { // stored
    uint16_t device;
    uint16_t code; // key code or mouse code
    int16_t action;
    uint16_t options;
};

struct player_action {
    const char *name; // the starter game's, for its string list 'inan'
    bool counts_once; // only the first sample of a press has its flag
    key_binding binding;
};
std::span<const player_action> get_player_actions(); // as the right-handed set has them

constexpr int number_of_key_bindings = 52;
constexpr int number_of_key_sets = 5;

enum input_definition_options : uint32_t {
    input_option_always_set = 0x2,
    input_right_button_deselects = 0x4,
};

struct input_definition { // stored
    char name[64];
    uint32_t options;
    uint8_t reserved[26];
    uint16_t index;
    key_binding bindings[number_of_key_bindings];
};
static_assert(sizeof(input_definition) == 512 && offsetof(input_definition, bindings) == 96);

enum mouse_control_flags : uint32_t {
    mouse_scrolls_at_edges = 0x1,
    mouse_edges_are_inverted = 0x2, // sliding, turning and orbiting
    mouse_turns_in_top_corners = 0x4,
    mouse_orbits_in_bottom_corners = 0x8,
};

struct mouse_controls { // stored
    uint32_t flags;
    uint16_t values[8]; // kept, not used
};
static_assert(sizeof(mouse_controls) == 20);

void initialize_keyboard_configurations();
void select_key_set(int16_t index);

int16_t get_current_key_set_index();
const input_definition &get_current_input_definition();
const mouse_controls &get_current_mouse_controls();
bool current_key_set_uses(int16_t key_code);

bool key_is_fixed(int16_t key_code); // it means the same in every set, and no other action can have it

// For the keyboard dialog. Its copies list neither Tab nor Escape.
void load_key_sets(input_definition (&sets)[number_of_key_sets], mouse_controls (&controls)[number_of_key_sets]);
bool save_key_sets(const input_definition (&sets)[number_of_key_sets], const mouse_controls (&controls)[number_of_key_sets],
    int16_t current_index);
void renew_mouse_control_values(mouse_controls &controls); // whenever the player has been at them
void set_default_key_set(input_definition &set, mouse_controls &controls, int16_t index);

} // namespace vask
