// Zero-filled memory blocks.
//
// Modules allocate their tables here at start-up. Inside a function a container or unique_ptr owns
// what is needed for a moment. A block may be of size 0 and is then still a block.
//
// Today's programs don't call get_pointer_size, reallocate_pointer, resize_pointer, new_handle,
// dispose_handle, lock_handle, unlock_handle, resize_handle and get_handle_size.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace vask {

void *new_pointer(size_t size); // null when there is no memory
void dispose_pointer(void *block);
size_t get_pointer_size(const void *block);
void *reallocate_pointer(void *block, size_t size); // the block may move; added bytes are not cleared
void *resize_pointer(void *block, size_t size);     // takes a null block and size 0 too
void dispose_and_clear_pointer(void **block);

template <class record> record *new_records(size_t count) { return static_cast<record *>(new_pointer(count * sizeof(record))); }

struct pointer_disposer {
    void operator()(void *block) const { dispose_pointer(block); }
};
template <class record> using owned_pointer = std::unique_ptr<record, pointer_disposer>;

// Movable blocks, which must be locked to get an address.
struct memory_handle;
memory_handle *new_handle(size_t size);
void dispose_handle(memory_handle *handle);
void *lock_handle(memory_handle *handle);
int32_t unlock_handle(memory_handle *handle);
bool resize_handle(memory_handle *handle, size_t size);
size_t get_handle_size(const memory_handle *handle);

bool compact_memory();
int32_t get_physical_memory_size(); // bytes, at most 2 GB - 1
int32_t get_maximum_memory_size();

} // namespace vask
