// The lobby's lists of games: those of the room, and those that a search has found.
//
// A game is named by its host's address and the lobby's number: a household has one address. Both lists ping the hosts; games
// that can be joined come first, the nearest at the top. There is one lobby screen at a time.
//
// Today's programs don't call game_list_select_game.
#pragma once

#include "bitmap_dialogs/list_control.h"
#include "networking/game_description.h"

namespace vask {

int32_t game_list_handler(const control_event &event); // 'gaml': the room's
int32_t opak_list_handler(const control_event &event); // 'opak': those found; repeats the search now and then

void game_list_start_pings(); // until the 'gaml' is disposed
void game_list_ping_reply(void *, uint32_t host_address, uint16_t sequence, uint32_t round_trip);

struct listed_game_key {
    uint32_t host_address, game_id;
    auto operator<=>(const listed_game_key &) const = default;
};
inline listed_game_key get_key(const game_description &game) { return {game.host_address, game.game_id}; }

// For both lists. The selection stays with its game.
void game_list_add_game(dialog *owner, uint16_t item, const game_description &game);    // or updates it
void game_list_update_game(dialog *owner, uint16_t item, const game_description &game); // or adds it
void game_list_remove_game(dialog *owner, uint16_t item, const listed_game_key &game);
void game_list_remove_all(dialog *owner, uint16_t item);
void game_list_select_game(dialog *owner, uint16_t item, const listed_game_key &game);
const game_description *game_list_get_selected_game(dialog *owner, uint16_t item); // null; good until the list changes

} // namespace vask
