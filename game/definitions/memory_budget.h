// One large block of memory, kept for the whole run and divided among the caches of each map.
//
// Of the four pools only that of the hardware renderers' textures is ever given memory.
//
// Today's programs don't call memory_pool_enabled and reallocate_memory_budget.
#pragma once

#include <cstdint>

namespace vask {

enum memory_pool_number : int16_t {
    bitmap_pool,
    submesh_pool,
    sound_pool,
    hardware_texture_pool,
    number_of_memory_pools,
};

constexpr int16_t no_memory_tier = -1; // the machine is too small for the game
constexpr int16_t small_memory_tier = 0;
constexpr int16_t large_memory_tier = 1;

constexpr int32_t get_memory_budget(int32_t physical_memory)
{
    constexpr int32_t most = 80 << 20, for_the_rest = 11 << 20;
    return (physical_memory < most ? physical_memory : most) - for_the_rest;
}
constexpr int16_t get_budget_tier(int32_t budget)
{
    return budget >= 12 << 20 ? large_memory_tier : budget >= 7 << 20 ? small_memory_tier : no_memory_tier;
}

int16_t allocate_memory_budget(); // the tier
int16_t get_memory_tier();

// For a new map, and at its end. The caller knows the screen and the sound (screen_is_hardware,
// sound_is_available).
void partition_memory_pools(bool without_game, bool draws_with_hardware, bool has_sound);
void clear_memory_pools();

bool memory_pool_enabled(int16_t pool);              // whether its cache is made at all
void *get_memory_pool(int16_t pool, uint32_t *size); // null and 0 when it got nothing

// A cutscene needs the memory for itself. Without it afterwards the program ends.
void release_memory_budget();
void reallocate_memory_budget();

} // namespace vask
