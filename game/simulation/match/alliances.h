// Which teams treat which others as friends. An alliance goes one way only, and ends when the other strikes.
#pragma once

#include <cstdint>

namespace vask {

struct monster;

void reset_alliances();
void break_all_alliances(); // once two teams are left, and in sudden death, when no new ones are made
void set_team_alliance(int16_t team, int16_t other_team, bool is_allied);

bool teams_are_allied(int16_t team, int16_t other_team); // every team with itself
bool monsters_are_allied(const monster &a, const monster &b);

} // namespace vask
