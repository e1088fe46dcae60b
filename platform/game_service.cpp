#include "platform/game_service.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "platform/sockets.h"
#include "platform/system.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <deque>
#include <fstream>
#include <list>
#include <optional>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {

namespace {

using namespace std::chrono_literals;

constexpr uint8_t everyone = 255;
constexpr size_t maximum_players = 16;
constexpr int attempts_to_meet = 20;
constexpr auto longest_farewell = 5s;
constexpr size_t messages_per_idle = 256; // from one peer, and waiting for the local game
constexpr int32_t connection_alert = 1;

enum message_kind : uint8_t {
    welcome_message,  // the game's options, and how many players were there before
    register_message, // the player's parameters; the relay answers with his identifier
    joined_message,   // a player's identifier and parameters
    left_message,
    packet_message, // the player is the destination on the way to the relay, and the sender from there
};

struct message {
    uint8_t kind;
    uint8_t player;
    std::string content;
};

// One end of a connection. Without a socket it leads to this program itself.
struct line {
    socket_handle socket;
    std::deque<message> waiting;
    bool has_ended = false;
};

struct member : line {
    std::optional<uint8_t> identifier; // once he has registered
    std::string parameters;
};

struct relay {
    socket_handle listener;
    std::list<member> members; // player 0 first
    std::string options;
    uint8_t next_identifier = 0;
    bool admits = true;
};

struct session {
    service_callbacks callbacks;
    std::optional<relay> own_relay;
    line to_relay; // of the others
    std::deque<message> arrived;
    bool has_begun = false, is_over = false;
    uint16_t identifier = unnamed_service_player;
};

std::optional<session> service;

// ---- Lines

bool is_same_user(const socket_handle &peer)
{
    ucred credentials;
    socklen_t size = sizeof(credentials);
    return getsockopt(peer.get_descriptor(), SOL_SOCKET, SO_PEERCRED, &credentials, &size) == 0 && credentials.uid == geteuid();
}

void flush(line &to)
{
    for (; !to.waiting.empty(); to.waiting.pop_front()) {
        const message &next = to.waiting.front();
        const std::string bytes = std::string{char(next.kind), char(next.player)} + next.content;
        if (send_bytes(to.socket, bytes.data(), bytes.size()).status == transfer_status::nothing_now)
            return;
    }
}

std::optional<message> receive(line &from)
{
    char bytes[2 + maximum_service_packet_size + 1];
    transfer got = receive_bytes(from.socket, bytes, sizeof(bytes));
    if (got.error == ECONNRESET) // the peer left something unread; what it sent is still there
        got = receive_bytes(from.socket, bytes, sizeof(bytes));
    if (got.status == transfer_status::done && got.size >= 2 && got.size < sizeof(bytes))
        return message{uint8_t(bytes[0]), uint8_t(bytes[1]), {bytes + 2, got.size - 2}};
    from.has_ended = got.status != transfer_status::nothing_now;
    return std::nullopt;
}

// The peer may be doing the same, and waiting for room in its turn.
void send_last_messages(line &to, std::chrono::steady_clock::time_point deadline)
{
    for (flush(to); !to.waiting.empty() && std::chrono::steady_clock::now() < deadline; flush(to))
        if (!receive(to))
            std::this_thread::sleep_for(1ms);
}

// Who binds the name relays. Who finds it taken may come between the other's bind and listen, or at its end.
bool meet(uint16_t number, session &made)
{
    sockaddr_un name = {AF_UNIX};
    const size_t length = ("vask2-service-" + std::to_string(number)).copy(name.sun_path + 1, sizeof(name.sun_path) - 1);
    const auto *address = reinterpret_cast<const sockaddr *>(&name);
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + length);
    for (int attempt = 0; attempt < attempts_to_meet; ++attempt, std::this_thread::sleep_for(10ms)) {
        socket_handle end(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
        if (bind(end.get_descriptor(), address, size) == 0 && listen(end.get_descriptor(), 2 * maximum_players) == 0) {
            made.own_relay = relay{std::move(end)};
            made.own_relay->members.emplace_back();
            made.arrived.push_back({welcome_message});
            return true;
        }
        if (connect(end.get_descriptor(), address, size) == 0) {
            made.to_relay.socket = std::move(end);
            return is_same_user(made.to_relay.socket);
        }
    }
    return false;
}

// ---- The relay

void post(member &to, const message &it) { (to.socket ? to.waiting : service->arrived).push_back(it); }

void post_to_players(relay &hub, const message &it)
{
    for (member &to : hub.members)
        if (to.identifier)
            post(to, it);
}

bool has_place(const relay &hub)
{
    const auto players = std::ranges::count_if(hub.members, [](const member &it) { return it.identifier.has_value(); });
    return hub.admits && size_t(players) < maximum_players && hub.next_identifier < service_server;
}

void introduce(relay &hub, member &newcomer, const std::string &parameters)
{
    const uint8_t identifier = hub.next_identifier++;
    post(newcomer, {register_message, identifier});
    std::vector<message> earlier;
    for (const member &it : hub.members)
        if (it.identifier)
            earlier.push_back({joined_message, *it.identifier, it.parameters});
    std::ranges::sort(earlier, {}, &message::player);
    for (const message &it : earlier)
        post(newcomer, it);
    newcomer.identifier = identifier;
    newcomer.parameters = parameters;
    post_to_players(hub, {joined_message, identifier, parameters});
}

void route(relay &hub, member &from, const message &it)
{
    if (it.kind == register_message && !from.identifier) {
        if (has_place(hub) || !from.socket)
            introduce(hub, from, it.content);
        else
            from.has_ended = true;
    } else if (it.kind == packet_message && from.identifier) {
        const uint8_t destination = it.player == service_server ? 0 : it.player;
        for (member &to : hub.members)
            if (to.identifier && (destination == everyone || destination == *to.identifier))
                post(to, {packet_message, *from.identifier, it.content});
    }
}

void accept_newcomers(relay &hub)
{
    while (socket_handle peer{accept4(hub.listener.get_descriptor(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)})
        if (is_same_user(peer) && has_place(hub))
            post(hub.members.emplace_back(member{{std::move(peer)}}), {welcome_message, hub.next_identifier, hub.options});
}

void hear(relay &hub, member &from)
{
    for (size_t i = 0; i < messages_per_idle && !from.has_ended; ++i) {
        const std::optional<message> it = receive(from);
        if (!it)
            break;
        route(hub, from, *it);
    }
    if (const std::optional<uint8_t> leaver = from.has_ended ? std::exchange(from.identifier, {}) : std::nullopt)
        post_to_players(hub, {left_message, *leaver});
}

void idle_relay(relay &hub)
{
    if (!hub.members.front().identifier)
        return;
    accept_newcomers(hub);
    for (member &it : hub.members)
        if (it.socket && service->arrived.size() < messages_per_idle)
            hear(hub, it);
    hub.members.remove_if([](const member &it) { return it.has_ended; });
    for (member &it : hub.members)
        flush(it);
}

// ---- The local player

service_error tell_relay(const message &it)
{
    if (!service || !service->has_begun || service->to_relay.has_ended)
        return service_is_not_ready;
    if (it.content.size() > maximum_service_packet_size)
        return service_refuses_request;
    if (service->own_relay)
        route(*service->own_relay, service->own_relay->members.front(), it);
    else
        service->to_relay.waiting.push_back(it);
    return service_ok;
}

void exchange_with_relay(line &relay_line)
{
    flush(relay_line);
    while (service->arrived.size() < messages_per_idle && !relay_line.has_ended) {
        std::optional<message> it = receive(relay_line);
        if (!it)
            return;
        service->arrived.push_back(std::move(*it));
    }
}

// Players of one user are told apart by a number.
std::string get_player_name(uint8_t players_before)
{
    if (char name[32]; get_service_parameter(get_setting("service_player"), "name", name) == 0)
        return name;
    return get_user_name() + (players_before ? ' ' + std::to_string(players_before + 1) : "");
}

// For what the setting leaves open.
std::string make_usual_looks(std::string_view parameters)
{
    char name[32] = "";
    get_service_parameter(parameters, "name", name);
    return std::string("team 'Company of ") + name + "' pcol '5998 8f3 2f4b' scol 'c424 8cb2 1a27'";
}

bool deliver(const message &it)
{
    const service_callbacks &game = service->callbacks;
    switch (it.kind) {
    case welcome_message:
        if (std::exchange(service->has_begun, true))
            game.options_change(it.content.c_str());
        else
            game.game_starts(service->own_relay ? "create" : "join", it.content.c_str(), get_player_name(it.player).c_str());
        return true;
    case register_message: service->identifier = it.player; return true;
    case joined_message: return game.player_joins(it.player, it.player == service->identifier, it.content.c_str());
    case left_message: return game.player_leaves(it.player);
    case packet_message:
        return game.packet_arrives(it.player, {reinterpret_cast<const uint8_t *>(it.content.data()), it.content.size()});
    default: return true;
    }
}

void report_end()
{
    service->is_over = service->callbacks.player_leaves(service->identifier);
    if (service->is_over)
        service->callbacks.alert(connection_alert, service_is_unreachable,
            service->identifier == unnamed_service_player ? "The game admits no more players." : "The game is gone.");
}

} // namespace

service_error start_service(uint16_t number, const service_callbacks &callbacks)
{
    if (service)
        return service_refuses_request;
    session made = {callbacks};
    if (!meet(number, made))
        return service_is_unreachable;
    service = std::move(made);
    return service_ok;
}

service_error stop_service()
{
    if (!service)
        return service_is_not_ready;
    const auto deadline = std::chrono::steady_clock::now() + longest_farewell;
    send_last_messages(service->to_relay, deadline);
    if (service->own_relay)
        for (member &it : service->own_relay->members)
            send_last_messages(it, deadline);
    service.reset();
    return service_ok;
}

service_error idle_service()
{
    if (!service)
        return service_is_not_ready;
    if (service->own_relay)
        idle_relay(*service->own_relay);
    else
        exchange_with_relay(service->to_relay);

    // What the callbacks send to this very player is for the next idle.
    for (size_t count = service->arrived.size(); count > 0 && deliver(service->arrived.front()); --count)
        service->arrived.pop_front();
    if (service->to_relay.has_ended && service->arrived.empty() && !service->is_over)
        report_end();
    return service_ok;
}

service_error register_service_game(std::string_view options)
{
    if (!service || !service->has_begun)
        return service_is_not_ready;
    if (!service->own_relay || options.size() > maximum_service_packet_size)
        return service_refuses_request;
    service->own_relay->options = options;
    post_to_players(*service->own_relay, {welcome_message, 0, std::string(options)});
    return service_ok;
}

service_error register_service_player(std::string_view parameters)
{
    const std::string all = std::string(parameters) + ' ' + get_setting("service_player") + ' ' + make_usual_looks(parameters);
    return tell_relay({register_message, 0, all.substr(0, maximum_service_packet_size)});
}

void admit_service_newcomers(bool admits)
{
    if (service && service->own_relay)
        service->own_relay->admits = admits;
}

service_error send_to_service_player(uint8_t player, std::span<const uint8_t> packet)
{
    return tell_relay({packet_message, player, {packet.begin(), packet.end()}});
}

service_error send_to_all_service_players(std::span<const uint8_t> packet) { return send_to_service_player(everyone, packet); }

service_error report_service_result(std::string_view text)
{
    std::ofstream file(get_system_path("service results.txt"), std::ios::app | std::ios::binary);
    return (file << text).flush() ? service_ok : service_cannot_keep_result;
}

// The game is its own client: there is no other program to start or to set up.
service_error launch_service_client(const char *(*)()) { return service_has_no_client; }

int32_t get_service_parameter(std::string_view parameters, std::string_view key, std::span<char> value)
{
    for (;;) {
        const size_t start = parameters.find_first_not_of(' '), opening = parameters.find('\'');
        const size_t closing = opening == parameters.npos ? opening : parameters.find('\'', opening + 1);
        if (closing == parameters.npos || value.empty())
            return 1;
        const std::string_view word = parameters.substr(start, opening - start);
        if (word.substr(0, word.find_last_not_of(' ') + 1) == key) {
            value[parameters.copy(value.data(), std::min(closing - opening, value.size()) - 1, opening + 1)] = 0;
            return 0;
        }
        parameters.remove_prefix(closing + 1);
    }
}

std::string make_service_value(std::string_view text)
{
    std::string value(text);
    std::ranges::replace_if(
        value, [](char c) { return c == '\'' || uint8_t(c) < ' '; }, ' ');
    return value;
}

} // namespace platform
