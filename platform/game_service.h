// The online service: it puts the players of one game together and carries their packets.
//
// Programs of one user on one computer meet under a number. The first to come is player 0 and relays all
// packets, his own too, so that everybody gets them in one order. Nothing that was sent is lost, and nothing
// waits for another program, except stop_service.
//
// Games and players are described by parameters: name 'Red' team 'Reds'.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace platform {

constexpr size_t maximum_service_packet_size = 4096;
constexpr uint8_t service_server = 254; // as a destination: player 0
constexpr uint16_t unnamed_service_player = 0xFFFF;

enum service_error : int32_t {
    service_ok = 0,
    service_has_no_client = 3801, // the first of the launch's errors
    last_service_launch_error = 3805,
    service_is_unreachable,
    service_is_not_ready, // not started, or not yet or no longer in a game
    service_refuses_request,
    service_cannot_keep_result,
};

// Called only from idle_service. They may send and register, but not stop. What one of them answers with
// false is offered again at the next idle, and all that came later waits behind it.
struct service_callbacks {
    void (*game_starts)(const char *command, const char *options, const char *player_name); // "create" or "join"
    void (*options_change)(const char *options);
    bool (*player_leaves)(uint16_t player); // the local one, named or not: the game is gone
    bool (*player_joins)(uint16_t player, bool is_local, const char *parameters); // those before him, then he himself
    bool (*packet_arrives)(uint16_t sender, std::span<const uint8_t> packet);
    void (*alert)(int32_t type, int32_t code, const char *message);
};

service_error start_service(uint16_t number, const service_callbacks &callbacks);
service_error stop_service(); // sends what still waits, for some seconds at most
service_error idle_service();

// At the game's start: who creates it registers it, and everybody himself. What the setting service_player
// says of the player is added to his parameters.
service_error register_service_game(std::string_view options);
service_error register_service_player(std::string_view parameters);
void admit_service_newcomers(bool admits); // only player 0's word counts

service_error send_to_service_player(uint8_t player, std::span<const uint8_t> packet);
service_error send_to_all_service_players(std::span<const uint8_t> packet); // the sender too

// These need no started service.
service_error report_service_result(std::string_view text); // appended to "service results.txt" in the game folder
service_error launch_service_client(const char *(*get_setup_path)());

// 0: found, and copied as far as it fits. Of two pairs with one key the first counts.
int32_t get_service_parameter(std::string_view parameters, std::string_view key, std::span<char> value);
std::string make_service_value(std::string_view text); // blanks for what would end a value or a line

} // namespace platform
