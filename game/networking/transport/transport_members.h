// Who is in a network game, and how a machine gets in and out.
//
// The host opens the game and then joins it like everyone else. Until its join request has passed, a
// connection hears nothing, changes nothing and is announced to nobody; after 30 seconds of that it is closed.
//
// Today's programs don't call send_transport_game_data.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace vask {

struct network_transport;
struct protocol_config;

// Where these answer false, error_text says why, in words for the player.
bool host_game_through_transport(
    network_transport &transport, protocol_config *config, const char *password, std::string &error_text);

struct join_request {
    const char *player_name;
    const char *password;
    const void *player_data; // in the order in which it is to travel
    uint16_t player_data_size;
    bool is_host; // joins the game that this transport hosts
};

// Waits up to 30 seconds for the connection and as long for the answer, after the first second with the progress
// display. The status packets of all players come in later passes. Only a client over a module needs the config.
bool join_game_through_transport(
    network_transport &transport, protocol_config *config, const join_request &request, std::string &error_text);

// The same for a caller with a loop of its own: each step runs one pass. The start waits for the connection, unless
// that is given up.
enum class join_progress { waiting, accepted, failed };
bool start_joining_game(network_transport &transport, protocol_config *config, const join_request &request,
    std::string &error_text, const std::function<bool()> &gives_up = nullptr);
join_progress step_joining_game(network_transport &transport, std::string &error_text);

void set_transport_game_password(network_transport &transport, const char *password); // "": none
void set_transport_game_name(network_transport &transport, const char *name);

// Through the server to everyone, the sender too: status_player_data_changed and status_game_data. The last
// game data also goes to each newcomer.
void send_transport_player_data(network_transport &transport, uint16_t player_id, const void *data);
void send_transport_game_data(network_transport &transport, const void *data, uint16_t size);

// The local player leaves; any other is put out, if this is the host. Either is done when the call returns.
void drop_transport_player(network_transport &transport, uint16_t player_id);
bool leave_transport_game(network_transport &transport);
bool disconnect_transport_player(network_transport &transport, uint16_t player_id);
bool close_transport_server(network_transport &transport);
bool close_transport_connections(network_transport &transport, std::string &error_text); // whichever applies

// Empties the server's queues of that player. Those of a player who has left are empty already.
void reset_player_queues(network_transport &transport, uint16_t player_id);

} // namespace vask
