// Whatever a peer sends to a host or to a client, cut anywhere, costs at worst that peer's connection.
//
//     cmake --preset fuzz && cmake --build build/fuzz --target fuzz_transport
//     build/fuzz/fuzz_transport -close_fd_mask=2 -max_total_time=1800 -timeout=10

#include "tests/support/transports.h"

#include <algorithm>
#include <cstdlib>
#include <fuzzer/FuzzedDataProvider.h>
#include <optional>

using namespace vask;

namespace {

void require(bool condition)
{
    if (!condition)
        std::abort();
}

// Mostly what has the shape of a packet: chance alone gets past no header.
std::string make_bytes(FuzzedDataProvider &input, bool is_from_host)
{
    const auto byte = [&] { return input.ConsumeIntegral<uint8_t>(); };
    const auto address = [&] { return uint8_t(byte() % 8 - 2); };
    const auto text = [&] { return input.ConsumeRandomLengthString(600); };
    switch (byte() % 5) {
    case 0: return text();
    case 1:
        return is_from_host ? wire_packet(0x8003, 1, 254, big_endian(byte()) + big_endian(byte() % 2) + text() + "\0data"s)
                            : wire_join(text(), text());
    case 2: return wire_packet(byte(), address(), address(), std::string(input.ConsumeIntegralInRange(0, 4100), 'x'));
    case 3: return wire_packet(0x8000 + byte() % 9, 254, 254, big_endian(address()) + text());
    default: return wire_packet(0x8000 + byte() % 9, address(), address(), text());
    }
}

void send_some(FuzzedDataProvider &input, raw_peer &peer, bool is_from_host, const std::function<void()> &run_pass)
{
    const std::string piece = make_bytes(input, is_from_host);
    std::string bytes = piece;
    for (int repeats = input.ConsumeIntegral<uint8_t>() - 200; repeats > 0 && bytes.size() < 20000; --repeats)
        bytes += piece;
    const size_t cut = input.ConsumeIntegralInRange<size_t>(0, bytes.size());
    peer.send(bytes.substr(0, cut));
    if (input.ConsumeBool())
        run_pass();
    peer.send(bytes.substr(cut));
}

void attack_host(FuzzedDataProvider &input, test_mode mode)
{
    test_star star;
    const char *const password = input.ConsumeBool() ? "p" : "";
    test_machine &host = star.host(mode, password), &bystander = star.join("Ann", password);
    {
        std::optional<raw_peer> peers[2];
        for (int step = 0; step < 64 && input.remaining_bytes() > 0; ++step) {
            const uint8_t action = input.ConsumeIntegral<uint8_t>();
            std::optional<raw_peer> &peer = peers[action & 1];
            if (!peer)
                peer.emplace(star.port);
            if (action >= 240)
                peer.reset();
            else if (action >= 230)
                platform::close_stream_socket(peer->socket, true);
            else if (action >= 180)
                star.run(1);
            else
                send_some(input, *peer, false, [&] { star.run(1); });
        }
        star.run(3);
    }

    // The two who behaved are still in the game, alone, and hear each other.
    bystander.send(everyone_address, "still here");
    const auto has_heard = [](test_machine &machine) {
        require(std::ranges::count(machine.heard, "disconnected") == 0);
        return std::ranges::count(machine.heard, "1>255 still here") > 0 && get_transport_player_count(*machine.transport) == 2;
    };
    for (int round = 0; !has_heard(host) || !has_heard(bystander); ++round) {
        require(round < 2000);
        star.run(4);
    }
}

void attack_client(FuzzedDataProvider &input)
{
    const test_star setting;
    const platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address});
    test_machine client;
    const owned_config config = make_config(stream_only, platform::get_local_address(listener).port);
    require(start_joining_game(*client.transport, config.get(), {"Ann", "", "data", 4}, client.error_text));
    raw_peer host(platform::accept_connection(listener));

    join_progress progress = join_progress::waiting;
    const auto run_pass = [&] {
        if (progress == join_progress::waiting)
            progress = step_joining_game(*client.transport, client.error_text);
        else
            idle_network_transport(*client.transport);
        require(get_transport_player_count(*client.transport) <= maximum_transport_players);
    };
    for (int step = 0; step < 64 && input.remaining_bytes() > 0; ++step) {
        send_some(input, host, true, run_pass);
        run_pass();
    }
    platform::close_stream_socket(host.socket, input.ConsumeBool());
    client.send(everyone_address, "anybody?");
    for (int pass = 0; pass < 30; ++pass)
        run_pass();
    require(std::ranges::count(client.heard, "disconnected") <= 1 && client.error_text.size() < refusal_text_size);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    FuzzedDataProvider input(data, size);
    const int target = input.ConsumeIntegralInRange(0, 2);
    if (target == 0)
        attack_client(input);
    else
        attack_host(input, target == 1 ? stream_only : with_datagrams);
    return 0;
}
