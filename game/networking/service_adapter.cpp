// Between a transport and the online service. The service's news of players become the library packets that a host
// would send; no peer can send any.

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"
#include "input/application.h"
#include "networking/service_game.h"
#include "networking/transport/service_link.h"
#include "networking/transport/transport_state.h"
#include "platform/game_service.h"

#include <cstring>

namespace vask {

namespace {

static_assert(platform::service_server == server_address && platform::unnamed_service_player == no_player_id &&
    platform::maximum_service_packet_size == maximum_packet_size);

struct {
    network_transport *transport = nullptr;
    bool is_registered = false;
} adapter;

std::span<const uint8_t> get_wire_bytes(const packet_buffer &packet)
{
    return {reinterpret_cast<const uint8_t *>(&packet), read_big_endian_16(&packet.header.length)};
}

bool queue_wire_packet(const packet_buffer &packet) // false: no room now
{
    const std::span<const uint8_t> bytes = get_wire_bytes(packet);
    return enqueue_network_queue_data(bytes.data(), static_cast<int32_t>(bytes.size()), adapter.transport->client_incoming);
}

bool queue_library_packet(packet_buffer packet)
{
    byte_swap_transport_packet(*adapter.transport, packet, true);
    return queue_wire_packet(packet);
}

void handle_game_options(const char *options)
{
    char name[32];
    set_ten_game_name(platform::get_service_parameter(options, "name", name) == 0 ? name : "We're playing on TEN");
}

void handle_game_start(const char *command, const char *options, const char *player_name)
{
    if (const int32_t error = std::strcmp(command, "create") == 0 ? platform::register_service_game(options) : 0)
        log_message(nullptr, NONE, "the online service doesn't take this game: error %d", error);
    if (const int32_t error = platform::register_service_player("name '" + platform::make_service_value(player_name) + "'"))
        log_message(nullptr, NONE, "the online service doesn't take this player: error %d", error);
    adapter.is_registered = true;
    handle_game_options(options);
}

bool handle_player_left(uint16_t id)
{
    if (id != no_player_id)
        return queue_library_packet(make_player_removed_packet(adapter.transport->local_player_id, id));
    note_connection_loss(*adapter.transport); // before the service has named this player
    return true;
}

bool handle_player_joined(uint16_t id, bool is_local, const char *parameters)
{
    char name[32];
    const player_information record = build_ten_player_information(parameters, id, name);
    if (is_local)
        adapter.transport->local_player_id = id;
    return queue_library_packet(make_new_player_packet(
        adapter.transport->local_player_id, id, name, {reinterpret_cast<const uint8_t *>(&record), sizeof(record)}));
}

bool handle_packet(uint16_t sender, std::span<const uint8_t> bytes)
{
    packet_buffer packet;
    if (bytes.size() < sizeof(packet.header) || bytes.size() > sizeof(packet))
        return true;
    std::memcpy(static_cast<void *>(&packet), bytes.data(), bytes.size());
    if (get_wire_bytes(packet).size() != bytes.size() || read_big_endian_16(&packet.header.type) & library_packet_bit)
        return true;
    packet.header.sender = static_cast<uint8_t>(sender);
    return queue_wire_packet(packet);
}

void handle_alert(int32_t type, int32_t code, const char *message)
{
    log_message(nullptr, NONE, "TENAlert: type: %d code: %d msg: %s", type, code, message);
}

} // namespace

int32_t start_ten_transport(network_transport &transport)
{
    if (const int32_t error = platform::start_service(get_service_identifier(),
            {handle_game_start, handle_game_options, handle_player_left, handle_player_joined, handle_packet, handle_alert})) {
        log_message(nullptr, NONE, "the service's game %d can't be reached: error %d", get_service_identifier(), error);
        return error;
    }
    adapter = {&transport};
    transport.local_player_id = no_player_id;
    return 0;
}

int32_t stop_ten_transport()
{
    if (!adapter.transport)
        return 0;
    adapter = {};
    return platform::stop_service();
}

// A send fails only when the game is gone, and the service tells of that itself.
void send_ten_packets(network_transport &transport)
{
    packet_buffer packet;
    while (adapter.is_registered &&
        read_network_queue_packet(transport.client_outgoing, &packet, sizeof(packet), true) == packet_reading::taken) {
        if (packet.header.destination == everyone_address)
            platform::send_to_all_service_players(get_wire_bytes(packet));
        else
            platform::send_to_service_player(packet.header.destination, get_wire_bytes(packet));
    }
}

void idle_ten_arena()
{
    if (const int32_t error = platform::idle_service())
        log_once(nullptr, NONE, "the online service can't be reached: error %d", error);
}

void set_ten_accepting(bool is_accepting) { platform::admit_service_newcomers(is_accepting); }

} // namespace vask
