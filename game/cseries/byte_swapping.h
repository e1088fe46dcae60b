// Byte order.
//
// All that is stored or sent is big-endian. Each record layout is described once by an array of
// codes, and one walker turns records in place; the same call turns them back.
//
// Today's programs don't call get_byte_swap_definitions.
#pragma once

#include <cstdint>
#include <span>

namespace vask {

enum byte_swap_code : int16_t {
    _2byte = -2,
    _4byte = -4,
    _begin_bs_array = -100, // the next code is the repeat count
    _end_bs_array = -101,
    // a positive code leaves that many bytes as they are
};

struct byte_swap_definition {
    const char *name;
    int32_t size; // of one record
    const int16_t *codes;
};

struct byte_swap_extent {
    int32_t bytes; // covered
    int32_t codes; // from the opening bracket to its end
};

void byte_swap_data(const char *name, void *data, int32_t record_size, int32_t record_count, const int16_t *codes);
inline void byte_swap_data(const byte_swap_definition &definition, void *data, int32_t record_count = 1)
{
    byte_swap_data(definition.name, data, definition.size, record_count, definition.codes);
}
void byte_swap_memory(const char *name, void *data, int32_t value_count, int16_t code);
void byte_swap_copy_data(
    const char *name, void *destination, const void *source, int32_t record_size, int32_t record_count, const int16_t *codes);
byte_swap_extent byte_swap_walk(void *data, const int16_t *codes); // null data: only measures

// For a value at any address.
constexpr uint16_t swap_bytes(uint16_t value) { return __builtin_bswap16(value); }
constexpr uint32_t swap_bytes(uint32_t value) { return __builtin_bswap32(value); }
uint16_t read_big_endian_16(const void *bytes);
uint32_t read_big_endian_32(const void *bytes);
void write_big_endian_16(void *bytes, uint16_t value);
void write_big_endian_32(void *bytes, uint32_t value);

// Every definition of the program registers itself through this, so that one test can compare each
// with its record.
struct registered_byte_swap_definition : byte_swap_definition {
    registered_byte_swap_definition(const char *name, int32_t size, const int16_t *codes);
};
std::span<const byte_swap_definition *const> get_byte_swap_definitions();

} // namespace vask
