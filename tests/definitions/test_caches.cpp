#include "definitions/caches.h"
#include "definitions/memory_budget.h"

#include <cstring>
#include <gtest/gtest.h>
#include <string>

using namespace vask;

namespace {

constexpr uint32_t header = 16;

struct block_cache : testing::Test {
    static constexpr uint32_t data_size = 84; // 100 with its header: ten fill the cache
    cache *blocks = new_cache("test", 1000);
    void *owners[12] = {};
    bool has_purged = false;

    ~block_cache() override { dispose_cache(blocks); }
    void *allocate(int owner, uint32_t size = data_size)
    {
        return allocate_cache_block(*blocks, size, &owners[owner], &has_purged);
    }
    void fill()
    {
        for (int i = 0; i < 10; ++i) {
            ASSERT_NE(allocate(i), nullptr);
            ASSERT_FALSE(has_purged);
        }
    }
    std::string get_cached()
    {
        std::string cached;
        for (const void *owner : owners)
            cached += owner ? 'x' : '-';
        return cached;
    }
};

TEST_F(block_cache, what_is_larger_than_the_cache_is_refused)
{
    EXPECT_EQ(allocate(0, 1000 - header + 1), nullptr);
    EXPECT_EQ(allocate(0, UINT32_MAX), nullptr);
    EXPECT_NE(allocate(0, 1000 - header), nullptr);
}

TEST_F(block_cache, new_data_takes_the_place_of_the_oldest)
{
    fill();
    EXPECT_FALSE(cache_is_full(*blocks));
    void *const first = owners[0];
    EXPECT_EQ(allocate(10), first);
    EXPECT_TRUE(has_purged);
    EXPECT_TRUE(cache_is_full(*blocks));
    EXPECT_EQ(get_cached(), "-xxxxxxxxxx-");
    allocate(11, 2 * data_size);
    EXPECT_EQ(get_cached(), "---xxxxxxxxx");
    flush_cache(*blocks);
    EXPECT_EQ(get_cached(), "------------");
    EXPECT_EQ(allocate(0), first);
}

TEST_F(block_cache, locked_data_stays)
{
    fill();
    lock_cache_block(*blocks, owners[1]);
    allocate(10, 2 * data_size);
    EXPECT_EQ(get_cached(), "xx--xxxxxxx-") << "stepped over, and what lies before it is spared";
    for (int i = 4; i < 10; i += 2)
        lock_cache_block(*blocks, owners[i]);
    EXPECT_EQ(allocate(11, 4 * data_size), nullptr);
    EXPECT_EQ(get_cached(), "xx--xxxxxxx-") << "a failure takes nothing away";
    unlock_cache_block(*blocks, owners[1]);
    free_cache_block(*blocks, owners[9]);
    EXPECT_EQ(owners[9], nullptr);
}

// Everything that an owner points to must be its own, whatever happened before.
TEST_F(block_cache, data_never_overlaps)
{
    uint32_t random = 1;
    uint32_t sizes[12] = {};
    for (int step = 0; step < 20000; ++step) {
        random = random * 1664525 + 1013904223;
        const int owner = static_cast<int>(random >> 16) % 12;
        if (!owners[owner]) {
            sizes[owner] = (random >> 20) % 300;
            if (allocate(owner, sizes[owner]))
                std::memset(owners[owner], owner, sizes[owner]);
        } else if (random >> 31) {
            free_cache_block(*blocks, owners[owner]);
        } else if (random >> 30) {
            lock_cache_block(*blocks, owners[owner]);
        } else {
            unlock_cache_block(*blocks, owners[owner]);
        }
        for (int i = 0; i < 12; ++i)
            for (uint32_t byte = 0; owners[i] && byte < sizes[i]; ++byte)
                ASSERT_EQ(static_cast<uint8_t *>(owners[i])[byte], i) << "step " << step;
    }
}

TEST(slot_cache, the_slot_that_rested_longest_is_used_again)
{
    void *owners[5] = {};
    slot_cache *slots = new_slot_cache("test", 3 * 48 + 47, 30);
    EXPECT_EQ(count_free_cache_slots(*slots), 3u);
    for (int i = 0; i < 3; ++i)
        allocate_cache_slot(*slots, &owners[i]);
    touch_cache_slot(*slots, owners[0]);
    allocate_cache_slot(*slots, &owners[3]);
    EXPECT_EQ(owners[1], nullptr);
    EXPECT_NE(owners[0], nullptr);
    for (const int owner : {0, 2, 3})
        lock_cache_slot(*slots, owners[owner]);
    EXPECT_EQ(allocate_cache_slot(*slots, &owners[4]), nullptr);
    void *const unlocked = owners[2];
    unlock_cache_slot(*slots, unlocked);
    EXPECT_EQ(allocate_cache_slot(*slots, &owners[4]), unlocked);
    flush_slot_cache(*slots);
    EXPECT_EQ(owners[3], nullptr);
    dispose_slot_cache(slots);
}

TEST(memory_budget, the_machine_decides_its_size)
{
    constexpr int32_t megabyte = 1 << 20;
    const struct {
        int32_t physical, budget;
        int16_t tier;
    } cases[] = {
        {INT32_MAX, 69 * megabyte, large_memory_tier},
        {64 * megabyte, 53 * megabyte, large_memory_tier},
        {18 * megabyte, 7 * megabyte, small_memory_tier},
        {16 * megabyte, 5 * megabyte, no_memory_tier},
    };
    for (const auto &test : cases) {
        EXPECT_EQ(get_memory_budget(test.physical), test.budget);
        EXPECT_EQ(get_budget_tier(test.budget), test.tier);
    }
}

TEST(memory_budget, only_hardware_textures_get_a_pool)
{
    ASSERT_EQ(allocate_memory_budget(), large_memory_tier);
    uint32_t size;
    partition_memory_pools(false, false, true);
    EXPECT_EQ(get_memory_pool(hardware_texture_pool, &size), nullptr);

    partition_memory_pools(false, true, false);
    void *const pool = get_memory_pool(hardware_texture_pool, &size);
    EXPECT_EQ(size, 32u << 20);
    partition_memory_pools(false, true, true);
    ASSERT_EQ(get_memory_pool(hardware_texture_pool, &size), pool);
    EXPECT_EQ(size, 23967440u);
    std::memset(pool, 1, size);
    release_memory_budget();
    EXPECT_EQ(get_memory_pool(hardware_texture_pool, &size), nullptr);
    reallocate_memory_budget();
    EXPECT_NE(get_memory_pool(hardware_texture_pool, &size), nullptr);

    partition_memory_pools(true, true, true);
    EXPECT_EQ(get_memory_pool(hardware_texture_pool, &size), nullptr);
    release_memory_budget();
}

} // namespace
