#include "networking/modules/network_modules.h"

#include "cseries/exit_procedures.h"
#include "networking/modules/module_interface.h"
#include "networking/modules/tcp_module.h"

#include <algorithm>
#include <vector>

namespace vask {

struct protocol_config {
    const network_module *module;
    module_config *state;
};

namespace {

struct endpoint_entry {
    protocol_endpoint handle;
    const network_module *module;
    module_endpoint *state; // null once it is closing
    protocol_event_procedure procedure;
    void *context;
};

// Entries move, and any event may remove any of them: none is held across a call of the user's.
struct manager_state {
    std::vector<protocol_module_info> registry;
    std::vector<endpoint_entry> endpoints;
    uint32_t last_identifier = 0;
    bool closes_at_exit = false;
} manager;

endpoint_entry *find_entry(protocol_endpoint endpoint)
{
    const auto found = std::ranges::find(manager.endpoints, endpoint, &endpoint_entry::handle);
    return found == manager.endpoints.end() ? nullptr : &*found;
}

endpoint_entry *find_open_entry(protocol_endpoint endpoint)
{
    endpoint_entry *const entry = find_entry(endpoint);
    return entry && entry->state ? entry : nullptr;
}

protocol_endpoint add_endpoint(
    const network_module *module, module_endpoint *state, protocol_event_procedure procedure, void *context)
{
    state->owner = {++manager.last_identifier};
    manager.endpoints.push_back({state->owner, module, state, procedure, context});
    return state->owner;
}

void call_event_procedure(protocol_endpoint endpoint, protocol_event event, int32_t value, protocol_endpoint other)
{
    if (const endpoint_entry *const entry = find_entry(endpoint); entry && entry->procedure)
        entry->procedure(endpoint, entry->context, event, value, other);
}

void allow_events(protocol_endpoint endpoint, bool are_allowed)
{
    if (const endpoint_entry *const entry = find_open_entry(endpoint))
        entry->state->reports_events = are_allowed;
}

// For a config or an endpoint's entry.
int32_t call_module(const auto *user, auto network_module::*procedure, auto &&...arguments)
{
    if (!user)
        return protocol_invalid_argument;
    if (!(user->module->*procedure))
        return protocol_not_implemented;
    return (user->module->*procedure)(*user->state, arguments...);
}

int32_t call_pass_through(const network_module &module, module_endpoint *endpoint, tag selector, uint32_t value)
{
    return module.pass_through ? module.pass_through(endpoint, selector, value) : protocol_not_implemented;
}

const network_module *find_module(tag module_type) { return module_type == tcp_module_type ? &tcp_module : nullptr; }

void call_module_of_type(tag module_type, auto network_module::*procedure)
{
    if (const network_module *const module = find_module(module_type); module && module->*procedure)
        (module->*procedure)();
}

void register_tcp_module() { manager.registry.push_back({protocol_module_info_version, tcp_module_type, "TCP/IP (Internet)"}); }

} // namespace

void report_endpoint_event(protocol_endpoint endpoint, protocol_event event, int32_t value)
{
    // A procedure that pumps before it has taken what waits must not be called again from within.
    allow_events(endpoint, false);
    call_event_procedure(endpoint, event, value, {});
    allow_events(endpoint, true);
    if (event == event_closed)
        std::erase_if(manager.endpoints, [&](const endpoint_entry &entry) { return entry.handle == endpoint; });
}

bool initialize_network_modules()
{
    manager.registry.clear();
    register_tcp_module();
    if (!std::exchange(manager.closes_at_exit, true))
        register_atexit_function(__FILE__, __LINE__, close_all_network_modules);
    return true;
}

void close_all_network_modules()
{
    manager.registry.clear();
    for (const endpoint_entry &entry : std::vector(manager.endpoints.rbegin(), manager.endpoints.rend()))
        ProtocolCloseEndpoint(entry.handle, false);
}

int32_t ProtocolStartModule(tag module_type)
{
    call_module_of_type(module_type, &network_module::start_module);
    return protocol_no_error;
}

int32_t ProtocolStopModule(tag module_type)
{
    call_module_of_type(module_type, &network_module::stop_module);
    return protocol_no_error;
}

int32_t ProtocolGetModuleInfo(int16_t index, protocol_module_info *info)
{
    if (!info || index < 0)
        return protocol_invalid_argument;
    if (info->record_version != protocol_module_info_version)
        return protocol_wrong_record_version;
    if (index >= std::ssize(manager.registry))
        return protocol_no_such_index;
    *info = manager.registry[size_t(index)];
    return protocol_no_error;
}

int32_t ProtocolCreateConfig(tag module_type, tag game_id, const char *game_name, const char *text, protocol_config *&config)
{
    config = nullptr;
    if (std::ranges::count(manager.registry, module_type, &protocol_module_info::module_type) == 0)
        return protocol_no_such_module;
    const network_module *const module = find_module(module_type);
    module_config *state;
    if (const int32_t error = module->create_config(text, game_id, game_name, state))
        return error;
    config = new protocol_config{module, state};
    return protocol_no_error;
}

int32_t ProtocolDisposeConfig(protocol_config *config)
{
    if (!config)
        return protocol_no_error;
    const int32_t error = call_module(config, &network_module::dispose_config);
    delete config;
    return error;
}

int32_t ProtocolGetConfigString(protocol_config *config, char *buffer, int16_t size)
{
    return config ? call_module(config, &network_module::get_config_string, buffer, size) : protocol_no_config;
}

int32_t ProtocolGetConfigStringLength(protocol_config *config, uint16_t &length)
{
    const int32_t result = config ? call_module(config, &network_module::get_config_string_length) : protocol_no_config;
    if (result < 0)
        return result;
    length = uint16_t(result);
    return protocol_no_error;
}

int32_t ProtocolConfigPassThrough(protocol_config *config, tag selector, uint32_t value)
{
    return config ? call_pass_through(*config->module, nullptr, selector, value) : protocol_invalid_argument;
}

int32_t ProtocolStartEnumeration(protocol_config *config, enumeration_procedure procedure, void *context)
{
    return call_module(config, &network_module::start_enumeration, procedure, context);
}

int32_t ProtocolIdleEnumeration(protocol_config *config) { return call_module(config, &network_module::idle_enumeration); }

int32_t ProtocolBindEnumerationToConfig(protocol_config *config, uint32_t host_id)
{
    return call_module(config, &network_module::bind_enumeration_item, host_id);
}

int32_t ProtocolEndEnumeration(protocol_config *config) { return call_module(config, &network_module::end_enumeration); }
void ProtocolStartAdvertising(tag module_type) { call_module_of_type(module_type, &network_module::start_advertising); }
void ProtocolStopAdvertising(tag module_type) { call_module_of_type(module_type, &network_module::stop_advertising); }

void ProtocolConfigDialogSetup(void *dialog, protocol_config *config)
{
    call_module(config, &network_module::set_up_dialog, dialog);
}

int32_t ProtocolConfigDialogItem(void *dialog, int16_t item, int32_t value, protocol_config *config)
{
    return call_module(config, &network_module::handle_dialog_item, dialog, item, value);
}

int32_t ProtocolConfigDialogEvent(void *dialog, const void *event, protocol_config *config)
{
    return call_module(config, &network_module::handle_dialog_event, dialog, event);
}

int32_t ProtocolConfigDialogSave(void *dialog, int32_t value, protocol_config *config)
{
    return call_module(config, &network_module::save_dialog, dialog, value);
}

bool ProtocolConfigDialogTeardown(void *dialog, int32_t value, protocol_config *config)
{
    return call_module(config, &network_module::tear_down_dialog, dialog, value) != 0;
}

int32_t ProtocolOpenEndpoint(protocol_config *config, protocol_event_procedure procedure, void *context,
    protocol_endpoint &endpoint, bool is_active, const waiting_procedure &gives_up)
{
    endpoint = {};
    const network_module *const module = config ? config->module : nullptr;
    module_endpoint *state = nullptr;
    if (const int32_t error = call_module(config, &network_module::open_endpoint, is_active, gives_up, state))
        return error;
    endpoint = add_endpoint(module, state, procedure, context);
    allow_events(endpoint, true);
    return protocol_no_error;
}

int32_t ProtocolCloseEndpoint(protocol_endpoint endpoint, bool orderly)
{
    endpoint_entry *const entry = find_open_entry(endpoint);
    if (!entry)
        return protocol_invalid_argument;
    return entry->module->close_endpoint(*std::exchange(entry->state, nullptr), orderly);
}

int32_t ProtocolAcceptConnection(protocol_endpoint listener, protocol_event_procedure procedure, void *context)
{
    const endpoint_entry *const listening = find_open_entry(listener);
    module_endpoint *state = nullptr;
    if (const int32_t error = call_module(listening, &network_module::accept_connection, state))
        return error;
    const protocol_endpoint endpoint = add_endpoint(listening->module, state, procedure, context);

    call_event_procedure(listener, event_accepted_connection, 0, endpoint);
    call_event_procedure(endpoint, event_was_accepted, 0, listener);
    allow_events(endpoint, true);
    return protocol_no_error;
}

int32_t ProtocolRejectConnection(protocol_endpoint listener)
{
    return call_module(find_open_entry(listener), &network_module::reject_connection);
}

int32_t ProtocolIdleEndpoint(protocol_endpoint endpoint)
{
    return call_module(find_open_entry(endpoint), &network_module::idle_endpoint);
}

bool ProtocolGetEndpointOpen(protocol_endpoint endpoint)
{
    return call_module(find_open_entry(endpoint), &network_module::get_endpoint_open) > 0;
}

int32_t ProtocolSetEndpointTimeout(protocol_endpoint endpoint, uint32_t milliseconds)
{
    return call_module(find_open_entry(endpoint), &network_module::set_endpoint_timeout, milliseconds);
}

int32_t ProtocolEndpointPassThrough(protocol_endpoint endpoint, tag selector, uint32_t value)
{
    const endpoint_entry *const entry = find_open_entry(endpoint);
    return entry ? call_pass_through(*entry->module, entry->state, selector, value) : protocol_invalid_argument;
}

int32_t ProtocolGetEndpointModuleInfo(protocol_endpoint endpoint, module_description *description)
{
    const endpoint_entry *const entry = find_open_entry(endpoint);
    if (!entry || !description)
        return protocol_invalid_argument;
    return entry->module->get_module_info ? entry->module->get_module_info(*description) : protocol_not_implemented;
}

endpoint_addresses get_endpoint_addresses(protocol_endpoint endpoint)
{
    endpoint_addresses addresses;
    call_module(find_open_entry(endpoint), &network_module::get_endpoint_addresses, addresses);
    return addresses;
}

void set_advertised_name(protocol_endpoint listener, const char *game_name)
{
    call_module(find_open_entry(listener), &network_module::set_advertised_name, game_name);
}

int32_t ProtocolSend(protocol_endpoint endpoint, const void *data, uint32_t length, uint32_t flags)
{
    return call_module(find_open_entry(endpoint), &network_module::send_stream, data, length, flags);
}

int32_t ProtocolSendDatagram(protocol_endpoint endpoint, const void *data, uint32_t length, uint32_t flags)
{
    return call_module(find_open_entry(endpoint), &network_module::send_datagram, data, length, flags);
}

int32_t ProtocolReceive(protocol_endpoint endpoint, void *buffer, uint32_t &length)
{
    return call_module(find_open_entry(endpoint), &network_module::receive_stream, buffer, length);
}

int32_t ProtocolReceiveDatagram(protocol_endpoint endpoint, void *buffer, uint32_t &length)
{
    return call_module(find_open_entry(endpoint), &network_module::receive_datagram, buffer, length);
}

} // namespace vask
