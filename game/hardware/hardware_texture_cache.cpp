#include "hardware/hardware_texture_cache.h"

#include "cseries/codes.h"

#include <algorithm>

namespace vask {

namespace {

void store_hardware_texture_slot(void *owner, int16_t slot) { *static_cast<int16_t *>(owner) = slot; }
void clear_hardware_texture_slot(void *owner) { *static_cast<int16_t *>(owner) = NONE; }

constexpr uint64_t align_up(uint64_t value, int16_t bits) { return (value + (uint64_t{1} << bits) - 1) >> bits << bits; }

int32_t get_slot(const hardware_texture_cache &cache, int32_t age) // 0: the oldest
{
    return (cache.oldest + age) % static_cast<int32_t>(cache.slots.size());
}

// A block that ends exactly on a boundary counts as crossing it.
uint64_t keep_off_boundary(const hardware_texture_cache &cache, uint64_t start, uint64_t size)
{
    const bool crosses = cache.boundary != NONE && start >> cache.boundary != (start + size) >> cache.boundary;
    return crosses ? align_up(start + 1, cache.boundary) : start;
}

bool can_ever_fit(const hardware_texture_cache &cache, uint64_t size)
{
    return !cache.slots.empty() && (cache.boundary == NONE || size <= uint64_t{1} << cache.boundary) &&
        keep_off_boundary(cache, cache.base, size) + size <= cache.limit;
}

void evict_oldest(hardware_texture_cache &cache)
{
    if (void *owner = cache.slots[static_cast<size_t>(cache.oldest)].owner)
        cache.evict(owner);
    cache.oldest = get_slot(cache, 1);
    --cache.live_count;
    cache.ahead_count = std::max(cache.ahead_count - 1, 0);
}

uint64_t make_room(hardware_texture_cache &cache, uint64_t after, uint64_t size)
{
    const uint64_t start = keep_off_boundary(cache, after, size);
    while (cache.ahead_count > 0 && cache.slots[static_cast<size_t>(cache.oldest)].address < start + size)
        evict_oldest(cache);
    return start;
}

} // namespace

std::unique_ptr<hardware_texture_cache> new_hardware_texture_cache(uint32_t start, uint32_t limit, int16_t slot_count,
    int16_t alignment, int16_t boundary, assign_texture_block assign, evict_texture_block evict)
{
    const bool has_procedures = assign && evict;
    return std::make_unique<hardware_texture_cache>(
        hardware_texture_cache{alignment, boundary, static_cast<uint32_t>(align_up(start, alignment)), limit,
            has_procedures ? assign : store_hardware_texture_slot, has_procedures ? evict : clear_hardware_texture_slot,
            std::vector<hardware_texture_block>(static_cast<size_t>(slot_count))});
}

int16_t allocate_hardware_texture_block(hardware_texture_cache &cache, uint32_t wanted_size, void *owner)
{
    const uint64_t size = align_up(wanted_size, cache.alignment);
    if (!can_ever_fit(cache, size))
        return NONE;
    uint64_t start = cache.base;
    if (cache.live_count > 0) {
        const hardware_texture_block &newest = cache.slots[static_cast<size_t>(get_slot(cache, cache.live_count - 1))];
        start = uint64_t{newest.address} + newest.size;
    }
    if (cache.live_count == static_cast<int32_t>(cache.slots.size()))
        evict_oldest(cache);
    start = make_room(cache, start, size);
    if (start + size > cache.limit) {
        cache.has_wrapped = true;
        cache.ahead_count = cache.live_count;
        start = make_room(cache, cache.base, size);
    }
    const auto slot = static_cast<int16_t>(get_slot(cache, cache.live_count++));
    cache.slots[static_cast<size_t>(slot)] = {owner, static_cast<uint32_t>(start), static_cast<uint32_t>(size)};
    cache.assign(owner, slot);
    return slot;
}

void abandon_hardware_texture_block(hardware_texture_cache &cache, int16_t slot)
{
    cache.slots[static_cast<size_t>(slot)].owner = nullptr;
}

void flush_hardware_texture_cache(hardware_texture_cache &cache)
{
    while (cache.live_count > 0)
        evict_oldest(cache);
    cache.oldest = 0;
    cache.has_wrapped = false;
}

bool hardware_texture_cache_has_wrapped(const hardware_texture_cache &cache) { return cache.has_wrapped; }

uint32_t get_hardware_texture_block_address(const hardware_texture_cache &cache, int16_t slot)
{
    return cache.slots[static_cast<size_t>(slot)].address;
}

} // namespace vask
