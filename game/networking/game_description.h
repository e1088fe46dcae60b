// A network game as its host tells others of it: its name, its map and its rules.
//
// The same record is edited in the settings, sent to the players, kept in the preferences and listed
// in the lobby.
#pragma once

#include "cseries/codes.h"
#include "simulation/match/game_data.h"

#include <cstddef>
#include <cstdint>

namespace vask {

constexpr uint16_t default_game_port = 3453;
inline uint16_t hosting_port = default_game_port; // tests host on a free one

constexpr tag default_network_map = "85gi"_tag;
constexpr uint16_t usual_difficulty = 2;
constexpr int32_t ping_not_measured = 0x7FFFFFFF;
constexpr int32_t maximum_cooperative_players = maximum_players - 2; // the computer's two sides need their places

enum game_description_flags : uint16_t {
    game_is_in_progress = 0x01,
    game_has_password = 0x02,
    game_is_unavailable = 0x04, // only the lobby's lists know it
    game_is_closed = 0x10,      // or full
};

struct game_description { // stored
    char name[32];
    char map_name[64]; // for those who lack the map
    char password[32]; // empty: none. Never sent with the rest
    new_game_parameters parameters;
    uint32_t host_address; // as the lobby lists it, else 0
    int32_t ping;          // milliseconds
    uint16_t port;
    uint16_t flags;
    uint32_t game_id;      // the lobby's
    uint32_t tag_checksum; // of the host's data, as the lobby lists it
    uint32_t lobby_value;
    uint8_t player_count;
    uint8_t unused;
    int16_t time_left; // seconds of a game in progress, as the lobby lists it; NONE
};
static_assert(sizeof(game_description) == 712 && offsetof(game_description, parameters) == 128 &&
    offsetof(game_description, host_address) == 684 && offsetof(game_description, time_left) == 710);

// All else is zero, the bytes behind the texts too. The arguments may be the record's own fields.
void build_game_description(game_description &description, const char *name, const char *password,
    const new_game_parameters &parameters, uint16_t port, uint16_t flags, uint8_t player_count);

// Those that a game without teams or against the computer has no use for. The host keeps them for a later battle.
void clear_unused_rules(new_game_parameters &parameters);

bool game_description_is_valid(const game_description &description); // of one that came over the network
int16_t get_player_limit(const new_game_parameters &parameters);

// Ends both names, and clears what lies behind them: it would go into packets and films.
void clean_player_names(player_appearance &appearance);

} // namespace vask
