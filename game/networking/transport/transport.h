// The game transport carries packets between the machines of one game, and knows nothing of what they mean.
//
// The machines form a star. The host runs the server part, which forwards each packet by its destination;
// every machine, the host too, is a client of it. The message pump only queues what arrives: packets move
// and are delivered in the passes of idle_network_transport. A client's packet to everyone takes the host two
// passes (forward, send); one that the host's game must answer takes three.
//
// Hosting, joining and leaving are in transport_members.h, limits and configs in transport_connections.h.
//
// Today's programs don't call get_transport_player_count, get_transport_player_id and
// get_transport_player_name.
#pragma once

#include "networking/transport/transport_packets.h"

#include <cstdint>
#include <functional>

namespace vask {

struct network_transport;

enum transport_kind : uint16_t {
    transport_over_module,  // of the network module manager
    transport_over_service, // the online service: nobody hosts
};

enum transport_text : int16_t {
    transport_text_joining,
    transport_text_cancelled,
    transport_text_no_answer,
    transport_text_cannot_connect, // %d
    transport_text_cannot_listen,  // %d
    transport_text_no_memory_for_queues,
    transport_text_no_memory_for_server,
    transport_text_cannot_leave,
    transport_text_cannot_close,
    transport_text_password_needed,
    transport_text_wrong_password,
    transport_text_unknown_address,
};

constexpr int32_t refusal_text_size = 256;

// What the transport asks of the game. Any of them may be left out.
struct transport_procedures {
    // Each game packet and status packet for this machine, in host order and aligned for any record. It may
    // send and drop players, but not dispose of the transport.
    std::function<void(network_packet_header *packet)> receive;

    // Turns the body of a game packet. The header is the transport's to turn, and is in host order in both
    // directions. The length is the peer's word: answer false to a packet that is too short or otherwise
    // unfit, and it is dropped.
    std::function<bool(network_packet_header *packet, bool to_wire)> byte_swap;

    std::function<bool(int16_t operation, const char *text, int32_t value)> progress; // as handle_progress_dialog
    std::function<const char *(int16_t index)> status_text;                           // by transport_text

    // On the host: false refuses a joining player with the message (refusal_text_size bytes). The data is not
    // aligned, and may be of any size.
    std::function<bool(const void *data, uint16_t size, char *message)> check_player_data;

    // On the host: may the sender replace this player's data? Both records are aligned, whole and as they were
    // sent; the new one may be amended. Left out, each player may change its own, and the host everyone's.
    std::function<bool(uint16_t sender, uint16_t player_id, const void *stored_data, void *new_data)> may_change_player_data;
};

network_transport *new_network_transport(
    transport_kind kind, int32_t incoming_size, int32_t queue_size, uint16_t player_data_size, transport_procedures procedures);

// Leaves or closes the game. A host runs passes for that: its game still gets packets.
void dispose_network_transport(network_transport *transport);

// Type, length and destination must be set; the packet itself stays as it is. False: it was not queued. Who
// has no room for it is out of the game, and that may be the local player.
bool send_transport_packet(network_transport &transport, const network_packet_header *packet);

// One pass: sends what is queued, delivers what has come, pumps messages. Status packets come first, and what
// the transport learns of players ends the delivery for this pass.
void idle_network_transport(network_transport &transport);

// From the receive procedure: the packets behind this one wait for the next pass.
void end_transport_delivery(network_transport &transport);

bool network_transport_is_active(const network_transport *transport); // it exists and is not being disposed of
transport_kind get_network_transport_kind(const network_transport &transport);
bool network_transport_is_hosting(const network_transport &transport);

// The players that this machine has been told of, in that order. The list is a pass ahead of the status
// packets.
uint16_t get_transport_local_player_id(const network_transport &transport);
int16_t get_transport_player_count(const network_transport &transport);
uint16_t get_transport_player_id(const network_transport &transport, int16_t index); // no_player_id beyond the list
void get_transport_player_name(const network_transport &transport, uint16_t player_id, char (&name)[32]);

const char *get_transport_status_string(const network_transport &transport, transport_text index);
bool report_transport_progress(network_transport &transport, int16_t operation, const char *text, int32_t value);

} // namespace vask
