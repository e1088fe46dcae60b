#include "networking/transport/network_queues.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "networking/transport/transport_packets.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

constexpr uint8_t unused_byte = 0xFE;

int32_t advance(const network_queue &queue, int32_t index, int32_t length)
{
    const int32_t to_end = queue.size - index;
    return length < to_end ? index + length : length - to_end;
}

} // namespace

bool init_network_queue(const char *name, network_queue &queue, int32_t size)
{
    queue = {};
    copy_text(queue.name, name);
    if (size > 0)
        queue.buffer.reset(new_records<uint8_t>(size_t(size)));
    if (!queue.buffer)
        return false;
    queue.size = size;
    reset_network_queue(queue);
    return true;
}

void free_network_queue(network_queue &queue) { queue = {}; }

void reset_network_queue(network_queue &queue)
{
    queue.read_index = queue.write_index = 0;
    std::fill_n(queue.buffer.get(), queue.size, unused_byte);
}

bool network_queue_is_empty(const network_queue &queue) { return queue.read_index == queue.write_index; }

int32_t get_network_queue_size(const network_queue &queue)
{
    const int32_t difference = queue.write_index - queue.read_index;
    return difference < 0 ? difference + queue.size : difference;
}

int32_t get_network_queue_space(const network_queue &queue)
{
    return std::max(queue.size - 1 - get_network_queue_size(queue), 0);
}

bool enqueue_network_queue_data(const void *data, int32_t length, network_queue &queue)
{
    if (length <= 0)
        return true;
    if (length > get_network_queue_space(queue))
        return false;
    const int32_t first = std::min(length, queue.size - queue.write_index);
    std::memcpy(queue.buffer.get() + queue.write_index, data, size_t(first));
    std::memcpy(queue.buffer.get(), static_cast<const uint8_t *>(data) + first, size_t(length - first));
    queue.write_index = advance(queue, queue.write_index, length);
    return true;
}

bool peek_network_queue_data(const network_queue &queue, void *data, int32_t length)
{
    if (length <= 0)
        return true;
    if (length > get_network_queue_size(queue))
        return false;
    const int32_t first = std::min(length, queue.size - queue.read_index);
    std::memcpy(data, queue.buffer.get() + queue.read_index, size_t(first));
    std::memcpy(static_cast<uint8_t *>(data) + first, queue.buffer.get(), size_t(length - first));
    return true;
}

bool dequeue_network_queue_data(network_queue &queue, void *data, int32_t length)
{
    if (!peek_network_queue_data(queue, data, length))
        return false;
    drop_network_queue_data(queue, length);
    return true;
}

bool move_network_queue_data(network_queue &source, network_queue &destination)
{
    if (get_network_queue_size(source) > get_network_queue_space(destination))
        return false;
    while (!network_queue_is_empty(source)) {
        const std::span<const uint8_t> run = get_network_queue_run(source);
        enqueue_network_queue_data(run.data(), int32_t(run.size()), destination);
        drop_network_queue_data(source, int32_t(run.size()));
    }
    return true;
}

std::span<const uint8_t> get_network_queue_run(const network_queue &queue)
{
    return {
        queue.buffer.get() + queue.read_index, size_t(std::min(get_network_queue_size(queue), queue.size - queue.read_index))};
}

void drop_network_queue_data(network_queue &queue, int32_t length)
{
    if (length > 0)
        queue.read_index = advance(queue, queue.read_index, length);
}

packet_reading read_network_queue_packet(network_queue &queue, void *buffer, int32_t buffer_size, bool is_big_endian)
{
    network_packet_header header;
    if (!peek_network_queue_data(queue, &header, sizeof(header)))
        return packet_reading::incomplete;
    const int32_t length = is_big_endian ? read_big_endian_16(&header.length) : header.length;
    if (length < int32_t(sizeof(header)) || length > buffer_size || length >= queue.size)
        return packet_reading::broken;
    return dequeue_network_queue_data(queue, buffer, length) ? packet_reading::taken : packet_reading::incomplete;
}

circular_queue *new_circular_queue(const char *name, uint32_t capacity)
{
    auto made = std::make_unique<circular_queue>();
    return init_network_queue(name, *made, int32_t(capacity)) ? made.release() : nullptr;
}

} // namespace vask
