#include "metaserver/lobby_records.h"

#include "cseries/byte_swapping.h"
#include "cseries/text.h"
#include "tag_files/tag_files.h"

#include <string_view>

namespace vask {

namespace {

constexpr size_t longest_name = 31, longest_map_name = 63, longest_chat_text = 255;

// Two texts follow each of these.

struct metaserver_player_data {
    int8_t icon, rank_icon;
    uint16_t state;
    rgb_color primary_color, secondary_color;
    uint16_t reserved[9];
};
constexpr int16_t player_data_codes[] = {_begin_bs_array, 1, 2, _begin_bs_array, 18, _2byte, _end_bs_array, _end_bs_array};
const registered_byte_swap_definition player_data_order(
    "metaserver player data", sizeof(metaserver_player_data), player_data_codes);

struct chat_message_head {
    uint16_t type;   // 0
    uint16_t length; // with the texts
    rgb_color color;
    uint16_t flags, unused;
    uint32_t sender, target;
};
constexpr uint16_t chat_is_private = 0x1;
constexpr int16_t chat_codes[] = {
    _begin_bs_array, 1, _2byte, _2byte, _2byte, _2byte, _2byte, 2, _2byte, _2byte, _4byte, _4byte, _end_bs_array};
const registered_byte_swap_definition chat_order("lobby chat message", sizeof(chat_message_head), chat_codes);

struct packed_game {
    new_game_parameters parameters;
    uint32_t tag_checksum, lobby_value;
    uint16_t flags;
    uint8_t player_count, reserved;
};
static_assert(sizeof(metaserver_player_data) == 38 && sizeof(chat_message_head) == 24 && sizeof(packed_game) == 568);

void byte_swap_chat_message(chat_message_head &head) { byte_swap_data(chat_order, &head); }

void byte_swap_packed_game(packed_game &game)
{
    byte_swap_new_game_parameters(game.parameters);
    game.tag_checksum = swap_bytes(game.tag_checksum);
    game.lobby_value = swap_bytes(game.lobby_value);
    game.flags = swap_bytes(game.flags);
}

std::string_view cut(const char *text, size_t longest) { return {text, strnlen(text, longest)}; }

template <class record> std::vector<uint8_t> join(const record &head, std::string_view first, std::string_view second)
{
    std::vector<uint8_t> bytes(sizeof(head) + first.size() + second.size() + 2);
    std::memcpy(bytes.data(), &head, sizeof(head));
    std::ranges::copy(second, std::ranges::copy(first, &bytes[sizeof(head)]).out + 1);
    return bytes;
}

template <class record> struct record_with_texts {
    record head;
    packet_bytes rest;
    std::optional<std::string> first, second; // with the second, all is there

    explicit record_with_texts(packet_bytes bytes)
        : head(read_record<record>(bytes)), rest(skip_bytes(bytes, sizeof(record))), first(take_text(rest)),
          second(take_text(rest))
    {
    }
};

} // namespace

std::vector<uint8_t> pack_player_data(const player_appearance &appearance, uint16_t state)
{
    metaserver_player_data head = {static_cast<int8_t>(appearance.icon), static_cast<int8_t>(appearance.order_key), state,
        appearance.primary_color, appearance.secondary_color, {}};
    byte_swap_data(player_data_order, &head);
    return join(head, cut(appearance.player_name, longest_name), cut(appearance.team_name, longest_name));
}

bool unpack_player_data(packet_bytes data, player_appearance &appearance, uint16_t &state)
{
    record_with_texts<metaserver_player_data> read(data);
    byte_swap_data(player_data_order, &read.head);
    appearance = {.icon = static_cast<uint16_t>(read.head.icon),
        .order_key = static_cast<uint16_t>(read.head.rank_icon),
        .primary_color = read.head.primary_color,
        .secondary_color = read.head.secondary_color};
    copy_text(appearance.player_name, read.first.value_or("").c_str());
    copy_text(appearance.team_name, read.second.value_or("").c_str());
    state = read.head.state;
    return read.second && read.rest.empty() && data.size() <= longest_player_data;
}

std::vector<uint8_t> build_chat_message(const lobby_chat_message &message)
{
    const std::string_view name = cut(message.name.c_str(), longest_name), text = cut(message.text.c_str(), longest_chat_text);
    chat_message_head head = {0, static_cast<uint16_t>(sizeof(head) + name.size() + text.size() + 2), message.color,
        message.is_private ? chat_is_private : uint16_t{0}, 0, message.sender, message.target};
    byte_swap_chat_message(head);
    return join(head, name, text);
}

std::optional<lobby_chat_message> read_chat_message(packet_bytes body)
{
    record_with_texts<chat_message_head> read(body);
    if (!read.second || read.head.type != 0)
        return std::nullopt;
    byte_swap_chat_message(read.head);
    return lobby_chat_message{read.head.color, (read.head.flags & chat_is_private) != 0, read.head.sender, read.head.target,
        *read.first, *read.second};
}

std::vector<uint8_t> pack_game_description(const game_description &description, uint16_t room)
{
    packed_game head = {description.parameters, get_tag_checksum(), description.lobby_value,
        static_cast<uint16_t>(description.flags | (description.password[0] ? game_has_password : 0)), description.player_count,
        0};
    head.parameters.room = room;
    byte_swap_packed_game(head);
    return join(head, cut(description.name, longest_name), cut(description.map_name, longest_map_name));
}

bool unpack_game_description(const listed_game &game, game_description &description)
{
    record_with_texts<packed_game> read(game.data);
    if (!read.second)
        return false;
    byte_swap_packed_game(read.head);
    description = {.parameters = read.head.parameters,
        .host_address = game.entry.address,
        .port = game.entry.port,
        .flags = read.head.flags,
        .game_id = game.entry.game_id,
        .tag_checksum = read.head.tag_checksum,
        .lobby_value = read.head.lobby_value,
        .player_count = read.head.player_count,
        .time_left = static_cast<int16_t>(game.entry.time_left)};
    copy_text(description.name, read.first->c_str());
    copy_text(description.map_name, read.second->c_str());
    copy_text(description.password, read.head.flags & game_has_password ? "a" : "");
    return true;
}

} // namespace vask
