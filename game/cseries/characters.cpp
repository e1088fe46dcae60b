#include "cseries/characters.h"

#include "cseries/text.h"
#include "platform/files.h"

namespace vask {

namespace {

constexpr int16_t number_of_layouts = 6;

struct byte_range {
    uint8_t first, last;
};

struct character_layout {
    byte_range lead[3], trail[3]; // unused ones hold only 0, which is never part of a character
};

constexpr character_layout layouts[number_of_layouts] = {
    {{}, {}},
    {{{0x81, 0x9F}, {0xE0, 0xFE}}, {{0x40, 0x7E}, {0x80, 0xFC}}},
    {{{0xA1, 0xFE}}, {{0xA1, 0xFE}}},
    {{{0x81, 0xFE}}, {{0x40, 0x7E}, {0xA1, 0xFE}}},
    {{{0x81, 0xFE}}, {{0x41, 0x5A}, {0x61, 0x7A}, {0x81, 0xFE}}},
    {{{0x84, 0xD3}, {0xD8, 0xDE}, {0xE0, 0xF9}}, {{0x41, 0x7E}, {0x81, 0xFE}}},
};

int16_t layout_in_use = 0;

bool is_in_ranges(uint8_t byte, const byte_range (&ranges)[3])
{
    for (const byte_range &range : ranges)
        if (byte && byte >= range.first && byte <= range.last)
            return true;
    return false;
}

bool forms_double_byte(uint8_t first, uint8_t second)
{
    const character_layout &layout = layouts[layout_in_use];
    return is_in_ranges(first, layout.lead) && is_in_ranges(second, layout.trail);
}

bool is_style_letter(char letter)
{
    switch (lowercase_character(letter)) {
    case 'b':
    case 'i':
    case 'p':
    case 'c':
    case 'l':
    case 'r':
    case 's': return true;
    default: return false;
    }
}

} // namespace

void set_character_layout(int16_t layout)
{
    layout_in_use = layout < 0 ? 0 : layout >= number_of_layouts ? number_of_layouts - 1 : layout;
    platform::set_double_byte_test(layout_in_use ? forms_double_byte : nullptr);
}

int16_t get_character_layout() { return layout_in_use; }

bool is_double_byte_character(const char *text)
{
    if (text[0] == '|')
        return is_style_letter(text[1]);
    return layout_in_use && text[0] && forms_double_byte(static_cast<uint8_t>(text[0]), static_cast<uint8_t>(text[1]));
}

uint16_t get_next_character(const char *&position)
{
    const uint8_t first = static_cast<uint8_t>(*position);
    if (!first)
        return 0;
    if (!is_double_byte_character(position)) {
        ++position;
        return first;
    }
    const uint8_t second = static_cast<uint8_t>(position[1]);
    position += 2;
    return static_cast<uint16_t>(first << 8 | second);
}

uint16_t get_previous_character(const char *text, const char *&position)
{
    // Only from the start can one tell which bytes belong together.
    const char *start = text;
    uint16_t character = 0;
    for (const char *next = text; next < position;) {
        start = next;
        character = get_next_character(next);
        if (!character)
            break;
    }
    position = start;
    return character;
}

} // namespace vask
