#include "platform/png.h"

#include <cstdio>
#include <string>
#include <string_view>
#include <zlib.h>

namespace platform {

namespace {

void append_number(std::string &text, uint32_t value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        text += static_cast<char>(value >> shift);
}

void append_chunk(std::string &file, const char *kind, std::string_view content)
{
    append_number(file, static_cast<uint32_t>(content.size()));
    size_t start = file.size();
    file.append(kind).append(content);
    append_number(file,
        static_cast<uint32_t>(
            crc32(0, reinterpret_cast<const Bytef *>(file.data() + start), static_cast<uInt>(file.size() - start))));
}

std::string get_scanlines(const uint16_t *pixels, int32_t width, int32_t height, int32_t bytes_per_row)
{
    std::string lines;
    for (int32_t y = 0; y < height; ++y) {
        const uint16_t *row = pixels + static_cast<ptrdiff_t>(y) * (bytes_per_row / 2);
        lines += '\0'; // not filtered
        for (int32_t x = 0; x < width; ++x) {
            int red = row[x] >> 11, green = row[x] >> 5 & 63, blue = row[x] & 31;
            lines += static_cast<char>(red << 3 | red >> 2);
            lines += static_cast<char>(green << 2 | green >> 4);
            lines += static_cast<char>(blue << 3 | blue >> 2);
        }
    }
    return lines;
}

} // namespace

bool write_png(const char *path, const uint16_t *pixels, int32_t width, int32_t height, int32_t bytes_per_row)
{
    std::string lines = get_scanlines(pixels, width, height, bytes_per_row);
    uLongf size = compressBound(static_cast<uLong>(lines.size()));
    std::string compressed(size, 0);
    if (compress(reinterpret_cast<Bytef *>(compressed.data()), &size, reinterpret_cast<const Bytef *>(lines.data()),
            static_cast<uLong>(lines.size())) != Z_OK)
        return false;
    compressed.resize(size);

    std::string file = "\x89PNG\r\n\x1A\n", header;
    append_number(header, static_cast<uint32_t>(width));
    append_number(header, static_cast<uint32_t>(height));
    header.append("\x08\x02\x00\x00\x00", 5); // 8 bits, red green blue
    append_chunk(file, "IHDR", header);
    append_chunk(file, "IDAT", compressed);
    append_chunk(file, "IEND", {});

    FILE *stream = std::fopen(path, "wb");
    if (!stream)
        return false;
    bool is_written = std::fwrite(file.data(), 1, file.size(), stream) == file.size();
    return std::fclose(stream) == 0 && is_written;
}

} // namespace platform
