#include "metaserver/update_packets.h"

#include <gtest/gtest.h>
#include <string>

using namespace vask;
using namespace std::string_literals;

TEST(update_packets, are_the_bytes_that_servers_know)
{
    const std::pair<update_packet, std::string> cases[] = {
        {build_update_pair_packet(update_program_request, 1, 0x203), "\0\xCB\0\x08\0\1\2\3"s},
        {build_update_plugin_request(3, 9), "\0\xCD\0\x0C\0\0\0\3\0\x09\0\x09"s},
        {build_update_empty_packet(), "\0\xCE\0\4"s},
        {build_update_versions_packet(3, 0x1234, 5), "\1\x2C\0\x10\0\0\0\3\0\0\x12\x34\0\0\0\5"s},
        {build_update_name_packet(1, 2, "xy"), "\1\x2D\0\x0F\0\0\0\1\0\0\0\2xy\0"s},
        {build_update_number_packet(update_size, 7), "\1\x2F\0\x08\0\0\0\7"s},
    };
    for (auto [packet, bytes] : cases) {
        const size_t length = packet.length;
        EXPECT_TRUE(byte_swap_update_packet(packet, true));
        EXPECT_EQ(std::string(reinterpret_cast<const char *>(&packet), length), bytes);
    }
}

TEST(update_packets, are_cut_from_the_stream_by_their_lengths)
{
    const std::pair<std::string, packet_reading> cases[] = {
        {"\1\x2D\2\0"s + std::string(508, 'x'), packet_reading::taken},
        {"\1\x2D\2\0"s + std::string(507, 'x'), packet_reading::incomplete},
        {"\1\x2D\2\1"s, packet_reading::broken},
        {"\1\x2C\0\x0F"s, packet_reading::broken},
        {"\7\7\0\3"s, packet_reading::broken},
        {"\7\7\0\4"s, packet_reading::taken},
    };
    for (const auto &[bytes, reading] : cases) {
        network_queue queue;
        char filler[598] = {};
        init_network_queue("test", queue, 600);
        enqueue_network_queue_data(filler, sizeof(filler), queue); // the header will lie across the queue's end
        dequeue_network_queue_data(queue, filler, sizeof(filler));
        enqueue_network_queue_data(bytes.data(), static_cast<int32_t>(bytes.size()), queue);
        update_packet packet;
        EXPECT_EQ(read_update_packet(queue, packet), reading) << bytes.size();
    }
}
