#include "metaserver/metaserver_client.h"

#include "cseries/byte_swapping.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "input/application.h"
#include "platform/clock.h"

#include <utility>

namespace vask {

namespace {

constexpr uint16_t login_port = 6321;
constexpr uint32_t room_login_timeout = 5000, keep_alive_period = 180000, longest_silence = 120000; // ms
constexpr int32_t block_size = 512, most_bytes_per_pump = 4 * metaserver_queue_size;
constexpr size_t maximum_order_members = 50;

struct client_state {
    metaserver_event_procedure procedure = nullptr;
    protocol_endpoint endpoint;
    network_queue incoming;
    uint32_t last_send_time = 0;
    bool is_logged_in = false; // in a room
    bool connection_is_lost = false;
    bool attempt_is_over = false;
    bool is_in_game = false;
    bool has_game = false;

    login_body login{}; // its player data are kept up to date
    char password[lobby_password_size] = {};
    std::optional<room_login_token> token;
    uint32_t player_id = 0;
    uint16_t order = 0;
    buddy_list buddies{};
    std::vector<order_member> order_members;
} client;

game_search_query search_query{}; // outlives logins

// Says nothing: the place for a debugger to stop at, or for a line that logs. 0x7F marks what is grave.
[[gnu::format(printf, 1, 2)]] void metaserver_trace(const char *, ...) {}

bool keep_player_data(packet_bytes data)
{
    if (data.size() > longest_player_data)
        return false;
    std::ranges::copy(data, client.login.player_data);
    client.login.player_data_size = static_cast<uint16_t>(data.size());
    return true;
}

// The connection.

// The next stream must begin where a packet begins.
void drop_unfinished_packet()
{
    std::vector<uint8_t> whole_packets;
    for (metaserver_packet packet; read_metaserver_packet(client.incoming, packet) == packet_reading::taken;)
        whole_packets.insert(whole_packets.end(), packet.begin(), packet.end());
    reset_network_queue(client.incoming);
    enqueue_network_queue_data(whole_packets.data(), static_cast<int32_t>(whole_packets.size()), client.incoming);
}

void close_endpoint(bool orderly)
{
    if (const int32_t error = client.endpoint ? ProtocolCloseEndpoint(client.endpoint, orderly) : protocol_no_error)
        metaserver_trace("\177Err %d on ProtocolCloseEndpoint!", error);
    client.endpoint = {};
}

void close_metaserver_connection()
{
    client.is_logged_in = false;
    close_endpoint(false);
    drop_unfinished_packet();
}

void end_connection() // against the player's will
{
    client.attempt_is_over = true;
    client.connection_is_lost |= client.is_logged_in;
    close_metaserver_connection();
}

// Half a packet would spoil all that follows. A failed connection still hands over its last words before it is lost.
bool send_metaserver_packet(metaserver_packet packet)
{
    if (!client.endpoint)
        return false;
    byte_swap_metaserver_packet(packet, true);
    const int32_t sent = ProtocolSend(client.endpoint, packet.data(), static_cast<uint32_t>(packet.size()), send_everything);
    client.last_send_time = machine_tick_count();
    if (sent >= 0 && sent < std::ssize(packet))
        end_connection();
    return metaserver_is_connected();
}

// During a game nobody takes packets out: then the oldest make room.
bool make_room(bool &has_dropped)
{
    if (const network_queue &queue = client.incoming; !std::exchange(has_dropped, true))
        metaserver_trace("\177Blew the metaserver queue- resetting (non-fatal) R: %d W: %d S: %d;g", queue.read_index,
            queue.write_index, queue.size);
    metaserver_packet dropped;
    return read_metaserver_packet(client.incoming, dropped) == packet_reading::taken;
}

void receive_waiting_bytes(int32_t waiting)
{
    bool has_dropped = false;
    for (waiting = std::min(waiting, most_bytes_per_pump); waiting > 0;) {
        const bool is_full = get_network_queue_space(client.incoming) == 0;
        if (is_full && !client.is_in_game) // the rest waits in the connection until the lobby has acted
            return;
        if (is_full && !make_room(has_dropped)) {
            metaserver_trace("\177Really blew the metaserver queue: THIS SHOULD NOT HAPPEN!;g");
            return end_connection();
        }
        uint8_t block[block_size];
        auto size = static_cast<uint32_t>(std::min(block_size, get_network_queue_space(client.incoming)));
        if (const int32_t error = ProtocolReceive(client.endpoint, block, size)) {
            if (error != protocol_no_data)
                metaserver_trace("Err %d on receive packet!", error);
            return;
        }
        enqueue_network_queue_data(block, static_cast<int32_t>(size), client.incoming);
        waiting -= static_cast<int32_t>(size);
    }
}

void metaserver_endpoint_callback(protocol_endpoint endpoint, void *, protocol_event event, int32_t value, protocol_endpoint)
{
    const uint32_t own = client.endpoint.identifier;
    if (endpoint != client.endpoint)
        return metaserver_trace(
            "SEND THIS IN: inEP: 0x%x inError %d code: %d (mg.e: 0x%x)", endpoint.identifier, value, event, own);
    if (value != 0 && event != event_stream_data && event != event_connection_lost)
        metaserver_trace("client inEP: 0x%x inError %d code: %d (mg.e: 0x%x)", endpoint.identifier, value, event, own);
    switch (event) {
    case event_stream_data: return receive_waiting_bytes(value);
    case event_connection_lost: return end_connection();
    case event_closed: client.endpoint = {}; return;
    case event_connection_waiting:
    case event_was_accepted:
    case event_accepted_connection:
        return metaserver_trace("Got an accept/handoff/connect, but we are the active one. (%d)?", event);
    case event_datagram_data: return metaserver_trace("Got datagram data??");
    }
    metaserver_trace("What is callback code: %d?", event);
}

bool open_metaserver_connection(const char *host, uint16_t port, const waiting_procedure &gives_up)
{
    owned_config config = create_metaserver_config(host, port);
    if (!config) {
        metaserver_trace("Unable to create the config..");
        return false;
    }
    protocol_endpoint endpoint;
    ProtocolOpenEndpoint(config.get(), metaserver_endpoint_callback, nullptr, endpoint, true, gives_up);
    if (const int32_t error = ProtocolDisposeConfig(config.release()))
        metaserver_trace("Err %d on ProtocolDisposeConfig!", error);
    if (!endpoint)
        return false;
    // Routers forget a silent connection, and then the player would wait in a room whose news don't reach him.
    ProtocolEndpointPassThrough(endpoint, longest_silence_selector, longest_silence);
    client.endpoint = endpoint;
    client.connection_is_lost = client.attempt_is_over = false;
    return true;
}

// What comes in.

constexpr struct packet_event {
    metaserver_kind kind;
    metaserver_event event;
    size_t data_offset = 0;
} packet_events[] = {
    {kind_room_list, lobby_event_room_list},
    {kind_player_list, lobby_event_player_list},
    {kind_game_list, lobby_event_game_list},
    {kind_data_chunk, lobby_event_data_chunk, metaserver_queue_size},
    {kind_own_player_data, lobby_event_own_player_data},
    {kind_room_login_successful, lobby_event_room_login},
    {kind_server_text, lobby_event_server_text},
    {kind_version_request, lobby_event_version_request},
    {kind_game_search_results, lobby_event_game_search_results},
    {kind_player_search_results, lobby_event_player_search_results},
    {kind_buddies_online, lobby_event_buddies_online},
    {kind_order_members_online, lobby_event_order_members_online},
    {kind_player_info, lobby_event_player_info},
    {kind_update_info, lobby_event_update_offer},
    {kind_buddy_list, lobby_event_buddy_list},
    {kind_order_member_list, lobby_event_order_member_list},
    {kind_room_data, lobby_event_room_data, 8},
    {kind_directed_data, lobby_event_directed_data, 16},
};

constexpr struct message_event {
    metaserver_message code;
    metaserver_event event;
    bool ends_attempt = false;
} message_events[] = {
    {message_login_succeeded, lobby_event_logged_in},
    {message_games_not_allowed, lobby_event_games_not_allowed},
    {message_wrong_game_version, lobby_event_wrong_version},
    {message_bad_user_or_password, lobby_event_bad_user_or_password},
    {message_user_is_logged_in, lobby_event_already_logged_in, true},
    {message_account_is_logged_in, lobby_event_already_logged_in, true},
    {message_room_is_full, lobby_event_room_is_full, true},
    {message_account_is_locked, lobby_event_account_is_locked, true},
    {message_service_is_shut_down, lobby_event_service_is_shut_down, true},
};

bool dispatch_message(packet_bytes packet)
{
    const auto code = read_record<uint32_t>(get_packet_body(packet));
    const message_event *known = std::ranges::find(message_events, code, &message_event::code);
    if (known == std::end(message_events)) {
        client.procedure(lobby_event_other_message, packet);
        return false;
    }
    if (code == message_login_succeeded) { // the connection may have ended since this was sent
        client.is_logged_in = true;
        client.connection_is_lost |= !client.endpoint;
    }
    client.attempt_is_over |= known->ends_attempt;
    client.procedure(known->event, {});
    return code == message_login_succeeded || code == message_room_is_full;
}

void trace_ignored_packet(const metaserver_header &header)
{
    const uint16_t kind = header.kind;
    if (kind == kind_login || kind == kind_logout || kind == kind_data_chunk_reply || kind == kind_room_ready)
        return metaserver_trace("Client got a server packet?? Type: %d", kind);
    metaserver_trace("Client got a packet of type: %d??", kind);
    metaserver_trace("Unhandled Header %x Length: 0x%x Type: %d", header.magic, header.length, kind);
}

// True: what follows must wait until the lobby has acted.
bool dispatch_metaserver_packet(metaserver_packet &packet)
{
    const bool is_readable = byte_swap_metaserver_packet(packet, false);
    const auto header = read_record<metaserver_header>(packet);
    if (!is_readable) {
        trace_ignored_packet({swap_bytes(header.magic), swap_bytes(header.kind), swap_bytes(header.length)});
        return false;
    }
    const uint16_t kind = header.kind;
    const bool stops = kind == kind_room_list && !client.is_logged_in; // the event will change that
    if (kind == kind_message)
        return dispatch_message(packet);
    if (kind == kind_own_player_data)
        if (const std::optional<listed_player> player = get_player_data_packet_entry(packet))
            keep_player_data(player->data);

    if (const packet_event *known = std::ranges::find(packet_events, kind, &packet_event::kind);
        known != std::end(packet_events)) {
        client.procedure(known->event, skip_bytes(packet, known->data_offset));
    } else if (kind == kind_login_challenge) {
        const auto body = read_record<challenge_body>(get_packet_body(packet));
        send_metaserver_packet(
            build_challenge_answer_packet(answer_login_challenge(client.password, body.challenge, body.type)));
    } else if (kind == kind_login_successful) {
        const auto body = read_record<login_successful_body>(get_packet_body(packet));
        client.player_id = body.player_id;
        client.order = body.order;
        client.token = body.token;
    } else if (kind == kind_keep_alive) {
        send_metaserver_packet(build_keep_alive_packet());
    } else {
        trace_ignored_packet(header);
    }
    return stops;
}

} // namespace

// The connection.

bool metaserver_login(
    const char *host, metaserver_event_procedure procedure, const login_record &login, const waiting_procedure &gives_up)
{
    metaserver_logout();
    client = {.procedure = procedure, .player_id = login.player_id};
    client.login = {.version = static_cast<uint16_t>(login.version),
        .appearance_has_changed = login.appearance_has_changed,
        .player_id = login.player_id,
        .always_one = 1,
        .language = login.language};
    copy_text(client.login.product, login.product);
    copy_text(client.login.build_date, login.build_date);
    copy_text(client.login.build_time, login.build_time);
    copy_text(client.login.user_name, login.user_name);
    copy_text(client.password, login.password);
    keep_player_data(login.player_data);
    if (init_network_queue("ms incoming", client.incoming, metaserver_queue_size) &&
        open_metaserver_connection(host, login_port, gives_up))
        return send_metaserver_packet(build_login_packet(client.login));
    metaserver_logout();
    return false;
}

bool connect_to_room_server(uint32_t address, uint16_t port, const waiting_procedure &gives_up)
{
    if (!client.token)
        return false;
    close_metaserver_connection();
    const uint32_t start = machine_tick_count();
    const auto is_over = [&] { return machine_tick_count() - start >= room_login_timeout || gives_up(); };
    if (!open_metaserver_connection(format_ipv4_address(address).c_str(), port, is_over))
        return false;
    send_metaserver_packet(build_room_login_packet(*client.token, client.login.user_name));
    send_metaserver_packet(build_lobby_player_data_packet({client.login.player_data, client.login.player_data_size}));
    while (!client.is_logged_in && !client.attempt_is_over && !is_over()) {
        platform::sleep_milliseconds(1);
        pump_window_messages();
        idle_metaserver();
    }
    return client.is_logged_in;
}

// An event may change rooms, which comes here again: each level has its own packet, and the outer one leaves the
// new room's to a later call.
void idle_metaserver()
{
    if (!client.procedure)
        return;
    const protocol_endpoint endpoint = client.endpoint;
    metaserver_packet packet;
    for (bool stops = false; !stops && client.procedure && client.endpoint == endpoint;) {
        const packet_reading reading = read_metaserver_packet(client.incoming, packet);
        if (reading == packet_reading::broken)
            end_connection();
        stops = reading != packet_reading::taken || dispatch_metaserver_packet(packet);
    }
    if (client.is_logged_in)
        metaserver_keep_alive(); // a dialog may stand open for long
    if (client.procedure && network_queue_is_empty(client.incoming) && std::exchange(client.connection_is_lost, false))
        client.procedure(lobby_event_connection_lost, {});
}

void metaserver_keep_alive()
{
    if (machine_tick_count() - client.last_send_time > keep_alive_period)
        send_metaserver_packet(build_keep_alive_packet());
}

void metaserver_logout()
{
    close_endpoint(true); // a score may be on its way
    client = {.player_id = client.player_id};
}

bool metaserver_is_connected() { return bool(client.endpoint); }

owned_config create_metaserver_config(const char *host, uint16_t port)
{
    const std::string text = "type=" + std::to_string(tcp_module_type) +
        "\tversion=256\tgameID=" + std::to_string(network_game_id) + "\tgameName=<unused>\tmode=2\tIPaddr=" + host +
        "\tIPport=" + std::to_string(port) + '\t';
    protocol_config *config = nullptr;
    if (const int32_t error = ProtocolCreateConfig(tcp_module_type, network_game_id, "", text.c_str(), config))
        metaserver_trace("Err %d on ProtocolCreateConfig! (%s)", error, text.c_str());
    return owned_config(config);
}

std::string format_ipv4_address(uint32_t address)
{
    return fill_text("%d.%d.%d.%d", {address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF});
}

// The room.

void send_room_ready() { send_metaserver_packet(build_room_ready_packet()); }
void send_room_data(packet_bytes data) { send_metaserver_packet(build_room_data_packet(data)); }

void send_directed_data(uint32_t player_id, uint32_t value, packet_bytes data)
{
    send_metaserver_packet(build_directed_data_packet(player_id, value, data));
}

void set_metaserver_player_data(packet_bytes data)
{
    if (client.endpoint && keep_player_data(data))
        send_metaserver_packet(build_lobby_player_data_packet(data));
}

void set_metaserver_player_mode(bool is_in_game)
{
    client.is_in_game = is_in_game;
    metaserver_packet dropped;
    while (client.procedure && !is_in_game && read_metaserver_packet(client.incoming, dropped) == packet_reading::taken) {
    }
    send_metaserver_packet(build_player_mode_packet(is_in_game));
}

void send_version_reply(int32_t update_number, int32_t highest_plugin_order)
{
    send_metaserver_packet(
        build_version_reply_packet({1, 2, static_cast<uint32_t>(highest_plugin_order), static_cast<uint32_t>(update_number)}));
}

// Games.

bool create_metaserver_game(uint16_t port, bool is_private, packet_bytes data)
{
    client.has_game = true;
    return update_metaserver_game(port, is_private, data);
}

bool update_metaserver_game(uint16_t port, bool is_private, packet_bytes data)
{
    return client.has_game && send_metaserver_packet(build_create_game_packet(port, is_private, data));
}

bool remove_metaserver_game()
{
    return std::exchange(client.has_game, false) && send_metaserver_packet(build_remove_game_packet());
}

void send_game_started()
{
    if (client.has_game)
        send_metaserver_packet(build_game_started_packet());
}

void send_start_game(uint32_t seconds)
{
    if (client.has_game)
        send_metaserver_packet(build_start_game_packet(seconds));
}

void send_game_players(uint32_t game_id, std::span<const uint32_t> player_ids)
{
    metaserver_packet packet = build_game_players_packet(game_id);
    for (const uint32_t id : player_ids)
        append_game_player(packet, id);
    send_metaserver_packet(packet);
}

void send_game_score(uint32_t game_id, const game_result &result)
{
    send_metaserver_packet(build_game_score_packet(game_id, result));
}

void set_game_search_query(const game_search_query &query)
{
    search_query = query;
    send_game_search_query();
}

void send_game_search_query()
{
    if (game_search_asks_for_anything())
        send_metaserver_packet(build_game_search_packet(search_query));
}

bool game_search_asks_for_anything()
{
    return search_query.game_name[0] || search_query.map_name[0] || search_query.words[game_type_word] != any_game_type;
}

// Players.

void find_player_by_name(const char *name) { send_metaserver_packet(build_find_player_packet(name)); }
void update_buddy(uint32_t player_id, bool adds) { send_metaserver_packet(build_buddy_change_packet(player_id, adds)); }
void request_buddy_list() { send_metaserver_packet(build_buddy_players_request_packet()); }
void request_order_list() { send_metaserver_packet(build_order_members_request_packet()); }
void request_player_info(uint32_t player_id) { send_metaserver_packet(build_player_info_request_packet(player_id)); }
void set_player_info_texts(const player_info_texts &texts) { send_metaserver_packet(build_player_info_texts_packet(texts)); }

uint32_t get_metaserver_player_id() { return client.player_id; }
uint16_t get_login_value() { return client.order; }

uint8_t get_buddy_status(uint32_t player_id)
{
    const std::span<const buddy_entry> buddies = get_buddy_list();
    const auto found = std::ranges::find(buddies, player_id, &buddy_entry::player_id);
    return found == buddies.end() ? uint8_t{no_buddy} : found->status;
}

std::span<const buddy_entry> get_buddy_list()
{
    return {client.buddies.begin(), std::ranges::find(client.buddies, no_lobby_id, &buddy_entry::player_id)};
}

void set_buddy_list(const buddy_list &buddies) { client.buddies = buddies; }
std::span<const order_member> get_order_member_list() { return client.order_members; }

void set_order_member_list(std::vector<order_member> members)
{
    members.resize(std::min(members.size(), maximum_order_members));
    client.order_members = std::move(members);
}

} // namespace vask
