// The list of a game's players, by teams: a row with the team's name, then its captain and the others.
//
// A player is named by an id of the caller's. What the lists of other players show is drawn alike.
//
// Today's programs don't call player_list_set_player_display_data.
#pragma once

#include "bitmap_dialogs/list_control.h"
#include "simulation/match/players.h"

namespace vask {

enum player_row_flags : uint16_t {
    player_row_leads_list = 0x01, // before all without it, and selectable
    player_row_is_team = 0x02,
    player_row_is_muted = 0x04,
    player_row_is_host = 0x08, // its id is 0
    player_row_is_dimmed = 0x10,
    player_row_has_no_team = 0x20, // isn't indented
};

constexpr uint16_t last_rank = 800, no_rank = 0xFFFF; // in the appearance's order key
constexpr uint16_t player_has_pattern = 0x2;          // in the player's flags

struct player_list_row {
    player_information player;
    uint32_t id, extra; // the caller's
    uint16_t flags;
    int16_t sort_key;
};

int32_t player_list_handler(const control_event &event); // 'plli'
void draw_player_row(bitmap &destination, const rectangle &row, const rectangle &clip, const void *data, uint16_t size,
    int16_t font, uint16_t state);
int32_t compare_player_rows(const void *a, uint16_t a_size, const void *b, uint16_t b_size);

void player_list_add_player(
    dialog *owner, uint16_t item, const player_information &player, uint32_t id, uint32_t extra, bool is_selectable);
void player_list_update_player(dialog *owner, uint16_t item, const player_information &player, uint32_t id);
void player_list_set_player_display_data(dialog *owner, uint16_t item, const player_appearance &appearance, uint32_t id);
void player_list_remove_player(dialog *owner, uint16_t item, uint32_t id);

// For many changes at once, to players without teams; then the list is sorted. A player who is there stays selected
// and muted.
void player_list_put_player(
    dialog *owner, uint16_t item, const player_information &player, uint32_t id, uint32_t extra, bool is_selectable);
void player_list_drop_player(dialog *owner, uint16_t item, uint32_t id);
void player_list_sort(dialog *owner, uint16_t item);

// Null when there is none. Good until rows are added or removed.
const player_list_row *player_list_get_player(dialog *owner, uint16_t item, uint32_t id);
const player_list_row *player_list_get_selected(dialog *owner, uint16_t item);

inline bool player_list_test_click_flag(dialog *owner, uint16_t item) // the row was selected with a modifier key
{
    return list_control_test_flags(owner, item, list_modified_selection);
}

void player_list_select_player(dialog *owner, uint16_t item, uint32_t id);
void player_list_set_player_muted(dialog *owner, uint16_t item, uint32_t id, bool is_muted);
void player_list_set_enabled(dialog *owner, uint16_t item, bool is_enabled);

} // namespace vask
