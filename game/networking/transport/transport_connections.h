// The transport's connections over a network module: who is let in, and the config that leads to a host.
#pragma once

#include "cseries/codes.h"

#include <cstdint>

namespace vask {

struct network_transport;
struct protocol_config;

// The host counts as one. Those who are in the game stay.
void set_transport_max_players(network_transport &transport, int16_t players);

// On from the start of hosting. While it is off, nobody joins, not even who is connected already.
void set_transport_accepting(network_transport &transport, bool is_accepting);
bool get_transport_accepting(const network_transport &transport);

uint16_t get_transport_listening_port(const network_transport &transport); // 0: not listening

// For a stream alone, to or at that address: such a game is not found on the local network, and does not mix
// with configs that have datagrams too. Null when it fails; else ProtocolDisposeConfig.
protocol_config *new_host_config(tag module_type, const char *game_name, uint32_t address, uint16_t port);

bool get_protocol_module_name(int16_t index, char (&name)[32], tag &module_type); // false beyond the last
bool get_default_protocol_index(uint16_t &index);

} // namespace vask
