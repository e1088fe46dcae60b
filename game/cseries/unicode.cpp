#include "cseries/unicode.h"

namespace vask {

namespace {

constexpr char32_t first_private_character = 0xE000;

// clang-format off
constexpr char16_t upper_characters[128] = { // from 0x80
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3,
    0x00E5, 0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3,
    0x00F2, 0x00F4, 0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3,
    0x00A7, 0x2022, 0x00B6, 0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8,
    0x221E, 0x00B1, 0x2264, 0x2265, 0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA,
    0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF, 0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB,
    0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5, 0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D,
    0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044, 0x00A4, 0x2039, 0x203A, 0xFB01, 0xFB02,
    0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1, 0x00CB, 0x00C8, 0x00CD, 0x00CE,
    0x00CF, 0x00CC, 0x00D3, 0x00D4, 0x0000, 0x00D2, 0x00DA, 0x00DB, 0x00D9, 0x0131, 0x02C6, 0x02DC,
    0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7,
};
// clang-format on

} // namespace

char32_t get_unicode_character(uint8_t character) { return character < 128 ? character : upper_characters[character - 128]; }

char32_t get_shown_character(uint8_t code)
{
    const char32_t character = get_unicode_character(code);
    return character ? character : first_private_character + code;
}

uint8_t get_game_character(char32_t character)
{
    for (int32_t code = 0; code < 256; ++code)
        if (get_shown_character(static_cast<uint8_t>(code)) == character)
            return static_cast<uint8_t>(code);
    return '?';
}

std::string get_shown_text(std::string_view game_text)
{
    std::string shown;
    for (const char code : game_text) {
        const char32_t character = get_shown_character(static_cast<uint8_t>(code));
        const int32_t following = (character >= 0x80) + (character >= 0x800);
        constexpr char32_t first_byte_marks[] = {0, 0xC0, 0xE0};
        shown += static_cast<char>(first_byte_marks[following] | character >> 6 * following);
        for (int32_t left = following - 1; left >= 0; --left)
            shown += static_cast<char>(0x80 | (character >> 6 * left & 0x3F));
    }
    return shown;
}

std::optional<std::string> read_shown_text(std::string_view shown_text)
{
    std::string game_text;
    while (!shown_text.empty()) {
        const auto first = static_cast<uint8_t>(shown_text[0]);
        int32_t code = first < 0x80 ? first : 0;
        std::string character;
        const auto starts_with_code = [&] {
            character = get_shown_text(std::string(1, static_cast<char>(code)));
            return shown_text.starts_with(character);
        };
        while (!starts_with_code())
            if (++code == 0x100)
                return {};
        game_text += static_cast<char>(code);
        shown_text.remove_prefix(character.size());
    }
    return game_text;
}

std::string get_game_characters(std::u32string_view text)
{
    std::string characters;
    for (const char32_t character : text)
        characters += static_cast<char>(get_game_character(character));
    return characters;
}

} // namespace vask
