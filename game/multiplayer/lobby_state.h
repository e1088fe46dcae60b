// What the lobby's connection, its screen, its dialogs and its events share, and only they.
#pragma once

#include "metaserver/lobby_rooms.h"
#include "metaserver/metaserver_client.h"
#include "screens/player_list.h"

#include <set>
#include <string>

namespace vask {

struct dialog;

enum lobby_status : uint16_t {
    lobby_is_off,
    lobby_is_logging_in,
    lobby_is_logged_in,
    // Why it ends.
    lobby_refuses_password,
    lobby_refuses_version,
    lobby_allows_no_games,
    lobby_login_was_cancelled,
    lobby_is_unreachable,
    lobby_has_no_room,
    lobby_has_account_already,
    lobby_is_left_for_web_page,
    lobby_connection_is_lost,
    lobby_has_moved,
    lobby_offers_update,
    lobby_account_is_locked,
    lobby_is_shut_down,
};

struct lobby_state {
    lobby_status status = lobby_is_off;
    player_information *local_player = nullptr; // the caller's, while he logs in or is in the lobby
    uint32_t room_player_id = no_lobby_id;
    uint16_t local_rank_icon = no_rank;
    uint16_t current_room = no_room; // or the one that is being tried
    bool is_entering_room = false;
    bool player_data_is_acknowledged = false;
    std::optional<update_offer> offer; // kept until a login acts on it

    std::set<uint32_t> muted_players;

    dialog *screen = nullptr;
    struct {
        uint32_t id = no_lobby_id; // everybody
        std::string name;
        bool is_kept = false;        // for further lines, by a modifier key's click
        bool was_for_button = false; // perhaps not for the line that is begun
    } listener;                      // of the next line, also when he has left
    bool has_unsorted_players = false;
    bool has_sub_dialog = false;
};
extern lobby_state lobby;

void end_lobby_with(lobby_status reason); // the first reason stays
void handle_lobby_event(metaserver_event event, packet_bytes data);

} // namespace vask
