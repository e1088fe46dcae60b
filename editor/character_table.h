// The game's characters and everybody else's.
//
// Tag names and texts are bytes of the game's own character set. The editor's windows take UTF-8.
#pragma once

#include "cseries/unicode.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vask::editor {

// Between the game's codes and Windows-1252; '?' where the other side has no such character.
void build_character_table();
uint8_t game_to_windows_character(uint8_t code);
uint8_t windows_to_game_character(uint8_t code);
bool is_game_character(uint8_t code); // printable, and in both sets

std::string get_game_text(std::string_view shown_text);   // the other way of get_shown_text
std::string get_shown_name(std::span<const char> stored); // to its first 0, if it has one

// The first few that get_game_text would turn into '?', with spaces between them.
std::string list_foreign_characters(std::string_view shown_text);

} // namespace vask::editor
