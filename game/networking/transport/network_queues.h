// Queues between a connection and the code that wants whole packets. Every transfer is all or nothing.
#pragma once

#include "networking/transport/byte_ring.h"

#include <cstdint>

namespace vask {

struct network_queue {
    char name[32] = {};
    byte_ring ring;
};

bool init_network_queue(const char *name, network_queue &queue, int32_t size); // holds size - 1 bytes
void free_network_queue(network_queue &queue);
void reset_network_queue(network_queue &queue);

bool network_queue_is_empty(const network_queue &queue);
int32_t get_network_queue_size(const network_queue &queue); // bytes held
int32_t get_network_queue_space(const network_queue &queue);

bool enqueue_network_queue_data(const void *data, int32_t length, network_queue &queue);
bool peek_network_queue_data(const network_queue &queue, void *data, int32_t length);
bool dequeue_network_queue_data(network_queue &queue, void *data, int32_t length);
bool move_network_queue_data(network_queue &source, network_queue &destination);

enum class packet_reading {
    incomplete,
    taken,
    broken, // a length that no packet can have: nothing more of this stream can be understood
};

// For the transport's packets, whose length stands in bytes 2 and 3 of their 8-byte header.
packet_reading read_network_queue_packet(network_queue &queue, void *buffer, int32_t buffer_size, bool is_big_endian);

} // namespace vask
