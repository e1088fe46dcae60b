// What is kept of the player's account in the online lobby.
#pragma once

#include "definitions/preferences.h"
#include "metaserver/metaserver_packets.h"

#include <cstddef>
#include <cstdint>
#include <string>

namespace vask {

enum lobby_options : uint16_t {
    plays_through_lobby = 0x1,
    lobby_forgets_player_id = 0x2, // the set-up also sets it while the name or the password is missing
    lobby_remembers_password = 0x4,
    lobby_appearance_has_changed = 0x8, // since the last login
};

constexpr int32_t lobby_password_size = 16; // with its end

struct lobby_preferences { // stored
    char host[256];
    char user_name[32];
    char scrambled_password[32];
    uint16_t options;
    uint16_t room;
    uint32_t player_id;       // that the server gave last
    uint16_t search_words[6]; // of the last game search: all but the first, with the teams behind the alliances
    char search_game_name[32];
    char search_map_name[64];
};
static_assert(sizeof(lobby_preferences) == 436 && offsetof(lobby_preferences, options) == 320);

// Loaded, changed, saved and disposed within one operation.
extern preferences_of<lobby_preferences> lobby_preferences_record;
lobby_preferences &load_lobby_preferences(); // what can't be is put right

void set_default_metaserver_host(char (&host)[256]);

// With the player's id. no_room, null: what is stored stays.
void save_lobby_preferences(uint16_t room, const char *host, const game_search_query *query);
game_search_query load_stored_game_search();

struct login_record { // what it points at is needed only while the login is begun
    const char *product;
    uint32_t version;
    const char *user_name, *password;
    const char *build_date, *build_time;
    bool appearance_has_changed;
    uint32_t player_id;
    packet_bytes player_data;
    uint16_t language;
};

// Remembers the name, and the password if the player wants that. The setting lobby_server wins over the stored host.
login_record build_login_record(
    packet_bytes player_data, const char *user_name, const char *password, std::string &host, uint16_t &room);

login_challenge answer_login_challenge(const char *password, const login_challenge &challenge, uint16_t type);

// The server's challenge needs the password itself, so a digest can't serve. The key is the user's own setting
// lobby_password_key, made when it is first needed, and lies outside the game folder. Without it both give "".
std::string scramble_password(const char *password);
std::string unscramble_password(const char *scrambled);

} // namespace vask
