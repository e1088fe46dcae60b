// What is left of a game: its result for the lobby, and the standings of a series of games.
#pragma once

#include "simulation/match/players.h"

#include <cstddef>
#include <span>

namespace vask {

struct game_result_team {
    int16_t place; // NONE: not ranked
    int16_t captain;
    uint16_t is_present; // it had players at the start; else all is 0
    uint16_t is_out;
    uint32_t reserved;
};

struct game_result_player {
    int16_t team;
    uint16_t has_played; // 0: a spectator
    uint32_t result_word;
    uint32_t kills, units_lost;
    uint32_t damage; // in units of cost
    uint32_t value_lost;
    uint32_t lobby_word; // of its player information
};

constexpr uint32_t game_result_version = 258;

enum game_end_reason : uint16_t {
    game_was_played_out,
    game_broke_down, // it never began, or fell out of step
    game_was_left,
};

struct game_result {     // sent; all 0 on a machine that only watches
    uint16_t end_reason; // game_end_reason
    uint16_t net_game_type;
    uint32_t version;
    uint32_t time_limit, game_time;
    uint32_t lobby_word; // the local player's
    int16_t player_count, team_count;
    game_result_team teams[maximum_teams];
    game_result_player players[maximum_players];
};
static_assert(sizeof(game_result) == 664 && offsetof(game_result, teams) == 24 && offsetof(game_result, players) == 216);

void clear_game_result();
void build_game_result(uint16_t end_reason);
const game_result &get_metaserver_game_result(); // in this machine's byte order

struct post_game_standing { // sums over the games
    int16_t player;         // in the current game
    int16_t identifier;
    uint32_t points; // 16.16: one for a first place, a half for a second, a third for a third
    uint32_t units_lost, kills, damage_score;
    uint16_t places[3]; // how often first, second and third
};

void clear_post_game_standings();
void rebuild_post_game_standings(); // at a map's start: those who stay keep theirs
void update_post_game_standings();  // after a game; best first from then on
std::span<const post_game_standing> get_post_game_player_records();

} // namespace vask
