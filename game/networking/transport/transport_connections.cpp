#include "networking/transport/transport_connections.h"

#include "cseries/text.h"
#include "networking/modules/config_strings.h"
#include "networking/transport/service_link.h"
#include "networking/transport/transport_state.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int datagrams_per_event = 32;
constexpr uint32_t longest_silence = 20000; // ms

transport_slot *find_endpoint_slot(transport_server &server, protocol_endpoint endpoint)
{
    const auto slot = std::ranges::find(server.slots, endpoint, &transport_slot::connection);
    return slot == std::end(server.slots) ? nullptr : slot;
}

bool has_room_for_connection(const network_transport &transport)
{
    const auto is_connected = [](const transport_slot &slot) { return bool(slot.connection); };
    return std::ranges::count_if(transport.server->slots, is_connected) < transport.connection_limit;
}

// Who plays can't wait for minutes for a machine whose line is cut.
void limit_silence(protocol_endpoint endpoint)
{
    ProtocolEndpointPassThrough(endpoint, longest_silence_selector, longest_silence);
}

// No transport sends any, but one that stayed would hide the probes behind it.
void discard_datagrams(protocol_endpoint endpoint)
{
    uint8_t byte;
    for (int i = 0; i < datagrams_per_event; ++i)
        if (uint32_t length = 1; ProtocolReceiveDatagram(endpoint, &byte, length) != protocol_no_error)
            return;
}

// As much as there is room for. False: the connection has failed.
bool receive_into_queue(protocol_endpoint endpoint, network_queue &queue)
{
    uint8_t buffer[maximum_packet_size];
    for (int32_t room; (room = std::min(get_network_queue_space(queue), maximum_packet_size)) > 0;) {
        uint32_t length = uint32_t(room);
        if (const int32_t error = ProtocolReceive(endpoint, buffer, length))
            return error == protocol_no_data;
        enqueue_network_queue_data(buffer, int32_t(length), queue);
        if (int32_t(length) < room)
            break;
    }
    return true;
}

// A player who sends more than the server gets through is dropped.
void receive_from_player(transport_slot &slot, int32_t waiting)
{
    if (waiting > get_network_queue_space(slot.incoming))
        close_transport_endpoint(slot.connection, false);
    else if (!receive_into_queue(slot.connection, slot.incoming))
        take_last_bytes(slot);
}

void transport_endpoint_closed(network_transport &transport, protocol_endpoint endpoint)
{
    if (endpoint == transport.connection) {
        transport.connection = {};
        note_connection_loss(transport);
    } else if (const transport_slot *const slot = find_endpoint_slot(*transport.server, endpoint)) {
        remove_transport_server_player(transport, slot->player.id);
    }
}

void connection_endpoint_callback(
    protocol_endpoint endpoint, void *context, protocol_event event, int32_t value, protocol_endpoint)
{
    network_transport &transport = *static_cast<network_transport *>(context);
    switch (event) {
    case event_stream_data:
        if (endpoint == transport.connection)
            receive_from_host(transport);
        else
            receive_from_player(*find_endpoint_slot(*transport.server, endpoint), value);
        break;
    case event_datagram_data: discard_datagrams(endpoint); break;
    case event_connection_lost:
        if (endpoint == transport.connection)
            close_transport_endpoint(endpoint, false);
        else
            take_last_bytes(*find_endpoint_slot(*transport.server, endpoint));
        break;
    case event_closed: transport_endpoint_closed(transport, endpoint); break;
    default: break;
    }
}

void listening_endpoint_callback(
    protocol_endpoint listener, void *context, protocol_event event, int32_t, protocol_endpoint other)
{
    network_transport &transport = *static_cast<network_transport *>(context);
    switch (event) {
    case event_connection_waiting:
        if (transport.is_accepting && has_room_for_connection(transport))
            ProtocolAcceptConnection(listener, connection_endpoint_callback, &transport);
        else
            ProtocolRejectConnection(listener);
        break;
    case event_accepted_connection:
        limit_silence(other);
        if (!add_transport_server_player(transport, other))
            close_transport_endpoint(other, false);
        break;
    case event_datagram_data: discard_datagrams(listener); break;
    case event_connection_lost: close_transport_endpoint(listener, false); break;
    case event_closed: transport.server->listener = {}; break;
    default: break;
    }
}

} // namespace

