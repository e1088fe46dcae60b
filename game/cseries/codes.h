// Four-character codes.
//
// Every kind of data and every piece of it is named by a code: 32 bits, first character in the high
// byte. Indexes and identifiers that name nothing are NONE; a code that names nothing is no_tag.
#pragma once

#include <cstdint>

namespace vask {

using tag = uint32_t;

constexpr int NONE = -1;
constexpr tag no_tag = 0xFFFFFFFF;

// "mesh"_tag
constexpr tag operator""_tag(const char *text, unsigned long length)
{
    tag code = 0;
    for (unsigned long i = 0; i < 4; ++i)
        code = code << 8 | static_cast<uint8_t>(i < length ? text[i] : ' ');
    return code;
}

// The code that a readable name stands for: "networking" is 'netw', "Screen Preferences" 'scpr'.
// A short name leaves 0xFF bytes; a text without words gives no_tag.
tag string_to_tag(const char *text);

// Four characters, right-aligned; empty for no_tag. Valid until six further calls.
const char *tag_to_string(tag code);

} // namespace vask
