// The players and teams of a game.
//
// Each game setup carries one player_information a player. At the start of a map they become the
// records of two data arrays, and every machine comes to the same teams from the same list.
#pragma once

#include "cseries/data_arrays.h"
#include "images/colors.h"

#include <cstdint>

namespace vask {

constexpr int maximum_players = 16;
constexpr int maximum_teams = 16;

struct player_appearance { // stored and sent
    uint16_t icon;
    uint16_t order_key; // lists are sorted by it, higher first
    char player_name[32];
    char team_name[32];
    rgb_color primary_color;
    rgb_color secondary_color;
};
static_assert(sizeof(player_appearance) == 84);

enum player_flags : uint16_t {
    player_colors_its_units = 0x1, // else they wear the map's colours
    player_is_spectator = 0x4,     // in the player record: takes no part in play
    player_sort_mark = 0x8,
    player_leader_is_missing = 0x20,
    player_wants_to_watch = 0x40, // in the player information
};

constexpr uint16_t no_requested_team = 0xFFFF;

struct player_information { // stored and sent
    uint16_t requested_team;
    uint16_t is_computer_controlled;
    uint16_t flags;
    uint16_t order;             // of players in the lobby that he belongs to; 0: none
    int32_t captain_identifier; // whose team the player joins; NONE: leads its own, or has none yet
    int32_t identifier;
    uint32_t is_ready;
    uint32_t team_is_locked; // a captain takes no more players
    int32_t lobby_player;    // NONE outside the lobby
    uint8_t reserved_28[12];
    player_appearance appearance;
};
static_assert(sizeof(player_information) == 124);
inline bool is_captain(const player_information &player) { return player.captain_identifier == player.identifier; }

struct player {
    uint16_t datum_identifier;
    uint16_t flags;
    int16_t team; // NONE for spectators
    int16_t starting_team;
    uint16_t is_computer_controlled;
    int32_t identifier; // as in the player information
    uint32_t result_word;
    uint32_t lobby_word; // of the player information, for the game's result
    player_appearance appearance;
};

enum team_flags : uint16_t {
    team_is_out_of_the_game = 0x1,
    team_is_one_capture_short = 0x2, // of winning a flag game
};

struct team {
    uint16_t datum_identifier;
    uint16_t flags;
    uint32_t reserved[2];
    int16_t players_assigned; // while the teams are set up
    int16_t player_count;
    int16_t captain; // index of the leading player
    // Scoring and flags.
    int16_t captured_count;
    int16_t flags_held;
    int16_t most_flags_held;
    int16_t starting_player_count;
    int16_t points;
    uint32_t ticks_holding_flags;
    uint32_t time_of_last_flag;
    uint32_t time_at_maximum;
    uint32_t captured_flag_teams; // one bit a team
    uint32_t time_of_last_point;
};

extern data_array_of<player> players;
extern data_array_of<team> teams;

void initialize_players();
void dispose_players_for_map();
void recount_players_and_teams();

// At the start of a map. The list is put in playing order: spectators last.
void set_up_players_and_teams(int32_t count, player_information *list, int32_t local_player);

int16_t get_local_player_index(); // NONE: this machine only watches
int16_t get_local_team_index();
int16_t get_seeing_team_index(); // whose sight is shown. Who only watches a fight with the computer sees what the players see
bool local_player_is_captain();
int16_t count_teams_with_players();
bool team_has_left(int16_t team_index); // with all of its players

// The captain's own name while it plays alone, else its team's.
const char *get_team_name(int16_t team_index);

void mark_team_one_capture_short(int16_t team_index);

// Player lists, before a game.
void resolve_player_color_conflicts(player_information *list, int32_t count);
void sort_player_list_by_team(player_information *list, int32_t count, bool orphans_lead);
void excluded_teams_for_game_type(uint32_t &mask, uint16_t &count);

void byte_swap_player_information(player_information &record);
void byte_swap_player_appearance(player_appearance &record);

} // namespace vask
