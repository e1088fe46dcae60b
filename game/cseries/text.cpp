#include "cseries/text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace vask {

int32_t bounded_strlen(const char *text, int32_t maximum)
{
    int32_t length = 0;
    while (length < maximum && text[length])
        ++length;
    return length;
}

int32_t copy_text(char *destination, int32_t size, const char *source)
{
    const size_t length = std::strlen(source);
    if (size > 0) {
        const size_t copied = std::min(length, static_cast<size_t>(size - 1));
        std::memmove(destination, source, copied);
        destination[copied] = 0;
    }
    return static_cast<int32_t>(length);
}

char *uppercase_string(char *text, int32_t count)
{
    for (int32_t i = 0; i <= count && text[i]; ++i)
        if (text[i] >= 'a' && text[i] <= 'z')
            text[i] = static_cast<char>(text[i] - 32);
    return text;
}

char *lowercase_string(char *text, int32_t count)
{
    for (int32_t i = 0; i <= count && text[i]; ++i)
        text[i] = lowercase_character(text[i]);
    return text;
}

int32_t compare_strings_ignoring_case(const char *a, const char *b)
{
    for (int i = 0; i < 64; ++i) {
        const uint8_t from_a = static_cast<uint8_t>(lowercase_character(a[i]));
        const uint8_t from_b = static_cast<uint8_t>(lowercase_character(b[i]));
        if (from_a != from_b)
            return from_a < from_b ? -1 : 1;
        if (!from_a)
            break;
    }
    return 0;
}

int32_t bounded_vsprintf(char *destination, int32_t maximum, const char *format, va_list arguments)
{
    if (maximum <= 0)
        return 0;
    const int length = std::vsnprintf(destination, static_cast<size_t>(maximum), format, arguments);
    if (length >= 0 && length < maximum)
        return length;
    return copy_text(destination, maximum, "string too long");
}

char *bounded_sprintf(char *destination, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    bounded_vsprintf(destination, 255, format, arguments);
    va_end(arguments);
    return destination;
}

char *append_sprintf(char *destination, int32_t size, const char *format, ...)
{
    const int32_t length = bounded_strlen(destination, size);
    if (length < size) {
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(destination + length, static_cast<size_t>(size - length), format, arguments);
        va_end(arguments);
    }
    return destination;
}

int32_t pstring_sprintf(uint8_t *destination, const char *format, ...)
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    const int stored = std::clamp(length, 0, 255);
    destination[0] = static_cast<uint8_t>(stored);
    std::memcpy(destination + 1, text, static_cast<size_t>(stored));
    return length;
}

namespace {

// A conversion of a text from data, rebuilt from checked pieces before printf sees it.
struct conversion {
    char flags[3] = {};
    int width = 0;
    int precision = -1;
    char type = 0;
    const char *end = nullptr; // behind it in the text
};

int read_number(const char *&c)
{
    constexpr int widest = 255;
    int number = 0;
    for (; *c >= '0' && *c <= '9'; ++c)
        number = std::min(number * 10 + (*c - '0'), widest);
    return number;
}

conversion read_conversion(const char *percent_sign)
{
    conversion found;
    const char *c = percent_sign + 1;
    for (size_t count = 0; *c && std::strchr("-0", *c); ++c)
        if (!std::strchr(found.flags, *c))
            found.flags[count++] = *c;
    found.width = read_number(c);
    if (*c == '.')
        found.precision = read_number(++c);
    found.type = *c;
    found.end = *c ? c + 1 : c;
    return found;
}

std::string convert(const conversion &asked, const text_argument &argument)
{
    const bool is_string = asked.type == 's';
    char format[32];
    size_t length = 0;
    format[length++] = '%';
    for (const char *flag = asked.flags; *flag; ++flag)
        if (!is_string || *flag == '-')
            format[length++] = *flag;
    std::strcpy(format + length, is_string ? "*.*s" : asked.type == 'd' ? "*.*lld" : "*.*f");

    char text[1024];
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
    if (is_string) {
        if (!asked.width && asked.precision < 0)
            return argument.string;
        std::snprintf(text, sizeof(text), format, asked.width, asked.precision, argument.string);
    } else if (asked.type == 'd') {
        std::snprintf(text, sizeof(text), format, asked.width, asked.precision, static_cast<long long>(argument.integer));
    } else {
        std::snprintf(text, sizeof(text), format, asked.width, asked.precision, argument.real);
    }
#pragma GCC diagnostic pop
    return text;
}

bool fits(char type, const text_argument &argument)
{
    switch (type) {
    case 's': return argument.kind == text_argument::is_string && argument.string;
    case 'd':
    case 'f': return argument.kind != text_argument::is_string;
    default: return false;
    }
}

} // namespace

std::string fill_text(const char *text, std::initializer_list<text_argument> arguments)
{
    std::string result;
    const text_argument *argument = arguments.begin();
    while (*text) {
        if (*text != '%') {
            result += *text++;
            continue;
        }
        const conversion asked = read_conversion(text);
        if (text[1] == '%') {
            result += '%';
            text += 2;
        } else if (argument != arguments.end() && fits(asked.type, *argument)) {
            result += convert(asked, *argument++);
            text = asked.end;
        } else {
            result += *text++;
        }
    }
    return result;
}

char *fill_text(char *destination, int32_t size, const char *text, std::initializer_list<text_argument> arguments)
{
    copy_text(destination, size, fill_text(text, arguments).c_str());
    return destination;
}

} // namespace vask
