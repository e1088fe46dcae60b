// What clients of the lobby tell each other through its servers, which pass it on as it is: how a player looks,
// what he says, and the game that he hosts. All of it is made and read in network order.
#pragma once

#include "metaserver/metaserver_packets.h"
#include "networking/game_description.h"

namespace vask {

enum lobby_player_state : uint16_t { player_is_in_lobby, player_has_chosen_game };

std::vector<uint8_t> pack_player_data(const player_appearance &appearance, uint16_t state);
// False: it is not exactly one record. What could be read is written all the same.
bool unpack_player_data(packet_bytes data, player_appearance &appearance, uint16_t &state);

struct lobby_chat_message {
    rgb_color color;
    bool is_private;
    uint32_t sender, target; // no_lobby_id: the whole room
    std::string name, text;
};
std::vector<uint8_t> build_chat_message(const lobby_chat_message &message);
std::optional<lobby_chat_message> read_chat_message(packet_bytes body); // nothing: of another type, or damaged

// The password never travels. A game that has one is unpacked with some password, which only says that one is needed.
std::vector<uint8_t> pack_game_description(const game_description &description, uint16_t room);
bool unpack_game_description(const listed_game &game, game_description &description);

} // namespace vask
