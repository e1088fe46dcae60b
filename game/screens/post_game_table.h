// The table of a finished game, and the header over it or over the graph.
//
// They read the statistics, the players and the teams, and nothing else of the map.
//
// Today's programs don't call postgame_table_get_mode.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

enum postgame_table_mode : uint16_t {
    table_of_game,   // teams and their players, by rank
    table_of_series, // of a network game: each player's sums over all games
};

constexpr size_t postgame_column_count = 8;
enum postgame_row_kind : uint8_t { row_of_player, row_of_team, row_of_member };
struct postgame_row {
    rgb_color color;
    postgame_row_kind kind;
    char cells[postgame_column_count][32];
};

int32_t postgame_table_handler(const control_event &event);
bool postgame_table_mode_is_valid(uint16_t mode);
void postgame_table_set_mode(dialog *owner, uint16_t item, uint16_t mode); // another than a valid one is refused
uint16_t postgame_table_get_mode(dialog *owner, uint16_t item);

int32_t postgame_header_handler(const control_event &event);
void postgame_header_set_mode(dialog *owner, uint16_t item, uint16_t mode, bool is_of_graph);

} // namespace vask
