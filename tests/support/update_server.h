// An update server on loopback. As lobby_server.h, it writes its bytes by hand and does nothing but in poll.
#pragma once

#include "tests/support/lobby_server.h"

#include <sys/socket.h>

#include <netinet/in.h>
#include <zlib.h>

inline std::string pack_with_gzip(std::string bytes)
{
    z_stream stream = {};
    deflateInit2(&stream, 1, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
    std::string packed(deflateBound(&stream, bytes.size()), 0);
    stream.next_in = reinterpret_cast<Bytef *>(bytes.data());
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef *>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    deflate(&stream, Z_FINISH);
    deflateEnd(&stream);
    return packed.substr(0, stream.total_out);
}

class update_server {
public:
    uint32_t kind = 0, newest_number = 0, highest_load_order = 0;
    std::map<std::string, std::string> files; // by request: "program", "installer", "plug-in 2". Without one it says nothing
    std::map<std::string, std::string> instead_of_answer; // on the control connection; "" hangs up
    std::map<std::string, std::string> names;             // with their ends; else the request is the name
    std::string intruders_file;                           // sent from 127.0.0.2 before each file
    uint32_t data_delay = 0;                              // polls between its answer and its connecting
    size_t bytes_per_poll = SIZE_MAX;
    std::string requests; // each with a semicolon

    const uint16_t data_port = find_free_port();

    static std::string packet(uint16_t kind, const std::string &body)
    {
        return lobby_wire::u16(kind) + lobby_wire::u16(4 + body.size()) + body;
    }

    uint16_t get_port() const { return platform::get_local_address(listener).port; }
    std::string get_offer(uint32_t size) const // the lobby's packet
    {
        using namespace lobby_wire;
        return lobby_wire::packet(18, u32(size) + u32(platform::loopback_address) + u16(get_port()) + u16(0));
    }

    void poll()
    {
        if (platform::socket_handle caller = platform::accept_connection(listener)) {
            control = std::move(caller);
            deliveries.clear();
        }
        char block[512];
        incoming.append(block, platform::receive_bytes(control, block, sizeof(block)).size);
        for (size_t size; (size = lobby_wire::number(incoming, 2, 2)) >= 4 && size <= incoming.size(); incoming.erase(0, size))
            answer(incoming.substr(0, size));
        deliveries.remove_if([this](delivery &it) { return deliver(it); });
    }

private:
    struct delivery {
        std::string bytes;
        uint32_t source, delay;
        size_t sent = 0;
        platform::socket_handle socket;
    };
    platform::socket_handle listener = platform::open_listening_socket({platform::loopback_address}), control;
    std::string incoming;
    std::list<delivery> deliveries;

    void say(const std::string &bytes) { platform::send_bytes(control, bytes.data(), bytes.size()); }

    void answer(const std::string &heard)
    {
        using namespace lobby_wire;
        const std::map<uint32_t, std::string> meanings = {{200, "versions"}, {206, "size"}, {203, "program"},
            {201, "installer"}, {205, "plug-in " + std::to_string(number(heard, 4, 4))}};
        const std::string request = meanings.at(number(heard, 0, 2));
        requests += request + ';';
        if (instead_of_answer.contains(request)) {
            say(instead_of_answer[request]);
            if (instead_of_answer[request].empty())
                control = {};
        } else if (request == "versions") {
            say(packet(999, "unknown") + packet(300, u32(kind) + u32(newest_number) + u32(highest_load_order)));
        } else if (request == "size") {
            say(packet(303, u32(3000000)));
        } else if (files.contains(request)) {
            if (request != "program")
                say(packet(301, zeros(8) + (names.contains(request) ? names[request] : text(request))));
            say(packet(302, u32(0)));
            if (!intruders_file.empty())
                deliveries.push_back({intruders_file, platform::loopback_address + 1, 0});
            deliveries.push_back({files[request], platform::loopback_address, data_delay});
        }
    }

    bool deliver(delivery &it) // true: it is over
    {
        if (it.delay > 0)
            return --it.delay, false;
        if (!it.socket) {
            it.socket = platform::open_stream_socket();
            const sockaddr_in source = {AF_INET, 0, {htonl(it.source)}};
            bind(it.socket.get_descriptor(), reinterpret_cast<const sockaddr *>(&source), sizeof(source));
            platform::connect_socket(it.socket, {platform::loopback_address, data_port});
        }
        const platform::transfer result =
            platform::send_bytes(it.socket, it.bytes.data() + it.sent, std::min(it.bytes.size() - it.sent, bytes_per_poll));
        it.sent += result.size;
        return it.sent == it.bytes.size() || result.error != 0;
    }
};
