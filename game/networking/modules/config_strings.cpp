#include "networking/modules/config_strings.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

namespace vask {

namespace {

constexpr std::string_view hex_digits = "0123456789ABCDEF";

const char *find_config_value(const char *text, std::string_view key)
{
    while (*text) {
        const std::string_view pair(text, config_value_length(text));
        if (pair.find('=') == key.size() && pair.starts_with(key))
            return text + key.size() + 1;
        text += pair.size();
        if (*text)
            ++text;
    }
    return nullptr;
}

std::optional<std::string> make_value_text(config_value_type type, const void *value, uint32_t size)
{
    switch (type) {
    case config_string: {
        // A tab would begin a pair of the string's own choosing.
        std::string text = static_cast<const char *>(value);
        std::ranges::replace(text, '\t', ' ');
        return text;
    }
    case config_integer: {
        int32_t number;
        std::memcpy(&number, value, sizeof(number));
        return std::to_string(number);
    }
    case config_boolean: return *static_cast<const uint8_t *>(value) ? "true" : "false";
    case config_bytes:
        if (char text[2 * maximum_config_bytes + 1];
            size <= maximum_config_bytes && encode_config_hex(value, int16_t(size), text))
            return text;
    }
    return std::nullopt;
}

} // namespace

bool get_config_value(const char *text, const char *key, config_value_type type, void *value, uint32_t &size)
{
    const char *const found = find_config_value(text, key);
    if (!found)
        return false;
    const uint32_t length = config_value_length(found);
    switch (type) {
    case config_string:
        if (length > size)
            return false;
        *std::copy_n(found, length, static_cast<char *>(value)) = '\0';
        size = length + 1;
        return true;
    case config_integer: {
        const uint32_t number = parse_config_integer(found);
        if (size < sizeof(number))
            return false;
        size = sizeof(number);
        std::memcpy(value, &number, size);
        return true;
    }
    case config_boolean:
        if (size < 1)
            return false;
        *static_cast<uint8_t *>(value) = *found == 't';
        size = 1;
        return true;
    case config_bytes:
        if (size < length / 2 || length > INT16_MAX || !decode_config_hex(found, int16_t(length), value))
            return false;
        size = length / 2;
        return true;
    }
    return false;
}

bool put_config_value(
    char *text, uint32_t capacity, const char *key, config_value_type type, const void *value, uint32_t value_size)
{
    const std::optional<std::string> value_text = make_value_text(type, value, value_size);
    if (!value_text)
        return false;
    std::string result = text;
    if (const char *const old_value = find_config_value(text, key))
        result.replace(size_t(old_value - text), config_value_length(old_value), *value_text);
    else
        result.append(result.empty() ? "" : "\t").append(key).append("=").append(*value_text);
    if (result.size() >= capacity)
        return false;
    std::memcpy(text, result.c_str(), result.size() + 1);
    return true;
}

uint32_t parse_config_integer(const char *value)
{
    uint32_t number = 0;
    for (const char c : std::string_view(value, config_value_length(value)))
        if (c >= '0' && c <= '9')
            number = number * 10 + uint32_t(c - '0');
    return number;
}

uint32_t config_value_length(const char *value) { return uint32_t(std::strcspn(value, "\t")); }

bool encode_config_hex(const void *bytes, int16_t count, char *text)
{
    if (count > maximum_config_bytes)
        return false;
    for (int16_t i = 0; i < count; ++i) {
        const uint8_t byte = static_cast<const uint8_t *>(bytes)[i];
        *text++ = hex_digits[byte >> 4];
        *text++ = hex_digits[byte & 0xF];
    }
    *text = '\0';
    return true;
}

bool decode_config_hex(const char *text, int16_t length, void *bytes)
{
    if (length % 2 != 0)
        return false;
    for (int16_t i = 0; i < length / 2; ++i) {
        const size_t high = hex_digits.find(text[2 * i]), low = hex_digits.find(text[2 * i + 1]);
        if (high == hex_digits.npos || low == hex_digits.npos)
            return false;
        static_cast<uint8_t *>(bytes)[i] = uint8_t(high << 4 | low);
    }
    return true;
}

} // namespace vask
