// What maps and their scripts can call on besides the armies: creatures, folk, works, fires, and the
// pictures around their stories.
#pragma once

#include "cseries/codes.h"

namespace starter_game {

using vask::operator""_tag;

// Units that live on their own, for the map actions 'chic', 'deer', 'peas' and 'soar'.
constexpr vask::tag hen_unit = "hen "_tag, deer_unit = "deer"_tag, villager_unit = "vill"_tag, crow_unit = "crow"_tag;

// Harmless, in the player's colours. The runner is faster than any soldier.
constexpr vask::tag guide_unit = "guid"_tag, porter_unit = "port"_tag, runner_unit = "runn"_tag;

// In the enemy's colours.
constexpr vask::tag powder_carrier_unit = "powd"_tag; // its special ability is to blow up
constexpr vask::tag looter_unit = "loot"_tag;         // picks up a carried_bomb and throws it
constexpr vask::tag captain_unit = "capt"_tag;        // worth four swordsmen
constexpr vask::tag straw_unit = "stra"_tag;          // stands still, and falls to a few arrows

// In his player's colours, in games between players.
constexpr vask::tag camp_captain_unit = "lord"_tag;

// Models. Each covers 2 x 2 cells and is placed as a building is; posts and beacons need a free cell all round.
constexpr vask::tag gate_post_model = "post"_tag; // of its five looks the last one glows
constexpr vask::tag beacon_model = "beac"_tag;    // its second look is lit
constexpr vask::tag stockade_model = "stoc"_tag;  // a piece of wall along x

// A model animation: a gate of 4 x 2 cells along x in such a wall. Run forward, it opens and lets units
// through. Its marker's elevation is a building's.
constexpr vask::tag palisade_animation = "pali"_tag;

// Local projectile groups, for markers; they go on until a script stops them.
constexpr vask::tag camp_fire = "camp"_tag;   // on the ground, with a column of smoke
constexpr vask::tag beacon_fire = "beac"_tag; // at a beacon's place; it burns in the basket
constexpr vask::tag tower_fire = "towe"_tag;  // at a tower's place; it burns on its top

// The pre-game and the post-game collection of a map. Those of the river are in menu_art.h.
constexpr vask::tag before_salt_road_art = "salb"_tag, after_salt_road_art = "sala"_tag;
constexpr vask::tag before_quarry_art = "quab"_tag, after_quarry_art = "quaa"_tag;

} // namespace starter_game
