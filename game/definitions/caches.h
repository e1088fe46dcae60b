// Two caches, each over one fixed buffer.
//
// The owner of cached data is told when it gets its data and when it loses it. Without procedures of
// the creator's own the owner is a pointer: it points to the data while that is cached, and is null
// afterwards.
//
//     if (!sound.samples && allocate_cache_block(sounds, size, &sound.samples))
//         read_samples(sound);
//
// Today's programs call only new_cache, dispose_cache, allocate_cache_block and free_cache_block.
#pragma once

#include <cstdint>

namespace vask {

using assign_cached_data = void (*)(void *owner, void *data);
using purge_cached_data = void (*)(void *owner);

struct cache_statistics {
    float misses, requests;
    uint32_t size; // in bytes
};

// Blocks of any size, in a ring: new data takes the place of the oldest.
struct cache;

// Without a buffer the cache makes its own. Both procedures are given, or the default ones serve.
cache *new_cache(const char *name, uint32_t capacity, assign_cached_data assign = nullptr, purge_cached_data purge = nullptr,
    void *buffer = nullptr);
void dispose_cache(cache *disposed); // owners are not told
void flush_cache(cache &flushed);

// Null when there is no room, or only behind locked blocks. Each block takes 16 bytes more.
void *allocate_cache_block(cache &from, uint32_t data_size, void *owner, bool *has_purged = nullptr);
void free_cache_block(cache &from, void *data);
void lock_cache_block(cache &from, void *data); // a locked block stays until it is unlocked or flushed
void unlock_cache_block(cache &from, void *data);
bool cache_is_full(const cache &asked); // the ring has begun again at least once
void record_cache_request(cache &asked, bool is_found);
cache_statistics get_cache_statistics(const cache &asked);

// Slots of one size: new data takes the place of what was not used for the longest time.
struct slot_cache;

slot_cache *new_slot_cache(const char *name, uint32_t total_size, uint32_t data_size, assign_cached_data assign = nullptr,
    purge_cached_data purge = nullptr, void *buffer = nullptr);
void dispose_slot_cache(slot_cache *disposed);
void flush_slot_cache(slot_cache &flushed);

void *allocate_cache_slot(slot_cache &from, void *owner); // null when every slot is locked
uint32_t count_free_cache_slots(const slot_cache &asked);
void touch_cache_slot(slot_cache &from, void *data); // used now
void lock_cache_slot(slot_cache &from, void *data);
void unlock_cache_slot(slot_cache &from, void *data);
void record_slot_cache_request(slot_cache &asked, bool is_found);
cache_statistics get_slot_cache_statistics(const slot_cache &asked);

} // namespace vask
