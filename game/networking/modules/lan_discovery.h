// Finding games on the local network, without a server: the TCP/IP module's part in it.
//
// Who looks for games broadcasts a probe twice a second; a host's datagram socket answers with the game's name.
// A host that has not answered for two seconds is lost.
#pragma once

#include "networking/modules/module_interface.h"

namespace vask {

struct lan_advertisement {
    tag game_id = 0;
    platform::socket_address place;
    char game_name[32] = {};
};

// False when the first datagram waiting is no probe: it stays where it is.
bool answer_lan_probe(const platform::socket_handle &socket, const lan_advertisement &advertisement);

// For all endpoints; on from the start.
void tcp_start_advertising();
void tcp_stop_advertising();

// A host's id is its address; a game on this machine is listed as 127.0.0.1.
int32_t tcp_start_enumeration(module_config &config, enumeration_procedure procedure, void *context);
int32_t tcp_idle_enumeration(module_config &config);
int32_t tcp_bind_enumeration_item(module_config &config, uint32_t host_id);
int32_t tcp_end_enumeration(module_config &config);

} // namespace vask
