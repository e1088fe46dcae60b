// Several machines' transports in one process, on loopback and the stepped clock, and peers that speak raw bytes.
#pragma once

#include "cseries/text.h"
#include "networking/modules/network_modules.h"
#include "networking/transport/transport.h"
#include "networking/transport/transport_connections.h"
#include "networking/transport/transport_members.h"
#include "platform/clock.h"

#include <functional>
#include <list>
#include <memory>
#include <string>
#include <vector>

namespace vask {

using namespace std::string_literals;

enum test_mode { stream_only = 2, with_datagrams = 3 };

inline owned_config make_config(test_mode mode, uint16_t port, const std::string &address = "127.0.0.1")
{
    const std::string text = fill_text("type=%d\tversion=256\tgameID=%d\tgameName=Ford\tmode=%d\tIPaddr=%s\tIPport=%d",
        {tcp_module_type, network_game_id, int(mode), address, port});
    protocol_config *config;
    ProtocolCreateConfig(tcp_module_type, network_game_id, "", text.c_str(), config);
    return owned_config(config);
}

inline std::string big_endian(size_t number) { return {char(number >> 8), char(number)}; }

inline std::string wire_packet(uint16_t type, uint8_t destination, uint8_t sender, const std::string &body = "")
{
    return big_endian(type) + big_endian(8 + body.size()) + char(destination) + char(sender) + "\0\0"s + body;
}

inline std::string wire_join(const std::string &name, const std::string &password = "", const std::string &data = "data")
{
    return wire_packet(0x8000, 254, 0, name + '\0' + password + '\0' + data);
}

// Player data is four letters.
struct test_machine {
    network_transport *transport;
    std::vector<std::string> heard;
    std::string error_text;

    explicit test_machine(transport_procedures procedures = {})
    {
        static const char *const texts[] = {"joining", "cancelled", "no answer", "can't connect %d", "can't listen %d", "", "",
            "", "", "password needed", "wrong password"};
        procedures.status_text = [](int16_t index) { return texts[index]; };
        if (!procedures.receive)
            procedures.receive = [this](network_packet_header *packet) { heard.push_back(describe(packet)); };
        transport = new_network_transport(transport_over_module, 16384, 16384, 4, procedures);
    }
    test_machine(const test_machine &) = delete;
    ~test_machine() { dispose_network_transport(transport); }

    static std::string describe(const network_packet_header *packet)
    {
        const auto payload = [&](auto get) {
            uint16_t size;
            const char *const data = static_cast<const char *>(get(packet, size));
            return std::string(data, size);
        };
        const auto *const joined = reinterpret_cast<const player_joined_status *>(packet);
        const auto player = [&] { return std::to_string(reinterpret_cast<const player_left_status *>(packet)->player_id); };
        switch (packet->type) {
        case status_player_joined:
            return "joined " + std::to_string(joined->player_id) + " " + joined->name + " " +
                payload(get_player_joined_status_payload);
        case status_player_left: return "left " + player();
        case status_disconnected: return "disconnected";
        case status_player_data_changed: return "changed " + player() + " " + payload(get_player_data_status_payload);
        case status_game_data: return "game " + payload(get_game_data_status_payload);
        }
        return std::to_string(packet->sender) + ">" + std::to_string(packet->destination) + " " +
            std::string(reinterpret_cast<const char *>(packet + 1), packet->length - sizeof(*packet));
    }

    bool send(uint8_t destination, const std::string &body)
    {
        struct {
            network_packet_header header;
            char body[maximum_packet_size];
        } packet;
        packet.header = {1, uint16_t(8 + body.size()), destination};
        body.copy(packet.body, body.size());
        return send_transport_packet(*transport, &packet.header);
    }

    std::vector<std::string> take_heard() { return std::exchange(heard, {}); }
};

struct raw_peer {
    platform::socket_handle socket;
    bool has_ended = false;

    explicit raw_peer(platform::socket_handle accepted) : socket(std::move(accepted)) {}
    explicit raw_peer(uint16_t port) : socket(platform::open_stream_socket())
    {
        platform::connect_socket(socket, {platform::loopback_address, port});
    }
    ~raw_peer() { platform::close_stream_socket(socket, false); }

    size_t send(const std::string &bytes) { return platform::send_bytes(socket, bytes.data(), bytes.size()).size; }

    std::string receive()
    {
        std::string bytes;
        for (char buffer[4096];;) {
            const platform::transfer result = platform::receive_bytes(socket, buffer, sizeof(buffer));
            if (result.status != platform::transfer_status::done) {
                has_ended = result.status != platform::transfer_status::nothing_now;
                return bytes;
            }
            bytes.append(buffer, result.size);
        }
    }
};

// The first machine hosts. Loopback hands over what is sent within the call, so passes can be counted.
struct test_star {
    std::list<test_machine> machines;
    test_mode mode = stream_only;
    uint16_t port = 0;

    test_star()
    {
        platform::use_stepped_clock(1000);
        initialize_network_modules();
    }
    ~test_star() { machines.clear(); }

    test_machine &host(test_mode host_mode = stream_only, const char *password = "", transport_procedures procedures = {})
    {
        mode = host_mode;
        test_machine &machine = machines.emplace_back(procedures);
        host_game_through_transport(*machine.transport, make_config(mode, 0).get(), password, machine.error_text);
        port = get_transport_listening_port(*machine.transport);
        join_game_through_transport(*machine.transport, nullptr, {"Host", password, "host", 4, true}, machine.error_text);
        return machine;
    }

    // The machine's error_text stays empty when it is let in.
    test_machine &join(const std::string &name, const char *password = "", const std::string &data = "data",
        transport_procedures procedures = {})
    {
        test_machine &machine = machines.emplace_back(procedures);
        const join_request request = {name.c_str(), password, data.data(), uint16_t(data.size())};
        if (start_joining_game(*machine.transport, make_config(mode, port).get(), request, machine.error_text))
            while (step_joining_game(*machine.transport, machine.error_text) == join_progress::waiting) {
                idle_network_transport(*machines.front().transport);
                platform::step_clock(1);
            }
        return machine;
    }

    void remove(test_machine &machine)
    {
        machines.remove_if([&](const test_machine &other) { return &other == &machine; });
    }

    void run(int passes = 10)
    {
        while (passes-- > 0)
            for (test_machine &machine : machines)
                idle_network_transport(*machine.transport);
    }

    void settle(int passes = 10)
    {
        run(passes);
        for (test_machine &machine : machines)
            machine.heard.clear();
    }
};

} // namespace vask
