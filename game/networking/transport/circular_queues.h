// A queue of plain bytes between a connection and the disk. Every transfer is all or nothing; a length of 0
// or less succeeds and changes nothing.
#pragma once

#include <cstdint>

namespace vask {

struct circular_queue;

circular_queue *new_circular_queue(const char *name, uint32_t capacity); // holds capacity - 1; the name is not copied
void dispose_circular_queue(circular_queue *queue);
void empty_circular_queue(circular_queue &queue);

uint32_t get_circular_queue_size(const circular_queue &queue);
uint32_t get_circular_queue_space(const circular_queue &queue);

bool enqueue_circular_queue_data(circular_queue &queue, const void *data, int32_t length);
bool dequeue_circular_queue_data(circular_queue &queue, void *data, int32_t length, bool remove);

} // namespace vask
