// The dialogs that open over the lobby's screen. The connection is kept going meanwhile, and its end closes them.
//
// Today's programs don't call run_room_choice.
#pragma once

#include "metaserver/lobby_texts.h"
#include "metaserver/metaserver_packets.h"
#include "screens/player_list.h"

namespace vask {

// Each run is one pass of the main loop and of the connection. The item that was hit; no_item.
dialog *new_lobby_dialog(tag layout, tag background, uint16_t default_item, uint16_t cancel_item, uint16_t flags = 0);
uint16_t run_lobby_dialog(dialog *owner);

// For as long as a server is awaited: it says so after a while, and takes the player's Cancel.
class calling_dialog {
public:
    explicit calling_dialog(uint32_t milliseconds_before = 1000);
    calling_dialog(const calling_dialog &) = delete;
    ~calling_dialog();

    bool is_cancelled(); // once it is open, after a pass of the main loop

private:
    uint32_t opening_time;
    dialog *owner = nullptr;
};

bool ask_question(dialog *question); // and disposes it; the connection waits. True: its default item was hit

void show_join_failed(lobby_text reason);
uint16_t run_player_search(); // the room of the player that was chosen; no_room
void run_player_info(const player_list_row &player);
void run_game_search(tag map_to_search);
uint16_t run_room_choice(); // from a plain list of all rooms; no_room

// A question, also during the login. True: the page will be opened when the program ends.
bool offer_web_page(const std::string &text, const std::string &address);

// The server's answers. They do nothing unless their dialog waits for them.
void add_player_search_result(const char *name, uint32_t room, int32_t value);
void take_player_info(packet_bytes body);

uint16_t room_index_from_text(const std::string &text); // of a search result; no_room

} // namespace vask
