#include "metaserver/metaserver_packets.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "simulation/match/game_result.h"

#include <type_traits>

namespace vask {

namespace {

constexpr uint16_t packet_magic = 0xDEAD;
constexpr size_t header_size = sizeof(metaserver_header);
constexpr size_t info_head_size = offsetof(player_info_record, login_name),
                 info_tail_offset = offsetof(player_info_record, ranked_players),
                 info_tail_size = sizeof(player_info_record) - info_tail_offset;

// Layouts.

template <int16_t... codes> constexpr int16_t fields[] = {_begin_bs_array, 1, codes..., _end_bs_array};
constexpr int16_t repeat = _begin_bs_array, end = _end_bs_array;

struct entry_layout {
    const int16_t *codes;
    size_t data_size_offset; // of the word that counts the bytes behind the entry; 0: there are none
};

constexpr entry_layout room_entries = {fields<_2byte, _2byte, _4byte, repeat, 8, _2byte, end>, 0},
                       player_entries = {fields<_2byte, _2byte, _4byte, _4byte, _4byte, repeat, 4, _2byte, end>,
                           offsetof(player_entry, data_size)},
                       room_player_entries = {fields<_4byte, _2byte, _2byte, _4byte, _4byte, _4byte, repeat, 4, _2byte, end>,
                           sizeof(uint32_t) + offsetof(player_entry, data_size)},
                       game_entries = {fields<_4byte, _4byte, _2byte, 2, _4byte, _4byte, _2byte, 10>,
                           offsetof(game_entry, data_size)},
                       order_entries = {fields<_4byte, _4byte>, 0}, identifier_entries = {fields<_4byte>, 0};

struct packet_layout {
    metaserver_kind kind;
    const int16_t *head = nullptr; // what every such packet has behind its header
    const entry_layout *entries = nullptr;
};

// clang-format off
constexpr packet_layout packet_layouts[] = {
    {kind_room_list, nullptr, &room_entries},
    {kind_player_list, nullptr, &player_entries},
    {kind_game_list, nullptr, &game_entries},
    {kind_message, fields<_4byte>},
    {kind_message_with_two_texts, fields<_4byte>},
    {kind_data_chunk, fields<repeat, 4, _4byte, end>},
    {kind_login_challenge, fields<_2byte, 16>},
    {kind_login_successful, fields<_4byte, _2byte, _2byte, 32>},
    {kind_own_player_data, player_entries.codes},
    {kind_room_login_successful, fields<_4byte, _2byte, _2byte>},
    {kind_server_text},
    {kind_version_request},
    {kind_game_search_results, nullptr, &game_entries},
    {kind_player_search_results, nullptr, &room_player_entries},
    {kind_buddies_online, nullptr, &room_player_entries},
    {kind_order_members_online, nullptr, &room_player_entries},
    {kind_player_info, fields<_4byte, _4byte, repeat, 10, _2byte, end,
        repeat, 36, repeat, 4, _2byte, end, _4byte, _4byte, repeat, 6, _2byte, end, _4byte, 16, end,
        _4byte, _4byte, repeat, 36, 32, repeat, 10, _4byte, end, end>},
    {kind_update_info, fields<_4byte, _4byte, _2byte, _2byte>},
    {kind_buddy_list, fields<repeat, 8, _4byte, 4, end>},
    {kind_order_member_list, fields<_4byte>, &order_entries},
    {kind_login, fields<_2byte, _2byte, _4byte, _4byte, _2byte, _2byte, 256, _2byte, _2byte>},
    {kind_room_login},
    {kind_logout},
    {kind_player_data},
    {kind_create_game, fields<_2byte, _2byte>},
    {kind_remove_game},
    {kind_change_room, fields<_2byte>},
    {kind_player_mode, fields<_2byte>},
    {kind_data_chunk_reply, fields<repeat, 4, _4byte, end>},
    {kind_challenge_answer},
    {kind_room_ready},
    {kind_game_players, fields<_4byte>, &identifier_entries},
    {kind_game_score, fields<_4byte, _2byte, _2byte, repeat, 4, _4byte, end, _2byte, _2byte,
        repeat, 16, repeat, 4, _2byte, end, _4byte, end,
        repeat, 16, _2byte, _2byte, repeat, 6, _4byte, end, end>},
    {kind_game_started},
    {kind_start_game, fields<_4byte, 8>},
    {kind_version_reply, fields<repeat, 4, _4byte, end>},
    {kind_game_search, fields<repeat, 8, _2byte, end>},
    {kind_find_player},
    {kind_buddies_request},
    {kind_order_members_request},
    {kind_buddy_change, fields<_4byte, _4byte>},
    {kind_player_info_request, fields<_4byte>},
    {kind_player_info_texts},
    {kind_room_data},
    {kind_directed_data, fields<_4byte, _4byte>},
    {kind_keep_alive},
};
// clang-format on

constexpr const char *message_texts[] = {
    "Syntax error (unrecognized command).",
    "Login failed (Games not allowed at this time).",
    "Login failed (Invalid Game Version number).",
    "Login failed (Bad user or Password).",
    "User not logged in.",
    "Bad metaserver version.",
    "User already logged in!",
    "Unknown game type!",
    "User logged in.",
    "User logged out.",
    "Player not in a room!",
    "You already created a game!",
    "This account is already logged in!",
    "The desired room is full!",
    "Your account has been locked",
    "The online service for this game has been shut down.",
};

size_t get_size(const int16_t *codes) { return codes ? static_cast<size_t>(byte_swap_walk(nullptr, codes).bytes) : 0; }

size_t get_data_size(packet_bytes entry, const entry_layout &layout)
{
    return layout.data_size_offset ? read_record<uint16_t>(skip_bytes(entry, layout.data_size_offset)) : 0;
}

void byte_swap_entries(std::span<uint8_t> list, const entry_layout &layout, bool to_network)
{
    const size_t entry_size = get_size(layout.codes);
    for (size_t at = 0; at + entry_size <= list.size();) {
        const size_t size_before = get_data_size(list.subspan(at), layout);
        byte_swap_walk(&list[at], layout.codes);
        at += entry_size + (to_network ? size_before : get_data_size(list.subspan(at), layout));
    }
}

packet_bytes find_entry(packet_bytes list, const entry_layout &layout, int32_t index) // with its data; empty
{
    const size_t entry_size = get_size(layout.codes);
    for (size_t size; (size = entry_size + get_data_size(list, layout)) <= list.size(); list = list.subspan(size))
        if (index-- == 0)
            return list.first(size);
    return {};
}

listed_player read_listed_player(uint32_t room, packet_bytes entry)
{
    return {room, read_record<player_entry>(entry), skip_bytes(entry, sizeof(player_entry))};
}

// Fields.

void append_field(metaserver_packet &packet, packet_bytes data)
{
    append_to_metaserver_packet(packet, data.data(), data.size());
}
void append_field(metaserver_packet &packet, const char *text)
{
    append_to_metaserver_packet(packet, text, std::strlen(text) + 1);
}
template <class record> void append_field(metaserver_packet &packet, const record &field)
{
    static_assert(std::has_unique_object_representations_v<record>);
    append_to_metaserver_packet(packet, &field, sizeof(field));
}

template <class... field> metaserver_packet build_packet(metaserver_kind kind, const field &...body)
{
    metaserver_packet packet = start_metaserver_packet(kind);
    (append_field(packet, body), ...);
    return packet;
}

player_info_texts cut_info_texts(player_info_texts texts)
{
    size_t room = info_texts_size - info_text_count;
    for (std::string &text : texts) {
        text.resize(std::min(text.size(), room));
        room -= text.size();
    }
    return texts;
}

} // namespace

// The stream.

packet_reading read_metaserver_packet(network_queue &queue, metaserver_packet &packet)
{
    metaserver_header header;
    if (!peek_network_queue_data(queue, &header, header_size))
        return packet_reading::incomplete;
    const uint32_t length = read_big_endian_32(&header.length);
    if (length < header_size || length >= metaserver_queue_size)
        return packet_reading::broken;
    if (static_cast<int32_t>(length) > get_network_queue_size(queue))
        return packet_reading::incomplete;
    packet.resize(length);
    dequeue_network_queue_data(queue, packet.data(), static_cast<int32_t>(length));
    return packet_reading::taken;
}

bool byte_swap_metaserver_packet(metaserver_packet &packet, bool to_network)
{
    const uint16_t kind = read_record<metaserver_header>(packet).kind;
    const packet_layout *layout = std::ranges::find(packet_layouts, to_network ? kind : swap_bytes(kind), &packet_layout::kind);
    if (layout == std::end(packet_layouts) || packet.size() < header_size + get_size(layout->head))
        return false;
    byte_swap_walk(packet.data(), fields<_2byte, _2byte, _4byte>);
    if (layout->head)
        byte_swap_walk(&packet[header_size], layout->head);
    if (layout->entries)
        byte_swap_entries(std::span(packet).subspan(header_size + get_size(layout->head)), *layout->entries, to_network);
    return true;
}

// Building.

metaserver_packet start_metaserver_packet(metaserver_kind kind)
{
    const metaserver_header header = {packet_magic, kind, header_size};
    metaserver_packet packet(header_size);
    std::memcpy(packet.data(), &header, header_size);
    return packet;
}

void append_to_metaserver_packet(metaserver_packet &packet, const void *data, size_t size)
{
    const auto length = static_cast<uint32_t>(packet.size() + size);
    packet.resize(length);
    std::copy_n(static_cast<const uint8_t *>(data), size, packet.data() + length - size);
    std::memcpy(packet.data() + offsetof(metaserver_header, length), &length, sizeof(length));
}

metaserver_packet build_login_packet(const login_body &body) { return build_packet(kind_login, body); }
metaserver_packet build_lobby_player_data_packet(packet_bytes data) { return build_packet(kind_player_data, data); }
metaserver_packet build_remove_game_packet() { return build_packet(kind_remove_game); }
metaserver_packet build_player_mode_packet(bool is_in_game) { return build_packet(kind_player_mode, uint16_t{is_in_game}); }
metaserver_packet build_room_ready_packet() { return build_packet(kind_room_ready); }
metaserver_packet build_game_players_packet(uint32_t game_id) { return build_packet(kind_game_players, game_id); }
void append_game_player(metaserver_packet &packet, uint32_t player_id) { append_field(packet, player_id); }
metaserver_packet build_game_started_packet() { return build_packet(kind_game_started); }
metaserver_packet build_start_game_packet(uint32_t seconds) { return build_packet(kind_start_game, seconds, uint64_t{0}); }
metaserver_packet build_find_player_packet(const char *name) { return build_packet(kind_find_player, name); }
metaserver_packet build_buddy_players_request_packet() { return build_packet(kind_buddies_request); }
metaserver_packet build_order_members_request_packet() { return build_packet(kind_order_members_request); }
metaserver_packet build_room_data_packet(packet_bytes data) { return build_packet(kind_room_data, data); }
metaserver_packet build_keep_alive_packet() { return build_packet(kind_keep_alive); }

metaserver_packet build_room_login_packet(const room_login_token &token, const char *user_name)
{
    return build_packet(kind_room_login, token, user_name);
}

metaserver_packet build_create_game_packet(uint16_t port, bool is_private, packet_bytes data)
{
    return build_packet(kind_create_game, port, uint16_t{is_private}, data);
}

metaserver_packet build_challenge_answer_packet(const login_challenge &answer)
{
    return build_packet(kind_challenge_answer, answer);
}

metaserver_packet build_game_score_packet(uint32_t game_id, const game_result &result)
{
    return build_packet(kind_game_score, game_id, result);
}

metaserver_packet build_version_reply_packet(const std::array<uint32_t, 4> &versions)
{
    return build_packet(kind_version_reply, versions);
}

metaserver_packet build_game_search_packet(const game_search_query &query)
{
    return build_packet(kind_game_search, query.words, std::end(query.words)[-1], +query.game_name, +query.map_name);
}

metaserver_packet build_buddy_change_packet(uint32_t player_id, bool adds)
{
    return build_packet(kind_buddy_change, player_id, uint32_t{adds});
}

metaserver_packet build_player_info_request_packet(uint32_t player_id)
{
    return build_packet(kind_player_info_request, player_id);
}

metaserver_packet build_player_info_texts_packet(const player_info_texts &texts)
{
    metaserver_packet packet = build_packet(kind_player_info_texts);
    for (const std::string &text : cut_info_texts(texts))
        append_field(packet, text.c_str());
    return packet;
}

metaserver_packet build_directed_data_packet(uint32_t player_id, uint32_t value, packet_bytes data)
{
    return build_packet(kind_directed_data, player_id, value, data);
}

void append_room_entry(metaserver_packet &packet, const room_entry &entry) { append_field(packet, entry); }

void append_player_entry(metaserver_packet &packet, player_entry entry, packet_bytes data)
{
    entry.data_size = static_cast<uint16_t>(data.size());
    append_field(packet, entry);
    append_field(packet, data);
}

void append_room_player_entry(metaserver_packet &packet, uint32_t room, const player_entry &entry, packet_bytes data)
{
    append_field(packet, room);
    append_player_entry(packet, entry, data);
}

void append_game_entry(metaserver_packet &packet, game_entry entry, packet_bytes data)
{
    entry.data_size = static_cast<uint16_t>(data.size());
    append_field(packet, entry);
    append_field(packet, data);
}

metaserver_packet build_message_packet(uint32_t code)
{
    return build_packet(kind_message, code, code < std::size(message_texts) ? message_texts[code] : "");
}

metaserver_packet build_player_info_packet(const player_info_record &info)
{
    const packet_bytes record = {reinterpret_cast<const uint8_t *>(&info), sizeof(info)};
    metaserver_packet packet = build_packet(kind_player_info, record.first(info_head_size), record.last(info_tail_size),
        +info.login_name, +info.player_name, +info.order_name);
    for (const std::string &text : get_player_info_texts(info))
        append_field(packet, text.c_str());
    return packet;
}

// Reading.

std::optional<std::string> take_text(packet_bytes &rest)
{
    const auto text_end = std::ranges::find(rest, 0);
    if (text_end == rest.end())
        return std::nullopt;
    std::string text(rest.begin(), text_end);
    rest = rest.subspan(text.size() + 1);
    return text;
}

std::optional<room_entry> get_room_list_entry(packet_bytes packet, int32_t index)
{
    const packet_bytes entry = find_entry(get_packet_body(packet), room_entries, index);
    return entry.empty() ? std::nullopt : std::optional(read_record<room_entry>(entry));
}

std::optional<listed_player> get_player_list_entry(packet_bytes packet, int32_t index)
{
    const packet_bytes entry = find_entry(get_packet_body(packet), player_entries, index);
    return entry.empty() ? std::nullopt : std::optional(read_listed_player(0, entry));
}

std::optional<listed_player> get_room_player_list_entry(packet_bytes packet, int32_t index)
{
    const packet_bytes entry = find_entry(get_packet_body(packet), room_player_entries, index);
    if (entry.empty())
        return std::nullopt;
    return read_listed_player(read_record<uint32_t>(entry), entry.subspan(sizeof(uint32_t)));
}

std::optional<listed_game> get_game_list_entry(packet_bytes packet, int32_t index)
{
    const packet_bytes entry = find_entry(get_packet_body(packet), game_entries, index);
    if (entry.empty())
        return std::nullopt;
    return listed_game{read_record<game_entry>(entry), entry.subspan(sizeof(game_entry))};
}

std::vector<order_member> get_order_member_entries(packet_bytes packet)
{
    const packet_bytes body = get_packet_body(packet), list = skip_bytes(body, sizeof(uint32_t));
    std::vector<order_member> members(std::min<size_t>(read_record<uint32_t>(body), list.size() / sizeof(order_member)));
    for (size_t i = 0; i < members.size(); ++i)
        members[i] = read_record<order_member>(list.subspan(i * sizeof(order_member)));
    return members;
}

std::string get_metaserver_message_text(packet_bytes packet)
{
    packet_bytes rest = skip_bytes(packet, header_size + sizeof(uint32_t));
    return take_text(rest).value_or("");
}

std::string get_metaserver_message_second_text(packet_bytes packet)
{
    packet_bytes rest = skip_bytes(packet, header_size + sizeof(uint32_t));
    take_text(rest);
    return take_text(rest).value_or("");
}

bool unpack_player_info(player_info_record &info, packet_bytes body)
{
    packet_bytes rest = skip_bytes(body, info_head_size + info_tail_size);
    const auto login_name = take_text(rest), player_name = take_text(rest), order_name = take_text(rest);
    player_info_texts texts;
    for (std::string &text : texts) {
        const std::optional<std::string> taken = take_text(rest);
        if (!taken) // also when any before it is missing
            return false;
        text = *taken;
    }
    info = read_record<player_info_record>(body.first(info_head_size));
    std::memcpy(reinterpret_cast<uint8_t *>(&info) + info_tail_offset, &body[info_head_size], info_tail_size);
    copy_text(info.login_name, login_name->c_str());
    copy_text(info.player_name, player_name->c_str());
    copy_text(info.order_name, order_name->c_str());
    char *place = info.texts;
    for (const std::string &text : cut_info_texts(texts))
        place = std::ranges::copy(text, place).out + 1;
    return true;
}

player_info_texts get_player_info_texts(const player_info_record &info)
{
    packet_bytes rest = {reinterpret_cast<const uint8_t *>(info.texts), sizeof(info.texts)};
    player_info_texts texts;
    for (std::string &text : texts)
        text = take_text(rest).value_or("");
    return texts;
}

} // namespace vask
