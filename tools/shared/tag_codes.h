// The four characters by which the game finds a tag: what may stand in them, and which picture has them already.
#pragma once

#include <string>
#include <string_view>

namespace tools {

bool is_tag_character(char character); // letters, accented ones too, digits, the underscore and the space

// Why a picture of this code can't be written there: of two in its own folder the game loads only one. "": it can.
std::string find_tag_conflict(const std::string &path, std::string_view code);

} // namespace tools
