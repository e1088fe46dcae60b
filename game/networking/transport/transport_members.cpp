#include "networking/transport/transport_members.h"

#include "cseries/errors.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "definitions/progress_dialog.h"
#include "networking/transport/transport_state.h"
#include "platform/clock.h"

#include <algorithm>

namespace vask {

namespace {

constexpr uint32_t progress_delay = 1000;
constexpr uint32_t leaving_timeout = 5000;
constexpr uint32_t closing_timeout = 10000;

bool fail_with(const network_transport &transport, transport_text text, std::string &error_text, int32_t error = 0)
{
    error_text = fill_text(get_transport_status_string(transport, text), {error});
    return false;
}

// For a module that closes its endpoints later than it is asked to.
bool run_passes_until(network_transport &transport, uint32_t timeout, const auto &is_done)
{
    for (const uint32_t start = machine_tick_count(); !is_done(); platform::sleep_milliseconds(1)) {
        if (machine_tick_count() - start >= timeout)
            return false;
        idle_network_transport(transport);
    }
    return true;
}

std::span<const uint8_t> as_bytes(const void *data, uint16_t size) { return {static_cast<const uint8_t *>(data), size}; }

// ---- The server's players

std::unique_ptr<transport_server> new_transport_server(int32_t queue_size)
{
    auto server = std::make_unique<transport_server>();
    server->game_data.reserve(maximum_game_data_size);
    for (int number = 0; transport_slot & slot : server->slots) {
        char name[256];
        if (!init_network_queue(bounded_sprintf(name, "s incoming %d", number), slot.incoming, queue_size) ||
            !init_network_queue(bounded_sprintf(name, "s outgoing %d", number++), slot.outgoing, queue_size))
            return nullptr;
    }
    return server;
}

// In turn, so that a packet still on its way to one who has left does not reach the next.
uint16_t take_next_player_id(network_transport &transport)
{
    uint16_t &id = transport.server->last_given_id;
    do
        id = id % last_player_id + 1;
    while (find_transport_slot(transport, id));
    return id;
}

transport_slot *find_slot(transport_server &server, uint16_t player_id)
{
    for (transport_slot &slot : server.slots)
        if (slot.player.id == player_id)
            return &slot;
    return nullptr;
}

void reset_player_queue(network_queue &queue, const char *direction, uint16_t player_id)
{
    if (network_queue_is_empty(queue))
        return;
    log_message(__FILE__, __LINE__, "resetting %s client queue for player #%d", direction, player_id);
    reset_network_queue(queue);
}

// ---- Joining

void reset_client(network_transport &transport)
{
    transport.local_player_id = transport.kind == transport_over_service ? no_player_id : host_player_id;
    transport.joining = join_state::idle;
    transport.loss = connection_loss::none;
    transport.players.clear();
    for (network_queue *const queue : {&transport.client_incoming, &transport.client_outgoing, &transport.client_status})
        reset_network_queue(*queue);
}

// A dialog uses one transport for all its attempts.
void end_earlier_game(network_transport &transport)
{
    std::string ignored;
    close_transport_connections(transport, ignored);
    transport.server.reset();
    transport.state = transport_state::created;
    reset_client(transport);
}

void abandon_join(network_transport &transport)
{
    leave_transport_game(transport);
    reset_client(transport);
}

// True: the player has cancelled.
bool show_join_progress(network_transport &transport, uint32_t start_time, bool &is_shown)
{
    const uint32_t elapsed = machine_tick_count() - start_time;
    if (is_shown) {
        report_transport_progress(
            transport, progress_set_bar, nullptr, int32_t(std::min(elapsed, join_timeout) * 256 / join_timeout));
        return report_transport_progress(transport, progress_poll, nullptr, 0);
    }
    is_shown = elapsed > progress_delay;
    return is_shown &&
        report_transport_progress(
            transport, progress_open_with_bar, get_transport_status_string(transport, transport_text_joining), 0);
}

} // namespace

transport_slot *find_transport_slot(network_transport &transport, uint16_t player_id)
{
    return transport.server && player_id != no_player_id ? find_slot(*transport.server, player_id) : nullptr;
}

player_id_list get_accepted_players(network_transport &transport)
{
    player_id_list accepted;
    for (const uint16_t player_id : transport.server->players)
        if (find_transport_slot(transport, player_id)->is_accepted)
            accepted.ids[accepted.count++] = player_id;
    return accepted;
}

bool add_transport_server_player(network_transport &transport, protocol_endpoint connection)
{
    transport_server &server = *transport.server;
    transport_slot *const slot = find_slot(server, no_player_id);
    if (!slot)
        return false;
    slot->player = {"", connection ? take_next_player_id(transport) : host_player_id};
    slot->connection = connection;
    slot->connection_time = machine_tick_count();
    slot->has_hung_up = false;
    slot->share_used = 0;
    server.players.ids[server.players.count++] = slot->player.id;
    return true;
}

void remove_transport_server_player(network_transport &transport, uint16_t player_id)
{
    transport_slot *const slot = find_transport_slot(transport, player_id);
    if (!slot)
        return;
    reset_player_queues(transport, player_id);
    slot->player.id = no_player_id;
    slot->connection = {};
    player_id_list &players = transport.server->players;
    players.count = int16_t(std::remove(players.ids, players.ids + players.count, player_id) - players.ids);

    const bool game_goes_on = transport.state != transport_state::closing; // else all go, and nobody has left the others
    if (std::exchange(slot->is_accepted, false) && game_goes_on)
        for (const uint16_t receiver : get_accepted_players(transport)) {
            packet_buffer notice = make_player_removed_packet(receiver, player_id);
            route_transport_packet(transport, notice, true);
        }
}

void reset_player_queues(network_transport &transport, uint16_t player_id)
{
    if (transport_slot *const slot = find_transport_slot(transport, player_id)) {
        reset_player_queue(slot->incoming, "incoming", player_id);
        reset_player_queue(slot->outgoing, "outgoing", player_id);
    }
}

bool host_game_through_transport(
    network_transport &transport, protocol_config *config, const char *password, std::string &error_text)
{
    end_earlier_game(transport);
    transport.server = new_transport_server(transport.queue_size);
    if (!transport.server)
        return fail_with(transport, transport_text_no_memory_for_queues, error_text);
    set_transport_game_password(transport, password);
    if (const int32_t error = open_transport_endpoint(transport, config, true)) {
        transport.server.reset();
        return fail_with(transport, transport_text_cannot_listen, error_text, error);
    }
    transport.state = transport_state::in_game;
    return true;
}

bool start_joining_game(network_transport &transport, protocol_config *config, const join_request &request,
    std::string &error_text, const std::function<bool()> &gives_up)
{
    int32_t error = protocol_no_error;
    if (request.is_host) {
        reset_client(transport);
        remove_transport_server_player(transport, host_player_id);
        if (!transport.server || !add_transport_server_player(transport, {}))
            error = protocol_not_connected;
    } else {
        end_earlier_game(transport);
        if (transport.kind == transport_over_module)
            error = open_transport_endpoint(transport, config, false, gives_up);
    }
    if (error)
        return fail_with(transport,
            error == protocol_address_not_found ? transport_text_unknown_address : transport_text_cannot_connect, error_text,
            error);
    transport.joining = join_state::waiting;
    transport.join_time = machine_tick_count();
    send_join_request(
        transport, request.player_name, request.password, as_bytes(request.player_data, request.player_data_size));
    return true;
}

join_progress step_joining_game(network_transport &transport, std::string &error_text)
{
    if (transport.joining == join_state::waiting)
        idle_network_transport(transport);
    if (transport.joining == join_state::idle) {
        transport.state = transport_state::in_game;
        return join_progress::accepted;
    }
    if (transport.joining == join_state::refused)
        error_text = transport.refusal;
    else if (transport.loss == connection_loss::reported)
        fail_with(transport, transport_text_cannot_connect, error_text, protocol_not_connected);
    else if (machine_tick_count() - transport.join_time >= join_timeout)
        fail_with(transport, transport_text_no_answer, error_text);
    else
        return join_progress::waiting;
    abandon_join(transport);
    return join_progress::failed;
}

bool join_game_through_transport(
    network_transport &transport, protocol_config *config, const join_request &request, std::string &error_text)
{
    const uint32_t start_time = machine_tick_count();
    bool shows_progress = false, is_cancelled = false;
    const auto gives_up = [&] { return is_cancelled = show_join_progress(transport, start_time, shows_progress); };
    join_progress progress = join_progress::failed;
    if (start_joining_game(transport, config, request, error_text, gives_up))
        while ((progress = step_joining_game(transport, error_text)) == join_progress::waiting && !gives_up())
            platform::sleep_milliseconds(1);
    if (is_cancelled) {
        fail_with(transport, transport_text_cancelled, error_text);
        abandon_join(transport);
    }
    if (shows_progress)
        report_transport_progress(transport, progress_close, nullptr, 0);
    return progress == join_progress::accepted;
}

void set_transport_game_password(network_transport &transport, const char *password)
{
    if (transport.server)
        copy_text(transport.server->password, password);
}

void set_transport_game_name(network_transport &transport, const char *name)
{
    if (transport.server)
        set_advertised_name(transport.server->listener, name);
}

void send_transport_player_data(network_transport &transport, uint16_t player_id, const void *data)
{
    send_player_data_packet(transport, player_id, as_bytes(data, transport.player_data_size));
}

void send_transport_game_data(network_transport &transport, const void *data, uint16_t size)
{
    send_game_data_packet(transport, as_bytes(data, size));
}

void note_connection_loss(network_transport &transport)
{
    if (transport.loss == connection_loss::none)
        transport.loss = connection_loss::unreported;
}

void give_up_transport_player(network_transport &transport, uint16_t player_id)
{
    if (player_id == transport.local_player_id) {
        close_transport_endpoint(transport.connection, false);
        note_connection_loss(transport);
    } else if (const transport_slot *const slot = find_transport_slot(transport, player_id)) {
        close_transport_endpoint(slot->connection, false);
    }
}

void drop_transport_player(network_transport &transport, uint16_t player_id)
{
    if (player_id == transport.local_player_id)
        leave_transport_game(transport);
    else
        disconnect_transport_player(transport, player_id);
}

bool leave_transport_game(network_transport &transport)
{
    flush_queue_to_endpoint(transport.client_outgoing, transport.connection);
    close_transport_endpoint(transport.connection, true);
    return run_passes_until(transport, leaving_timeout, [&] { return !transport.connection; });
}

bool disconnect_transport_player(network_transport &transport, uint16_t player_id)
{
    transport_slot *const slot = find_transport_slot(transport, player_id);
    if (!slot)
        return true;
    if (slot->connection) {
        flush_queue_to_endpoint(slot->outgoing, slot->connection);
        close_transport_endpoint(slot->connection, true);
    } else {
        remove_transport_server_player(transport, player_id);
    }
    return run_passes_until(transport, leaving_timeout, [&] { return !find_transport_slot(transport, player_id); });
}

bool close_transport_server(network_transport &transport)
{
    if (!transport.server)
        return true;
    const transport_server &server = *transport.server;
    close_transport_endpoint(server.listener, true);
    if (!run_passes_until(transport, closing_timeout, [&] { return !server.listener; }))
        return false;

    // The first pass forwards what the host has sent last.
    for (idle_network_transport(transport); server.players.count > 0; idle_network_transport(transport))
        if (!disconnect_transport_player(transport, server.players.ids[server.players.count - 1]))
            return false;
    return true;
}

bool close_transport_connections(network_transport &transport, std::string &error_text)
{
    if (!close_transport_server(transport))
        return fail_with(transport, transport_text_cannot_close, error_text);
    return leave_transport_game(transport) || fail_with(transport, transport_text_cannot_leave, error_text);
}

} // namespace vask
