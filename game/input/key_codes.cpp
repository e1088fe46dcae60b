#include "input/key_codes.h"

#include "cseries/codes.h"

namespace vask {

namespace {

constexpr int16_t none = -1;

struct key_description {
    platform_keys keys;
    uint8_t virtual_key;
    int16_t characters[4]; // plain, with shift, with option, with both
    bool repeats;
};

constexpr key_description keys[number_of_keys] = {
    {{41, 0}, 0x1B, {none, none, none, none}, false},    // Escape
    {{58, 0}, 0x70, {none, none, none, none}, true},     // F1
    {{59, 0}, 0x71, {none, none, none, none}, true},     // F2
    {{60, 0}, 0x72, {none, none, none, none}, true},     // F3
    {{61, 0}, 0x73, {none, none, none, none}, true},     // F4
    {{62, 0}, 0x74, {none, none, none, none}, true},     // F5
    {{63, 0}, 0x75, {none, none, none, none}, true},     // F6
    {{64, 0}, 0x76, {none, none, none, none}, true},     // F7
    {{65, 0}, 0x77, {none, none, none, none}, true},     // F8
    {{66, 0}, 0x78, {none, none, none, none}, true},     // F9
    {{67, 0}, 0x79, {none, none, none, none}, true},     // F10
    {{68, 0}, 0x7A, {none, none, none, none}, true},     // F11
    {{69, 0}, 0x7B, {none, none, none, none}, true},     // F12
    {{104, 0}, 0x7C, {none, none, none, none}, true},    // F13
    {{105, 0}, 0x7D, {none, none, none, none}, true},    // F14
    {{106, 0}, 0x7E, {none, none, none, none}, true},    // F15
    {{53, 0}, 0xC0, {'`', '~', '`', '`'}, true},         // grave accent
    {{30, 0}, 0x31, {'1', '!', '\xC1', '\xDA'}, true},   // 1
    {{31, 0}, 0x32, {'2', '@', '\xAA', '\xDB'}, true},   // 2
    {{32, 0}, 0x33, {'3', '#', '\xA3', '\xDC'}, true},   // 3
    {{33, 0}, 0x34, {'4', '$', '\xA2', '\xDD'}, true},   // 4
    {{34, 0}, 0x35, {'5', '%', '\xB0', '\xDE'}, true},   // 5
    {{35, 0}, 0x36, {'6', '^', '\xA4', '\xDF'}, true},   // 6
    {{36, 0}, 0x37, {'7', '&', '\xA6', '\xE0'}, true},   // 7
    {{37, 0}, 0x38, {'8', '*', '\xA5', '\xA1'}, true},   // 8
    {{38, 0}, 0x39, {'9', '(', '\xBB', '\xE1'}, true},   // 9
    {{39, 0}, 0x30, {'0', ')', '\xBC', '\xE2'}, true},   // 0
    {{45, 0}, 0xBD, {'-', '_', '\xD0', '\xD1'}, true},   // minus
    {{46, 0}, 0xBB, {'=', '+', '\xAD', '\xB1'}, true},   // equals
    {{42, 0}, 0x08, {none, none, none, none}, true},     // Backspace
    {{43, 0}, 0x09, {none, none, none, none}, true},     // Tab
    {{20, 0}, 0x51, {'q', 'Q', '\xCF', '\xCE'}, true},   // Q
    {{26, 0}, 0x57, {'w', 'W', '\xB7', '\xE3'}, true},   // W
    {{8, 0}, 0x45, {'e', 'E', '\xAB', '\xAB'}, true},    // E
    {{21, 0}, 0x52, {'r', 'R', '\xA8', '\xE4'}, true},   // R
    {{23, 0}, 0x54, {'t', 'T', '\xA0', none}, true},     // T
    {{28, 0}, 0x59, {'y', 'Y', '\xB4', '\xE7'}, true},   // Y
    {{24, 0}, 0x55, {'u', 'U', '\xAC', '\xAC'}, true},   // U
    {{12, 0}, 0x49, {'i', 'I', '\xF6', '\xF6'}, true},   // I
    {{18, 0}, 0x4F, {'o', 'O', '\xBF', '\xAF'}, true},   // O
    {{19, 0}, 0x50, {'p', 'P', '\xB9', '\xB8'}, true},   // P
    {{47, 0}, 0xDB, {'[', '{', '\xD2', '\xD3'}, true},   // left bracket
    {{48, 0}, 0xDD, {']', '}', '\xD4', '\xD5'}, true},   // right bracket
    {{49, 0}, 0xDC, {'\\', '|', '\xC7', '\xC8'}, true},  // backslash
    {{57, 0}, 0x14, {none, none, none, none}, false},    // Caps Lock
    {{4, 0}, 0x41, {'a', 'A', '\x8C', '\x81'}, true},    // A
    {{22, 0}, 0x53, {'s', 'S', '\xA7', '\xEA'}, true},   // S
    {{7, 0}, 0x44, {'d', 'D', '\xB6', '\xEB'}, true},    // D
    {{9, 0}, 0x46, {'f', 'F', '\xC4', '\xEC'}, true},    // F
    {{10, 0}, 0x47, {'g', 'G', '\xA9', '\xFD'}, true},   // G
    {{11, 0}, 0x48, {'h', 'H', '\xFA', '\xEE'}, true},   // H
    {{13, 0}, 0x4A, {'j', 'J', '\xC6', '\xEF'}, true},   // J
    {{14, 0}, 0x4B, {'k', 'K', '\xFB', '\xF0'}, true},   // K
    {{15, 0}, 0x4C, {'l', 'L', '\xC2', '\xF1'}, true},   // L
    {{51, 0}, 0xBA, {';', ':', '\xC9', '\xF2'}, true},   // semicolon
    {{52, 0}, 0xDE, {'\'', '"', '\xBE', '\xAE'}, true},  // apostrophe
    {{40, 0}, 0x0D, {none, none, none, none}, false},    // Enter
    {{225, 229}, 0x10, {none, none, none, none}, false}, // Shift
    {{29, 0}, 0x5A, {'z', 'Z', '\xBD', '\xFC'}, true},   // Z
    {{27, 0}, 0x58, {'x', 'X', '\xC5', '\xFE'}, true},   // X
    {{6, 0}, 0x43, {'c', 'C', '\x8D', '\x82'}, true},    // C
    {{25, 0}, 0x56, {'v', 'V', '\xC3', '\xD7'}, true},   // V
    {{5, 0}, 0x42, {'b', 'B', '\xBA', '\xF5'}, true},    // B
    {{17, 0}, 0x4E, {'n', 'N', '\xF7', '\xF7'}, true},   // N
    {{16, 0}, 0x4D, {'m', 'M', '\xB5', '\xE5'}, true},   // M
    {{54, 0}, 0xBC, {',', '<', '\xB2', '\xF8'}, true},   // comma
    {{55, 0}, 0xBE, {'.', '>', '\xB3', '\xF9'}, true},   // period
    {{56, 0}, 0xBF, {'/', '?', '\xD6', '\xC0'}, true},   // slash
    {{224, 228}, 0x11, {none, none, none, none}, false}, // Control
    {{227, 231}, 0x5B, {none, none, none, none}, false}, // Windows
    {{226, 230}, 0x12, {none, none, none, none}, false}, // Alt
    {{44, 0}, 0x20, {' ', ' ', ' ', ' '}, true},         // Space
    {{82, 0}, 0x26, {none, none, none, none}, true},     // Up
    {{81, 0}, 0x28, {none, none, none, none}, true},     // Down
    {{80, 0}, 0x25, {none, none, none, none}, true},     // Left
    {{79, 0}, 0x27, {none, none, none, none}, true},     // Right
    {{73, 0}, 0x2D, {none, none, none, none}, true},     // Insert
    {{74, 0}, 0x24, {none, none, none, none}, true},     // Home
    {{75, 0}, 0x21, {none, none, none, none}, true},     // Page Up
    {{76, 0}, 0x2E, {none, none, none, none}, true},     // Delete
    {{77, 0}, 0x23, {none, none, none, none}, true},     // End
    {{78, 0}, 0x22, {none, none, none, none}, true},     // Page Down
    {{83, 0}, 0x90, {none, none, none, none}, true},     // Num Lock
    {{0, 0}, 0, {'=', '=', '=', '='}, true},             // keypad equals
    {{84, 0}, 0x6F, {'/', '/', '/', '/'}, true},         // keypad slash
    {{85, 0}, 0x6A, {'*', '*', '*', '*'}, true},         // keypad asterisk
    {{98, 0}, 0x60, {'0', '0', '0', '0'}, true},         // keypad 0
    {{89, 0}, 0x61, {'1', '1', '1', '1'}, true},         // keypad 1
    {{90, 0}, 0x62, {'2', '2', '2', '2'}, true},         // keypad 2
    {{91, 0}, 0x63, {'3', '3', '3', '3'}, true},         // keypad 3
    {{92, 0}, 0x64, {'4', '4', '4', '4'}, true},         // keypad 4
    {{93, 0}, 0x65, {'5', '5', '5', '5'}, true},         // keypad 5
    {{94, 0}, 0x66, {'6', '6', '6', '6'}, true},         // keypad 6
    {{95, 0}, 0x67, {'7', '7', '7', '7'}, true},         // keypad 7
    {{96, 0}, 0x68, {'8', '8', '8', '8'}, true},         // keypad 8
    {{97, 0}, 0x69, {'9', '9', '9', '9'}, true},         // keypad 9
    {{86, 0}, 0x6D, {'-', '-', '-', '-'}, true},         // keypad minus
    {{87, 0}, 0x6B, {'+', '+', '+', '+'}, true},         // keypad plus
    {{88, 0}, 0, {none, none, none, none}, true},        // keypad Enter
    {{99, 0}, 0x6E, {'.', '.', '.', '.'}, true},         // keypad period
};

const key_description *find_key(int16_t key_code)
{
    return key_code >= 0 && key_code < number_of_keys ? &keys[key_code] : nullptr;
}

} // namespace

int16_t get_key_character(int16_t key_code, bool shift, bool option)
{
    const key_description *key = find_key(key_code);
    return key ? key->characters[(shift ? 1 : 0) + (option ? 2 : 0)] : none;
}

bool key_repeats(int16_t key_code)
{
    const key_description *key = find_key(key_code);
    return key && key->repeats;
}

int32_t get_virtual_key(int16_t key_code)
{
    const key_description *key = find_key(key_code);
    return key ? key->virtual_key : 0;
}

platform_keys get_platform_keys(int16_t key_code)
{
    const key_description *key = find_key(key_code);
    return key ? key->keys : platform_keys{0, 0};
}

int16_t find_key_code(uint8_t platform_key)
{
    for (int16_t code = 0; platform_key && code < number_of_keys; ++code)
        if (keys[code].keys.first == platform_key || keys[code].keys.second == platform_key)
            return code;
    return NONE;
}

} // namespace vask
