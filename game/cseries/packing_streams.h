// Records and texts one behind the other in a buffer, in stored byte order.
//
// An array is a 16-bit count and its records, a string its characters and a zero. What does not fit,
// or isn't there, gives false and leaves the stream where it was.
//
// Today's programs don't call write_array and read_array.
#pragma once

#include "cseries/byte_swapping.h"

#include <cstdint>
#include <span>

namespace vask {

class packing_writer {
public:
    explicit packing_writer(std::span<uint8_t> destination) : buffer(destination) {}

    bool write_records(const byte_swap_definition &definition, const void *records, int32_t count = 1);
    bool write_array(const byte_swap_definition &definition, const void *records, int16_t count);
    bool write_string(const char *text, size_t maximum_length); // a longer one is cut
    int32_t get_size() const { return static_cast<int32_t>(position); }

private:
    bool has_room(size_t size) const { return size <= buffer.size() - position; }

    std::span<uint8_t> buffer;
    size_t position = 0;
};

class packing_reader {
public:
    explicit packing_reader(std::span<const uint8_t> source) : rest(source) {}

    bool read_records(const byte_swap_definition &definition, void *records, int32_t count = 1);
    bool read_array(const byte_swap_definition &definition, void *records, int16_t maximum_count, int16_t &count);
    bool read_string(std::span<char> text); // with its zero

private:
    std::span<const uint8_t> rest;
};

} // namespace vask
