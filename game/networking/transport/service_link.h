// What a transport of the kind transport_over_service needs in place of connections: service_adapter.cpp has it. In names
// that service is called "ten".
//
// There is no server part. Every machine is a client, and the service names the players.
#pragma once

#include <cstdint>

namespace vask {

struct network_transport;

int32_t start_ten_transport(network_transport &transport); // 0, or the service's error; one transport at a time
int32_t stop_ten_transport();
void send_ten_packets(network_transport &transport); // all of the client outgoing queue
void idle_ten_arena();                               // fills the client incoming queue
void set_ten_accepting(bool is_accepting);

} // namespace vask
