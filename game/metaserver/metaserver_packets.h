// The packets that pass between the lobby's client and its servers: a header, and a body that the kind lays out.
//
// A packet is built and read in this machine's byte order, and turned just before it is sent and just after it
// has come. Nothing in it is aligned. No reader leaves the packet, whatever its counts and lengths claim.
//
// Today's programs don't call append_room_entry, append_player_entry, append_room_player_entry,
// append_game_entry, build_message_packet and build_player_info_packet.
#pragma once

#include "images/colors.h"
#include "networking/transport/network_queues.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vask {

struct game_result;

using metaserver_packet = std::vector<uint8_t>;
using packet_bytes = std::span<const uint8_t>;

constexpr int32_t metaserver_queue_size = 16384; // packets are shorter
constexpr size_t longest_player_data = 128;
constexpr uint32_t no_lobby_id = 0xFFFFFFFF; // of players and games

enum metaserver_kind : uint16_t {
    // From a server.
    kind_room_list,
    kind_player_list,
    kind_game_list,
    kind_message,
    kind_message_with_two_texts,
    kind_data_chunk,
    kind_login_challenge,
    kind_login_successful,
    kind_own_player_data,
    kind_room_login_successful,
    kind_server_text,
    kind_version_request = 12,
    kind_game_search_results,
    kind_player_search_results,
    kind_buddies_online,
    kind_order_members_online,
    kind_player_info,
    kind_update_info,
    kind_buddy_list,
    kind_order_member_list,
    // From the client.
    kind_login = 100,
    kind_room_login,
    kind_logout,
    kind_player_data,
    kind_create_game,
    kind_remove_game,
    kind_change_room,
    kind_player_mode,
    kind_data_chunk_reply,
    kind_challenge_answer,
    kind_room_ready,
    kind_game_players,
    kind_game_score,
    kind_game_started,
    kind_start_game,
    kind_version_reply,
    kind_game_search,
    kind_find_player,
    kind_buddies_request,
    kind_order_members_request,
    kind_buddy_change,
    kind_player_info_request,
    kind_player_info_texts,
    // Both ways.
    kind_room_data = 200,
    kind_directed_data,
    kind_keep_alive,
};

enum metaserver_message : uint32_t { // those that mean something to the client
    message_games_not_allowed = 1,
    message_wrong_game_version,
    message_bad_user_or_password,
    message_user_is_logged_in = 6,
    message_login_succeeded = 8,
    message_account_is_logged_in = 12,
    message_room_is_full,
    message_account_is_locked,
    message_service_is_shut_down,
};

struct metaserver_header {
    uint16_t magic;
    uint16_t kind;
    uint32_t length; // with the header
};

// Bodies.

using login_challenge = std::array<uint8_t, 16>; // and its answer
using room_login_token = std::array<uint8_t, 32>;

struct login_body {
    uint16_t unused_0;
    uint16_t version;
    uint32_t appearance_has_changed;
    uint32_t player_id;
    uint16_t always_one;
    uint16_t player_data_size;
    char product[32], build_date[32], build_time[32], user_name[32];
    uint8_t player_data[longest_player_data];
    uint16_t language, unused_274;
};
static_assert(sizeof(login_body) == 276 && offsetof(login_body, player_data) == 144);

enum challenge_type : uint16_t {
    plain_challenge, // the answer is the password
    mixed_challenge, // the password and its end, filled up with password_padding, are mixed with the challenge
};
constexpr uint8_t password_padding = '*'; // a server has to use the same

struct challenge_body {
    uint16_t type;
    login_challenge challenge;
};

struct login_successful_body {
    uint32_t player_id;
    uint16_t order, unused;
    room_login_token token;
};

struct room_login_successful_body {
    uint32_t player_id;
    uint16_t room_word, unused; // see set_current_room
};

struct update_offer {
    uint32_t size;
    uint32_t address;
    uint16_t port, unused;
};

constexpr uint16_t any_game_type = 0xFFFF;
enum search_wish : uint16_t { search_without, search_with, search_either };
enum game_search_word : size_t { // the first is always 0xFFFF; behind the type, all are of search_wish
    game_type_word = 1,
    unused_word,
    veterans_word,
    teams_word,
    alliances_word,
    enemies_on_map_word,
};

struct game_search_query {
    uint16_t words[7] = {0xFFFF, any_game_type}; // by game_search_word
    uint16_t unused;
    char game_name[32], map_name[64];
};
static_assert(sizeof(game_search_query) == 112);

struct results_record { // of a player or an order, in one kind of game or in all
    int16_t games, wins;
    uint16_t unused_4[2];
    int32_t damage_done, damage_taken;
    uint16_t unused_16[2];
    int16_t points;
    uint16_t unused_22[3];
    uint32_t rank;
    uint8_t unused_32[16];
};

struct reference_record { // what everybody has achieved
    uint8_t unused_0[32];
    struct measure {
        uint32_t average, best;
    } points, unused_40, wins, damage_done, damage_taken;
};

constexpr size_t info_record_count = 36, info_text_count = 4, info_texts_size = 432;

struct player_info_record {
    uint32_t unused_0[2];
    uint16_t order; // 0: none
    uint16_t icon;
    rgb_color primary_color, secondary_color;
    results_record results[info_record_count];
    char login_name[16], player_name[32], order_name[32];
    char texts[info_texts_size]; // four, one after the other
    uint32_t ranked_players, ranked_orders;
    reference_record references[info_record_count];
};
static_assert(sizeof(player_info_record) == 4868 && offsetof(player_info_record, login_name) == 1756 &&
    offsetof(player_info_record, references) == 2276);

using player_info_texts = std::array<std::string, info_text_count>;

// Entries of lists.

