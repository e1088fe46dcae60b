// A tag file's header as 128 hexadecimal digits, in the game's layout or in the older one that Cyrel writes.
//
// Names and codes go through a table of characters: letters, accented ones too, digits, the underscore and the space.
#pragma once

#include <string>
#include <string_view>

namespace pelhune {

constexpr size_t header_size = 64;

enum HeaderLayout { no_layout, older_layout, current_layout };

struct header_text {
    HeaderLayout layout;
    std::string digits;
};

std::string CharToHexPair(char character); // "" for one outside the table
std::string TextToHex(std::string_view text);
std::string HexToText(std::string_view digits); // leaves out what is outside the table

header_text split_header(std::string_view bytes);
std::string get_name(const header_text &header);
std::string get_tag_id(const header_text &header);

// The bytes of the header with this name and tag id; the tag id is four characters of the table.
std::string join_header(const header_text &header, std::string_view name, std::string_view tag_id, HeaderLayout target);

} // namespace pelhune
