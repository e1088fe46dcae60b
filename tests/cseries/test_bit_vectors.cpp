#include "cseries/bit_vectors.h"

#include <gtest/gtest.h>

using namespace vask;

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

TEST(bit_vectors, single_bits_count_from_the_top)
{
    uint32_t vector[2] = {};
    set_bit(vector, 0);
    set_bit(vector, 33);
    toggle_bit(vector, 63);
    clear_bit(vector, 0);
    EXPECT_EQ(vector[1], 0x40000001u);
    EXPECT_TRUE(test_bit(vector, 33) && test_bit_range(vector, 1, 33));
    EXPECT_FALSE(test_bit(vector, 0) || test_bit_range(vector, 34, 62));
}

TEST(bit_vectors, are_combined_up_to_their_last_bit)
{
    const std::pair<void (*)(const uint32_t *, uint32_t *, uint32_t), uint32_t> cases[] = {{copy_bit_vector, 0b0011},
        {or_bit_vectors, 0b0111}, {and_bit_vectors, 0b0001}, {xor_bit_vectors, 0b0110}, {nor_bit_vectors, 0b1000},
        {nand_bit_vectors, 0b1110}, {xnor_bit_vectors, 0b1001}, {and_not_bit_vectors, 0b0010}};
    for (const auto &[combine, bits] : cases) {
        const uint32_t source = 0x33333333;
        uint32_t destination = 0x55555555;
        combine(&source, &destination, 3);
        EXPECT_EQ(destination, bits << 28 | 0x05555555);
    }
}