enum list_verb : uint8_t { verb_add, verb_remove, verb_update };

struct room_entry {
    uint16_t room;
    uint16_t player_count;
    uint32_t address;
    uint16_t port;
    uint16_t game_count;
    uint16_t kind;
    uint16_t unused[5];
};

enum player_entry_flags : uint16_t { entry_has_pattern = 0x1, entry_has_highest_rank = 0x4 };

struct player_entry {
    uint16_t verb;
    uint16_t flags;
    uint32_t unused_4;
    uint32_t player_id;
    uint32_t extra; // of buddies and members of the order: their room
    uint16_t rank_icon;
    uint16_t data_size;
    uint16_t order;
    uint16_t unused_22;
};

struct game_entry {
    uint32_t game_id;
    uint32_t address;
    uint16_t port;
    uint8_t verb, unused_11;
    uint32_t time_left; // the low half counts
    uint32_t unused_16;
    uint16_t data_size;
    uint8_t unused_22[10];
};
static_assert(sizeof(room_entry) == 24 && sizeof(player_entry) == 24 && sizeof(game_entry) == 32);

enum buddy_status : uint8_t { no_buddy, buddy_is_present = 2 }; // any but 0 is a buddy

struct buddy_entry {
    uint32_t player_id; // no_lobby_id ends the list
    uint8_t status;
    uint8_t unused[3];
};
using buddy_list = std::array<buddy_entry, 8>;

struct order_member {
    uint32_t player_id;
    uint32_t is_present;
};

// The stream.

packet_reading read_metaserver_packet(network_queue &queue, metaserver_packet &packet); // still in network order
bool byte_swap_metaserver_packet(metaserver_packet &packet, bool to_network); // false: unknown or too short, and unchanged

// Building.

metaserver_packet start_metaserver_packet(metaserver_kind kind);
void append_to_metaserver_packet(metaserver_packet &packet, const void *data, size_t size);

metaserver_packet build_login_packet(const login_body &body);
metaserver_packet build_room_login_packet(const room_login_token &token, const char *user_name);
metaserver_packet build_lobby_player_data_packet(packet_bytes data);
metaserver_packet build_create_game_packet(uint16_t port, bool is_private, packet_bytes data);
metaserver_packet build_remove_game_packet();
metaserver_packet build_player_mode_packet(bool is_in_game);
metaserver_packet build_challenge_answer_packet(const login_challenge &answer);
metaserver_packet build_room_ready_packet();
metaserver_packet build_game_players_packet(uint32_t game_id);
void append_game_player(metaserver_packet &packet, uint32_t player_id);
metaserver_packet build_game_score_packet(uint32_t game_id, const game_result &result);
metaserver_packet build_game_started_packet();
metaserver_packet build_start_game_packet(uint32_t seconds);
metaserver_packet build_version_reply_packet(const std::array<uint32_t, 4> &versions);
metaserver_packet build_game_search_packet(const game_search_query &query);
metaserver_packet build_find_player_packet(const char *name);
metaserver_packet build_buddy_players_request_packet();
metaserver_packet build_order_members_request_packet();
metaserver_packet build_buddy_change_packet(uint32_t player_id, bool adds);
metaserver_packet build_player_info_request_packet(uint32_t player_id);
metaserver_packet build_player_info_texts_packet(const player_info_texts &texts); // cut to what a player's record holds
metaserver_packet build_room_data_packet(packet_bytes data);
metaserver_packet build_directed_data_packet(uint32_t player_id, uint32_t value, packet_bytes data);
metaserver_packet build_keep_alive_packet();

// For a server. Its other packets are a header and one of the bodies above, or a text.
void append_room_entry(metaserver_packet &packet, const room_entry &entry);
void append_player_entry(metaserver_packet &packet, player_entry entry, packet_bytes data);
void append_room_player_entry(metaserver_packet &packet, uint32_t room, const player_entry &entry, packet_bytes data);
void append_game_entry(metaserver_packet &packet, game_entry entry, packet_bytes data);
metaserver_packet build_message_packet(uint32_t code);
metaserver_packet build_player_info_packet(const player_info_record &info);

// Reading.

inline packet_bytes skip_bytes(packet_bytes bytes, size_t count) { return bytes.subspan(std::min(count, bytes.size())); }
inline packet_bytes get_packet_body(packet_bytes packet) { return skip_bytes(packet, sizeof(metaserver_header)); }

template <class record> record read_record(packet_bytes bytes) // zero where the bytes end
{
    record read{};
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof(read)), reinterpret_cast<uint8_t *>(&read));
    return read;
}

std::optional<std::string> take_text(packet_bytes &rest); // nothing when it has no end

struct listed_player {
    uint32_t room; // in lists of the players of all rooms
    player_entry entry;
    packet_bytes data;
};
struct listed_game {
    game_entry entry;
    packet_bytes data;
};

// Nothing from the first entry on that is not there whole.
std::optional<room_entry> get_room_list_entry(packet_bytes packet, int32_t index);
std::optional<listed_player> get_player_list_entry(packet_bytes packet, int32_t index);
std::optional<listed_player> get_room_player_list_entry(packet_bytes packet, int32_t index);
std::optional<listed_game> get_game_list_entry(packet_bytes packet, int32_t index);
inline std::optional<listed_player> get_player_data_packet_entry(packet_bytes packet)
{
    return get_player_list_entry(packet, 0);
}
std::vector<order_member> get_order_member_entries(packet_bytes packet);

std::string get_metaserver_message_text(packet_bytes packet);
std::string get_metaserver_message_second_text(packet_bytes packet);

bool unpack_player_info(player_info_record &info, packet_bytes body); // texts that are too long are cut
player_info_texts get_player_info_texts(const player_info_record &info);

} // namespace vask
