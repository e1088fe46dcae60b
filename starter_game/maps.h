// The maps of the starter game.
#pragma once

namespace starter_game {

bool write_map_tags();

} // namespace starter_game
