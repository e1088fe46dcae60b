// Rings of bytes between a connection and the code that reads them.
//
// A queue holds one byte less than its size. Every transfer is all or nothing; a length of 0 or less succeeds
// and changes nothing.
//
// Today's programs don't call free_network_queue and empty_circular_queue.
#pragma once

#include "cseries/memory.h"

#include <cstdint>
#include <span>

namespace vask {

struct network_queue {
    char name[32] = {}; // tells in a debugger which one it is
    int32_t size = 0;
    int32_t read_index = 0;
    int32_t write_index = 0;
    owned_pointer<uint8_t> buffer;
};

bool init_network_queue(const char *name, network_queue &queue, int32_t size);
void free_network_queue(network_queue &queue);
void reset_network_queue(network_queue &queue);

bool network_queue_is_empty(const network_queue &queue);
int32_t get_network_queue_size(const network_queue &queue); // bytes held
int32_t get_network_queue_space(const network_queue &queue);

bool enqueue_network_queue_data(const void *data, int32_t length, network_queue &queue);
bool peek_network_queue_data(const network_queue &queue, void *data, int32_t length); // the oldest bytes, which stay
bool dequeue_network_queue_data(network_queue &queue, void *data, int32_t length);
bool move_network_queue_data(network_queue &source, network_queue &destination);

// Without a copy: the oldest bytes that lie in one piece, and taking them out.
std::span<const uint8_t> get_network_queue_run(const network_queue &queue);
void drop_network_queue_data(network_queue &queue, int32_t length); // no more than it holds

enum class packet_reading {
    incomplete,
    taken,
    broken, // a length that no packet can have: nothing more of this stream can be understood
};

// For the transport's packets, whose length stands in bytes 2 and 3 of their 8-byte header.
packet_reading read_network_queue_packet(network_queue &queue, void *buffer, int32_t buffer_size, bool is_big_endian);

// The same for a stream without packets.
using circular_queue = network_queue;

circular_queue *new_circular_queue(const char *name, uint32_t capacity);
inline void dispose_circular_queue(circular_queue *queue) { delete queue; }
inline void empty_circular_queue(circular_queue &queue) { queue.read_index = queue.write_index = 0; }
inline uint32_t get_circular_queue_size(const circular_queue &queue) { return uint32_t(get_network_queue_size(queue)); }
inline bool enqueue_circular_queue_data(circular_queue &queue, const void *data, int32_t length)
{
    return enqueue_network_queue_data(data, length, queue);
}
inline bool dequeue_circular_queue_data(circular_queue &queue, void *data, int32_t length, bool remove)
{
    return remove ? dequeue_network_queue_data(queue, data, length) : peek_network_queue_data(queue, data, length);
}

} // namespace vask
