// The TCP/IP module. An endpoint has a stream, a datagram socket or both, as its config's mode says.
//
// With both, each side's first two bytes on the stream are its datagram port; the user never sees them.
#pragma once

#include "networking/modules/module_interface.h"

#include <optional>

namespace vask {

extern const network_module tcp_module;

// A name or a dotted address, either with ":port" behind it or not. A name is looked up until that is given up.
std::optional<platform::socket_address> get_host_by_name(
    const char *text, uint16_t default_port, const waiting_procedure &gives_up = nullptr);

} // namespace vask
