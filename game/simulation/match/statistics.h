// The running account of a game: who hurt and killed whom, and how players and teams rank.
//
// Each hit is tallied at once; every 16th tick scoring.h turns the tallies into results and decides
// whether the game is over. The account outlives its map: the screens after a game read it.
#pragma once

#include "simulation/match/players.h"

#include <cstdint>
#include <span>

namespace vask {

// Damage counts in points: a unit's whole vitality is worth 256 times its cost.
struct player_tally { // of an attacker, by the victims' player
    uint32_t damage_dealt_to[maximum_players];
    uint32_t kills_of[maximum_players];
};

constexpr int16_t no_player_tally = maximum_players;
struct statistics_sample {
    player_tally tallies[maximum_players + 1];
    int32_t team_points[maximum_teams];
};

struct unit_type_statistics { // of one unit definition, and so of one player
    int32_t units_received;
    int32_t vitality_received;
    int32_t units_alive; // a tally: only a kill or a new owner takes one away
    int32_t vitality_and_damage_taken;
    int32_t kills, damage_dealt; // among other teams

    int32_t get_units_lost() const { return units_received - units_alive; }
};

struct battle_result { // a value is units times their cost
    int32_t units_lost, value_lost;
    int32_t units_alive, value_alive;
    int32_t kills;
    int32_t damage_score; // dealt to other teams, less what came of oneself or of nobody
};

struct player_result : battle_result {
    int16_t player;
};

struct team_result : battle_result { // of the players who started in it
    int16_t team;
    int16_t place; // from 0; equals share one
    int32_t score; // by the rule of the game's type
};

// Sums wrap round alike on every machine.
constexpr void add_to_tally(int32_t &tally, int64_t amount) { tally = static_cast<int32_t>(tally + amount); }

void initialize_statistics();
void initialize_statistics_for_new_map(); // after the players and teams
void invalidate_statistics();             // at a map's end
void mark_statistics_valid();             // for the screens after a network game

void update_statistics(); // once a tick
void evaluate_game_end_now();
uint16_t get_statistics_update_count(); // evaluations since the map's start

// The attacker may be NONE. The victim's player counts only when its definition has none.
void record_damage_statistics(int16_t attacker_unit_definition, int16_t victim_unit_definition, int16_t damage, bool is_killed,
    bool victim_is_key_unit, bool victim_is_unscored, int16_t victim_player);
void record_unit_statistics(int16_t unit_definition, int32_t unit_delta, int32_t vitality_delta);
void record_team_points(int16_t team_index, int16_t points);

std::span<const unit_type_statistics> get_unit_statistics(); // by unit definition
const unit_type_statistics &get_unit_type_statistics(int16_t unit_definition);
const statistics_sample &get_statistics_totals();

// When twenty samples are full, pairs of them become one.
struct statistics_history {
    std::span<const statistics_sample> samples; // the last is being filled
    int32_t ticks_per_sample, ticks_into_sample;
};
statistics_history get_statistics_history();

} // namespace vask
