#include "networking/transport/circular_queues.h"

#include "networking/transport/byte_ring.h"

namespace vask {

struct circular_queue {
    const char *name;
    byte_ring ring;
};

circular_queue *new_circular_queue(const char *name, uint32_t capacity)
{
    byte_ring ring;
    return allocate_ring(ring, int32_t(capacity)) ? new circular_queue{name, std::move(ring)} : nullptr;
}

void dispose_circular_queue(circular_queue *queue) { delete queue; }
void empty_circular_queue(circular_queue &queue) { empty_ring(queue.ring); }

uint32_t get_circular_queue_size(const circular_queue &queue) { return uint32_t(count_ring_bytes(queue.ring)); }
uint32_t get_circular_queue_space(const circular_queue &queue) { return uint32_t(get_ring_space(queue.ring)); }

bool enqueue_circular_queue_data(circular_queue &queue, const void *data, int32_t length)
{
    return append_to_ring(queue.ring, data, length);
}

bool dequeue_circular_queue_data(circular_queue &queue, void *data, int32_t length, bool remove)
{
    return copy_from_ring(queue.ring, data, length) && (!remove || remove_from_ring(queue.ring, length));
}

} // namespace vask
