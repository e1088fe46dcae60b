#include "definitions/memory_budget.h"

#include "cseries/errors.h"
#include "cseries/memory.h"

#include <algorithm>

namespace vask {

namespace {

struct pool_weights {
    uint16_t weights[number_of_memory_pools];
};

constexpr pool_weights weights_without_game = {{2, 0, 6, 0}};
constexpr pool_weights weights_with_hardware = {{5, 1, 4, 5}};
constexpr pool_weights weights_with_software = {{5, 1, 4, 0}};

constexpr bool pool_switches[number_of_memory_pools] = {false, false, false, true};
constexpr uint32_t submesh_pool_size = 5 << 20;
constexpr uint32_t pool_alignment = 16;

struct memory_pool {
    uint32_t offset, size;
};

struct {
    uint8_t *block;
    uint32_t size;
    int16_t tier = no_memory_tier;
    memory_pool pools[number_of_memory_pools];
} budget;

} // namespace

int16_t allocate_memory_budget()
{
    const int32_t size = get_memory_budget(std::min(get_physical_memory_size(), get_maximum_memory_size()));
    compact_memory();
    release_memory_budget();
    budget.tier = get_budget_tier(size);
    if (budget.tier != no_memory_tier) {
        budget.size = static_cast<uint32_t>(size);
        budget.block = new_records<uint8_t>(budget.size);
        if (!budget.block)
            budget.tier = no_memory_tier;
    }
    return budget.tier;
}

int16_t get_memory_tier() { return budget.tier; }

void partition_memory_pools(bool without_game, bool draws_with_hardware, bool has_sound)
{
    clear_memory_pools();
    if (!budget.block)
        return;
    pool_weights chosen = without_game ? weights_without_game
        : draws_with_hardware          ? weights_with_hardware
                                       : weights_with_software;
    if (!has_sound)
        chosen.weights[sound_pool] = 0;

    // A pool that is switched off keeps its share: the others' sizes don't depend on the switches.
    uint32_t remaining = budget.size;
    uint32_t weight_sum = 0;
    for (int16_t pool = 0; pool < number_of_memory_pools; ++pool) {
        if (pool != submesh_pool)
            weight_sum += chosen.weights[pool];
        else if (chosen.weights[pool])
            remaining -= submesh_pool_size;
    }
    uint32_t offset = 0;
    for (int16_t pool = 0; pool < number_of_memory_pools; ++pool) {
        const uint32_t weight = chosen.weights[pool];
        if (!weight || !pool_switches[pool])
            continue;
        const uint64_t size = pool == submesh_pool ? submesh_pool_size : uint64_t{weight} * remaining / weight_sum;
        budget.pools[pool] = {offset, static_cast<uint32_t>(size) / pool_alignment * pool_alignment};
        offset += budget.pools[pool].size;
    }
}

void clear_memory_pools() { std::fill(budget.pools, budget.pools + number_of_memory_pools, memory_pool{}); }

bool memory_pool_enabled(int16_t pool) { return pool_switches[pool]; }

void *get_memory_pool(int16_t pool, uint32_t *size)
{
    const memory_pool &found = budget.pools[pool];
    *size = budget.block ? found.size : 0;
    return *size ? budget.block + found.offset : nullptr;
}

void release_memory_budget()
{
    dispose_pointer(budget.block);
    budget.block = nullptr;
}

void reallocate_memory_budget()
{
    if (budget.block || budget.tier == no_memory_tier)
        return;
    budget.block = new_records<uint8_t>(budget.size);
    if (!budget.block)
        report_error(error_out_of_memory, __FILE__, __LINE__, "couldn't allocate #%u bytes for the caches again.", budget.size);
}

} // namespace vask
