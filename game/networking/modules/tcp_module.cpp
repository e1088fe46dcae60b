#include "networking/modules/tcp_module.h"

#include "cseries/byte_swapping.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "input/application.h"
#include "networking/modules/lan_discovery.h"
#include "networking/modules/tcp_configs.h"
#include "platform/clock.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

namespace vask {

using platform::socket_address;
using platform::socket_handle;
using platform::socket_state;
using platform::transfer_status;

namespace {

constexpr uint32_t connection_timeout = 30000;
constexpr int attempts_at_any_port = 16;
constexpr int probes_per_pump = 32;
constexpr uint32_t port_size = 2;

struct tcp_endpoint : module_endpoint {
    uint32_t mode = 0;
    lan_advertisement advertisement; // with the local address
    socket_address peer;
    socket_handle datagrams, stream;
    uint32_t timeout = 5000;

    bool is_connecting = false;
    bool has_failed = false; // before it was open
    uint32_t missing_port_bytes = 0;
    uint8_t peer_port[port_size] = {};
};

tcp_endpoint &as_tcp(module_endpoint &endpoint) { return static_cast<tcp_endpoint &>(endpoint); }

// ---- What the sockets report. Each procedure ends with its one event: the endpoint may be gone after it.

void take_port_bytes(tcp_endpoint &endpoint)
{
    uint8_t *const rest = endpoint.peer_port + port_size - endpoint.missing_port_bytes;
    endpoint.missing_port_bytes -= uint32_t(platform::receive_bytes(endpoint.stream, rest, endpoint.missing_port_bytes).size);
    if (endpoint.missing_port_bytes == 0)
        platform::connect_socket(endpoint.datagrams, {endpoint.peer.address, read_big_endian_16(endpoint.peer_port)});
}

void handle_tcp_read_event(void *context)
{
    tcp_endpoint &endpoint = *static_cast<tcp_endpoint *>(context);
    if (!endpoint.reports_events && endpoint.missing_port_bytes == 0)
        return;
    const platform::transfer waiting = platform::count_waiting_bytes(endpoint.stream);
    if (waiting.status == transfer_status::nothing_now)
        return;
    if (waiting.status == transfer_status::done) {
        if (endpoint.missing_port_bytes > 0)
            take_port_bytes(endpoint);
        else
            report_endpoint_event(endpoint.owner, event_stream_data, int32_t(waiting.size));
    } else if (endpoint.reports_events) {
        platform::stop_watching_socket(endpoint.stream);
        report_endpoint_event(endpoint.owner, event_connection_lost, waiting.error);
    } else {
        endpoint.has_failed = true;
    }
}

void handle_datagram_event(void *context)
{
    tcp_endpoint &endpoint = *static_cast<tcp_endpoint *>(context);
    for (int i = 0; i < probes_per_pump && endpoint.reports_events; ++i) {
        if (answer_lan_probe(endpoint.datagrams, endpoint.advertisement))
            continue;
        const platform::transfer waiting = platform::peek_datagram(endpoint.datagrams, nullptr, 0);
        if (waiting.status != transfer_status::done)
            return;
        if (waiting.size > 0)
            return report_endpoint_event(endpoint.owner, event_datagram_data, int32_t(waiting.size));
        // An empty one is no event, and would stand before all others for good.
        platform::receive_datagram(endpoint.datagrams, nullptr, 0);
    }
}

void handle_listener_event(void *context)
{
    const tcp_endpoint &listener = *static_cast<tcp_endpoint *>(context);
    if (listener.reports_events)
        report_endpoint_event(listener.owner, event_connection_waiting);
}

// For a stream that has just been connected, from either side.
bool start_stream(tcp_endpoint &endpoint)
{
    if (endpoint.datagrams) {
        uint8_t port[port_size];
        write_big_endian_16(port, platform::get_local_address(endpoint.datagrams).port);
        if (platform::send_bytes(endpoint.stream, port, port_size).size != port_size)
            return false;
        endpoint.missing_port_bytes = port_size;
    }
    return platform::watch_socket(endpoint.stream, socket_state::readable, handle_tcp_read_event, &endpoint);
}

void handle_connect_event(void *context)
{
    tcp_endpoint &endpoint = *static_cast<tcp_endpoint *>(context);
    platform::stop_watching_socket(endpoint.stream);
    endpoint.is_connecting = false;
    endpoint.has_failed = platform::take_socket_error(endpoint.stream) != 0 || !start_stream(endpoint);
}

// ---- Opening

bool open_datagrams(tcp_endpoint &endpoint, socket_address local)
{
    endpoint.datagrams = platform::open_datagram_socket(local);
    return platform::watch_socket(endpoint.datagrams, socket_state::readable, handle_datagram_event, &endpoint);
}

bool open_datagrams_to_peer(tcp_endpoint &endpoint)
{
    return !(endpoint.mode & mode_has_datagrams) ||
        (open_datagrams(endpoint, {}) && platform::connect_socket(endpoint.datagrams, endpoint.peer));
}

bool open_listening_sockets(tcp_endpoint &endpoint, socket_address local)
{
    if (endpoint.mode & mode_has_stream) {
        endpoint.stream = platform::open_listening_socket(local);
        if (!platform::watch_socket(endpoint.stream, socket_state::readable, handle_listener_event, &endpoint))
            return false;
        local.port = platform::get_local_address(endpoint.stream).port;
    }
    return !(endpoint.mode & mode_has_datagrams) || open_datagrams(endpoint, local);
}

int32_t start_listening(tcp_endpoint &endpoint, socket_address local)
{
    // The port that the system picks for the stream may be taken for datagrams.
    for (int attempts = local.port == 0 ? attempts_at_any_port : 1; attempts > 0; --attempts)
        if (open_listening_sockets(endpoint, local))
            return protocol_no_error;
    return protocol_open_failed;
}

int32_t wait_for_tcp_connection(const tcp_endpoint &endpoint, const waiting_procedure &gives_up)
{
    const uint32_t start = machine_tick_count();
    for (;;) {
        pump_window_messages();
        if (endpoint.has_failed)
            return protocol_not_connected;
        if (!endpoint.is_connecting && endpoint.missing_port_bytes == 0)
            return protocol_no_error;
        if (machine_tick_count() - start >= connection_timeout || (gives_up && gives_up()))
            return protocol_not_connected;
        platform::sleep_milliseconds(1);
    }
}

int32_t connect_to_peer(tcp_endpoint &endpoint, tcp_config &config, const waiting_procedure &gives_up)
{
    const std::optional<socket_address> peer =
        *config.address_text ? get_host_by_name(config.address_text, config.place.port, gives_up) : config.place;
    if (!peer || peer->address == platform::any_address) // which would reach this machine
        return protocol_address_not_found;
    endpoint.peer = config.place = *peer;

    if (!open_datagrams_to_peer(endpoint))
        return protocol_open_failed;
    if (!(endpoint.mode & mode_has_stream))
        return protocol_no_error;
    endpoint.stream = platform::open_stream_socket(platform::get_local_address(endpoint.datagrams).port);
    if (!platform::watch_socket(endpoint.stream, socket_state::writable, handle_connect_event, &endpoint) ||
        !platform::connect_socket(endpoint.stream, endpoint.peer))
        return protocol_open_failed;
    endpoint.is_connecting = true;
    return wait_for_tcp_connection(endpoint, gives_up);
}

std::unique_ptr<tcp_endpoint> new_tcp_endpoint(uint32_t mode, const lan_advertisement &advertisement)
{
    auto endpoint = std::make_unique<tcp_endpoint>();
    endpoint->mode = mode;
    endpoint->advertisement = advertisement;
    return endpoint;
}

int32_t tcp_open_endpoint(
    module_config &any_config, bool is_active, const waiting_procedure &gives_up, module_endpoint *&opened)
{
    auto &config = static_cast<tcp_config &>(any_config);
    std::unique_ptr<tcp_endpoint> endpoint = new_tcp_endpoint(config.mode, {config.game_id});
    copy_text(endpoint->advertisement.game_name, config.game_name);
    if (const int32_t error =
            is_active ? connect_to_peer(*endpoint, config, gives_up) : start_listening(*endpoint, config.place)) {
        platform::close_stream_socket(endpoint->stream, false);
        return error;
    }
    endpoint->advertisement.place = platform::get_local_address(endpoint->stream ? endpoint->stream : endpoint->datagrams);
    opened = endpoint.release();
    return protocol_no_error;
}

int32_t tcp_accept_connection(module_endpoint &any_listener, module_endpoint *&accepted)
{
    const tcp_endpoint &listener = as_tcp(any_listener);
    std::unique_ptr<tcp_endpoint> endpoint = new_tcp_endpoint(listener.mode, listener.advertisement);
    endpoint->stream = platform::accept_connection(listener.stream);
    endpoint->peer = platform::get_peer_address(endpoint->stream);
    if (!endpoint->stream || !open_datagrams_to_peer(*endpoint) || !start_stream(*endpoint)) {
        platform::close_stream_socket(endpoint->stream, false);
        return protocol_socket_failed;
    }
    accepted = endpoint.release();
    return protocol_no_error;
}

int32_t tcp_reject_connection(module_endpoint &listener)
{
    socket_handle stream = platform::accept_connection(as_tcp(listener).stream);
    platform::close_stream_socket(stream, false);
    return protocol_no_error;
}

int32_t tcp_close_endpoint(module_endpoint &endpoint, bool orderly)
{
    const protocol_endpoint owner = endpoint.owner;
    platform::close_stream_socket(as_tcp(endpoint).stream, orderly);
    delete &as_tcp(endpoint);
    report_endpoint_event(owner, event_closed);
    return protocol_no_error;
}

// ---- Sending and receiving

int32_t tcp_send(const tcp_endpoint &endpoint, const socket_handle &socket, const void *data, uint32_t length, uint32_t flags)
{
    uint32_t sent = 0;
    for (uint32_t waited = 0;; ++waited) {
        const platform::transfer result =
            platform::send_bytes(socket, static_cast<const uint8_t *>(data) + sent, length - sent);
        switch (result.status) {
        case transfer_status::done:
        case transfer_status::nothing_now: break;
        case transfer_status::ended: return protocol_connection_aborted;
        case transfer_status::too_large: return protocol_no_buffer_space;
        case transfer_status::failed: return protocol_socket_failed;
        }
        sent += uint32_t(result.size);
        if (sent == length || !(flags & send_everything) || waited >= endpoint.timeout)
            return int32_t(sent);
        platform::sleep_milliseconds(1);
    }
}

int32_t tcp_receive(const platform::transfer &result, uint32_t &length)
{
    length = std::min(length, uint32_t(result.size));
    if (result.status == transfer_status::done)
        return protocol_no_error;
    return result.error != 0 ? result.error : protocol_no_data;
}

int32_t tcp_send_datagram(module_endpoint &endpoint, const void *data, uint32_t length, uint32_t flags)
{
    return tcp_send(as_tcp(endpoint), as_tcp(endpoint).datagrams, data, length, flags);
}

int32_t tcp_send_stream(module_endpoint &endpoint, const void *data, uint32_t length, uint32_t flags)
{
    return tcp_send(as_tcp(endpoint), as_tcp(endpoint).stream, data, length, flags);
}

int32_t tcp_receive_datagram(module_endpoint &endpoint, void *buffer, uint32_t &length)
{
    return tcp_receive(platform::receive_datagram(as_tcp(endpoint).datagrams, buffer, length), length);
}

int32_t tcp_receive_stream(module_endpoint &any_endpoint, void *buffer, uint32_t &length)
{
    const tcp_endpoint &endpoint = as_tcp(any_endpoint);
    if (endpoint.missing_port_bytes > 0)
        return tcp_receive({transfer_status::nothing_now}, length);
    return tcp_receive(platform::receive_bytes(endpoint.stream, buffer, length), length);
}

// ---- The rest of the table

int32_t tcp_get_module_info(module_description &description)
{
    if (description.size < sizeof(description))
        return protocol_record_too_small;
    description = {.module_type = tcp_module_type,
        .name = "TCP/IP",
        .description = "Local networks and the Internet",
        .maximum_packet_size = 1500,
        .maximum_endpoints = UINT32_MAX,
        .flags = 7};
    return protocol_no_error;
}

int32_t tcp_set_advertised_name(module_endpoint &listener, const char *game_name)
{
    copy_text(as_tcp(listener).advertisement.game_name, game_name);
    return protocol_no_error;
}

int32_t tcp_set_endpoint_timeout(module_endpoint &endpoint, uint32_t milliseconds)
{
    as_tcp(endpoint).timeout = milliseconds;
    return protocol_no_error;
}

int32_t tcp_function_pass_through(module_endpoint *endpoint, tag selector, uint32_t value)
{
    if (!endpoint || (selector != debug_level_selector && selector != longest_silence_selector))
        return protocol_unknown_selector;
    if (selector == longest_silence_selector)
        platform::limit_silence(as_tcp(*endpoint).stream, value);
    return protocol_no_error;
}

int32_t tcp_get_endpoint_addresses(module_endpoint &endpoint, endpoint_addresses &addresses)
{
    addresses = {as_tcp(endpoint).advertisement.place, as_tcp(endpoint).peer};
    return protocol_no_error;
}

// The manager sees an endpoint only once it is open, and all its work is done in the pump.
int32_t tcp_get_endpoint_open(module_endpoint &) { return true; }
int32_t tcp_idle_endpoint(module_endpoint &) { return protocol_no_error; }

// The system's sockets are always there.
int32_t tcp_start_module() { return protocol_no_error; }
int32_t tcp_stop_module() { return protocol_no_error; }

constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::optional<uint32_t> parse_dotted_address(std::string_view text)
{
    uint8_t parts[4] = {};
    size_t count = 0;
    for (const char c : text) {
        const int32_t part = is_digit(c) ? parts[count] * 10 + (c - '0') : 0;
        if (part > UINT8_MAX || (c == '.' && ++count == std::size(parts)))
            return std::nullopt;
        if (is_digit(c))
            parts[count] = static_cast<uint8_t>(part);
    }
    return read_big_endian_32(parts);
}

} // namespace

std::optional<socket_address> get_host_by_name(const char *text, uint16_t default_port, const waiting_procedure &gives_up)
{
    const std::string host(text, std::strcspn(text, ":"));
    uint16_t port = default_port;
    if (const char *digit = text + host.size(); *digit == ':' && is_digit(*++digit))
        for (port = 0; is_digit(*digit); ++digit)
            port = uint16_t(port * 10 + (*digit - '0'));
    if (host.empty())
        return std::nullopt;
    const auto is_given_up = [&] {
        pump_window_messages();
        return gives_up && gives_up();
    };
    const std::optional<uint32_t> address = host.find_first_not_of("0123456789.") == host.npos
        ? parse_dotted_address(host)
        : platform::look_up_host(host.c_str(), is_given_up);
    if (!address)
        return std::nullopt;
    return socket_address{*address, port};
}

const network_module tcp_module = {
    .get_module_info = tcp_get_module_info,
    .open_endpoint = tcp_open_endpoint,
    .close_endpoint = tcp_close_endpoint,
    .accept_connection = tcp_accept_connection,
    .reject_connection = tcp_reject_connection,
    .get_endpoint_open = tcp_get_endpoint_open,
    .set_advertised_name = tcp_set_advertised_name,
    .set_endpoint_timeout = tcp_set_endpoint_timeout,
    .create_config = tcp_create_config,
    .get_config_string_length = tcp_get_config_string_length,
    .get_config_string = tcp_get_config_string,
    .dispose_config = tcp_dispose_config,
    .idle_endpoint = tcp_idle_endpoint,
    .pass_through = tcp_function_pass_through,
    .start_module = tcp_start_module,
    .stop_module = tcp_stop_module,
    .send_datagram = tcp_send_datagram,
    .receive_datagram = tcp_receive_datagram,
    .send_stream = tcp_send_stream,
    .receive_stream = tcp_receive_stream,
    // It has no items in any dialog.
    .set_up_dialog = [](module_config &, void *) { return 0; },
    .handle_dialog_item = [](module_config &, void *, int16_t, int32_t) { return 0; },
    .handle_dialog_event = [](module_config &, void *, const void *) { return 0; },
    .save_dialog = [](module_config &, void *, int32_t) { return 0; },
    .tear_down_dialog = [](module_config &, void *, int32_t) { return 1; },
    .bind_enumeration_item = tcp_bind_enumeration_item,
    .start_enumeration = tcp_start_enumeration,
    .idle_enumeration = tcp_idle_enumeration,
    .end_enumeration = tcp_end_enumeration,
    .stop_advertising = tcp_stop_advertising,
    .start_advertising = tcp_start_advertising,
    .get_endpoint_addresses = tcp_get_endpoint_addresses,
};

} // namespace vask
