// Making the game's fonts of installed ones.
#pragma once

#include "images/fonts.h"

#include <cstdint>

namespace vask {

// Every character that the font file has. False when the file can't be read.
bool rasterize_font(const char *path, int32_t pixel_size, bool has_smooth_edges, font_source &font);

} // namespace vask
