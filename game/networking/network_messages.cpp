#include "networking/network_messages.h"

#include "definitions/string_definitions.h"
#include "networking/transport/transport_connections.h"

namespace vask {

namespace {

bool network_play_available(uint16_t &protocol) // the one that is needed
{
    char name[32];
    tag module;
    get_default_protocol_index(protocol);
    return get_protocol_module_name(static_cast<int16_t>(protocol), name, module);
}

} // namespace

const char *get_network_message(int16_t index) { return get_string_from_list(load_string_list("inmn"_tag), index); }
const char *get_network_status_string(int16_t index) { return get_string_from_list(load_string_list("inns"_tag), index); }

bool get_network_status_text(std::string &text)
{
    uint16_t protocol;
    if (network_play_available(protocol))
        return true;
    text = get_string_from_list(load_string_list("innu"_tag), protocol);
    return false;
}

} // namespace vask
