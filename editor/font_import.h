// Making a font tag of one of the system's fonts.
#pragma once

#include "images/fonts.h"
#include "tag_files/tag_files.h"

#include <functional>
#include <string>

namespace vask::editor {

struct font_choice {
    std::string face; // UTF-8
    int32_t points = 10;
    bool is_bold = false, is_italic = false, is_underlined = false, is_struck_out = false;
    bool is_antialiased = false; // drawn four times as large, and reduced
    bool is_all_caps = false;
};

tag_identifier import_font_as_tag(); // asks for font and name; no_tag_identifier: nothing was made

std::string propose_font_name(const font_choice &choice); // in the game's characters
font_source draw_font(const font_choice &choice, const std::function<void(int32_t percent)> &show_progress);
font_glyph reduce_glyph(const font_glyph &large); // each pixel the mean of 4 x 4; beyond the edges is paper

} // namespace vask::editor
