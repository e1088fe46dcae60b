#include "networking/transport/transport.h"

#include "cseries/byte_swapping.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "input/application.h"
#include "networking/transport/service_link.h"
#include "networking/transport/transport_members.h"
#include "networking/transport/transport_state.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

bool is_library_packet(uint16_t type) { return type & library_packet_bit; }
uint16_t get_wire_type(const packet_buffer &packet) { return read_big_endian_16(&packet.header.type); }

packet_reading take_wire_packet(network_queue &queue, packet_buffer &packet)
{
    return read_network_queue_packet(queue, &packet, sizeof(packet), true);
}

bool enqueue_wire_packet(const packet_buffer &packet, network_queue &queue)
{
    return enqueue_network_queue_data(&packet, read_big_endian_16(&packet.header.length), queue);
}

void deliver_to_game(network_transport &transport, packet_buffer &packet)
{
    if (transport.procedures.receive)
        transport.procedures.receive(&packet.header);
}

// ---- Sending

bool queue_or_give_up(network_transport &transport, const packet_buffer &packet, network_queue &queue, uint16_t player_id)
{
    if (enqueue_wire_packet(packet, queue))
        return true;
    give_up_transport_player(transport, player_id);
    return false;
}

// A full queue is the player's fault only when its connection takes nothing either.
bool queue_for_player(network_transport &transport, const packet_buffer &packet, transport_slot &slot)
{
    if (enqueue_wire_packet(packet, slot.outgoing))
        return true;
    if (slot.connection)
        flush_queue_to_endpoint(slot.outgoing, slot.connection);
    return queue_or_give_up(transport, packet, slot.outgoing, slot.player.id);
}

bool forward_to_player(network_transport &transport, const packet_buffer &packet, uint16_t player_id)
{
    transport_slot *const slot = find_transport_slot(transport, player_id);
    return !slot || !slot->is_accepted || queue_for_player(transport, packet, *slot);
}

bool route_on_host(network_transport &transport, const packet_buffer &packet)
{
    const uint8_t destination = packet.header.destination;
    if (destination == server_address || destination == everyone_address) {
        transport_slot *const own = find_transport_slot(transport, host_player_id);
        return own && queue_or_give_up(transport, packet, own->incoming, host_player_id);
    }
    if (packet.header.sender != server_address)
        return forward_to_player(transport, packet, destination);
    transport_slot *const slot = find_transport_slot(transport, destination);
    return !slot || queue_for_player(transport, packet, *slot);
}

void flush_player_queue(network_transport &transport, transport_slot &slot)
{
    if (!slot.connection)
        move_network_queue_data(slot.outgoing, transport.client_incoming);
    else if (!flush_queue_to_endpoint(slot.outgoing, slot.connection))
        take_last_bytes(slot);
}

void flush_transport_queues(network_transport &transport)
{
    if (transport.connection && !flush_queue_to_endpoint(transport.client_outgoing, transport.connection)) {
        receive_from_host(transport); // its last words
        give_up_transport_player(transport, transport.local_player_id);
    }
    if (transport.server)
        for (const uint16_t player_id : player_id_list(transport.server->players))
            if (transport_slot *const slot = find_transport_slot(transport, player_id))
                flush_player_queue(transport, *slot);
}

// ---- Receiving as a client

void process_status_queue(network_transport &transport)
{
    packet_buffer status;
    while (read_network_queue_packet(transport.client_status, &status, sizeof(status), false) == packet_reading::taken)
        deliver_to_game(transport, status);
}

void report_connection_loss(network_transport &transport)
{
    packet_buffer status(status_disconnected, 0);
    if (transport.loss != connection_loss::unreported ||
        get_network_queue_space(transport.client_status) < status.header.length)
        return;
    transport.loss = connection_loss::reported;
    transport.players.clear();
    post_transport_status(transport, status);
}

// A library packet ends this: the status that it has posted must reach the game before the packets behind it.
void process_client_queue(network_transport &transport)
{
    packet_buffer packet;
    packet_reading reading;
    transport.delivery_has_ended = false;
    while ((reading = take_wire_packet(transport.client_incoming, packet)) == packet_reading::taken) {
        if (!byte_swap_transport_packet(transport, packet, false))
            continue;
        if (is_library_packet(packet.header.type))
            return handle_client_library_packet(transport, packet);
        deliver_to_game(transport, packet);
        if (transport.delivery_has_ended)
            return;
    }
    if (reading == packet_reading::broken) {
        give_up_transport_player(transport, transport.local_player_id);
        reset_network_queue(transport.client_incoming);
    }
    report_connection_loss(transport);
}

