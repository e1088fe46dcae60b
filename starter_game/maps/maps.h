// The maps of the starter game.
#pragma once

namespace starter_game {

struct land_plan;

const land_plan &get_valley(); // of the river
bool write_map_tags();

} // namespace starter_game
