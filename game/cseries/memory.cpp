#include "cseries/memory.h"

#include "platform/system.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace vask {

namespace {

// In front of every block; keeps the block aligned for any record.
struct alignas(16) block_header {
    size_t size;
};

// Nothing in the program comes near; a size that does was computed from damaged data.
constexpr size_t maximum_block_size = 0xFFFFFFFF;

block_header *header_of(const void *block) { return static_cast<block_header *>(const_cast<void *>(block)) - 1; }

} // namespace

void *new_pointer(size_t size)
{
    if (size > maximum_block_size)
        return nullptr;
    auto *header = static_cast<block_header *>(std::calloc(1, sizeof(block_header) + size));
    if (!header)
        return nullptr;
    header->size = size;
    return header + 1;
}

void dispose_pointer(void *block)
{
    if (block)
        std::free(header_of(block));
}

size_t get_pointer_size(const void *block) { return block ? header_of(block)->size : 0; }

void *reallocate_pointer(void *block, size_t size)
{
    if (size > maximum_block_size)
        return nullptr;
    auto *header = static_cast<block_header *>(std::realloc(header_of(block), sizeof(block_header) + size));
    if (!header)
        return nullptr;
    header->size = size;
    return header + 1;
}

void *resize_pointer(void *block, size_t size)
{
    if (!block)
        return size ? new_pointer(size) : nullptr;
    if (!size) {
        dispose_pointer(block);
        return nullptr;
    }
    return size == get_pointer_size(block) ? block : reallocate_pointer(block, size);
}

void dispose_and_clear_pointer(void **block)
{
    if (*block) {
        dispose_pointer(*block);
        *block = nullptr;
    }
}

struct memory_handle {
    void *block;
    int32_t lock_count;
};

memory_handle *new_handle(size_t size)
{
    void *block = new_pointer(size);
    if (!block)
        return nullptr;
    auto *handle = new_records<memory_handle>(1);
    if (!handle) {
        dispose_pointer(block);
        return nullptr;
    }
    handle->block = block;
    return handle;
}

void dispose_handle(memory_handle *handle)
{
    if (!handle)
        return;
    dispose_pointer(handle->block);
    dispose_pointer(handle);
}

void *lock_handle(memory_handle *handle)
{
    ++handle->lock_count;
    return handle->block;
}

int32_t unlock_handle(memory_handle *handle)
{
    constexpr int32_t was_not_locked = 158;
    if (!handle->lock_count)
        return was_not_locked;
    --handle->lock_count;
    return 0;
}

bool resize_handle(memory_handle *handle, size_t size)
{
    const size_t old_size = get_pointer_size(handle->block);
    void *block = reallocate_pointer(handle->block, size);
    if (!block)
        return false;
    if (size > old_size)
        std::memset(static_cast<uint8_t *>(block) + old_size, 0, size - old_size);
    handle->block = block;
    return true;
}

size_t get_handle_size(const memory_handle *handle) { return get_pointer_size(handle->block); }

bool compact_memory() { return true; }

int32_t get_physical_memory_size() { return static_cast<int32_t>(std::min<int64_t>(platform::get_memory_size(), INT32_MAX)); }

int32_t get_maximum_memory_size() { return get_physical_memory_size(); }

} // namespace vask
