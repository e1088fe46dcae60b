#include "networking/transport/byte_ring.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

int32_t advance(const byte_ring &ring, int32_t index, int32_t length)
{
    const int32_t to_end = ring.size - index;
    return length < to_end ? index + length : length - to_end;
}

} // namespace

bool allocate_ring(byte_ring &ring, int32_t size)
{
    ring = {};
    if (size > 0)
        ring.buffer.reset(new_records<uint8_t>(size_t(size)));
    if (ring.buffer)
        ring.size = size;
    return bool(ring.buffer);
}

void empty_ring(byte_ring &ring) { ring.read_index = ring.write_index = 0; }

int32_t count_ring_bytes(const byte_ring &ring)
{
    const int32_t difference = ring.write_index - ring.read_index;
    return difference < 0 ? difference + ring.size : difference;
}

int32_t get_ring_space(const byte_ring &ring) { return std::max(ring.size - 1 - count_ring_bytes(ring), 0); }

bool append_to_ring(byte_ring &ring, const void *data, int32_t length)
{
    if (length <= 0)
        return true;
    if (length > get_ring_space(ring))
        return false;
    const int32_t first = std::min(length, ring.size - ring.write_index);
    std::memcpy(ring.buffer.get() + ring.write_index, data, size_t(first));
    std::memcpy(ring.buffer.get(), static_cast<const uint8_t *>(data) + first, size_t(length - first));
    ring.write_index = advance(ring, ring.write_index, length);
    return true;
}

bool copy_from_ring(const byte_ring &ring, void *data, int32_t length)
{
    if (length <= 0)
        return true;
    if (length > count_ring_bytes(ring))
        return false;
    const int32_t first = std::min(length, ring.size - ring.read_index);
    std::memcpy(data, ring.buffer.get() + ring.read_index, size_t(first));
    std::memcpy(static_cast<uint8_t *>(data) + first, ring.buffer.get(), size_t(length - first));
    return true;
}

bool remove_from_ring(byte_ring &ring, int32_t length)
{
    if (length > count_ring_bytes(ring))
        return false;
    if (length > 0)
        ring.read_index = advance(ring, ring.read_index, length);
    return true;
}

std::span<const uint8_t> get_first_ring_run(const byte_ring &ring)
{
    return {ring.buffer.get() + ring.read_index, size_t(std::min(count_ring_bytes(ring), ring.size - ring.read_index))};
}

} // namespace vask
