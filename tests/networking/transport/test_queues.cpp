#include "networking/transport/network_queues.h"
#include "tests/support/transports.h"

#include <gtest/gtest.h>

using namespace vask;

namespace {

bool enqueue(network_queue &queue, const std::string &bytes)
{
    return enqueue_network_queue_data(bytes.data(), int32_t(bytes.size()), queue);
}

TEST(network_queues, a_packet_comes_out_whole_wherever_it_lies_and_only_when_it_is_all_there)
{
    network_queue queue, other;
    init_network_queue("one", queue, 16);
    init_network_queue("other", other, 16);
    const std::string packet = wire_packet(1, 2, 3, "abc");
    for (size_t round = 0; round < 16 * packet.size(); ++round) {
        char taken[11];
        const size_t cut = round % packet.size();
        ASSERT_TRUE(enqueue(other, packet.substr(0, cut)) && move_network_queue_data(other, queue));
        ASSERT_EQ(read_network_queue_packet(queue, taken, sizeof(taken), true), packet_reading::incomplete);
        ASSERT_TRUE(enqueue(queue, packet.substr(cut)));
        ASSERT_EQ(read_network_queue_packet(queue, taken, sizeof(taken), true), packet_reading::taken);
        ASSERT_EQ(std::string(taken, sizeof(taken)), packet);
        ASSERT_TRUE(network_queue_is_empty(queue) && network_queue_is_empty(other));
    }
}

TEST(network_queues, what_does_not_fit_changes_nothing)
{
    network_queue source, destination;
    init_network_queue("source", source, 16);
    init_network_queue("destination", destination, 16);
    enqueue(source, "0123456789");
    enqueue(destination, "012345");
    EXPECT_FALSE(move_network_queue_data(source, destination));
    EXPECT_EQ(get_network_queue_size(source), 10);
    EXPECT_FALSE(enqueue(destination, "0123456789"));
    EXPECT_TRUE(enqueue(destination, "012345678"));
    EXPECT_EQ(get_network_queue_space(destination), 0);
}

TEST(network_queues, a_length_that_can_never_be_read_breaks_the_stream)
{
    for (const auto &[length, room] : {std::pair(0, 64), {7, 64}, {13, 12}, {16, 64}}) {
        network_queue queue;
        init_network_queue("queue", queue, 16);
        enqueue(queue, "\0\1"s + big_endian(size_t(length)) + "0123456789");
        char taken[64];
        EXPECT_EQ(read_network_queue_packet(queue, taken, room, true), packet_reading::broken) << length;
    }
}

TEST(circular_queues, bytes_come_out_in_order_round_the_end)
{
    circular_queue *const queue = new_circular_queue("queue", 8);
    char taken[9] = {};
    EXPECT_FALSE(enqueue_circular_queue_data(*queue, "abcdefgh", 8));
    EXPECT_TRUE(enqueue_circular_queue_data(*queue, "abcde", 5) && dequeue_circular_queue_data(*queue, taken, 4, true));
    EXPECT_TRUE(enqueue_circular_queue_data(*queue, "fghijk", 6) && enqueue_circular_queue_data(*queue, nullptr, -1));
    EXPECT_FALSE(dequeue_circular_queue_data(*queue, taken, 8, true));
    EXPECT_TRUE(dequeue_circular_queue_data(*queue, taken, 7, false));
    EXPECT_STREQ(taken, "efghijk");
    EXPECT_EQ(get_circular_queue_size(*queue), 7u);
    empty_circular_queue(*queue);
    EXPECT_EQ(get_network_queue_space(*queue), 7);
    dispose_circular_queue(queue);
}

} // namespace
