#include "networking/modules/ping.h"

#include "cseries/system_services.h"
#include "platform/sockets.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

namespace vask {

namespace {

constexpr uint8_t echo_reply_type = 0, echo_request_type = 8;
constexpr uint16_t echo_identifier = 0x007B;
constexpr uint32_t echo_mark = 0xDEAD;
constexpr uint32_t longest_round_trip = 5000;
constexpr int echoes_per_pump = 64;

// Only its sender reads it: it travels in that machine's order.
struct echo_message {
    uint8_t type;
    uint8_t code;
    uint16_t checksum;
    uint16_t identifier;
    uint16_t sequence;
    uint32_t mark;
    uint32_t send_time;
};
static_assert(sizeof(echo_message) == 16 && std::endian::native == std::endian::little);

struct {
    platform::socket_handle socket;
    bool is_raw;
    ping_reply_procedure procedure;
    void *context;
} ping;

// Of a message that holds its own checksum, this is 0.
uint16_t get_internet_checksum(const echo_message &message)
{
    uint16_t words[sizeof(message) / 2];
    std::memcpy(words, &message, sizeof(words));
    uint32_t sum = 0;
    for (const uint16_t word : words)
        sum += word;
    while (sum > 0xFFFF)
        sum = (sum & 0xFFFF) + (sum >> 16);
    return uint16_t(~sum);
}

void handle_echo_reply(const platform::transfer &arrival, std::span<const uint8_t> bytes)
{
    echo_message message;
    if (bytes.size() < sizeof(message))
        return;
    std::memcpy(&message, bytes.data(), sizeof(message));
    if (message.type != echo_reply_type || (ping.is_raw && message.identifier != echo_identifier) ||
        message.mark != echo_mark || get_internet_checksum(message) != 0)
        return;

    // The time that the echo has waited for the pump is not the network's.
    const uint32_t elapsed = machine_tick_count() - message.send_time;
    const uint32_t round_trip = elapsed - std::min(elapsed, arrival.age);
    if (round_trip <= longest_round_trip)
        ping.procedure(ping.context, arrival.sender.address, message.sequence, std::max(round_trip, 1u));
}

void receive_echoes(void *)
{
    for (int i = 0; i < echoes_per_pump && ping.socket; ++i) {
        uint8_t buffer[500];
        const platform::transfer arrival = platform::receive_datagram(ping.socket, buffer, sizeof(buffer));
        if (arrival.status != platform::transfer_status::done)
            return;
        const size_t size = std::min(arrival.size, sizeof(buffer));
        const size_t ip_header_size = ping.is_raw && size > 0 ? size_t(buffer[0] & 0xF) * 4 : 0;
        if (ip_header_size <= size)
            handle_echo_reply(arrival, {buffer + ip_header_size, buffer + size});
    }
}

} // namespace

bool start_ping_service(ping_reply_procedure procedure, void *context)
{
    ping.socket = platform::open_echo_socket(ping.is_raw);
    ping.procedure = procedure;
    ping.context = context;
    if (!platform::watch_socket(ping.socket, platform::socket_state::readable, receive_echoes, nullptr))
        stop_ping_service();
    return bool(ping.socket);
}

void stop_ping_service() { ping.socket = {}; }

void send_ping(uint32_t host_address, uint16_t sequence)
{
    if (!ping.socket)
        return;
    echo_message request = {echo_request_type, 0, 0, echo_identifier, sequence, echo_mark, machine_tick_count()};
    request.checksum = get_internet_checksum(request);
    platform::send_datagram(ping.socket, {host_address}, &request, sizeof(request));
}

} // namespace vask
