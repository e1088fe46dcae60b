// Bounded strings.
//
// Texts are bytes of the game's own character set. Lower case means A to Z only, whatever the
// locale. Formats given to the sprintf family are literals of the program; a text that comes from
// data, a player or the network is filled with fill_text, which can't be led astray by it.
//
// Today's programs don't call uppercase_string and pstring_sprintf.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <initializer_list>
#include <string>

namespace vask {

int32_t bounded_strlen(const char *text, int32_t maximum);

// Copies at most size - 1 characters and always ends the text. The true length is returned.
int32_t copy_text(char *destination, int32_t size, const char *source);
template <int32_t size> int32_t copy_text(char (&destination)[size], const char *source)
{
    return copy_text(destination, size, source);
}

// In place; they stop at the end of the text or after count + 1 characters.
char *uppercase_string(char *text, int32_t count);
char *lowercase_string(char *text, int32_t count);
constexpr char lowercase_character(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

// -1, 0 or 1. Of different strings only the first 64 characters count.
int32_t compare_strings_ignoring_case(const char *a, const char *b);

// "string too long" replaces a text that does not fit, and 15 is the result.
int32_t bounded_vsprintf(char *destination, int32_t maximum, const char *format, va_list arguments);
char *bounded_sprintf(char *destination, const char *format, ...) // at least 256 bytes
    __attribute__((format(printf, 2, 3)));
char *append_sprintf(char *destination, int32_t size, const char *format, ...) // behind what is there
    __attribute__((format(printf, 3, 4)));
int32_t pstring_sprintf(uint8_t *destination, const char *format, ...) // 256 bytes, length first
    __attribute__((format(printf, 2, 3)));

// One value for a text from data: a string for %s, a number for %d and %f.
struct text_argument {
    enum { is_string, is_integer, is_real } kind;
    const char *string = nullptr;
    int64_t integer = 0;
    double real = 0;
    text_argument(const char *value) : kind(is_string), string(value) {}
    text_argument(const std::string &value) : kind(is_string), string(value.c_str()) {}
    text_argument(int value) : kind(is_integer), integer(value), real(value) {}
    text_argument(unsigned value) : kind(is_integer), integer(value), real(value) {}
    text_argument(int64_t value) : kind(is_integer), integer(value), real(static_cast<double>(value)) {}
    text_argument(double value) : kind(is_real), integer(static_cast<int64_t>(value)), real(value) {}
};

// Fills %s, %d and %f (with width and precision) of a text in order from typed arguments, "%%" as
// one percent sign; everything else, and a conversion without a fitting argument, is copied as it
// stands. The result always ends inside size bytes.
char *fill_text(char *destination, int32_t size, const char *text, std::initializer_list<text_argument> arguments);
std::string fill_text(const char *text, std::initializer_list<text_argument> arguments);

} // namespace vask
