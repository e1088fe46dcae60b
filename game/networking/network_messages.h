// What the network game tells the player.
#pragma once

#include <cstdint>
#include <string>

namespace vask {

enum network_message : int16_t {
    network_message_join_team,
    network_message_disband_team,
    network_message_leave_team,
    network_message_cannot_join, // why
    network_message_waiting_for, // whom
    network_message_ending,
    network_message_starting,
    network_message_player_left, // who
    network_message_film_name,   // when
    network_message_no_protocol,
    network_message_player_limit, // how many
    network_message_unknown_protocol,
    network_message_cannot_log_in,
    network_message_log_in,
    network_message_ok,
    network_message_close_game,
    network_message_open_game,
    network_message_about_lobby,
    network_message_about_service,
    network_message_cannot_host, // why
    network_message_connection_lost,
    network_message_no_chat = 22,
    network_message_no_new_game,
    network_message_game_name,
    network_message_team_name,     // whose
    network_message_cannot_gather, // why
    network_message_bad_configuration,
    network_message_other_version = 30,
    network_message_lock_team = 32,
    network_message_unlock_team,
    network_message_captain,
    network_message_when_ready, // the labels of one button
    network_message_when_not_ready,
    network_message_film_not_saved,
    network_message_battle_won, // against the computer
    network_message_battle_lost,
    network_message_no_address,
    network_message_next_game, // is being gathered
    network_message_campaign_won,
    network_message_listener_is_gone,     // who
    network_message_newcomer_ends_series, // who
    network_message_series_goes_on,       // who has left
};

// Good until the map ends; "" when there is no such text.
const char *get_network_message(int16_t index);
const char *get_network_status_string(int16_t index); // the transport's

bool get_network_status_text(std::string &text); // true: network play is available; else the text says why not

} // namespace vask
