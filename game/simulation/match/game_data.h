// The running game: its record, and the setup that a game is started from.
//
// The setup is stored in recordings and saved games and sent to the other players. All that the
// simulation reads of the game (type, options, time, phase) is in game_data.
//
// Today's programs don't call set_real_time_frozen.
#pragma once

#include "cseries/codes.h"
#include "simulation/match/players.h"

#include <cstdint>

namespace vask {

constexpr int32_t ticks_per_second = 30;

constexpr tag first_map = "l1"_tag; // of the campaign
constexpr tag tutorial_map = "mt00"_tag;

enum game_type : int16_t {
    game_type_replay, // a film, or the restoring of a saved game
    game_type_network,
    game_type_single_player,
    game_type_demo,
};

constexpr uint16_t net_game_type_single_player = 13;
constexpr uint16_t no_team_limit = 0xFFFF;
constexpr uint16_t highest_difficulty = 4; // 0 is the easiest

enum game_state : int16_t {
    game_state_none = -1,
    game_state_main_menu = 1,
    game_state_playing = 2,
    game_state_quit = 4, // the next transition leaves the main loop
    game_state_leave_main_loop = 5,
    game_state_modal_dialog = 6, // the state below it is in previous_state
    game_state_network_setup = 7,
    game_state_preferences = 9,
    game_state_after_network_game = 10,
    game_state_before_map = 11, // narration, then the map
    game_state_after_map = 12,  // epilogue, which chooses what follows
    game_state_prologue = 13,
};

enum game_phase : int16_t {
    phase_planning,
    phase_no_time_limit,
    phase_time_limit,
    phase_sudden_death = 4,
    phase_game_over = 5,
};

enum game_flags : uint32_t {
    game_had_sudden_death = 0x1,
    game_has_ended = 0x2,
    game_scores_are_tied = 0x4,
    game_is_out_of_sync = 0x8, // lockstep is lost; no more checks
    game_has_no_world = 0x10,
    game_is_halted_by_dialog = 0x800,
    game_real_time_is_frozen = 0x1000,
};

enum game_options : uint32_t {
    option_players_form_teams = 0x2,
    option_units_need_visible_cells = 0x4, // units are seen only on visible cells
    option_no_scoreboard = 0x8,
    option_unit_trading = 0x10,
    option_veterans = 0x20,
    option_series_goes_on = 0x40, // keeps statistics and surviving units of the map before
    option_campaign = 0x80,       // campaign or co-operative rules
    option_automatic_camera = 0x400,
    option_alliances = 0x2000,
    option_enemies_on_overhead_map = 0x4000,
    option_private_game = 0x8000,
    option_host_watches = 0x10000,
    option_restart = 0x20000, // the same map again, with the units it was first started with
};

enum game_end_state : int16_t {
    end_state_none,
    end_state_success,
    end_state_failure,
    end_state_over, // by time or score
};

struct new_game_parameters { // stored and sent
    int16_t game_type;
    uint16_t net_game_type;
    uint32_t options;
    int32_t time_limit; // ticks; below 1: none
    tag map;            // subgroup tag of the mesh
    uint16_t difficulty;
    uint16_t player_limit;
    uint16_t first_team_offset; // where the search for a free team begins; counts up in a series of games
    uint16_t team_limit;
    uint32_t random_seed;
    int32_t planning_time; // ticks; below 1: none
    uint8_t reserved_32[8];
    uint16_t room; // of the lobby
    uint16_t plugin_count;
    uint8_t plugins[512]; // that this game needs: an encoded list, see plugins.h
};
static_assert(sizeof(new_game_parameters) == 556);

struct game_setup : new_game_parameters { // stored and sent
    uint16_t player_count;
    int16_t local_player;
    player_information players[maximum_players];
    uint8_t reserved_2544[12];
};
static_assert(sizeof(game_setup) == 2556);

constexpr int16_t normal_speed_index = 5;
constexpr int16_t highest_speed_index = 9;

struct game_data_record {
    int16_t state;
    int16_t previous_state; // while a modal dialog runs
    uint16_t difficulty;
    int16_t type;
    uint16_t net_game_type;
    uint16_t first_team_offset;
    uint16_t team_limit;
    uint32_t flags;
    uint32_t options;

    // Real time and speed.
    uint32_t real_time_ticks; // one an input sample
    int16_t speed_index;
    int16_t catch_up_limit;
    int16_t tick_fraction; // 1/256 tick
    uint32_t ticks_run;    // since the last frame

    // Game time.
    int32_t game_time; // ticks the world has advanced
    int32_t time_limit;
    int32_t phase_countdown;
    int16_t phase;
    int32_t command_time; // commands are gathered up to here
    int16_t waits_for_reserve;
    int16_t reserve_ticks;
    uint32_t stall_window_start;
    int16_t stalls_in_window;

    // The end.
    int16_t winning_team;
    int16_t end_state;

    // Checking the machines against each other.
    uint32_t sync_random_seed;
    int32_t sync_game_time;
    int32_t sync_countdown;
};

extern game_data_record *game_data; // null before start-up

void allocate_game_data();

bool game_has_option(uint32_t option);
int16_t get_state_under_dialogs(); // the game's state, or the one that a modal dialog interrupts
inline bool game_is_replay() { return game_data->type == game_type_replay; }
inline bool game_is_networked() { return game_data->type == game_type_network; }
inline bool game_is_single_player() { return game_data->type == game_type_single_player; }

// A film is played by the rules of the game that it shows.
void set_playback_rules(const game_setup &recorded);
bool playback_uses_single_player_rules();
bool game_is_or_shows_network_game(); // a co-operative one too

// Setups.
void initialize_new_game_parameters(new_game_parameters &parameters, int16_t type, tag map);
bool game_setup_is_valid(const game_setup &setup); // of one that came from a file or the network
void set_game_from_parameters(const game_setup &setup);
void byte_swap_new_game_parameters(new_game_parameters &parameters);
void byte_swap_game_setup(game_setup &setup);

// Speed and time.
void change_game_speed(bool faster, bool to_the_limit);
uint16_t get_game_speed();              // 256 is normal
void set_catch_up_limit(int32_t ticks); // NONE: the game type's own
void count_real_time_tick();            // called by the input sampler
void set_game_halted_by_dialog(bool is_halted);
void set_real_time_frozen(bool is_frozen);

// The end of a game.
void set_scores_tied(bool are_tied);
void end_game();
void clear_option_4_unless_campaign();

// The machines no longer play one battle. The game goes on; the log tells the first reason.
void mark_game_out_of_sync(const char *reason, ...) __attribute__((format(printf, 1, 2)));
void send_periodic_synchronization(int16_t ticks);

} // namespace vask
