// Lands for players against each other.
//
// An arena is round, and its camps stand evenly about its middle. All that matters to a battle is made for one
// half of one camp's share and mirrored into the others: so any two camps face each other on equal terms.
#pragma once

#include "starter_game/maps/map_maker.h"

namespace starter_game {

struct arena {
    int16_t camps;
    land_plan plan;

    // So far out from the middle toward a camp, and so far to one side of that way.
    place get_place(int32_t camp, double out, double aside = 0) const;
    place get_border(int32_t camp, double out) const; // half way round to the next camp
    vask::angle get_facing(int32_t camp) const;       // toward the middle
};

constexpr double army_distance = 35;    // of a camp's front row from the middle
constexpr double lookout_distance = 34; // of the knolls between the camps
constexpr double goal_distance = 46;    // of the standing stones behind the camps of the hill

// An island in a ring of water, with a ford between each two camps; four camps have a bridge each too.
extern const arena pond_of_three, pond_of_four;
void furnish_pond(map_maker &map, const arena &pond);

// A bare hill over a heath, with pools between the camps.
extern const arena beacon_hill;
struct beacon_markers {
    marker_list models, fires;
};
beacon_markers furnish_hill(map_maker &map);

} // namespace starter_game
