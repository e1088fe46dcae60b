#include "networking/transport/library_packets.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "networking/transport/transport_state.h"

#include <algorithm>
#include <cstring>

namespace vask {

namespace {

using bytes = std::span<const uint8_t>;

constexpr uint16_t new_player_is_you = 0x1;
constexpr size_t longest_join_text = 63;

// Takes a packet's body apart. Its numbers are known to be there.
struct packet_reader {
    bytes rest;

    uint16_t take_number()
    {
        uint16_t number;
        std::memcpy(&number, rest.data(), sizeof(number));
        rest = rest.subspan(sizeof(number));
        return number;
    }

    const char *take_text() // null when it does not end inside the packet
    {
        const auto end = std::ranges::find(rest, 0);
        if (end == rest.end())
            return nullptr;
        return reinterpret_cast<const char *>(std::exchange(rest, bytes(end + 1, rest.end())).data());
    }
};

// ---- The server's side

void send_from_server(network_transport &transport, packet_buffer packet) { route_transport_packet(transport, packet, true); }

void send_game_data(network_transport &transport, uint16_t receiver)
{
    send_from_server(
        transport, packet_buffer(library_server_game_data, uint8_t(receiver)).add_bytes(transport.server->game_data));
}

void describe_player(network_transport &transport, uint16_t receiver, uint16_t player_id)
{
    if (const transport_slot *const slot = find_transport_slot(transport, player_id))
        send_from_server(transport,
            make_new_player_packet(receiver, player_id, slot->player.name, {slot->player_data, transport.player_data_size}));
}

bool find_reason_to_refuse(
    network_transport &transport, std::string_view password, bytes data, char (&reason)[refusal_text_size])
{
    if (const char *const wanted = transport.server->password; *wanted && password != wanted) {
        copy_text(reason,
            get_transport_status_string(
                transport, password.empty() ? transport_text_password_needed : transport_text_wrong_password));
        return true;
    }
    const auto &check = transport.procedures.check_player_data;
    return check && !check(data.data(), uint16_t(data.size()), reason);
}

void introduce_player(network_transport &transport, uint16_t newcomer)
{
    if (!transport.server->game_data.empty())
        send_game_data(transport, newcomer);
    for (const uint16_t other : get_accepted_players(transport)) {
        describe_player(transport, newcomer, other);
        describe_player(transport, other, newcomer);
    }
}

void handle_join_request_packet(network_transport &transport, uint16_t sender, packet_reader body)
{
    transport_slot &slot = *find_transport_slot(transport, sender);
    if (slot.is_accepted)
        return;
    const char *const name = body.take_text();
    const char *const password = body.take_text();
    if (!name || !password || (slot.connection && !transport.is_accepting))
        return give_up_transport_player(transport, sender);

    if (char reason[refusal_text_size] = ""; find_reason_to_refuse(transport, password, body.rest, reason)) {
        reason[refusal_text_size - 1] = '\0';
        return send_from_server(transport, packet_buffer(library_join_refused, uint8_t(sender)).add_text(reason));
    }
    if (body.rest.size() != transport.player_data_size)
        return give_up_transport_player(transport, sender);
    copy_text(slot.player.name, name);
    std::ranges::copy(body.rest, slot.player_data);
    slot.is_accepted = true;
    introduce_player(transport, sender);
}

void handle_player_data_changed_packet(network_transport &transport, uint16_t sender, packet_reader body)
{
    const uint16_t player_id = body.take_number();
    transport_slot *const slot = find_transport_slot(transport, player_id);
    if (!slot || !slot->is_accepted || body.rest.size() != transport.player_data_size)
        return;
    alignas(8) uint8_t data[maximum_player_data_size] = {};
    std::ranges::copy(body.rest, data);
    const auto &may_change = transport.procedures.may_change_player_data;
    if (may_change ? !may_change(sender, player_id, slot->player_data, data) : sender != player_id && sender != host_player_id)
        return;
    std::ranges::copy(data, slot->player_data);
    for (const uint16_t receiver : get_accepted_players(transport))
        describe_player(transport, receiver, player_id);
}

void handle_game_data_packet(network_transport &transport, uint16_t, packet_reader body)
{
    if (body.rest.size() > maximum_game_data_size)
        return;
    transport.server->game_data.assign(body.rest.begin(), body.rest.end());
    for (const uint16_t receiver : get_accepted_players(transport))
        send_game_data(transport, receiver);
}

// ---- A client's side

void post_status(network_transport &transport, packet_buffer status) { post_transport_status(transport, status); }

void handle_new_player_packet(network_transport &transport, uint16_t, packet_reader body)
{
    const uint16_t player_id = body.take_number();
    const bool is_you = body.take_number() & new_player_is_you;
    const char *const name = body.take_text();
    const bool is_listed = std::ranges::count(transport.players, player_id, &transport_player::id) > 0;
    if (transport.joining == join_state::refused || !name || body.rest.size() != transport.player_data_size ||
        player_id > last_player_id || (!is_listed && transport.players.size() == maximum_transport_players))
        return;
    if (is_you && transport.joining == join_state::waiting) {
        transport.local_player_id = player_id;
        transport.joining = join_state::idle;
    }
    if (is_listed)
        return post_status(transport,
            packet_buffer(status_player_data_changed, 0)
                .add_number(player_id)
                .add_number(transport.player_data_size)
                .add_bytes(body.rest));

    transport_player &player = transport.players.emplace_back(transport_player{"", player_id});
    copy_text(player.name, name);
    const bytes whole_name(reinterpret_cast<const uint8_t *>(player.name), sizeof(player.name));
    post_status(
        transport, packet_buffer(status_player_joined, 0).add_bytes(whole_name).add_number(player_id).add_bytes(body.rest));
}

void handle_join_refused_packet(network_transport &transport, uint16_t, packet_reader body)
{
    const char *const reason = body.take_text();
    if (transport.joining != join_state::waiting || !reason)
        return;
    transport.refusal = std::string_view(reason).substr(0, refusal_text_size - 1);
    transport.joining = join_state::refused;
}

void end_game_here(network_transport &transport)
{
    transport.players.clear();
    if (std::exchange(transport.loss, connection_loss::reported) != connection_loss::reported)
        post_status(transport, packet_buffer(status_disconnected, 0));
}

// Also while joining: a player may be dropped in the middle of the introductions.
void handle_player_removed_packet(network_transport &transport, uint16_t, packet_reader body)
{
    const uint16_t player_id = body.take_number();
    if (transport.joining == join_state::idle && player_id == transport.local_player_id) {
        end_game_here(transport);
    } else if (std::erase_if(transport.players, [&](const transport_player &player) { return player.id == player_id; })) {
        post_status(transport, packet_buffer(status_player_left, 0).add_number(player_id));
    }
}

void handle_server_game_data_packet(network_transport &transport, uint16_t, packet_reader body)
{
    if (body.rest.size() <= maximum_game_data_size)
        post_status(transport, packet_buffer(status_game_data, 0).add_number(uint16_t(body.rest.size())).add_bytes(body.rest));
}

void handle_game_closed_packet(network_transport &transport, uint16_t, packet_reader) { end_game_here(transport); }

// ---- Both

struct library_packet_kind {
    bool is_for_server;
    int32_t leading_numbers; // of 16 bits; all behind them is text or the game's own
    void (*handle)(network_transport &transport, uint16_t sender, packet_reader body);
};

constexpr library_packet_kind library_packet_kinds[] = {
    {true, 0, handle_join_request_packet},
    {true, 1, handle_player_data_changed_packet},
    {true, 0, handle_game_data_packet},
    {false, 2, handle_new_player_packet},
    {false, 0, handle_join_refused_packet},
    {false, 1, handle_player_removed_packet},
    {false, 0, handle_server_game_data_packet},
    {false, 0, handle_game_closed_packet},
};

const library_packet_kind *find_kind(const packet_buffer &packet)
{
    const size_t index = packet.header.type ^ library_packet_bit;
    return index < std::size(library_packet_kinds) ? &library_packet_kinds[index] : nullptr;
}

bytes get_body(const packet_buffer &packet) { return {packet.body, packet.header.length - sizeof(packet.header)}; }

void handle_library_packet(network_transport &transport, const packet_buffer &packet, bool as_server)
{
    if (const library_packet_kind *const kind = find_kind(packet); kind && kind->is_for_server == as_server)
        kind->handle(transport, packet.header.sender, {get_body(packet)});
}

void byte_swap_header(network_packet_header &header)
{
    header = {
        swap_bytes(header.type), swap_bytes(header.length), header.destination, header.sender, swap_bytes(header.reserved)};
}

bool byte_swap_body(network_transport &transport, packet_buffer &packet, bool to_wire)
{
    if (!(packet.header.type & library_packet_bit))
        return !transport.procedures.byte_swap || transport.procedures.byte_swap(&packet.header, to_wire);
    const library_packet_kind *const kind = find_kind(packet);
    if (!kind || std::ssize(get_body(packet)) < 2 * kind->leading_numbers)
        return false;
    byte_swap_memory("library packet", packet.body, kind->leading_numbers, _2byte);
    return true;
}

void send_to_server(network_transport &transport, packet_buffer packet) { route_transport_packet(transport, packet, false); }

} // namespace

packet_buffer &packet_buffer::add_bytes(std::span<const uint8_t> added)
{
    const size_t count = std::min(added.size(), sizeof(*this) - header.length);
    std::copy_n(added.begin(), count, body + (header.length - sizeof(header)));
    header.length = uint16_t(header.length + count);
    return *this;
}

packet_buffer &packet_buffer::add_number(uint16_t number)
{
    return add_bytes({reinterpret_cast<const uint8_t *>(&number), sizeof(number)});
}

packet_buffer &packet_buffer::add_text(std::string_view text)
{
    constexpr uint8_t end[] = {0};
    return add_bytes({reinterpret_cast<const uint8_t *>(text.data()), text.size()}).add_bytes(end);
}

bool byte_swap_transport_packet(network_transport &transport, packet_buffer &packet, bool to_wire)
{
    if (!to_wire)
        byte_swap_header(packet.header);
    const bool is_fit = byte_swap_body(transport, packet, to_wire);
    if (to_wire)
        byte_swap_header(packet.header);
    return is_fit;
}

void handle_server_library_packet(network_transport &transport, const packet_buffer &packet)
{
    handle_library_packet(transport, packet, true);
}

void handle_client_library_packet(network_transport &transport, const packet_buffer &packet)
{
    if (packet.header.sender == server_address)
        handle_library_packet(transport, packet, false);
}

void send_join_request(network_transport &transport, const char *name, const char *password, std::span<const uint8_t> data)
{
    send_to_server(transport,
        packet_buffer(library_join_request, server_address)
            .add_text(std::string_view(name).substr(0, longest_join_text))
            .add_text(std::string_view(password).substr(0, longest_join_text))
            .add_bytes(data));
}

void send_player_data_packet(network_transport &transport, uint16_t player_id, std::span<const uint8_t> data)
{
    send_to_server(transport, packet_buffer(library_player_data_changed, server_address).add_number(player_id).add_bytes(data));
}

void send_game_data_packet(network_transport &transport, std::span<const uint8_t> data)
{
    send_to_server(transport, packet_buffer(library_game_data, server_address).add_bytes(data));
}

packet_buffer make_new_player_packet(uint16_t receiver, uint16_t player_id, const char *name, std::span<const uint8_t> data)
{
    packet_buffer packet(library_new_player, uint8_t(receiver));
    packet.header.sender = server_address;
    return packet.add_number(player_id)
        .add_number(receiver == player_id ? new_player_is_you : 0)
        .add_text(name)
        .add_bytes(data);
}

packet_buffer make_player_removed_packet(uint16_t receiver, uint16_t player_id)
{
    packet_buffer packet(library_player_removed, uint8_t(receiver));
    packet.header.sender = server_address;
    return packet.add_number(player_id);
}

} // namespace vask
