// A network game of that many game processes on loopback. They gather, start, and give an order a second each.
//
//     network_battle PLAYERS TICKS
//
// The processes keep one stepped clock, so the figures are those of the design on a perfect line, whatever else
// the computer does. The last line tells how many worlds ended with the host's checksum; the mean and worst
// ticks from an order to its execution on the machine that gave it; and what one client receives and sends in a
// second of the game.

#include "simulation/match/recording.h"
#include "simulation/match/recording_format.h"
#include "tests/support/network_players.h"

#include <cstdio>
#include <linux/tcp.h>
#include <netinet/in.h>

using namespace vask;

namespace {

struct order_delays {
    uint32_t count = 0, sum = 0, worst = 0;

    void add(const order_delays &more) { *this = {count + more.count, sum + more.sum, std::max(worst, more.worst)}; }
};

// The film tells at which tick each order was carried out.
std::vector<int32_t> read_own_order_ticks()
{
    stop_recording();
    std::vector<int32_t> ticks;
    const tag_identifier film = find_last_recording();
    recording_header header;
    recording_block_header block;
    uint8_t commands[maximum_block_size];
    uint32_t position = read_recording_header(film, header) ? header.first_block_offset : UINT32_MAX;
    for (; tag_file_read(film, position, sizeof(block), &block); position += sizeof(block) + block.size) {
        byte_swap_block_header(block);
        tag_file_read(film, position + sizeof(block), block.size, commands);
        for (int32_t offset = 0; offset < block.size;) {
            auto *command = reinterpret_cast<command_header *>(commands + offset);
            byte_swap_command_header(command);
            if (command->type == command_movement && command->player == get_local_player_index())
                ticks.push_back(int32_t{command->time});
            offset += command->size;
        }
    }
    return ticks;
}

order_delays measure_orders()
{
    order_delays delays;
    const std::vector<int32_t> ticks = read_own_order_ticks();
    for (size_t order = 0; order < ticks.size() && ticks[order] < std::ssize(commander::tick_times); ++order) {
        const uint32_t delay = commander::tick_times[ticks[order]] - commander::order_times[order];
        delays.add({1, delay, delay});
    }
    return delays;
}

uint64_t count_stream_bytes()
{
    uint64_t bytes = 0;
    for (int descriptor = 0; descriptor < 64; ++descriptor) {
        tcp_info info;
        if (socklen_t size = sizeof(info); getsockopt(descriptor, IPPROTO_TCP, TCP_INFO, &info, &size) == 0)
            bytes += info.tcpi_bytes_received + info.tcpi_bytes_sent;
    }
    return bytes;
}

void describe_game(game_description &game)
{
    game.parameters.net_game_type = 0;
    game.parameters.time_limit = NONE;
}

} // namespace

int main(int count, char **words)
{
    const int32_t player_count = count == 3 ? std::atoi(words[1]) : 0, ticks = count == 3 ? std::atoi(words[2]) : 0;
    if (player_count < 2 || player_count > maximum_players || ticks < 1) {
        std::fprintf(stderr, "network_battle PLAYERS TICKS, with 2 to %d players\n", maximum_players);
        return 2;
    }
    network_party party;
    for (int32_t i = 0; i < player_count; ++i)
        party.add_player(describe_game);
    game_machine &client = party.machines.back();
    if (!party.start(ticks)) {
        std::fprintf(stderr, "the players could not gather\n");
        return 1;
    }
    const uint64_t bytes_before = client.ask([] { return count_stream_bytes(); });
    const uint32_t start = party.now;
    const uint32_t checksum = party.finish(party.host(), static_cast<uint32_t>(ticks) * 40 + 5000);
    const uint64_t bytes_per_second =
        (client.ask([] { return count_stream_bytes(); }) - bytes_before) * 1000 / std::max(party.now - start, 1u);

    int32_t in_step = 0;
    order_delays delays;
    for (game_machine &machine : party.machines)
        in_step += checksum && party.finish(machine, 5000) == checksum;
    for (game_machine &machine : party.machines)
        delays.add(machine.ask([] { return measure_orders(); }));
    std::printf("players=%d ticks=%d in_step=%d order_ticks=%.1f/%u bytes_per_second=%llu\n", player_count, ticks, in_step,
        static_cast<double>(delays.sum) / std::max(delays.count, 1u), delays.worst,
        static_cast<unsigned long long>(bytes_per_second));
    return in_step != player_count;
}
