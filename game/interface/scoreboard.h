// The clock, and the teams with their scores, over the view.
//
// All of it shows at a game's start and end and while F7 is held; the clock alone when time matters. Against the
// computer the map's task has that place, but for F7.
#pragma once

#include "interface/overlay_canvas.h"

#include <cstdint>
#include <string>

namespace vask {

struct team_result;

void initialize_scoreboard(); // at start-up

enum class scoreboard_extent { nothing, title, all };
scoreboard_extent get_scoreboard_extent();

// Rows fill the view's height, column by column, and close up when they would not all be seen.
rectangle get_scoreboard_row_box(const overlay_canvas &canvas, int32_t number, int32_t row_count);

std::string get_game_clock_text();
std::string get_score_text(const team_result &result); // as the type of game counts

// The numbers of the flags that a team has captured, and a blank for each other.
std::string get_captured_flags_text(int16_t team_index);

} // namespace vask
