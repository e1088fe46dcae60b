// A full game's transport on loopback.

#include "tests/support/transports.h"

#include <benchmark/benchmark.h>

using namespace vask;

namespace {

// The clients are bare sockets, so that only the host's own are polled, as on its own machine.
struct full_game : test_star {
    test_machine &server = host(with_datagrams, "", {.receive = [](network_packet_header *) {}});
    std::list<raw_peer> clients;

    full_game()
    {
        for (int i = 1; i < maximum_transport_players; ++i) {
            clients.emplace_back(port).send("\x9C\x40" + wire_join("Client"));
            run();
        }
        for (raw_peer &client : clients)
            client.receive();
    }
};

void transport_idle_host_pass(benchmark::State &state)
{
    full_game game;
    for (auto _ : state)
        idle_network_transport(*game.server.transport);
    state.counters["players"] = get_transport_player_count(*game.server.transport);
}
BENCHMARK(transport_idle_host_pass)->Unit(benchmark::kMicrosecond);

void transport_packet_to_everyone(benchmark::State &state)
{
    full_game game;
    const std::string packet = wire_packet(1, everyone_address, 0, "an order");
    for (auto _ : state) {
        platform::step_clock(1000 / 30); // the host takes only so many packets in a second
        game.clients.front().send(packet);
        game.run(3);
        for (raw_peer &client : game.clients)
            if (client.receive().size() != packet.size())
                state.SkipWithError("the packet has not come");
    }
}
BENCHMARK(transport_packet_to_everyone)->Unit(benchmark::kMicrosecond);

} // namespace