int32_t open_transport_endpoint(
    network_transport &transport, protocol_config *config, bool listens, const waiting_procedure &gives_up)
{
    if (!listens) {
        const int32_t error =
            ProtocolOpenEndpoint(config, connection_endpoint_callback, &transport, transport.connection, true, gives_up);
        limit_silence(transport.connection);
        return error;
    }
    const int32_t error =
        ProtocolOpenEndpoint(config, listening_endpoint_callback, &transport, transport.server->listener, false);
    transport.is_accepting = error == protocol_no_error;
    return error;
}

void close_transport_endpoint(protocol_endpoint endpoint, bool orderly) { ProtocolCloseEndpoint(endpoint, orderly); }

bool flush_queue_to_endpoint(network_queue &queue, protocol_endpoint endpoint)
{
    while (!network_queue_is_empty(queue)) {
        const std::span<const uint8_t> run = get_network_queue_run(queue);
        const int32_t sent = ProtocolSend(endpoint, run.data(), uint32_t(run.size()), send_without_waiting);
        if (sent <= 0)
            return sent == 0;
        drop_network_queue_data(queue, sent);
    }
    return true;
}

// What finds no room waits in the connection: a machine that has stalled, or is loading a map, catches up.
void receive_from_host(network_transport &transport)
{
    if (!receive_into_queue(transport.connection, transport.client_incoming))
        close_transport_endpoint(transport.connection, false);
}

void take_last_bytes(transport_slot &slot)
{
    receive_into_queue(slot.connection, slot.incoming);
    slot.has_hung_up = true;
    if (network_queue_is_empty(slot.incoming))
        close_transport_endpoint(slot.connection, false);
}

void idle_transport_endpoints(network_transport &transport)
{
    if (!transport.server) {
        ProtocolIdleEndpoint(transport.connection);
        return;
    }
    ProtocolIdleEndpoint(transport.server->listener);
    for (const transport_slot &slot : transport.server->slots)
        if (slot.connection)
            ProtocolIdleEndpoint(slot.connection);
}

void set_transport_max_players(network_transport &transport, int16_t players)
{
    transport.connection_limit = int16_t(std::min<int>(players - 1, maximum_connections));
}

void set_transport_accepting(network_transport &transport, bool is_accepting)
{
    transport.is_accepting = is_accepting;
    if (transport.kind == transport_over_service)
        set_ten_accepting(is_accepting);
}

bool get_transport_accepting(const network_transport &transport) { return transport.is_accepting; }

uint16_t get_transport_listening_port(const network_transport &transport)
{
    return transport.server ? get_endpoint_addresses(transport.server->listener).local.port : uint16_t{0};
}

protocol_config *new_host_config(tag module_type, const char *game_name, uint32_t address, uint16_t port)
{
    char text[256];
    bounded_sprintf(text, "type=%u\tversion=256\tgameID=%u\tgameName=\tmode=2\tIPaddr=%u.%u.%u.%u\tIPport=%u\t", module_type,
        network_game_id, address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF, port);
    char name[32];
    copy_text(name, game_name);
    put_config_value(text, sizeof(text), "gameName", config_string, name); // a stranger's text, which may hold tabs

    protocol_config *config;
    ProtocolCreateConfig(module_type, network_game_id, "", text, config);
    return config;
}

bool get_protocol_module_name(int16_t index, char (&name)[32], tag &module_type)
{
    protocol_module_info info;
    if (ProtocolGetModuleInfo(index, &info) != protocol_no_error)
        return false;
    copy_text(name, info.name);
    module_type = info.module_type;
    return true;
}

bool get_default_protocol_index(uint16_t &index)
{
    index = 0;
    return true;
}

} // namespace vask
