#include "cseries/byte_swapping.h"

#include "cseries/checksums.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

using namespace vask;

namespace {

constexpr int16_t nested[] = {
    _begin_bs_array, 1, _2byte, _begin_bs_array, 3, _4byte, _end_bs_array, 1, _2byte, _2byte, _2byte, _end_bs_array};
constexpr int32_t nested_size = 21;

std::vector<uint8_t> count_up(size_t size)
{
    std::vector<uint8_t> bytes(size);
    std::iota(bytes.begin(), bytes.end(), uint8_t{1});
    return bytes;
}

TEST(byte_swapping, fields_turn_and_turn_back)
{
    const byte_swap_extent extent = byte_swap_walk(nullptr, nested);
    EXPECT_EQ(extent.bytes, nested_size);
    EXPECT_EQ(extent.codes, static_cast<int32_t>(std::size(nested)));

    std::vector<uint8_t> record = count_up(nested_size);
    byte_swap_data("nested", record.data(), nested_size, 1, nested);
    EXPECT_EQ(record, (std::vector<uint8_t>{2, 1, 6, 5, 4, 3, 10, 9, 8, 7, 14, 13, 12, 11, 15, 17, 16, 19, 18, 21, 20}));
    byte_swap_data("nested", record.data(), nested_size, 1, nested);
    EXPECT_EQ(record, count_up(nested_size));
}

TEST(byte_swapping, many_records_turn_like_single_ones)
{
    constexpr int32_t size = nested_size + 2, count = 1000; // records may be longer than what is turned
    std::vector<uint8_t> together = count_up(size * count), one_by_one = together;
    byte_swap_data("nested", together.data(), size, count, nested);
    for (int32_t i = 0; i < count; ++i)
        byte_swap_walk(&one_by_one[static_cast<size_t>(i * size)], nested);
    EXPECT_EQ(together, one_by_one);
}

TEST(byte_swapping, plain_values_of_any_count)
{
    for (const int32_t count : {0, 1, 3, 32767, 32768, 70001})
        for (const int16_t code : {_2byte, _4byte}) {
            std::vector<uint8_t> values = count_up(static_cast<size_t>(count * 4)), expected = values;
            const int width = -code;
            for (int32_t i = 0; i < count; ++i)
                std::reverse(&expected[static_cast<size_t>(i * width)], &expected[static_cast<size_t>(i * width)] + width);
            byte_swap_memory("values", values.data(), count, code);
            EXPECT_EQ(values, expected) << count;
        }
}

TEST(checksums, standard_and_running)
{
    EXPECT_EQ(calculate_data_crc("123456789", 9), 0xCBF43926);
    uint32_t whole, pieces;
    start_tag_crc(&whole);
    update_tag_crc(&whole, "123456789", 9);
    EXPECT_EQ(whole, 0x340BC6D9u);
    const std::vector<uint8_t> bytes = count_up(1000);
    start_tag_crc(&whole);
    update_tag_crc(&whole, bytes.data(), 1000);
    start_tag_crc(&pieces);
    update_tag_crc(&pieces, bytes.data(), 13);
    update_tag_crc(&pieces, &bytes[13], 987);
    EXPECT_EQ(whole, pieces);
}

} // namespace
