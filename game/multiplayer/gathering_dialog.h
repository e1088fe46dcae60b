// What the dialogs before and after a game have in common: the players, the chat, and going on or leaving.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "multiplayer/gathering.h"

namespace vask {

enum gathering_item : uint16_t {
    gathering_leave_item = remote_leave_item,
    gathering_start_item,
    gathering_players_item,
    gathering_chat_item = 8,
    gathering_chat_line_item,
    gathering_send_item,
};

dialog *open_gathering_dialog(tag layout, bool is_before_game);
void close_gathering_dialog(dialog *owner);

// One pass of the main loop and of the network; then the players and the chat are shown as they are now.
struct gathering_event {
    uint16_t item; // that the player or the server hit; no_item
    bool players_have_changed, game_has_changed, connection_is_lost;
};
gathering_event run_gathering_dialog(dialog *owner);

} // namespace vask
