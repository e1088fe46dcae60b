// Reading text character by character.
//
// In the double-byte layouts (Japanese and others) some characters take two bytes, and the second
// may look like any other character, a path separator too. A "|" and the byte behind it are a style
// code. The layout is 0, single bytes, until the fonts set another.
#pragma once

#include <cstdint>

namespace vask {

void set_character_layout(int16_t layout);
int16_t get_character_layout();

// Do the first two bytes of the text form one character?
bool is_double_byte_character(const char *text);

// The character at the position, which moves behind it; 0 at the end of the text.
uint16_t get_next_character(const char *&position);

// The character that ends before the position, which moves to its start.
uint16_t get_previous_character(const char *text, const char *&position);

} // namespace vask
