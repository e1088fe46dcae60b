#include "cseries/checksums.h"

#include "cseries/files.h"
#include "cseries/memory.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

// Eight tables: entry [n][byte] is the register after the byte and n zero bytes, so that eight bytes
// are taken at once.
struct crc_tables {
    uint32_t entries[8][256];
};

constexpr crc_tables build_crc_table()
{
    crc_tables tables{};
    for (uint32_t byte = 0; byte < 256; ++byte) {
        uint32_t value = byte;
        for (int bit = 0; bit < 8; ++bit)
            value = value & 1 ? value >> 1 ^ 0xEDB88320 : value >> 1;
        tables.entries[0][byte] = value;
    }
    for (int zeros = 1; zeros < 8; ++zeros)
        for (uint32_t byte = 0; byte < 256; ++byte) {
            const uint32_t before = tables.entries[zeros - 1][byte];
            tables.entries[zeros][byte] = before >> 8 ^ tables.entries[0][before & 0xFF];
        }
    return tables;
}

constexpr crc_tables crc = build_crc_table();
constexpr uint32_t crc_start = 0xFFFFFFFF;

} // namespace

uint32_t calculate_buffer_crc(uint32_t length, uint32_t value, const void *buffer)
{
    auto *bytes = static_cast<const uint8_t *>(buffer);
    const auto &table = crc.entries;
    for (; length >= 8; length -= 8, bytes += 8) {
        uint32_t low, high;
        std::memcpy(&low, bytes, 4);
        std::memcpy(&high, bytes + 4, 4);
        low ^= value;
        value = table[7][low & 0xFF] ^ table[6][low >> 8 & 0xFF] ^ table[5][low >> 16 & 0xFF] ^ table[4][low >> 24] ^
            table[3][high & 0xFF] ^ table[2][high >> 8 & 0xFF] ^ table[1][high >> 16 & 0xFF] ^ table[0][high >> 24];
    }
    for (; length > 0; --length)
        value = value >> 8 ^ table[0][(value ^ *bytes++) & 0xFF];
    return value;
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
