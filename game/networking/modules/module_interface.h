// What a protocol module gives the network module manager: one table of procedures.
#pragma once

#include "networking/modules/network_modules.h"

namespace vask {

// A module derives its own records from these two.
struct module_config {};

struct module_endpoint {
    protocol_endpoint owner;

    // Clear until the user knows the endpoint, and while he handles an event: the module then leaves what happens for later.
    bool reports_events = false;
};

// The user's procedure runs inside, and may close this or any other endpoint.
void report_endpoint_event(protocol_endpoint endpoint, protocol_event event, int32_t value = 0);

// A procedure that a module lacks is null.
struct network_module {
    int32_t (*get_module_info)(module_description &description);

    // A failed open or accept leaves nothing behind. Closing reports event_closed.
    int32_t (*open_endpoint)(
        module_config &config, bool is_active, const waiting_procedure &gives_up, module_endpoint *&endpoint);
    int32_t (*close_endpoint)(module_endpoint &endpoint, bool orderly);
    int32_t (*accept_connection)(module_endpoint &listener, module_endpoint *&endpoint);
    int32_t (*reject_connection)(module_endpoint &listener);
    int32_t (*get_endpoint_open)(module_endpoint &endpoint);
    int32_t (*set_advertised_name)(module_endpoint &listener, const char *game_name);
    int32_t (*set_endpoint_timeout)(module_endpoint &endpoint, uint32_t milliseconds);

    int32_t (*create_config)(const char *text, tag game_id, const char *game_name, module_config *&config);
    uint16_t (*get_config_string_length)(module_config &config);
    int32_t (*get_config_string)(module_config &config, char *buffer, int16_t size);
    int32_t (*dispose_config)(module_config &config);

    int32_t (*idle_endpoint)(module_endpoint &endpoint);
    int32_t (*pass_through)(module_endpoint *endpoint, tag selector, uint32_t value);
    int32_t (*start_module)();
    int32_t (*stop_module)();

    int32_t (*send_datagram)(module_endpoint &endpoint, const void *data, uint32_t length, uint32_t flags);
    int32_t (*receive_datagram)(module_endpoint &endpoint, void *buffer, uint32_t &length);
    int32_t (*send_stream)(module_endpoint &endpoint, const void *data, uint32_t length, uint32_t flags);
    int32_t (*receive_stream)(module_endpoint &endpoint, void *buffer, uint32_t &length);

    int32_t (*set_up_dialog)(module_config &config, void *dialog);
    int32_t (*handle_dialog_item)(module_config &config, void *dialog, int16_t item, int32_t value);
    int32_t (*handle_dialog_event)(module_config &config, void *dialog, const void *event);
    int32_t (*save_dialog)(module_config &config, void *dialog, int32_t value);
    int32_t (*tear_down_dialog)(module_config &config, void *dialog, int32_t value);

    int32_t (*bind_enumeration_item)(module_config &config, uint32_t host_id);
    int32_t (*start_enumeration)(module_config &config, enumeration_procedure procedure, void *context);
    int32_t (*idle_enumeration)(module_config &config);
    int32_t (*end_enumeration)(module_config &config);
    void (*stop_advertising)();
    void (*start_advertising)();

    int32_t (*get_endpoint_addresses)(module_endpoint &endpoint, endpoint_addresses &addresses);
};

} // namespace vask