// ---- Receiving as the server

// Whatever a player sends may end in the host's own two queues. While they fill up the senders wait, so that a flood
// overflows its sender's queue and nobody else's. Some room is kept for each player's first packet of a pass.
bool host_has_room(network_transport &transport, bool is_first_packet)
{
    const transport_slot *const own = find_transport_slot(transport, host_player_id);
    const int32_t backlog = own ? get_network_queue_size(own->incoming) + get_network_queue_size(own->outgoing) : 0;
    return backlog < transport.queue_size / (is_first_packet ? 2 : 4);
}

// What a player sends may go out on every line, and as several packets. So the server handles no more of it in a second
// than anybody can play: the rest of a flood waits in its sender's queue until that overflows.
constexpr uint32_t share_period = 1000; // ms
constexpr int32_t bytes_per_share = 8192, smallest_charge = 128;

bool has_used_his_share(transport_slot &slot)
{
    if (machine_tick_count() - slot.share_start >= share_period) {
        slot.share_start = machine_tick_count();
        slot.share_used = 0;
    }
    return !slot.has_hung_up && slot.share_used >= bytes_per_share;
}

// Two bytes tell: a peer that waits for datagram ports which we don't exchange sends no more than that.
bool speaks_out_of_turn(const transport_slot &slot)
{
    uint8_t type[2];
    return !slot.is_accepted && peek_network_queue_data(slot.incoming, type, sizeof(type)) &&
        read_big_endian_16(type) != library_join_request;
}

// No joiner waits longer, and the host can't see such a connection to put it out.
bool blocks_a_place(const transport_slot &slot)
{
    return slot.connection && !slot.is_accepted && machine_tick_count() - slot.connection_time > join_timeout;
}

// A client takes one such packet a pass. More from one player would pile up before everybody's packets.
bool becomes_news_for_all(const transport_slot &slot, const packet_buffer &packet)
{
    return slot.connection && slot.is_accepted && is_library_packet(get_wire_type(packet));
}

void handle_player_packet(network_transport &transport, packet_buffer &packet)
{
    const uint8_t destination = packet.header.destination;
    const bool is_for_library = is_library_packet(get_wire_type(packet));
    if (destination == server_address || destination == host_player_id) {
        if (!byte_swap_transport_packet(transport, packet, false))
            return;
        if (is_for_library)
            handle_server_library_packet(transport, packet);
        else
            deliver_to_game(transport, packet);
    } else if (is_for_library) {
        return;
    } else if (destination == everyone_address) {
        for (const uint16_t player_id : get_accepted_players(transport))
            forward_to_player(transport, packet, player_id);
    } else {
        forward_to_player(transport, packet, destination);
    }
}

void process_player_queue(network_transport &transport, uint16_t player_id)
{
    packet_buffer packet;
    for (bool is_first = true; transport_slot *const slot = find_transport_slot(transport, player_id); is_first = false) {
        if (blocks_a_place(*slot))
            return give_up_transport_player(transport, player_id);
        if ((network_queue_is_empty(slot->incoming) && !slot->has_hung_up) ||
            (slot->connection && (!host_has_room(transport, is_first) || has_used_his_share(*slot))))
            return;
        const packet_reading reading =
            slot->connection && speaks_out_of_turn(*slot) ? packet_reading::broken : take_wire_packet(slot->incoming, packet);
        if (reading != packet_reading::taken) {
            if (reading == packet_reading::broken || slot->has_hung_up)
                give_up_transport_player(transport, player_id);
            return;
        }
        packet.header.sender = uint8_t(player_id);
        slot->share_used += std::max<int32_t>(read_big_endian_16(&packet.header.length), smallest_charge);
        const bool ends_turn = becomes_news_for_all(*slot, packet);
        handle_player_packet(transport, packet);
        if (ends_turn)
            return;
    }
}

