// A lobby's servers on loopback: one port for logins and one a room, all of the system's choice.
//
// It writes and reads its bytes by hand, so that a mistake in the client's packet code can't hide. It does nothing
// but in poll, which a test calls whenever the client waits.
#pragma once

#include "platform/sockets.h"

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <string>
#include <vector>

#include <sys/socket.h>

#include <netinet/in.h>

// A port for the program under test to listen at later. Until this one ends the system gives it to nobody else: neither to a
// test that runs beside it, nor for a connection.
inline uint16_t find_free_port()
{
    static std::list<platform::socket_handle> kept;
    const platform::socket_handle &keeper = kept.emplace_back(platform::open_stream_socket());
    const sockaddr_in any_port = {.sin_family = AF_INET};
    bind(keeper.get_descriptor(), reinterpret_cast<const sockaddr *>(&any_port), sizeof(any_port));
    const int is_on = 1; // who listens there sets it too, and is let in
    setsockopt(keeper.get_descriptor(), SOL_SOCKET, SO_REUSEADDR, &is_on, sizeof(is_on));
    return platform::get_local_address(keeper).port;
}

namespace lobby_wire {

inline std::string u16(uint64_t value) { return {char(value >> 8), char(value)}; }
inline std::string u32(uint64_t value) { return u16(value >> 16) + u16(value); }
inline std::string zeros(size_t count) { return std::string(count, 0); }
inline std::string text(const std::string &it) { return it + '\0'; }

inline uint32_t number(const std::string &bytes, size_t at, size_t size)
{
    uint32_t value = 0;
    for (size_t i = 0; i < size; ++i)
        value = value << 8 | (at + i < bytes.size() ? uint8_t(bytes[at + i]) : 0);
    return value;
}
inline std::string text_at(const std::string &bytes, size_t at) { return bytes.c_str() + std::min(at, bytes.size()); }

inline std::string packet(uint16_t kind, const std::string &body = "")
{
    return u16(0xDEAD) + u16(kind) + u32(8 + body.size()) + body;
}
inline std::string message(uint32_t code) { return packet(3, u32(code) + text("A message.")); }

inline std::string color(uint32_t rgb)
{
    return u16((rgb >> 16 & 255) * 257) + u16((rgb >> 8 & 255) * 257) + u16((rgb & 255) * 257) + u16(0);
}

inline std::string player_data(const std::string &name, uint16_t state = 0, uint8_t icon = 0, uint32_t rgb = 0x803020)
{
    return std::string{char(icon), 0} + u16(state) + color(rgb) + color(0xD0B060) + zeros(18) + text(name) + text("Team");
}

inline std::string player_entry(
    uint16_t verb, uint32_t id, const std::string &data, uint32_t room = 0, uint16_t rank = 1, uint16_t flags = 0)
{
    return u16(verb) + u16(flags) + u32(0) + u32(id) + u32(room) + u16(rank) + u16(data.size()) + u16(0) + u16(0) + data;
}

struct game {
    std::string name = "Game";
    uint32_t checksum = 0;
    uint16_t room = 0, flags = 0, type = 0;
    uint8_t players = 1;
    uint32_t options = 0;
    std::string map = "85gi";

