#include "cseries/byte_swapping.h"

#include "cseries/bit_vectors.h"
#include "cseries/checksums.h"
#include "cseries/files.h"
#include "cseries/memory.h"
#include "platform/files.h"
#include "tests/support/temporary_folder.h"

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

TEST(files, numbers_positions_and_checksums)
{
    temporary_folder folder;
    ASSERT_TRUE(platform::set_game_folder(folder.path.c_str()));
    file_reference file, second;
    EXPECT_EQ(open_file_for_reading("missing", &file), 2);
    EXPECT_EQ(file, NONE);

    ASSERT_EQ(create_file("Data.bin", "data"_tag), 0);
    ASSERT_EQ(open_file_read_write("data.BIN", &file), 0);
    EXPECT_EQ(calculate_crc_for_opened_file(file), 0u);
    const std::vector<uint8_t> bytes = count_up(1000);
    ASSERT_EQ(write_file(file, 1000, bytes.data()), 0);
    ASSERT_EQ(set_file_position(file, 990), 0);
    uint8_t small[64] = {};
    EXPECT_EQ(calculate_file_crc(small, sizeof(small), file), calculate_data_crc(bytes.data(), 1000));
    EXPECT_EQ(get_file_position(file), 990u);
    EXPECT_EQ(read_file(file, 64, small), 0) << "fewer bytes at the end are no error";
    EXPECT_EQ(small[9], bytes[999]);
    EXPECT_EQ(get_file_position(file), 1000u);

    ASSERT_EQ(open_file_for_reading("data.bin", &second), 0);
    EXPECT_NE(second, file);
    EXPECT_EQ(close_file(file), 0);
    EXPECT_NE(close_file(file), 0);
    EXPECT_NE(read_file(file, 1, small), 0);
    const file_reference freed = file;
    ASSERT_EQ(open_file_for_reading("data.bin", &file), 0);
    EXPECT_EQ(file, freed);
    close_file(file);
    close_file(second);

    EXPECT_TRUE(rename_file("data.bin", "other.bin"));
    EXPECT_FALSE(file_exists("data.bin"));
    EXPECT_EQ(delete_file("other.bin"), 0);
}

TEST(files, paths_of_the_data_files)
{
    char path[maximum_path_length], name[maximum_path_length];
    EXPECT_EQ(convert_colon_path("C:tags:local", path), 2);
    EXPECT_STREQ(path, "C:tags\\local");
    EXPECT_EQ(build_path("c:\\game", ":tags:cache", path), 2);
    EXPECT_STREQ(path, "C:\\GAME\\TAGS\\CACHE");
    get_file_name_from_path(path, name);
    EXPECT_STREQ(name, "CACHE");
    set_file_name_in_path(path, "other");
    EXPECT_STREQ(path, "C:\\GAME\\TAGS\\other");
}

TEST(memory, blocks_keep_their_size)
{
    void *block = resize_pointer(nullptr, 0);
    EXPECT_EQ(block, nullptr);
    block = new_pointer(0);
    EXPECT_NE(block, nullptr);
    block = resize_pointer(block, 100);
    EXPECT_EQ(get_pointer_size(block), 100u);
    EXPECT_EQ(resize_pointer(block, 0), nullptr);
    EXPECT_EQ(new_pointer(SIZE_MAX), nullptr);
    EXPECT_GT(get_physical_memory_size(), 0);
}

TEST(bit_vectors, ranges_cross_words)
{
    uint32_t *vector = new_bit_vector(96);
    set_bit_range(vector, 30, 65);
    EXPECT_EQ(vector[0], 3u);
    EXPECT_EQ(vector[1], 0xFFFFFFFF);
    EXPECT_EQ(vector[2], 0xC0000000);
    clear_bit_range(vector, 31, 64);
    EXPECT_EQ(find_first_set_bit(vector, 31, 95), 65);
    EXPECT_EQ(find_first_set_bit(vector, 31, 64), -1);
    toggle_bit_range(vector, 3, 3);
    EXPECT_EQ(vector[0], 0x10000002u);

    uint32_t other[3] = {0xFFFFFFFF, 0, 0xFFFFFFFF};
    and_not_bit_vectors(other, vector, 65);
    EXPECT_EQ(vector[0], 0xEFFFFFFD);
    EXPECT_EQ(vector[2], 0x80000000);
    dispose_bit_vector(vector);
}

} // namespace
