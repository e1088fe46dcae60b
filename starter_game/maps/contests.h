// What the games between players are about: flags and balls, a herd, and game to hunt.
#pragma once

#include "simulation/world/mesh_file.h"
#include "starter_game/art/art.h"

namespace starter_game {

// Each type of game has its own; those that are captured have numbers.
constexpr vask::tag get_flag_tag(vask::scoring_type type, int16_t number = vask::NONE)
{
    return "fl\0\0"_tag | static_cast<vask::tag>(('a' + type) << 8 | ('0' + number + 1));
}

constexpr vask::tag goal_ball = "goal"_tag; // for a Stampede without herds
constexpr vask::tag herd_unit = "shee"_tag, game_unit = "wild"_tag;

bool write_contest_tags();

} // namespace starter_game
