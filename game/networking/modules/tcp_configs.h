// The TCP/IP module's config, and its form as text.
#pragma once

#include "networking/modules/module_interface.h"

#include <memory>

namespace vask {

constexpr uint32_t tcp_module_version = 256;

enum tcp_mode : uint32_t {
    mode_has_datagrams = 0x1,
    mode_has_stream = 0x2,
    mode_has_both = mode_has_datagrams | mode_has_stream,
};

struct lan_enumeration;

struct tcp_config : module_config {
    tag game_id = 0;
    uint32_t mode = mode_has_both;
    char address_text[256] = {};    // when there is one, connecting takes the place from it
    platform::socket_address place; // to connect to, or to listen at
    char game_name[32] = {};
    std::shared_ptr<lan_enumeration> enumeration; // while hosts are looked for
};

int32_t tcp_create_config(const char *text, tag game_id, const char *game_name, module_config *&config);
uint16_t tcp_get_config_string_length(module_config &config);
int32_t tcp_get_config_string(module_config &config, char *buffer, int16_t size);
int32_t tcp_dispose_config(module_config &config);

} // namespace vask
