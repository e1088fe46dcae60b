// A transport's record, and the operations that its modules share. The game needs none of this.
#pragma once

#include "networking/modules/network_modules.h"
#include "networking/transport/library_packets.h"
#include "networking/transport/network_queues.h"
#include "networking/transport/transport.h"

#include <memory>
#include <string>
#include <vector>

namespace vask {

constexpr int16_t maximum_connections = maximum_transport_players - 1;
constexpr uint32_t join_timeout = 30000; // ms

struct transport_player {
    char name[32];
    uint16_t id;
};

// The server's side of one player, from the moment of connecting.
struct transport_slot {
    transport_player player = {"", no_player_id}; // that id: the slot is free
    protocol_endpoint connection;                 // none for the host's own player
    uint32_t connection_time = 0;
    bool is_accepted = false; // its join request has passed
    bool has_hung_up = false; // it goes once its last packets are handled
    uint32_t share_start = 0; // of the second whose packets are counted
    int32_t share_used = 0;
    alignas(8) uint8_t player_data[maximum_player_data_size] = {};
    network_queue incoming, outgoing;
};

// A copy, to walk while sending: any send may drop any player.
struct player_id_list {
    uint16_t ids[maximum_transport_players];
    int16_t count = 0;

    const uint16_t *begin() const { return ids; }
    const uint16_t *end() const { return ids + count; }
};

struct transport_server {
    protocol_endpoint listener;
    uint16_t last_given_id = host_player_id;
    char password[64] = {};
    std::vector<uint8_t> game_data;
    player_id_list players; // in the order of connecting
    transport_slot slots[maximum_transport_players];
};

enum class transport_state { created, in_game, closing };
enum class join_state { idle, waiting, refused }; // idle again once accepted

// The game hears of a lost connection only after all that came before.
enum class connection_loss { none, unreported, reported };

struct network_transport {
    transport_kind kind;
    transport_procedures procedures;
    int32_t queue_size;
    uint16_t player_data_size;
    transport_state state = transport_state::created;

    network_queue client_incoming, client_outgoing; // wire order
    network_queue client_status;                    // host order
    uint16_t local_player_id = host_player_id;
    std::vector<transport_player> players;
    protocol_endpoint connection; // to the host
    connection_loss loss = connection_loss::none;
    bool delivery_has_ended = false; // for this pass

    join_state joining = join_state::idle;
    uint32_t join_time = 0;
    std::string refusal;

    int16_t connection_limit = maximum_connections;
    bool is_accepting = false;
    std::unique_ptr<transport_server> server; // while hosting
};

// transport.cpp
bool route_transport_packet(network_transport &transport, packet_buffer &packet, bool is_from_server); // turns it in place
void post_transport_status(network_transport &transport, packet_buffer &status);

// transport_members.cpp
transport_slot *find_transport_slot(network_transport &transport, uint16_t player_id); // null when not hosting
player_id_list get_accepted_players(network_transport &transport);
bool add_transport_server_player(network_transport &transport, protocol_endpoint connection); // none: the host's own
void remove_transport_server_player(network_transport &transport, uint16_t player_id);

// For one whose stream is broken or whose queue is full. The local game hears of its own turn, on the host too.
void give_up_transport_player(network_transport &transport, uint16_t player_id);
void note_connection_loss(network_transport &transport);

// transport_connections.cpp
int32_t open_transport_endpoint(
    network_transport &transport, protocol_config *config, bool listens, const waiting_procedure &gives_up = nullptr);
void close_transport_endpoint(protocol_endpoint endpoint, bool orderly);        // its player is gone when this returns
bool flush_queue_to_endpoint(network_queue &queue, protocol_endpoint endpoint); // what it takes now; false: it has failed
void receive_from_host(network_transport &transport);
void take_last_bytes(transport_slot &slot); // of a connection that has ended or failed
void idle_transport_endpoints(network_transport &transport);

} // namespace vask
