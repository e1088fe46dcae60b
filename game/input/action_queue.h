// Input samples: what the player's keys and mouse say, 30 times a second.
//
// A sample holds numbered action flags (which of the current key set's keys are down, and what
// follows from them), the pointer and at most one typed key. Samples wait in the action queue until
// the main loop takes them. Each one is also one tick of real time.
#pragma once

#include "images/rectangles.h"

#include <cstdint>

namespace vask {

// The player's actions, whose names and keys are in key_sets.cpp, and what follows from them.
enum action_flag : int16_t {
    action_orbit_left,
    action_orbit_right,
    action_move_forward,
    action_move_backward,
    action_turn_left,
    action_turn_right,
    action_slide_left,
    action_slide_right,
    action_zoom_in,
    action_zoom_out,
    action_deselect_all,
    action_next_group,
    action_order_stop,
    action_select_all_visible,
    action_clear_group,
    action_group_mode,
    action_center_on_selection,
    action_order_scatter,
    action_order_retreat,
    action_attack_mode,
    action_special_ability_mode,
    action_rename_mode,
    action_chat,
    action_give_units_mode,
    action_order_stand_ground,
    action_number_key, // with a value of number_key_bits: the digit key's place, 0 for 1 to 9 for 0
    action_overhead_map_key = 30,
    action_cancel_key,
    action_alliance_mode,
    action_minus_key,
    action_left_button,
    action_left_button_pressed,
    action_left_double_click,
    action_right_button,
    action_right_button_pressed,
    action_right_double_click,
    action_command_key, // Alt
    action_option_key,  // Windows
    action_control_key,
    action_shift_key,
    action_number_key_pressed,
    action_group_mode_pressed,
    action_attack_mode_pressed,
    action_first_sample_of_pass, // of the main loop
    action_camera_alternate,     // the forward and turning keys zoom and orbit
    action_middle_button,
    action_order_taunt,
    action_rotate_selection_right,
    action_rotate_selection_left,
    number_of_action_flags = 64,
};
constexpr int16_t number_key_bits = 4;

struct input_sample {
    uint32_t time; // real-time ticks of the game when it was queued
    uint32_t flags[2];
    int16_t mouse_x, mouse_y; // screen pixels; of the view after update_camera_from_input
    int16_t typed_character;  // by the player's keyboard layout, -1: none
    int16_t typed_key;        // key code, -1: none, or a key that only types
};

void set_action_flag(input_sample &sample, int16_t flag);
void clear_action_flag(input_sample &sample, int16_t flag);
bool test_action_flag(const input_sample &sample, int16_t flag);

// A flag with a value in the bits above it. A flag that is set keeps its value.
void set_action_flag_field(input_sample &sample, int16_t flag, int32_t value);
int32_t get_action_flag_field(const input_sample &sample, int16_t flag, int16_t width); // -1 when clear

// Start-up: the queue, the keyboard and the 30 calls a second.
void initialize_action_queue();
bool initialize_action_queue_for_new_map();

// What process_action_queue does to each sample: flags for new presses and double clicks, and none but
// the first sample of a press keeps the flag of an action that counts once.
void apply_derived_action_flags(input_sample &sample);

// Off at first. Switching also forgets the typed keys and the samples that were due until now.
void set_input_sampling_enabled(bool is_enabled);
bool sample_input_task();

// 30 samples may wait; a further one is dropped. Its tick counts all the same.
void enqueue_input_sample(const input_sample &sample);

// Hands each waiting sample on, by default to the main loop's process_input_action; their number.
int16_t process_action_queue(void (*handle)(const input_sample &sample) = nullptr);
void flush_action_queue(); // input given to one screen never reaches the next

// Returns when a sample waits, or soon after: pumps and sleeps, and on a stepped clock adds an empty
// sample. Every loop that waits for ticks or input calls it in each turn.
void wait_for_input_sample();

bool key_is_down(int16_t key_code);
void get_mouse_location(int16_t &x, int16_t &y);

// Moves the camera by the sample's flags and by the mouse at the edges of the area, which the pointer
// never leaves: the whole screen, or the bars above and below the view could not be reached. Makes the
// sample's mouse position one of the view.
void update_camera_from_input(
    input_sample &sample, const point2d &view_origin, const rectangle &area, bool is_full_size, bool is_paused);

} // namespace vask
