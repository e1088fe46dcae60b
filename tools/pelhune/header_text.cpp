#include "tools/pelhune/header_text.h"

#include "tools/shared/tag_codes.h"

namespace pelhune {

namespace {

constexpr std::string_view hex_digits = "0123456789ABCDEF";

struct field {
    size_t first_byte, size;
    std::string read(const std::string &digits) const { return digits.substr(2 * first_byte, 2 * size); }
    void write(std::string &digits, std::string value) const
    {
        value.resize(2 * size, '0');
        digits.replace(2 * first_byte, value.size(), value);
    }
};

// Of the older version only the low half is carried; the older flags are never read.
struct layout_fields {
    field name, group, tag_id, extent /* offset, size and user data */, version, flags;
};
constexpr layout_fields older = {{0, 32}, {32, 4}, {36, 4}, {48, 12}, {42, 2}, {47, 1}};
constexpr layout_fields current = {{4, 32}, {36, 4}, {40, 4}, {44, 12}, {56, 2}, {2, 1}};
constexpr field signature = {60, 4}, older_word_at_44 = {44, 2}, current_destination_and_file_index = {58, 2};

const layout_fields &get_fields(HeaderLayout layout) { return layout == older_layout ? older : current; }

std::string make_hex_pair(char byte) { return {hex_digits[static_cast<unsigned char>(byte) >> 4], hex_digits[byte & 15]}; }

size_t HexDigitValue(char digit)
{
    const size_t value = hex_digits.find(digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit);
    return value == hex_digits.npos ? 0 : value;
}

char HexToNumber(std::string_view pair) { return static_cast<char>(16 * HexDigitValue(pair[0]) + HexDigitValue(pair[1])); }

std::string HexPairToChar(std::string_view pair)
{
    const char character = HexToNumber(pair);
    return tools::is_tag_character(character) ? std::string(1, character) : "";
}

std::string get_bytes(std::string_view digits)
{
    std::string bytes;
    for (; digits.size() >= 2; digits.remove_prefix(2))
        bytes += HexToNumber(digits);
    return bytes;
}

std::string convert(const header_text &header, HeaderLayout target)
{
    const layout_fields &from = get_fields(header.layout), &to = get_fields(target);
    std::string digits(2 * header_size, '0');
    for (const auto carried : {&layout_fields::group, &layout_fields::extent, &layout_fields::version})
        (to.*carried).write(digits, (from.*carried).read(header.digits));
    if (target == older_layout) {
        older_word_at_44.write(digits, "0089");
        older.flags.write(digits, current.flags.read(header.digits));
    } else
        current_destination_and_file_index.write(digits, "01FF");
    signature.write(digits, TextToHex(target == older_layout ? "vask" : "vsk2"));
    return digits;
}

} // namespace

std::string CharToHexPair(char character) { return tools::is_tag_character(character) ? make_hex_pair(character) : ""; }

std::string TextToHex(std::string_view text)
{
    std::string digits;
    for (const char character : text)
        digits += CharToHexPair(character);
    return digits;
}

std::string HexToText(std::string_view digits)
{
    std::string text;
    for (; digits.size() >= 2; digits.remove_prefix(2))
        text += HexPairToChar(digits);
    return text;
}

header_text split_header(std::string_view bytes)
{
    std::string digits;
    for (const char byte : bytes)
        digits += make_hex_pair(byte);
    const std::string signed_as = HexToText(signature.read(digits));
    return {signed_as == "vsk2" ? current_layout : signed_as == "vask" ? older_layout : no_layout, digits};
}

std::string get_name(const header_text &header) { return HexToText(get_fields(header.layout).name.read(header.digits)); }
std::string get_tag_id(const header_text &header) { return HexToText(get_fields(header.layout).tag_id.read(header.digits)); }

std::string join_header(const header_text &header, std::string_view name, std::string_view tag_id, HeaderLayout target)
{
    std::string digits = target == header.layout ? header.digits : convert(header, target);
    get_fields(target).name.write(digits, TextToHex(name));
    get_fields(target).tag_id.write(digits, TextToHex(tag_id));
    return get_bytes(digits);
}

} // namespace pelhune
