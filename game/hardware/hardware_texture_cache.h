// Hands out the addresses of a card's texture memory.
//
// Blocks lie one behind the other, as in a ring: at the memory's end placing begins again at its base,
// and the oldest blocks make room, however much they are used. Owners are told when they get a block and
// when they lose it. Without procedures of the creator's own an owner is an int16_t: its slot, or NONE.
//
// Today's programs don't call flush_hardware_texture_cache, hardware_texture_cache_has_wrapped and
// get_hardware_texture_block_address.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace vask {

using assign_texture_block = void (*)(void *owner, int16_t slot);
using evict_texture_block = void (*)(void *owner);

struct hardware_texture_block {
    void *owner; // null: it wants to hear no more
    uint32_t address, size;
};

struct hardware_texture_cache {
    int16_t alignment, boundary; // log2; no block crosses a multiple of the boundary. NONE: there is none
    uint32_t base, limit;
    assign_texture_block assign;
    evict_texture_block evict;

    std::vector<hardware_texture_block> slots;
    int32_t oldest = 0, live_count = 0;
    int32_t ahead_count = 0; // the oldest ones, from before placing began again: they lie behind the newest
    bool has_wrapped = false;
};

// Owners are not told when it is disposed.
std::unique_ptr<hardware_texture_cache> new_hardware_texture_cache(uint32_t start, uint32_t limit, int16_t slot_count,
    int16_t alignment, int16_t boundary, assign_texture_block assign = nullptr, evict_texture_block evict = nullptr);

// The slot. NONE when the block can't fit, and nothing is evicted then.
int16_t allocate_hardware_texture_block(hardware_texture_cache &cache, uint32_t size, void *owner);
void abandon_hardware_texture_block(hardware_texture_cache &cache, int16_t slot); // its owner goes first
void flush_hardware_texture_cache(hardware_texture_cache &cache);

bool hardware_texture_cache_has_wrapped(const hardware_texture_cache &cache);
uint32_t get_hardware_texture_block_address(const hardware_texture_cache &cache, int16_t slot);

} // namespace vask
