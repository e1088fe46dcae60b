// The game's own character set and Unicode.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vask {

char32_t get_unicode_character(uint8_t character); // 0 when it has none

// One to one: a code without a character gets a private one.
char32_t get_shown_character(uint8_t code);
uint8_t get_game_character(char32_t character);                          // '?' when the game lacks it
std::string get_shown_text(std::string_view game_text);                  // UTF-8
std::optional<std::string> read_shown_text(std::string_view shown_text); // back; none when it is no such text
std::string get_game_characters(std::u32string_view text);

} // namespace vask
