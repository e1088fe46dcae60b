// The dialog after a network game: its results, a word about it, its film, and the way to the next one.
#pragma once

namespace vask {

// True: the player goes on to the host's next game. After an end that was not synchronized there is no connection
// any more, and only the results are left.
bool run_postgame_dialog(bool is_synchronized, bool has_won_campaign);

} // namespace vask
