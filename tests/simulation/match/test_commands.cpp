#include "cseries/byte_swapping.h"
#include "simulation/match/commands.h"

#include "cseries/memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <deque>
#include <random>
#include <string>
#include <vector>

using namespace vask;

namespace {

struct block {
    uint16_t a;
    uint32_t b;
} __attribute__((packed));
const int16_t block_codes[] = {_begin_bs_array, 1, _2byte, _4byte, _end_bs_array};
const int16_t word_codes[] = {_begin_bs_array, 1, _2byte, _end_bs_array};

std::vector<uint8_t> make_command(int32_t size, int32_t time, uint8_t fill)
{
    std::vector<uint8_t> bytes(size, fill);
    command_header header{static_cast<int16_t>(size), 1, 0, time};
    std::memcpy(bytes.data(), &header, sizeof(header));
    return bytes;
}

const command_header *as_command(const std::vector<uint8_t> &bytes)
{
    return reinterpret_cast<const command_header *>(bytes.data());
}

} // namespace

TEST(Commands, ArriveAsTheyWereWritten)
{
    uint8_t buffer[200];
    command_writer writer;
    start_command(writer, buffer, sizeof(buffer), 5);
    block data{0x1234, 0x56789ABC};
    uint16_t words[] = {1, 2, 3};
    append_command_string(writer, "odd", 17); // what follows lies at odd addresses
    append_command_data(writer, sizeof(data), &data, block_codes);
    append_command_array(writer, 3, 2, words, word_codes);
    append_command_array(writer, 0, 2, nullptr, word_codes);
    ASSERT_FALSE(writer.is_too_long);
    EXPECT_EQ(+writer.command->size, 8 + 4 + 6 + 8 + 2);
    EXPECT_EQ(buffer[12], 0x12); // big-endian

    command_reader reader;
    start_reading_command(reader, writer.command);
    EXPECT_STREQ(read_command_string(reader, 17), "odd");
    block read{};
    EXPECT_TRUE(read_command_data(reader, read, block_codes));
    EXPECT_EQ(read.b, 0x56789ABCu);
    uint16_t count, third;
    void *elements = read_command_array(reader, count, 2, word_codes);
    ASSERT_EQ(count, 3);
    std::memcpy(&third, static_cast<uint8_t *>(elements) + 4, 2);
    EXPECT_EQ(third, 3);
    read_command_array(reader, count, 2, word_codes);
    EXPECT_EQ(count, 0);
    EXPECT_FALSE(reader.is_damaged);
    EXPECT_EQ(read_command_data(reader, 1, word_codes), nullptr);
    EXPECT_TRUE(reader.is_damaged);
}

TEST(Commands, TooLongOnesAreNeverQueued)
{
    uint8_t buffer[20];
    command_writer writer;
    start_command(writer, buffer, sizeof(buffer), 5);
    append_command_string(writer, "more than fits here", 100);
    append_command_string(writer, "", 1);
    command_queue *queue = new_command_queue("test", 100);
    EXPECT_TRUE(writer.is_too_long);
    EXPECT_FALSE(put_command(*queue, writer.command));
    dispose_pointer(queue);
}

// Whatever bytes come from outside: the readers stay inside the command.
TEST(Commands, ReadersStayInsideRandomBytes)
{
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        int32_t size = 8 + static_cast<int32_t>(random() % 40);
        std::vector<uint8_t> bytes = make_command(size, 0, 0); // exactly as long, for the checked build
        for (int32_t i = 8; i < size; ++i)
            bytes[i] = static_cast<uint8_t>(random() % 4 ? random() % 3 : random());
        command_reader reader;
        start_reading_command(reader, reinterpret_cast<command_header *>(bytes.data()));
        for (int step = 0; step < 6; ++step) {
            uint16_t count;
            switch (random() % 3) {
            case 0: read_command_data(reader, 6, block_codes); break;
            case 1: read_command_array(reader, count, 6, block_codes); break;
            default: EXPECT_LE(std::strlen(read_command_string(reader, 5)), 5u);
            }
            EXPECT_LE(reader.position, size);
        }
    }
}

TEST(Commands, SizesFromOutsideAreChecked)
{
    struct {
        int32_t size, received;
        bool is_valid;
    } cases[] = {
        {8, 8, true}, {7, 100, false}, {-8, 100, false}, {9, 8, false}, {2048, 4096, true}, {2049, 4096, false}, {8, 7, false}};
    for (const auto &row : cases) {
        command_header header{static_cast<int16_t>(row.size), 1, 0, 0};
        EXPECT_EQ(command_is_valid(&header, row.received), row.is_valid) << row.size << " of " << row.received;
    }
}

TEST(CommandQueue, BehavesLikeAPlainQueue)
{
    command_queue *queue = new_command_queue("test", 300);
    std::deque<std::vector<uint8_t>> expected;
    std::mt19937 random(2);
    int32_t time = 0, refused = 0;
    for (int step = 0; step < 100000; ++step) {
        if (random() % 2) {
            auto command = make_command(8 + static_cast<int32_t>(random() % 90), ++time, static_cast<uint8_t>(step));
            if (put_command(*queue, as_command(command)))
                expected.push_back(command);
            else
                ++refused;
            continue;
        }
        command_header *taken = take_command(*queue, INT32_MAX);
        ASSERT_EQ(taken != nullptr, !expected.empty());
        if (!taken)
            continue;
        ASSERT_EQ(+taken->size, +as_command(expected.front())->size);
        ASSERT_EQ(std::memcmp(taken, expected.front().data(), taken->size), 0);
        expected.pop_front();
    }
    EXPECT_GT(refused, 100);
    dispose_pointer(queue);
}

TEST(CommandQueue, KeepsOneByteFreeAndWaitsForTheTime)
{
    command_queue *queue = new_command_queue("test", 100);
    EXPECT_FALSE(put_command(*queue, as_command(make_command(100, 5, 0))));
    EXPECT_TRUE(put_command(*queue, as_command(make_command(50, 5, 0))));
    EXPECT_TRUE(put_command(*queue, as_command(make_command(10, 3, 0))));
    EXPECT_EQ(take_command(*queue, 4), nullptr); // the first one blocks the others
    EXPECT_EQ(+take_command(*queue, 5)->size, 50);
    EXPECT_EQ(+take_command(*queue, 5)->size, 10);
    dispose_pointer(queue);
}
