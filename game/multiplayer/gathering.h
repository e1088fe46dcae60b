// The players' time together before and after a game: its description, teams, readiness and chat, and the
// setup that comes of it.
//
// Nothing here changes a player's record directly: a change is published, and counts on every machine when it
// has come back. The server decides on teams and relays all chat. The dialogs only ask for changes, and show
// what has come.
#pragma once

#include "multiplayer/chat_list.h"
#include "networking/game_packets.h"
#include "networking/network_game_hooks.h"

#include <string>
#include <vector>

namespace vask {

// What the server, or the connection, presses in everybody's dialog.
enum remote_item : uint16_t {
    remote_leave_item = 4,
    remote_team_item = 11, // a request to the server; its value is whom to join, or NONE
    remote_start_item = 100,
    no_remote_item = 0xFFFF,
};

constexpr int32_t fewest_players_in_ranked_room = 4; // who play

struct chat_line {
    chat_speaker speaker;
    chat_line_kind kind;
    std::string text;
};

struct gathering_news {
    bool players_have_changed = false;
    bool game_has_changed = false;
    std::vector<chat_line> chat;
};

// Phases. Each dialog begins one and ends it.
void reset_gathering(const game_description &game); // for a new session
void begin_gathering(bool is_before_game);
void end_gathering();
void idle_gathering(); // moves the network until a remote item comes: what lies behind that is for the next phase
remote_item take_remote_item();
gathering_news take_gathering_news();

// The game.
const game_description &get_network_game_description(); // as the server sent it last
game_description &get_hosted_game_description();        // the server's own, which it edits
void announce_game(bool follows_game, tag next_map);    // the server, at the beginning; no_tag: the same map
void announce_changed_settings();                       // after the hosted description was edited
void drop_missing_plugins();                            // the server, when it lacks one of its own game's

// The players.
std::vector<player_information> get_displayed_players(); // by teams, and in colours that can be told apart
void set_local_player_ready(bool is_ready);
void request_team_change(int32_t target); // NONE: leave the team
void toggle_team_lock();
void remove_player_from_team(int32_t id); // by his captain
void kick_network_player(uint16_t id);    // by the host
bool can_be_joined(const player_information &player);
bool all_players_ready_to_start();
bool enough_players_to_start();

void send_chat(chat_audience audience, uint16_t target, const char *text);

// The server has all dialogs go on: from the one after a game to the one before the next, from that into it.
void send_start_item();
bool build_network_game_setup(game_setup &setup); // false: this machine takes no part

// What comes through the transport.
void handle_chat_packet(const network_packet_header &packet);
void handle_configuration_packet(const network_packet_header &packet);
void handle_game_description_packet(const network_packet_header &packet);
void handle_player_information_packet(const network_packet_header &packet);
void handle_player_joined(uint16_t id, const player_information &record);
void handle_gathered_player_left(const player_information &record); // he is no longer in the list
void store_player_information(uint16_t id, const player_information &record);
bool may_publish_record(
    uint16_t sender, uint16_t id, const player_information &stored, player_information &record); // amends it

} // namespace vask
