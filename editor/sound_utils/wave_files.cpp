#include "editor/sound_utils/wave_files.h"

#include "cseries/byte_swapping.h"
#include "cseries/codes.h"

#include <algorithm>
#include <optional>

namespace vask::editor {

namespace {

using bytes = std::span<const uint8_t>;
constexpr size_t chunk_header_size = 8, form_header_size = 12, shortest_format = 16;

uint16_t read_little_endian_16(const uint8_t *number) { return swap_bytes(read_big_endian_16(number)); }
uint32_t read_little_endian_32(const uint8_t *number) { return swap_bytes(read_big_endian_32(number)); }

// None when it isn't there, or when it or one before it reaches behind the file.
std::optional<bytes> find_chunk(bytes chunks, tag name)
{
    while (chunks.size() >= chunk_header_size) {
        const size_t size = read_little_endian_32(&chunks[4]);
        if (size > chunks.size() - chunk_header_size)
            break;
        if (read_big_endian_32(chunks.data()) == name)
            return chunks.subspan(chunk_header_size, size);
        chunks = chunks.subspan(std::min(chunk_header_size + size + size % 2, chunks.size()));
    }
    return {};
}

} // namespace

const char *read_wave_file(bytes content, wave_file &wave)
{
    if (content.size() < form_header_size || read_big_endian_32(&content[0]) != "RIFF"_tag ||
        read_big_endian_32(&content[8]) != "WAVE"_tag)
        return "not a valid WAVE file";
    const bytes chunks = content.subspan(form_header_size);
    const std::optional<bytes> format = find_chunk(chunks, "fmt "_tag), samples = find_chunk(chunks, "data"_tag);
    if (!format || format->size() < shortest_format || !samples)
        return "error in WAVE file";
    const uint8_t *fields = format->data();
    wave = {read_little_endian_16(fields + 2), read_little_endian_32(fields + 4), read_little_endian_16(fields + 14), *samples};
    return nullptr;
}

} // namespace vask::editor
