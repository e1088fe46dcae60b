#include "editor/character_table.h"

#include "editor/widgets.h"

#include <algorithm>
#include <array>

namespace vask::editor {

namespace {

// Of the game's codes from 128; 0: there is none.
// clang-format off
constexpr uint8_t upper_windows_codes[128] = {
    0xc4, 0xc5, 0xc7, 0xc9, 0xd1, 0xd6, 0xdc, 0xe1, 0xe0, 0xe2, 0xe4, 0xe3, 0xe5, 0xe7, 0xe9, 0xe8,
    0xea, 0xeb, 0xed, 0xec, 0xee, 0xef, 0xf1, 0xf3, 0xf2, 0xf4, 0xf6, 0xf5, 0xfa, 0xf9, 0xfb, 0xfc,
    0x86, 0xb0, 0xa2, 0xa3, 0xa7, 0x95, 0xb6, 0xdf, 0xae, 0xa9, 0x99, 0xb4, 0xa8, 0x00, 0xc6, 0xd8,
    0x00, 0xb1, 0x00, 0x00, 0xa5, 0xb5, 0x00, 0x00, 0x00, 0x00, 0x00, 0xaa, 0xba, 0x00, 0xe6, 0xf8,
    0xbf, 0xa1, 0xac, 0x00, 0x83, 0x00, 0x00, 0xab, 0xbb, 0x85, 0x00, 0xc0, 0xc3, 0xd5, 0x8c, 0x9c,
    0x96, 0x97, 0x93, 0x94, 0x91, 0x92, 0xf7, 0x00, 0xff, 0x9f, 0x00, 0xa4, 0x8b, 0x9b, 0x00, 0x00,
    0x87, 0xb7, 0x82, 0x84, 0x89, 0xc2, 0xca, 0xc1, 0xcb, 0xc8, 0xcd, 0xce, 0xcf, 0xcc, 0xd3, 0xd4,
    0x00, 0xd2, 0xda, 0xdb, 0xd9, 0x00, 0x88, 0x98, 0xaf, 0x00, 0x00, 0x00, 0xb8, 0x00, 0x00, 0x00,
};
// clang-format on

std::array<uint8_t, 256> windows_codes;

// A letter and the accent behind it count as the accented letter.
std::u32string compose_characters(std::string_view shown_text)
{
    return to_qt(shown_text).normalized(QString::NormalizationForm_C).toStdU32String();
}

} // namespace

void build_character_table()
{
    for (int32_t code = 0; code < 256; ++code) {
        const bool is_white_space = code == '\t' || code == '\n' || code == '\r';
        if (!is_white_space && !is_game_character(static_cast<uint8_t>(code)))
            windows_codes[code] = '?';
        else
            windows_codes[code] = code < 128 ? static_cast<uint8_t>(code) : upper_windows_codes[code - 128];
    }
}

uint8_t game_to_windows_character(uint8_t code) { return windows_codes[code]; }

uint8_t windows_to_game_character(uint8_t code)
{
    const auto found = std::ranges::find(windows_codes, code);
    return code == '?' || found == windows_codes.end() ? '?' : static_cast<uint8_t>(found - windows_codes.begin());
}

bool is_game_character(uint8_t code) { return code < 128 ? code >= ' ' : upper_windows_codes[code - 128] != 0; }

std::string get_shown_name(std::span<const char> stored)
{
    return get_shown_text({stored.begin(), std::ranges::find(stored, 0)});
}

std::string get_game_text(std::string_view shown_text) { return get_game_characters(compose_characters(shown_text)); }

std::string list_foreign_characters(std::string_view shown_text)
{
    constexpr size_t longest_list = 40;
    std::u32string list;
    for (const char32_t character : compose_characters(shown_text))
        if (character != '?' && get_game_character(character) == '?' && list.find(character) == list.npos)
            list += list.empty() ? std::u32string{character} : std::u32string{' ', character};
    return QString::fromStdU32String(list.substr(0, longest_list)).toStdString();
}

} // namespace vask::editor
