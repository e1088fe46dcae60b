// The lobby's screen: the room with its players, its games and its chat. The lobby's events fill its lists.
#pragma once

#include "bitmap_dialogs/dialogs.h"
#include "networking/game_description.h"

namespace vask {

enum lobby_item : uint16_t {
    lobby_room_item = 2,
    lobby_players_item,
    lobby_games_item,
    lobby_chat_item,
    lobby_leave_item,
    lobby_host_item,
    lobby_join_item,
    lobby_chat_line_item,
    lobby_mute_item,
    lobby_info_item,
    lobby_find_item,
    lobby_buddy_item,
    lobby_player_tabs_item,
    lobby_game_tabs_item,
    lobby_send_item,
    lobby_search_item,
    // These are not in the layout: they lie where the room's own lists do.
    lobby_found_games_item,
    lobby_order_item,
    lobby_buddies_item,
};

enum class lobby_choice { leave, join, host };

// The description is the game that the player would host, and becomes the one that he joins or hosts. The end of
// the connection leaves too.
lobby_choice run_lobby_screen(tag map_to_search, game_description &description);

void show_entered_room(dialog *screen); // empty, until its lists come
void update_room_counts(dialog *screen);

} // namespace vask