    std::string data() const
    {
        return u16(2) + u16(type) + u32(options) + u32(18000) + map + u16(2) + u16(8) + u16(0) + u16(0xFFFF) + u32(7) + u32(0) +
            zeros(8) + u16(room) + u16(0) + zeros(512) + u32(checksum) + u32(0) + u16(flags) + char(players) + '\0' +
            text(name) + text("A Far Map");
    }
};

inline std::string game_entry(
    uint8_t verb, uint32_t id, uint32_t address, uint16_t port, const std::string &data, uint32_t time_left = 0xFFFFFFFF)
{
    return u32(id) + u32(address) + u16(port) + char(verb) + '\0' + u32(time_left) + u32(0) + u16(data.size()) + zeros(10) +
        data;
}

inline std::string chat(uint32_t sender, const std::string &name, const std::string &said, uint32_t rgb = 0x803020)
{
    return u16(0) + u16(26 + name.size() + said.size()) + color(rgb) + u16(0) + u16(0) + u32(sender) + u32(0xFFFFFFFF) +
        text(name) + text(said);
}

// Record n: n + 10 games, n + 3 wins, 100 + n points, rank n + 1.
inline std::string player_info(const std::string &login, const std::string &name, const std::string &four_texts)
{
    std::string body = u32(0) + u32(0) + u16(1) + u16(12) + color(0x803020) + color(0xD0B060);
    for (uint32_t n = 0; n < 36; ++n)
        body += u16(n + 10) + u16(n + 3) + zeros(4) + u32(7000) + u32(2500) + zeros(4) + u16(100 + n) + zeros(6) + u32(n + 1) +
            zeros(16);
    body += u32(480) + u32(35);
    for (uint32_t n = 0; n < 36; ++n)
        body += zeros(32) + u32(60) + u32(200) + zeros(8) + u32(9) + u32(40) + u32(4000) + u32(9000) + u32(4000) + u32(8000);
    return body + text(login) + text(name) + text("The Ferrymen") + four_texts;
}

inline std::string challenge_answer(const std::string &password, const std::string &challenge)
{
    std::string bytes = text(password) + std::string(15 - password.size(), '*');
    for (size_t i = 0; i < 16; ++i)
        bytes[i] ^= challenge[i];
    for (size_t i = 1; i < 16; ++i)
        bytes[i] ^= bytes[i - 1];
    for (size_t i = 1; i < 16; ++i)
        bytes[i] = char(255 - uint8_t(bytes[i - 1]) * uint8_t(bytes[i]) % 256);
    return bytes;
}

} // namespace lobby_wire

class lobby_server {
public:
    static constexpr int login_server = -1;

    struct account {
        uint32_t id;
        std::string texts = lobby_wire::zeros(4);
        std::vector<uint32_t> buddies;
    };
    struct visitor {
        platform::socket_handle socket; // none: he has gone
        int room;
        std::string login, data, game; // data: once he is in the room. game: its port, privacy and data
        uint32_t id = 0, game_id = 0;
        std::string incoming, outgoing;
        bool is_closing = false; // once all is sent
    };
    struct room {
        platform::socket_handle listener = listen();
        uint16_t port = platform::get_local_address(listener).port;
        uint16_t kind = 0, other_players = 0;
        bool is_full = false;
    };
    struct heard_packet {
        uint32_t player;
        int room;
        uint16_t kind;
        std::string body;
    };

    std::string password = "open sesame"; // of every account
    std::map<int, room> rooms;
    std::map<std::string, account> accounts;
    std::list<visitor> visitors;
    std::vector<heard_packet> heard;
    size_t bytes_per_poll = SIZE_MAX;
    std::string instead_of_rooms; // not empty: a login is asked for its versions, and gets these bytes
    std::function<bool(visitor &from, uint16_t kind, const std::string &body)> intercept; // true: it has answered

    explicit lobby_server(std::initializer_list<int> room_numbers = {0, 1, 2})
    {
        for (const int number : room_numbers)
            rooms[number];
    }

    std::string get_address() const { return "127.0.0.1:" + std::to_string(platform::get_local_address(listener).port); }

    void poll()
    {
        accept(listener, login_server);
        for (const auto &[number, it] : rooms)
            accept(it.listener, number);
        for (visitor &it : visitors)
            receive(it);
        for (visitor &it : visitors)
            flush(it);
        visitors.remove_if([](const visitor &it) { return !it.socket; });
    }

    void send_to_room(int number, const std::string &bytes, const visitor *except = nullptr)
    {
        for (visitor &it : visitors)
            if (it.room == number && !it.data.empty() && &it != except)
                it.outgoing += bytes;
    }

    visitor *find(uint32_t id) // in a room
    {
        const auto found = std::ranges::find_if(visitors, [=](const visitor &it) { return it.id == id && !it.data.empty(); });
        return found == visitors.end() ? nullptr : &*found;
    }

