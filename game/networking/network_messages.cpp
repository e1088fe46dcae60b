#include "networking/network_messages.h"

#include "definitions/string_definitions.h"
#include "networking/transport/transport_connections.h"

namespace vask {

namespace {

bool network_play_available(uint16_t &reason)
{
    char name[32];
    tag module;
    get_default_protocol_index(reason);
    return get_protocol_module_name(0, name, module);
}

} // namespace

const char *get_network_message(int16_t index) { return get_string_from_list(load_string_list("inmn"_tag), index); }
const char *get_network_status_string(int16_t index) { return get_string_from_list(load_string_list("inns"_tag), index); }

bool get_network_status_text(std::string &text)
{
    uint16_t reason;
    if (network_play_available(reason))
        return true;
    text = get_string_from_list(load_string_list("innu"_tag), reason);
    return false;
}

} // namespace vask
