// Which teams are friends. Both have to offer it; until then they fight on.
#pragma once

#include <cstdint>

namespace vask {

struct monster;

void reset_alliances();
void break_all_alliances(); // once two teams are left, and in sudden death, when no new ones are made
void set_team_alliance(int16_t team, int16_t other_team, bool is_offered);
void end_alliance(int16_t team, int16_t other_team); // a blow of the first has ended it, as everybody is told

bool team_offers_alliance(int16_t team, int16_t other_team);
bool teams_are_allied(int16_t team, int16_t other_team); // every team with itself
bool monsters_are_allied(const monster &a, const monster &b);

} // namespace vask
