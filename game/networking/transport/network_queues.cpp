#include "networking/transport/network_queues.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "networking/transport/transport_packets.h"

#include <algorithm>

namespace vask {

namespace {

constexpr uint8_t unused_byte = 0xFE;

} // namespace

bool init_network_queue(const char *name, network_queue &queue, int32_t size)
{
    copy_text(queue.name, name);
    if (!allocate_ring(queue.ring, size))
        return false;
    reset_network_queue(queue);
    return true;
}

void free_network_queue(network_queue &queue) { queue.ring = {}; }

void reset_network_queue(network_queue &queue)
{
    empty_ring(queue.ring);
    std::fill_n(queue.ring.buffer.get(), queue.ring.size, unused_byte);
}

bool network_queue_is_empty(const network_queue &queue) { return count_ring_bytes(queue.ring) == 0; }
int32_t get_network_queue_size(const network_queue &queue) { return count_ring_bytes(queue.ring); }
int32_t get_network_queue_space(const network_queue &queue) { return get_ring_space(queue.ring); }

bool enqueue_network_queue_data(const void *data, int32_t length, network_queue &queue)
{
    return append_to_ring(queue.ring, data, length);
}
bool peek_network_queue_data(const network_queue &queue, void *data, int32_t length)
{
    return copy_from_ring(queue.ring, data, length);
}

bool dequeue_network_queue_data(network_queue &queue, void *data, int32_t length)
{
    return copy_from_ring(queue.ring, data, length) && remove_from_ring(queue.ring, length);
}

bool move_network_queue_data(network_queue &source, network_queue &destination)
{
    if (get_network_queue_size(source) > get_network_queue_space(destination))
        return false;
    while (!network_queue_is_empty(source)) {
        const std::span<const uint8_t> run = get_first_ring_run(source.ring);
        append_to_ring(destination.ring, run.data(), int32_t(run.size()));
        remove_from_ring(source.ring, int32_t(run.size()));
    }
    return true;
}

packet_reading read_network_queue_packet(network_queue &queue, void *buffer, int32_t buffer_size, bool is_big_endian)
{
    network_packet_header header;
    if (!peek_network_queue_data(queue, &header, sizeof(header)))
        return packet_reading::incomplete;
    const int32_t length = is_big_endian ? read_big_endian_16(&header.length) : header.length;
    if (length < int32_t(sizeof(header)) || length > buffer_size || length >= queue.ring.size)
        return packet_reading::broken;
    return dequeue_network_queue_data(queue, buffer, length) ? packet_reading::taken : packet_reading::incomplete;
}

} // namespace vask
