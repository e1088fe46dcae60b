// The connection to the lobby's servers, together the metaserver: first to the login server, then to one room at a time.
//
// What the servers send becomes events for one procedure, which is called from idle_metaserver only and may call
// anything here. Challenges and keep-alives are answered without it. Without a connection, requests do nothing.
#pragma once

#include "metaserver/lobby_account.h"
#include "metaserver/metaserver_packets.h"
#include "networking/modules/network_modules.h"

namespace vask {

enum metaserver_event : uint16_t {
    // Without data.
    lobby_event_logged_in,
    lobby_event_wrong_version,
    lobby_event_games_not_allowed,
    lobby_event_bad_user_or_password,
    lobby_event_already_logged_in,
    lobby_event_room_is_full,
    lobby_event_account_is_locked,
    lobby_event_service_is_shut_down,
    lobby_event_data_chunk = 11,
    lobby_event_connection_lost = 13,
    // With a message packet. The lobby knows these four, but no packet stands for them.
    lobby_event_page_instead_of_lobby = 8, // these three: a text, and a web address
    lobby_event_first_page_offer,
    lobby_event_second_page_offer,
    lobby_event_new_host = 12, // its name
    // With what another player sent.
    lobby_event_room_data = 14,
    lobby_event_directed_data,
    // With the whole packet.
    lobby_event_player_list,
    lobby_event_room_list,
    lobby_event_game_list,
    lobby_event_own_player_data,
    lobby_event_room_login,
    lobby_event_other_message,
    lobby_event_server_text,
    lobby_event_version_request = 24,
    lobby_event_game_search_results,
    lobby_event_player_search_results,
    lobby_event_buddies_online,
    lobby_event_order_members_online,
    lobby_event_player_info,
    lobby_event_update_offer,
    lobby_event_buddy_list,
    lobby_event_order_member_list,
};
using metaserver_event_procedure = void (*)(metaserver_event event, packet_bytes data);

// The connection. These two wait for a server's answer, unless it is given up.
bool metaserver_login(const char *host, metaserver_event_procedure procedure, const login_record &login,
    const waiting_procedure &gives_up); // "host" or "host:port"
bool connect_to_room_server(
    uint32_t address, uint16_t port, const waiting_procedure &gives_up); // true: the room has let the player in
void idle_metaserver();
void metaserver_keep_alive(); // for times without idle calls
void metaserver_logout();     // from any state
bool metaserver_is_connected();

owned_config create_metaserver_config(const char *host, uint16_t port); // for a stream; null
std::string format_ipv4_address(uint32_t address);

// The room.
void send_room_ready(); // asks for its lists anew
void send_room_data(packet_bytes data);
void send_directed_data(uint32_t player_id, uint32_t value, packet_bytes data);
void set_metaserver_player_data(packet_bytes data);
void set_metaserver_player_mode(bool is_in_game); // coming back drops the packets that wait
void send_version_reply(int32_t update_number, int32_t highest_plugin_order);

// The hosted game. False: nothing was sent.
bool create_metaserver_game(uint16_t port, bool is_private, packet_bytes data);
bool update_metaserver_game(uint16_t port, bool is_private, packet_bytes data);
bool remove_metaserver_game();
void send_game_started();
void send_start_game(uint32_t seconds); // 0xFFFFFFFF: no time limit

// Any game.
void send_game_players(uint32_t game_id, std::span<const uint32_t> player_ids);
void send_game_score(uint32_t game_id, const game_result &result);
void set_game_search_query(const game_search_query &query); // and sends it
void send_game_search_query();                              // unless it asks for nothing
bool game_search_asks_for_anything();                       // a name, a map or a type

// Players.
void find_player_by_name(const char *name);
void update_buddy(uint32_t player_id, bool adds);
void request_buddy_list();
void request_order_list();
void request_player_info(uint32_t player_id);
void set_player_info_texts(const player_info_texts &texts);

uint32_t get_metaserver_player_id();
uint16_t get_login_value(); // the player's order
uint8_t get_buddy_status(uint32_t player_id);
std::span<const buddy_entry> get_buddy_list();
void set_buddy_list(const buddy_list &buddies);
std::span<const order_member> get_order_member_list();
void set_order_member_list(std::vector<order_member> members); // the first 50

} // namespace vask
