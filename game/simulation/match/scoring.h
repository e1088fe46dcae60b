// The rules of the fourteen kinds of game: what scores, who ranks first, who is out, when it ends.
#pragma once

#include "simulation/match/statistics.h"

namespace vask {

constexpr int16_t ticks_between_evaluations = 15;

void clear_rankings(); // at a map's start

// Part of the simulation: it takes flags, kills the units of beaten teams and ends the game.
void evaluate_game_end();

// Best first, as of the last evaluation; one for each player and team of the game.
std::span<const player_result> get_player_rankings();
std::span<const team_result> get_team_rankings();
const player_result *find_player_result(int16_t player_index); // null: not ranked
const team_result *find_team_result(int16_t team_index);

// A team that doesn't exist is left alone.
void add_team_points(int16_t team_index, int16_t points);
void eliminate_team(int16_t team_index);

void choose_winning_team(); // unless there is one; a draw has none

} // namespace vask
