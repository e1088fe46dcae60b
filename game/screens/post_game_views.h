// The results of a game in a dialog: two tables and five graphs under one header, and a button for each.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

struct postgame_views {
    uint16_t header_item, table_item, graph_item;
    uint16_t first_button; // of seven: the tables, then the graphs
};

void enable_postgame_views(dialog *owner, const postgame_views &views); // those that this game has; the first is shown
void show_postgame_view(dialog *owner, const postgame_views &views, uint16_t button); // any other item does nothing

} // namespace vask