void process_transport_queues(network_transport &transport)
{
    if (transport.state != transport_state::created)
        process_status_queue(transport);
    process_client_queue(transport);
    if (transport.server)
        for (const uint16_t player_id : player_id_list(transport.server->players))
            process_player_queue(transport, player_id);
}

} // namespace

network_transport *new_network_transport(
    transport_kind kind, int32_t incoming_size, int32_t queue_size, uint16_t player_data_size, transport_procedures procedures)
{
    auto transport =
        std::make_unique<network_transport>(network_transport{kind, std::move(procedures), queue_size, player_data_size});
    transport->players.reserve(maximum_transport_players);
    if (player_data_size > maximum_player_data_size ||
        !init_network_queue("client incoming", transport->client_incoming, incoming_size) ||
        !init_network_queue("client outgoing", transport->client_outgoing, queue_size) ||
        !init_network_queue("client status", transport->client_status, queue_size))
        return nullptr;
    if (kind == transport_over_service && start_ten_transport(*transport) != 0)
        return nullptr;
    return transport.release();
}

void dispose_network_transport(network_transport *transport)
{
    if (!transport)
        return;
    transport->state = transport_state::closing;
    if (transport->kind == transport_over_service) {
        send_ten_packets(*transport);
        stop_ten_transport();
    } else {
        std::string ignored;
        close_transport_connections(*transport, ignored);
    }
    delete transport;
}

bool route_transport_packet(network_transport &transport, packet_buffer &packet, bool is_from_server)
{
    packet.header.sender = is_from_server ? server_address : uint8_t(transport.local_player_id);
    packet.header.reserved = 0;
    if (!byte_swap_transport_packet(transport, packet, true))
        return false;
    if (transport.server)
        return route_on_host(transport, packet);
    if (transport.kind == transport_over_service && get_network_queue_space(transport.client_outgoing) < maximum_packet_size)
        send_ten_packets(transport); // the service takes any amount
    return queue_or_give_up(transport, packet, transport.client_outgoing, transport.local_player_id);
}

bool send_transport_packet(network_transport &transport, const network_packet_header *packet)
{
    if (packet->length < sizeof(*packet) || packet->length > maximum_packet_size)
        return false;
    packet_buffer copy;
    std::memcpy(static_cast<void *>(&copy), packet, packet->length);
    return route_transport_packet(transport, copy, false);
}

void post_transport_status(network_transport &transport, packet_buffer &status)
{
    status.header.destination = uint8_t(transport.local_player_id);
    status.header.sender = server_address;
    if (!enqueue_network_queue_data(&status, status.header.length, transport.client_status))
        give_up_transport_player(transport, transport.local_player_id);
}

void idle_network_transport(network_transport &transport)
{
    if (transport.kind == transport_over_service) {
        send_ten_packets(transport);
        idle_ten_arena();
    } else {
        flush_transport_queues(transport);
        idle_transport_endpoints(transport);
    }
    process_transport_queues(transport);
    pump_window_messages();
}

void end_transport_delivery(network_transport &transport) { transport.delivery_has_ended = true; }

bool network_transport_is_active(const network_transport *transport)
{
    return transport && transport->state != transport_state::closing;
}

transport_kind get_network_transport_kind(const network_transport &transport) { return transport.kind; }
bool network_transport_is_hosting(const network_transport &transport) { return bool(transport.server); }
uint16_t get_transport_local_player_id(const network_transport &transport) { return transport.local_player_id; }
int16_t get_transport_player_count(const network_transport &transport) { return int16_t(transport.players.size()); }

uint16_t get_transport_player_id(const network_transport &transport, int16_t index)
{
    return index >= 0 && index < std::ssize(transport.players) ? transport.players[size_t(index)].id : no_player_id;
}

void get_transport_player_name(const network_transport &transport, uint16_t player_id, char (&name)[32])
{
    const auto player = std::ranges::find(transport.players, player_id, &transport_player::id);
    copy_text(name, player == transport.players.end() ? "<Unknown>" : player->name);
}

const char *get_transport_status_string(const network_transport &transport, transport_text index)
{
    return transport.procedures.status_text ? transport.procedures.status_text(index) : "";
}

bool report_transport_progress(network_transport &transport, int16_t operation, const char *text, int32_t value)
{
    return transport.procedures.progress && transport.procedures.progress(operation, text, value);
}

} // namespace vask
