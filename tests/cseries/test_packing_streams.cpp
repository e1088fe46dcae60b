#include "cseries/packing_streams.h"

#include <gtest/gtest.h>
#include <string>

using namespace vask;

TEST(packing_streams, carry_arrays_and_strings_and_refuse_what_is_not_there)
{
    constexpr int16_t codes[] = {_begin_bs_array, 1, _2byte, _end_bs_array};
    const byte_swap_definition word{"word", 2, codes};
    uint16_t words[] = {0x4142, 0x4344};
    uint8_t buffer[10];
    packing_writer writer(buffer);
    EXPECT_TRUE(writer.write_array(word, words, 2) && writer.write_string("abc", 2));
    EXPECT_FALSE(writer.write_array(word, words, 0) || writer.write_string("a", 9));
    EXPECT_EQ(std::string(buffer, buffer + writer.get_size()), std::string("\0\2ABCDab\0", 9));

    packing_reader reader({buffer, 9});
    int16_t count;
    char text[3];
    words[1] = 0;
    EXPECT_FALSE(reader.read_array(word, words, 1, count));
    EXPECT_TRUE(reader.read_array(word, words, 2, count));
    EXPECT_EQ(words[1], 0x4344);
    EXPECT_FALSE(reader.read_string({text, 2}));
    EXPECT_TRUE(reader.read_string(text));
    EXPECT_STREQ(text, "ab");
    EXPECT_FALSE(reader.read_string(text));
    EXPECT_FALSE(packing_reader({buffer, 5}).read_array(word, words, 2, count));
}
