// The lobby's rooms, as the server has listed them. Each is a server of its own, and is named by its number.
#pragma once

#include <cstdint>

namespace vask {

constexpr uint16_t no_room = 0xFFFF;
constexpr int32_t room_table_size = 128;

enum room_kind : uint16_t { plain_room, ranked_room, tournament_room };

struct lobby_room {
    uint32_t address;
    uint16_t port;
    uint16_t player_count, game_count;
    uint16_t kind;
};

void clear_room_table();   // and it exists
void dispose_room_table(); // its size becomes 0
int32_t get_room_table_size();

// A number outside the table names no room.
void set_room(int32_t index, const lobby_room &room);
void remove_room(int32_t index);
const lobby_room *get_room_info(int32_t index); // null: there is none
inline bool room_exists(int32_t index) { return get_room_info(index) != nullptr; }
int32_t count_rooms();
uint16_t next_room(int32_t index, int32_t direction); // round the table, the room itself last; from NONE as from 0
bool room_list_changed();                             // by set_room, since this was last asked

// The word that a room sends when it lets the player in: how many players a room takes. Some servers repeat the
// room's number in it.
void set_current_room(uint16_t word);
uint16_t get_current_room();

bool get_current_room_kind_1(); // its games are ranked, and need four players
void set_current_room_kind_1(bool is_ranked);

} // namespace vask
