// The game's keyboard: 100 keys named by their place, whatever is printed on them.
#pragma once

#include <cstdint>
#include <string>

namespace vask {

// clang-format off
enum key_code : int16_t {
    key_escape = 0,
    key_f1, key_f2, key_f3, key_f4, key_f5, key_f6, key_f7, key_f8, key_f9, key_f10, key_f11, key_f12,
    key_f13, key_f14, key_f15,
    key_grave_accent,
    key_1, key_2, key_3, key_4, key_5, key_6, key_7, key_8, key_9, key_0,
    key_minus, key_equals, key_backspace, key_tab,
    key_q, key_w, key_e, key_r, key_t, key_y, key_u, key_i, key_o, key_p,
    key_left_bracket, key_right_bracket, key_backslash, key_caps_lock,
    key_a, key_s, key_d, key_f, key_g, key_h, key_j, key_k, key_l,
    key_semicolon, key_apostrophe, key_enter, key_shift,
    key_z, key_x, key_c, key_v, key_b, key_n, key_m,
    key_comma, key_period, key_slash,
    key_control, key_windows, key_alt, key_space, // left and right are one key
    key_up, key_down, key_left, key_right,
    key_insert, key_home, key_page_up, key_delete, key_end, key_page_down,
    key_num_lock,
    keypad_equals, keypad_slash, keypad_asterisk,
    keypad_0, keypad_1, keypad_2, keypad_3, keypad_4, keypad_5, keypad_6, keypad_7, keypad_8, keypad_9,
    keypad_minus, keypad_plus, keypad_enter, keypad_period,
    number_of_keys,
};
// clang-format on
static_assert(key_q == 31 && key_shift == 57 && key_space == 71 && number_of_keys == 100);

// The letter or sign that the player's keyboard has there, else its name in the string list 'inkn'.
std::string get_key_name(int16_t key_code);

// As a sample holds it: a byte of the game's character set with its sign; -1 when it has no such one.
int16_t get_typed_character(char32_t character);
bool key_repeats(int16_t key_code); // true for a key that the game doesn't know, which may type too

// The code that wait_for_click_or_key answers with (A = 65); 0 when the key has none.
int32_t get_virtual_key(int16_t key_code);

// Between the game's keys and those of platform/input.h. A key may be two there.
struct platform_keys {
    uint8_t first, second;
}; // 0: none
platform_keys get_platform_keys(int16_t key_code);
int16_t find_key_code(uint8_t platform_key); // NONE when the game has no such key

} // namespace vask
