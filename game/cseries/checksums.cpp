#include "cseries/checksums.h"

#include "cseries/files.h"
#include "cseries/memory.h"

#include <algorithm>
#include <zlib.h>

namespace vask {

namespace {

constexpr uint32_t crc_start = 0xFFFFFFFF;

} // namespace

uint32_t calculate_buffer_crc(uint32_t length, uint32_t value, const void *buffer)
{
    if (length == 0) // for which a null buffer will do; zlib starts anew then
        return value;
    return ~static_cast<uint32_t>(crc32(~value, static_cast<const Bytef *>(buffer), length));
}

uint32_t calculate_data_crc(const void *buffer, uint32_t length) { return ~calculate_buffer_crc(length, crc_start, buffer); }

uint32_t calculate_file_crc(void *buffer, uint32_t buffer_size, file_reference file)
{
    const uint32_t position_before = get_file_position(file);
    const uint32_t file_length = get_file_length(file);
    uint32_t value = crc_start;
    set_file_position(file, 0);
    for (uint32_t done = 0; done < file_length && buffer_size;) {
        const uint32_t chunk = std::min(buffer_size, file_length - done);
        if (read_file(file, chunk, buffer) != 0)
            break;
        value = calculate_buffer_crc(chunk, value, buffer);
        done += chunk;
    }
    set_file_position(file, position_before);
    return ~value;
}

uint32_t calculate_crc_for_opened_file(file_reference file)
{
    constexpr uint32_t chunk_size = 0x20000;
    const owned_pointer<void> buffer{new_pointer(chunk_size)};
    return buffer ? calculate_file_crc(buffer.get(), chunk_size, file) : 0;
}

void start_tag_crc(uint32_t *value) { *value = crc_start; }

void update_tag_crc(uint32_t *value, const void *buffer, uint32_t length)
{
    *value = calculate_buffer_crc(length, *value, buffer);
}

} // namespace vask
