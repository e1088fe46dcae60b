// Keyboard, mouse and what happens to the window.
//
// The system tells of input only when it is asked, on the main thread. take_system_events asks and
// keeps everything in order with its time. Readers then step through that time: each call of
// apply_input_until brings the key table, the buttons and the pointer to one moment. A key changes at
// most once in such a step, and a change of a button ends it; what came after waits for the next one.
// So the shortest tap is seen, and the pointer is where it was when a button changed.
#pragma once

#include <cstdint>

namespace platform {

// Keys are named by their place on the keyboard, whatever is printed on them: the code is that of
// the standard USB keyboard page (A = 4). Both keys of a pair have their own.
constexpr int key_code_count = 256;

enum mouse_button : uint8_t { left_button, right_button, middle_button, mouse_button_count };

enum class window_event { none, focus_lost, focus_gained, close_asked };

// On while something on the screen takes text: then accents have a say, and under Wayland input methods. Off, each key is
// only a key and types its own sign.
void take_text_input(bool take);

void take_system_events();
window_event take_window_event(); // the oldest one; none when all are taken

void apply_input_until(uint32_t time); // in platform/clock.h's milliseconds
bool key_is_down(uint8_t key);
bool button_is_down(mouse_button button);
void get_pointer(int16_t &x, int16_t &y); // in pixels of the display's image, always inside
void set_pointer(int16_t x, int16_t y);   // at once
bool pointer_is_away();                   // from the image by now

// What a press typed by the player's keyboard layout: Shift, AltGr and an accent typed before have
// already changed the character.
struct typed_key {
    uint8_t key;        // 0: none
    char32_t character; // 0: none
};
bool take_typed_key(typed_key &typed); // the oldest one that a step has passed; false: there is none

// The letter, a capital, or sign that is printed on the key; 0 when it has a word or nothing.
char32_t get_printed_character(uint8_t key);

// What waits has happened unseen: the next step starts from the present.
void skip_input();

// The first waiting press of a key or of the left or right button is taken out; the rest stays.
struct input_press {
    bool is_key;
    uint8_t code; // key or mouse_button
};
bool take_press(input_press &press);

// Input as if it came from the system now.
void add_key_event(uint8_t key, bool is_down, char32_t character = 0);
void add_button_event(mouse_button button, bool is_down);
void add_pointer_event(int16_t x, int16_t y);
void add_window_event(window_event event);

} // namespace platform
