// Configurations as text: "key=value" pairs with tabs between them.
//
// Keys are compared exactly, and the first pair of a key is the one that counts.
#pragma once

#include <cstdint>

namespace vask {

enum config_value_type : int16_t {
    config_string,  // a text with its end
    config_integer, // 32 bits, in decimal
    config_boolean, // one byte
    config_bytes,   // two upper-case hexadecimal digits each
};

constexpr int16_t maximum_config_bytes = 256;

// size goes in as the room and comes back as the bytes written. A string's room counts characters: its
// buffer must hold one byte more.
bool get_config_value(const char *text, const char *key, config_value_type type, void *value, uint32_t &size);

// Replaces the key's value or appends a pair; when the result does not fit, the text stays as it was. Tabs in
// a string become blanks. Only bytes need their size.
bool put_config_value(
    char *text, uint32_t capacity, const char *key, config_value_type type, const void *value, uint32_t value_size = 0);

uint32_t parse_config_integer(const char *value); // all that is no digit is skipped
uint32_t config_value_length(const char *value);
bool encode_config_hex(const void *bytes, int16_t count, char *text); // writes 2 * count + 1 characters
bool decode_config_hex(const char *text, int16_t length, void *bytes);

} // namespace vask
