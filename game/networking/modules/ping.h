// Round-trip times to other machines, measured with ICMP echoes.
//
// Replies are reported from the message pump. A host that never answers is never reported.
#pragma once

#include <cstdint>

namespace vask {

// The round trip is 1 to 5000 milliseconds.
using ping_reply_procedure = void (*)(void *context, uint32_t host_address, uint16_t sequence, uint32_t round_trip);

bool start_ping_service(ping_reply_procedure procedure, void *context); // false: this user may not ping
void stop_ping_service();
void send_ping(uint32_t host_address, uint16_t sequence); // does nothing without the service

} // namespace vask
