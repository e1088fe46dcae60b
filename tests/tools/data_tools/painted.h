// Pictures as a paint program saves them.
#pragma once

#include "tests/support/system_files.h"

#include <cstdint>

inline uint8_t get_painted_pixel(int x, int y, int seed = 0)
{
    return static_cast<uint8_t>(1 + (x * 3 + y * 7 + x / 256 * 31 + y / 256 * 57 + seed) % 200);
}

// Colour n is red n, green 255 - n and blue 9. The header is today's long one.
inline std::string paint(const std::string &path, int width, int height, int seed = 0, int depth = 8)
{
    std::string file = "BM";
    const auto add = [&](uint32_t number) { file.append(reinterpret_cast<const char *>(&number), 4); };
    for (const int number : {0, 0, 14 + 124 + 1024, 124, width, height, 1 | depth << 16})
        add(number);
    file.resize(14 + 124);
    for (uint32_t color = 0; color < 256; ++color)
        add(color << 16 | (255 - color) << 8 | 9);
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < (width + 3) / 4 * 4; ++x)
            file += static_cast<char>(get_painted_pixel(x, y, seed));
    put_content(path, file);
    return path;
}
