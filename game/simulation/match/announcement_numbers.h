// The numbered notices of a game, spoken and written: time running out, a team's end, alliances.
#pragma once

#include <cstdint>

namespace vask {

enum announcement : int16_t {
    announcement_five_minutes_left,
    announcement_one_minute_left,
    announcement_30_seconds_left,
    announcement_one_capture_short,
    announcement_sudden_death = 5,
    announcement_game_over = 6,
    announcement_casualty = 7,
    announcement_casualties = 8,
    announcement_single_player_out = 9,
    announcement_team_out = 10,
    announcement_flag_taken = 11,
    announcement_flag_contested = 12,
    announcement_flag_lost = 13,
    announcement_ball_taken = 14,
    announcement_ball_contested = 15,
    announcement_ball_lost = 16,
    announcement_unit_left = 19,
    announcement_unit_joined = 20,
    announcement_message = 21,
    announcement_message_to_team = 22,
    announcement_own_team_scored = 23,
    announcement_other_team_scored = 24,
    announcement_battle_begins = 25,
    announcement_allied = 26,
    announcement_no_longer_allied = 27,
    announcement_own_team_out = 28,
};

} // namespace vask
