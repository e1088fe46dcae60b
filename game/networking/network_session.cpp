#include "networking/network_session.h"

#include <algorithm>
#include <vector>

namespace vask {

namespace {

struct {
    network_transport *transport = nullptr;
    tag transport_choice = no_tag;
    network_state state = network_is_off;
    bool connection_is_lost = false;
    std::vector<player_information> players;
} session;

player_information *find_player(int32_t id)
{
    const auto found = std::ranges::find(session.players, id, &player_information::identifier);
    return found == session.players.end() ? nullptr : &*found;
}

} // namespace

void open_network_session(network_transport *transport, tag transport_choice)
{
    session = {transport, transport_choice, network_is_connected};
}

void close_network_session()
{
    session.state = network_is_closing;
    dispose_network_transport(session.transport);
    session.transport = nullptr;
    session.state = network_is_off;
}

network_transport *get_network_transport() { return session.transport; }
tag get_network_transport_choice() { return session.transport_choice; }
network_state get_network_state() { return session.state; }
void set_network_state(network_state state) { session.state = state; }
bool network_connection_is_lost() { return session.connection_is_lost; }
void note_network_connection_lost() { session.connection_is_lost = true; }

bool is_network_game_server() { return get_local_network_player_id() == server_player_id; }
bool is_network_game_host() { return session.transport && network_transport_is_hosting(*session.transport); }
bool is_service_game() { return session.transport && get_network_transport_kind(*session.transport) == transport_over_service; }

uint16_t get_local_network_player_id()
{
    return session.transport ? get_transport_local_player_id(*session.transport) : no_player_id;
}

void send_network_packet(const network_packet &packet)
{
    if (session.transport)
        send_transport_packet(*session.transport, &packet.header);
}

std::span<const player_information> get_network_players() { return session.players; }
const player_information *find_network_player(int32_t id) { return find_player(id); }

bool add_network_player(uint16_t id, const player_information &record)
{
    if (id > last_player_id || find_player(id) || session.players.size() == maximum_players)
        return false;
    session.players.push_back({.identifier = id});
    replace_network_player(id, record);
    return true;
}

void replace_network_player(uint16_t id, const player_information &record)
{
    player_information *player = find_player(id);
    if (!player)
        return;
    *player = record;
    player->identifier = id;
    player->is_ready = record.is_ready || id == server_player_id;
}

void remove_network_player(uint16_t id)
{
    std::erase_if(session.players, [=](const player_information &player) { return player.identifier == id; });
}

} // namespace vask
