#include "hardware/bitmap_textures.h"
#include "hardware/hardware_texture_cache.h"

#include <deque>
#include <gtest/gtest.h>
#include <random>

using namespace vask;

namespace {

TEST(hardware_texture_cache, places_blocks_as_in_a_ring)
{
    constexpr int64_t refused = -1, window = 1 << 21;
    const struct {
        const char *name;
        uint32_t start, limit;
        int16_t slot_count, alignment, boundary;
        std::vector<uint32_t> sizes;
        std::vector<int64_t> addresses;
        std::vector<int> survivors;
    } cases[] = {
        {"aligned", 0x1001, 0x2000, 8, 4, NONE, {1, 16}, {0x1010, 0x1020}, {0, 1}},
        {"crossing", window - 16384, 2 * window, 8, 4, 21, {32768}, {window}, {0}},
        {"ending on the boundary", window - 16384, 2 * window, 8, 4, 21, {16384}, {window}, {0}},
        {"wrapping", 0, 100, 8, 0, NONE, {40, 40, 40}, {0, 40, 0}, {1, 2}},
        {"out of slots", 0, 100, 2, 0, NONE, {10, 10, 10}, {0, 10, 20}, {1, 2}},
        {"too large", 0, 100, 8, 0, NONE, {40, 101, 0xFFFFFFFF}, {0, refused, refused}, {0}},
        {"pushed past the limit even from the base", 8, 26, 8, 0, 4, {4, 12}, {8, refused}, {0}},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.name);
        const auto cache = new_hardware_texture_cache(it.start, it.limit, it.slot_count, it.alignment, it.boundary);
        std::vector<int16_t> owners(it.sizes.size(), NONE);
        std::vector<int64_t> addresses;
        for (size_t i = 0; i < owners.size(); ++i) {
            const int16_t slot = allocate_hardware_texture_block(*cache, it.sizes[i], &owners[i]);
            addresses.push_back(slot == NONE ? refused : get_hardware_texture_block_address(*cache, slot));
        }
        std::vector<int> survivors;
        for (size_t i = 0; i < owners.size(); ++i)
            if (owners[i] != NONE)
                survivors.push_back(static_cast<int>(i));
        EXPECT_EQ(addresses, it.addresses);
        EXPECT_EQ(survivors, it.survivors);
    }
}

TEST(hardware_texture_cache, blocks_never_overlap_and_each_owner_loses_its_own_once)
{
    struct owner {
        uint32_t address, size;
        int32_t losses;
    };
    std::mt19937 random(1);
    for (const int16_t slot_count : {1, 5, 200}) {
        const auto cache = new_hardware_texture_cache(
            24, 1000, slot_count, 0, 8, [](void *, int16_t) {}, [](void *it) { ++static_cast<owner *>(it)->losses; });
        std::deque<owner> owners;
        for (int32_t i = 0; i < 1000; ++i) {
            owner &added = owners.emplace_back(owner{0, static_cast<uint32_t>(1 + random() % (i & 64 ? 250 : 30)), 0});
            added.address =
                get_hardware_texture_block_address(*cache, allocate_hardware_texture_block(*cache, added.size, &added));
            ASSERT_TRUE(added.address >= 24 && added.address + added.size <= 1000);
            ASSERT_EQ(added.address >> 8, (added.address + added.size - 1) >> 8);
            for (const owner &other : owners)
                ASSERT_TRUE(&other == &added || other.losses || other.address >= added.address + added.size ||
                    added.address >= other.address + other.size);
        }
        EXPECT_TRUE(hardware_texture_cache_has_wrapped(*cache));
        flush_hardware_texture_cache(*cache);
        for (const owner &it : owners)
            ASSERT_EQ(it.losses, 1);
    }
}

TEST(bitmap_textures, texels_are_shaded_into_each_format)
{
    using enum platform::gpu_format;
    const struct {
        texel_kind kind;
        uint16_t texel, color;
        int16_t shading_format;
        platform::gpu_format format;
        uint16_t expected;
    } cases[] = {
        {index_texels, 0, 0x1234, pixel_format_565, rgb_565, 0x1234},
        {index_texels, 0, 0x1234, pixel_format_565, argb_1555, 0},
        {index_texels, 7, 32, pixel_format_565, argb_1555, 0x8000},
        {alpha_index_texels, 0xFF07, 0xF83F, pixel_format_565, argb_1555, 0xFC1F},
        {alpha_index_texels, 0xFF07, 0x03E0, pixel_format_555, argb_1555, 0x83E0},
        {alpha_index_texels, 0xFE07, 0xFFFF, pixel_format_565, argb_1555, 0},
        {alpha_index_texels, 0xFE07, 0x8C85, pixel_format_565, argb_4444, 0xF892},
        {alpha_index_texels, 0x3007, 0x4645, pixel_format_555, argb_4444, 0x3892},
    };
    for (const auto &it : cases) {
        uint16_t shading[maximum_colors] = {}, shaded = 0xDEAD;
        shading[it.texel & 255] = it.color;
        shade_texels(
            {reinterpret_cast<const uint8_t *>(&it.texel), it.kind, 1, 1}, shading, it.shading_format, it.format, &shaded, 1);
        EXPECT_EQ(shaded, it.expected) << "case " << &it - cases;
    }
}

TEST(bitmap_textures, small_encoded_sprites_glow_too)
{
    for (const uint16_t encoding : {uint16_t{0}, uint16_t{bitmap_is_run_length}}) {
        bitmap spark{};
        spark.width = spark.height = 4;
        spark.flags = static_cast<uint16_t>(encoding | bitmap_is_power_of_two | bitmap_alpha_is_brightness);
        EXPECT_EQ((get_texture_source(spark).flags & bitmap_alpha_is_brightness) != 0, encoding != 0);
    }
}

} // namespace
