// A ring of bytes of a fixed size, which holds one byte less than that. Every transfer is all or nothing.
#pragma once

#include "cseries/memory.h"

#include <cstdint>
#include <span>

namespace vask {

struct byte_ring {
    int32_t size = 0;
    int32_t read_index = 0;
    int32_t write_index = 0;
    owned_pointer<uint8_t> buffer;
};

bool allocate_ring(byte_ring &ring, int32_t size);
void empty_ring(byte_ring &ring);
int32_t count_ring_bytes(const byte_ring &ring);
int32_t get_ring_space(const byte_ring &ring);

// A length of 0 or less succeeds and changes nothing.
bool append_to_ring(byte_ring &ring, const void *data, int32_t length);
bool copy_from_ring(const byte_ring &ring, void *data, int32_t length); // the oldest bytes, which stay
bool remove_from_ring(byte_ring &ring, int32_t length);

std::span<const uint8_t> get_first_ring_run(const byte_ring &ring); // the oldest bytes that lie in one piece

} // namespace vask