    std::vector<heard_packet> get_heard(uint16_t kind) const
    {
        std::vector<heard_packet> found;
        std::ranges::copy_if(heard, std::back_inserter(found), [=](const heard_packet &it) { return it.kind == kind; });
        return found;
    }

    std::string get_room_list() const
    {
        using namespace lobby_wire;
        std::string list;
        for (const auto &[number, it] : rooms)
            list += u16(number) + u16(it.other_players + std::ranges::count(visitors, number, &visitor::room)) +
                u32(platform::loopback_address) + u16(it.port) + u16(it.other_players / 5) + u16(it.kind) + zeros(10);
        return packet(0, list);
    }

private:
    static constexpr const char *challenge = "sixteen\x80\xFF bytes.";
    platform::socket_handle listener = listen();
    uint32_t last_game_id = 0;

    static platform::socket_handle listen() { return platform::open_listening_socket({platform::loopback_address}); }
    static std::string get_token(uint32_t id) { return lobby_wire::u32(id) + "a token to enter rooms with."; }

    void accept(const platform::socket_handle &from, int number)
    {
        while (platform::socket_handle socket = platform::accept_connection(from))
            visitors.push_back({std::move(socket), number});
    }

    void receive(visitor &it)
    {
        char block[4096];
        platform::transfer got;
        while ((got = platform::receive_bytes(it.socket, block, sizeof(block))).status == platform::transfer_status::done)
            it.incoming.append(block, got.size);
        for (size_t size; (size = lobby_wire::number(it.incoming, 4, 4)) >= 8 && size <= it.incoming.size();) {
            heard.push_back({it.id, it.room, uint16_t(lobby_wire::number(it.incoming, 2, 2)), it.incoming.substr(8, size - 8)});
            it.incoming.erase(0, size);
            const heard_packet last = heard.back();
            if (!intercept || !intercept(it, last.kind, last.body))
                it.room == login_server ? answer_login(it, last.kind, last.body) : answer_in_room(it, last.kind, last.body);
        }
        if (got.status != platform::transfer_status::nothing_now)
            close(it);
    }

    void flush(visitor &it)
    {
        if (it.socket && !it.outgoing.empty())
            it.outgoing.erase(
                0, platform::send_bytes(it.socket, it.outgoing.data(), std::min(it.outgoing.size(), bytes_per_poll)).size);
        if (it.is_closing && it.outgoing.empty())
            close(it);
    }

    void close(visitor &it)
    {
        remove_game(it);
        if (!it.data.empty())
            send_to_room(it.room, lobby_wire::packet(1, get_entry(it, 1)), &it);
        it.data.clear();
        platform::close_stream_socket(it.socket, true);
    }

    void answer_login(visitor &it, uint16_t kind, const std::string &body)
    {
        using namespace lobby_wire;
        if (kind == 100) {
            it.login = text_at(body, 112);
            it.outgoing += packet(6, u16(1) + challenge);
        } else if (kind == 109 && body != challenge_answer(password, challenge)) {
            it.outgoing += message(3);
            it.is_closing = true;
        } else if (kind == 109) {
            it.id = accounts.try_emplace(it.login, account{uint32_t(accounts.size() + 1)}).first->second.id;
            it.outgoing += packet(7, u32(it.id) + u16(1) + u16(0) + get_token(it.id)) +
                (instead_of_rooms.empty() ? get_room_list() : packet(12));
        } else if (kind == 115) {
            it.outgoing += instead_of_rooms;
        }
    }

