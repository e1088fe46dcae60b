#include "input/key_codes.h"

#include "cseries/codes.h"
#include "cseries/unicode.h"
#include "definitions/string_definitions.h"
#include "platform/input.h"

namespace vask {

namespace {

struct key_description {
    platform_keys keys;
    uint8_t virtual_key;
    bool repeats;
};

constexpr key_description keys[number_of_keys] = {
    {{41, 0}, 0x1B, false},    // Escape
    {{58, 0}, 0x70, true},     // F1
    {{59, 0}, 0x71, true},     // F2
    {{60, 0}, 0x72, true},     // F3
    {{61, 0}, 0x73, true},     // F4
    {{62, 0}, 0x74, true},     // F5
    {{63, 0}, 0x75, true},     // F6
    {{64, 0}, 0x76, true},     // F7
    {{65, 0}, 0x77, true},     // F8
    {{66, 0}, 0x78, true},     // F9
    {{67, 0}, 0x79, true},     // F10
    {{68, 0}, 0x7A, true},     // F11
    {{69, 0}, 0x7B, true},     // F12
    {{104, 0}, 0x7C, true},    // F13
    {{105, 0}, 0x7D, true},    // F14
    {{106, 0}, 0x7E, true},    // F15
    {{53, 0}, 0xC0, true},     // grave accent
    {{30, 0}, 0x31, true},     // 1
    {{31, 0}, 0x32, true},     // 2
    {{32, 0}, 0x33, true},     // 3
    {{33, 0}, 0x34, true},     // 4
    {{34, 0}, 0x35, true},     // 5
    {{35, 0}, 0x36, true},     // 6
    {{36, 0}, 0x37, true},     // 7
    {{37, 0}, 0x38, true},     // 8
    {{38, 0}, 0x39, true},     // 9
    {{39, 0}, 0x30, true},     // 0
    {{45, 0}, 0xBD, true},     // minus
    {{46, 0}, 0xBB, true},     // equals
    {{42, 0}, 0x08, true},     // Backspace
    {{43, 0}, 0x09, true},     // Tab
    {{20, 0}, 0x51, true},     // Q
    {{26, 0}, 0x57, true},     // W
    {{8, 0}, 0x45, true},      // E
    {{21, 0}, 0x52, true},     // R
    {{23, 0}, 0x54, true},     // T
    {{28, 0}, 0x59, true},     // Y
    {{24, 0}, 0x55, true},     // U
    {{12, 0}, 0x49, true},     // I
    {{18, 0}, 0x4F, true},     // O
    {{19, 0}, 0x50, true},     // P
    {{47, 0}, 0xDB, true},     // left bracket
    {{48, 0}, 0xDD, true},     // right bracket
    {{49, 0}, 0xDC, true},     // backslash
    {{57, 0}, 0x14, false},    // Caps Lock
    {{4, 0}, 0x41, true},      // A
    {{22, 0}, 0x53, true},     // S
    {{7, 0}, 0x44, true},      // D
    {{9, 0}, 0x46, true},      // F
    {{10, 0}, 0x47, true},     // G
    {{11, 0}, 0x48, true},     // H
    {{13, 0}, 0x4A, true},     // J
    {{14, 0}, 0x4B, true},     // K
    {{15, 0}, 0x4C, true},     // L
    {{51, 0}, 0xBA, true},     // semicolon
    {{52, 0}, 0xDE, true},     // apostrophe
    {{40, 0}, 0x0D, false},    // Enter
    {{225, 229}, 0x10, false}, // Shift
    {{29, 0}, 0x5A, true},     // Z
    {{27, 0}, 0x58, true},     // X
    {{6, 0}, 0x43, true},      // C
    {{25, 0}, 0x56, true},     // V
    {{5, 0}, 0x42, true},      // B
    {{17, 0}, 0x4E, true},     // N
    {{16, 0}, 0x4D, true},     // M
    {{54, 0}, 0xBC, true},     // comma
    {{55, 0}, 0xBE, true},     // period
    {{56, 0}, 0xBF, true},     // slash
    {{224, 228}, 0x11, false}, // Control
    {{227, 231}, 0x5B, false}, // Windows
    {{226, 230}, 0x12, false}, // Alt
    {{44, 0}, 0x20, true},     // Space
    {{82, 0}, 0x26, true},     // Up
    {{81, 0}, 0x28, true},     // Down
    {{80, 0}, 0x25, true},     // Left
    {{79, 0}, 0x27, true},     // Right
    {{73, 0}, 0x2D, true},     // Insert
    {{74, 0}, 0x24, true},     // Home
    {{75, 0}, 0x21, true},     // Page Up
    {{76, 0}, 0x2E, true},     // Delete
    {{77, 0}, 0x23, true},     // End
    {{78, 0}, 0x22, true},     // Page Down
    {{83, 0}, 0x90, true},     // Num Lock
    {{0, 0}, 0, true},         // keypad equals
    {{84, 0}, 0x6F, true},     // keypad slash
    {{85, 0}, 0x6A, true},     // keypad asterisk
    {{98, 0}, 0x60, true},     // keypad 0
    {{89, 0}, 0x61, true},     // keypad 1
    {{90, 0}, 0x62, true},     // keypad 2
    {{91, 0}, 0x63, true},     // keypad 3
    {{92, 0}, 0x64, true},     // keypad 4
    {{93, 0}, 0x65, true},     // keypad 5
    {{94, 0}, 0x66, true},     // keypad 6
    {{95, 0}, 0x67, true},     // keypad 7
    {{96, 0}, 0x68, true},     // keypad 8
    {{97, 0}, 0x69, true},     // keypad 9
    {{86, 0}, 0x6D, true},     // keypad minus
    {{87, 0}, 0x6B, true},     // keypad plus
    {{88, 0}, 0, true},        // keypad Enter
    {{99, 0}, 0x6E, true},     // keypad period
};

// What other keyboards have and the game's character set lacks.
constexpr struct {
    char32_t sign;
    const char *name;
} foreign_signs[] = {{U'²', "Small 2"}, {U'½', "1/2"}};

const key_description *find_key(int16_t key_code)
{
    return key_code >= 0 && key_code < number_of_keys ? &keys[key_code] : nullptr;
}

} // namespace

std::string get_key_name(int16_t key_code)
{
    const char32_t printed = platform::get_printed_character(get_platform_keys(key_code).first);
    if (const int16_t sign = get_typed_character(printed); sign != NONE)
        return {static_cast<char>(sign)};
    for (const auto &it : foreign_signs)
        if (it.sign == printed)
            return it.name;
    return get_string_from_list(load_string_list("inkn"_tag), key_code);
}

int16_t get_typed_character(char32_t character)
{
    const uint8_t found = get_game_character(character);
    return found == '?' && character != '?' ? NONE : static_cast<char>(found);
}

bool key_repeats(int16_t key_code)
{
    const key_description *key = find_key(key_code);
    return !key || key->repeats;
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
