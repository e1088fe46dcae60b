// Pictures as PNG files, to look at what was drawn.
#pragma once

#include <cstdint>

namespace platform {

// 16 bits a pixel, 5-6-5. The path is one of the system's own. False when it can't be written.
bool write_png(const char *path, const uint16_t *pixels, int32_t width, int32_t height, int32_t bytes_per_row);

} // namespace platform
