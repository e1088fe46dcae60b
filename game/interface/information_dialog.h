// Help during a battle: tips for everyone, hints for this map, and what there is to do here.
//
// The status bar's information button opens and closes it.
#pragma once

namespace vask {

void open_tabbed_info_dialog(bool halts_game); // not while the player writes or wants to leave, nor on training maps
void close_tabbed_info_dialog();
bool tabbed_info_dialog_is_open();

} // namespace vask