    void answer_in_room(visitor &it, uint16_t kind, const std::string &body)
    {
        using namespace lobby_wire;
        if (kind == 101) {
            it.login = text_at(body, 32);
            it.id = number(body, 0, 4);
            it.is_closing = !accounts.contains(it.login) || body.substr(0, 32) != get_token(accounts[it.login].id);
        } else if (kind == 103 && it.data.empty()) {
            enter_room(it, body);
        } else if (kind == 103) {
            it.data = body;
            send_to_room(it.room, packet(1, get_entry(it, 2)));
        } else if (kind == 104) {
            const bool is_new = it.game.empty();
            it.game = body;
            it.game_id = is_new ? ++last_game_id : it.game_id;
            send_to_room(it.room, packet(2, get_game_entry(it, is_new ? 0 : 2)));
        } else if (kind == 105) {
            remove_game(it);
        } else if (kind == 110) {
            it.outgoing += get_lists(it.room);
        } else if (kind == 200) {
            send_to_room(it.room, packet(200, body));
        } else if (kind == 201) {
            it.outgoing += packet(201, body);
            if (visitor *target = find(number(body, 0, 4)); target && target != &it)
                target->outgoing += packet(201, body);
        } else if (!it.data.empty()) {
            answer_question(it, kind, body);
        }
    }

    void answer_question(visitor &it, uint16_t kind, const std::string &body)
    {
        using namespace lobby_wire;
        account &own = accounts[it.login];
        const uint32_t id = number(body, 0, 4);
        if (kind == 116) {
            std::string games;
            for (const visitor &host : visitors)
                if (!host.game.empty() && text_at(host.game, 572).find(text_at(body, 16)) != std::string::npos)
                    games += get_game_entry(host, 0);
            it.outgoing += packet(13, games);
        } else if (kind == 117) {
            it.outgoing +=
                list_players(14, [&](const visitor &other) { return text_at(other.data, 38).starts_with(text_at(body, 0)); });
        } else if (kind == 118) {
            it.outgoing +=
                list_players(15, [&](const visitor &other) { return std::ranges::count(own.buddies, other.id) > 0; });
        } else if (kind == 119) {
            it.outgoing += list_players(16, [](const visitor &) { return true; });
        } else if (kind == 120) {
            std::erase(own.buddies, id);
            if (number(body, 4, 4))
                own.buddies.push_back(id);
            std::string list;
            for (size_t i = 0; i < 8; ++i)
                list += i < own.buddies.size() ? u32(own.buddies[i]) + '\2' + zeros(3) : u32(0xFFFFFFFF) + zeros(4);
            it.outgoing += packet(19, list);
        } else if (const visitor *asked = find(id); kind == 121 && asked) {
            it.outgoing += packet(17, player_info(asked->login, text_at(asked->data, 38), accounts[asked->login].texts));
        } else if (kind == 122) {
            own.texts = body;
        }
    }

    void enter_room(visitor &it, const std::string &data)
    {
        using namespace lobby_wire;
        if (it.is_closing)
            return;
        if (rooms[it.room].is_full) {
            it.outgoing += message(13);
            return;
        }
        it.data = data;
        it.outgoing +=
            packet(9, u32(it.id) + u16(it.room) + u16(0)) + message(8) + packet(8, get_entry(it, 0)) + get_lists(it.room);
        send_to_room(it.room, packet(1, get_entry(it, 0)), &it);
    }

    void remove_game(visitor &it)
    {
        if (!it.game.empty())
            send_to_room(it.room, lobby_wire::packet(2, get_game_entry(it, 1)));
        it.game.clear();
    }

    static std::string get_entry(const visitor &it, uint16_t verb)
    {
        return lobby_wire::player_entry(verb, it.id, it.data, it.room);
    }

    static std::string get_game_entry(const visitor &it, uint8_t verb)
    {
        return lobby_wire::game_entry(
            verb, it.game_id, platform::loopback_address, uint16_t(lobby_wire::number(it.game, 0, 2)), it.game.substr(4));
    }

    std::string get_lists(int number) const
    {
        std::string players, games;
        for (const visitor &it : visitors)
            if (it.room == number && !it.data.empty()) {
                players += get_entry(it, 0);
                games += it.game.empty() ? "" : get_game_entry(it, 0);
            }
        return lobby_wire::packet(1, players) + lobby_wire::packet(2, games);
    }

    std::string list_players(uint16_t kind, const std::function<bool(const visitor &)> &fits) const
    {
        std::string list;
        for (const visitor &it : visitors)
            if (!it.data.empty() && fits(it))
                list += lobby_wire::u32(it.room) + get_entry(it, 0);
        return lobby_wire::packet(kind, list);
    }
};
