// The network module manager: connections and the search for hosts, whatever protocol carries them.
//
// Protocol in front of a name means "whatever the protocol": ProtocolOpenEndpoint opens an endpoint. What it does is found
// in the module that knows the protocol, under an ordinary name: open_endpoint in module_interface.h, which is
// tcp_open_endpoint for TCP/IP.
//
// A config says where and how; endpoints are opened from it and don't need it afterwards. Events come from the message
// pump, but event_closed from inside ProtocolCloseEndpoint, and those of an accepted connection from inside
// ProtocolAcceptConnection. An event procedure may call anything here. An endpoint's handle is never used again: one that
// has outlived its endpoint gives protocol_invalid_argument.
//
// Today's programs don't call ProtocolGetConfigStringLength, ProtocolConfigPassThrough,
// ProtocolConfigDialogSetup, ProtocolConfigDialogItem, ProtocolConfigDialogEvent,
// ProtocolConfigDialogSave, ProtocolConfigDialogTeardown, ProtocolGetEndpointOpen,
// ProtocolSetEndpointTimeout, ProtocolGetEndpointModuleInfo and ProtocolSendDatagram.
#pragma once

#include "cseries/codes.h"
#include "platform/sockets.h"

#include <cstdint>
#include <functional>
#include <memory>

namespace vask {

constexpr tag tcp_module_type = "Inet"_tag;
constexpr tag network_game_id = "vask"_tag;

// Results are 0 or one of these; a failed receive may also give the system's own, positive number.
enum protocol_error : int32_t {
    protocol_no_error = 0,
    protocol_wrong_record_version = -1004,
    protocol_invalid_argument = -1005, // no config, or an endpoint that is closing or gone
    protocol_no_such_index = -1006,
    protocol_no_such_module = -1007,
    protocol_no_config = -1008,
    protocol_not_implemented = -1009,

    protocol_open_failed = -5000,
    protocol_connection_aborted = -4997,
    protocol_invalid_config = -4996,
    protocol_not_connected = -4994, // refused, unreachable or silent
    protocol_text_too_long = -4992,
    protocol_already_enumerating = -4990,
    protocol_not_enumerating = -4989,
    protocol_enumeration_failed = -4988,
    protocol_no_data = -4987, // for now, or for good: then event_connection_lost follows
    protocol_socket_failed = -4984,
    protocol_unknown_selector = -4982,
    protocol_address_not_found = -4981,
    protocol_no_buffer_space = -4977,
    protocol_record_too_small = -4792,
};

struct protocol_config;

struct protocol_endpoint {
    uint32_t identifier = 0; // 0: none

    explicit operator bool() const { return identifier != 0; }
    bool operator==(const protocol_endpoint &) const = default;
};

// What waits is reported once in every pump until it is taken.
enum protocol_event : int32_t {
    event_connection_waiting = 1,  // accept or reject it
    event_datagram_data = 2,       // value: the bytes waiting
    event_stream_data = 3,         // value: the bytes waiting
    event_was_accepted = 5,        // other: the listening endpoint
    event_accepted_connection = 6, // other: the new endpoint, which gets event_was_accepted next
    event_connection_lost = 7,     // once, after the last byte was received; value: the system's error, or 0
    event_closed = 8,              // the endpoint is gone when the procedure returns
};

using protocol_event_procedure = void (*)(
    protocol_endpoint endpoint, void *context, protocol_event event, int32_t value, protocol_endpoint other);

enum enumeration_event : int32_t {
    enumeration_host_found = 1,
    enumeration_host_lost = 2,
    enumeration_list_reset = 3, // no item
    enumeration_host_renamed = 4,
};

struct enumeration_item { // valid during the call
    uint32_t host_id;
    const char *name;
};

using enumeration_procedure = void (*)(void *context, enumeration_event event, const enumeration_item *item);

// The registry's entry.
constexpr uint32_t protocol_module_info_version = 1;
struct protocol_module_info {
    uint32_t record_version = protocol_module_info_version;
    tag module_type = no_tag;
    char name[32] = {};
};

// What a module says of itself.
struct module_description {
    uint32_t size = sizeof(module_description);
    tag module_type = no_tag;
    char name[32] = {};
    char description[32] = {};
    uint32_t maximum_packet_size = 0;
    uint32_t maximum_endpoints = 0;
    uint32_t flags = 0; // nothing reads them
};
static_assert(sizeof(module_description) == 84);

// Modules. Starting and stopping need not be paired.
bool initialize_network_modules();
void close_all_network_modules(); // an exit procedure
int32_t ProtocolStartModule(tag module_type);
int32_t ProtocolStopModule(tag module_type);
int32_t ProtocolGetModuleInfo(int16_t index, protocol_module_info *info);

// Configs. The text, when there is one, overrides the game's id and name.
int32_t ProtocolCreateConfig(tag module_type, tag game_id, const char *game_name, const char *text, protocol_config *&config);
int32_t ProtocolDisposeConfig(protocol_config *config);
int32_t ProtocolGetConfigString(protocol_config *config, char *buffer, int16_t size); // size includes the end
int32_t ProtocolGetConfigStringLength(protocol_config *config, uint16_t &length);
int32_t ProtocolConfigPassThrough(protocol_config *config, tag selector, uint32_t value);

struct config_disposer {
    void operator()(protocol_config *config) const { ProtocolDisposeConfig(config); }
};
using owned_config = std::unique_ptr<protocol_config, config_disposer>;

// Finding hosts, which is called an enumeration. The procedure is called from the start and from the idle calls.
int32_t ProtocolStartEnumeration(protocol_config *config, enumeration_procedure procedure, void *context);
int32_t ProtocolIdleEnumeration(protocol_config *config);
int32_t ProtocolBindEnumerationToConfig(protocol_config *config, uint32_t host_id); // the config now leads there
int32_t ProtocolEndEnumeration(protocol_config *config);
void ProtocolStartAdvertising(tag module_type);
void ProtocolStopAdvertising(tag module_type);

// A module's own items in a dialog of the caller's.
void ProtocolConfigDialogSetup(void *dialog, protocol_config *config);
int32_t ProtocolConfigDialogItem(void *dialog, int16_t item, int32_t value, protocol_config *config);
int32_t ProtocolConfigDialogEvent(void *dialog, const void *event, protocol_config *config); // 1: handled
int32_t ProtocolConfigDialogSave(void *dialog, int32_t value, protocol_config *config);
bool ProtocolConfigDialogTeardown(void *dialog, int32_t value, protocol_config *config);

// Called again and again while a connection is awaited; it may run the program meanwhile. True: it is given up.
using waiting_procedure = std::function<bool()>;

// Endpoints. An active one connects, and its open pumps messages for up to 30 seconds; any other listens. No
// event comes before the open has returned, and none at all when it or an accept fails.
int32_t ProtocolOpenEndpoint(protocol_config *config, protocol_event_procedure procedure, void *context,
    protocol_endpoint &endpoint, bool is_active, const waiting_procedure &gives_up = nullptr);
int32_t ProtocolCloseEndpoint(protocol_endpoint endpoint, bool orderly); // orderly: what was sent still arrives
int32_t ProtocolAcceptConnection(protocol_endpoint listener, protocol_event_procedure procedure, void *context);
int32_t ProtocolRejectConnection(protocol_endpoint listener);
int32_t ProtocolIdleEndpoint(protocol_endpoint endpoint);
bool ProtocolGetEndpointOpen(protocol_endpoint endpoint);
int32_t ProtocolSetEndpointTimeout(protocol_endpoint endpoint, uint32_t milliseconds); // see send_everything
int32_t ProtocolGetEndpointModuleInfo(protocol_endpoint endpoint, module_description *description);

// For what not every module has. The selector says what the value is.
int32_t ProtocolEndpointPassThrough(protocol_endpoint endpoint, tag selector, uint32_t value);
constexpr tag longest_silence_selector = "slnc"_tag; // the milliseconds after which a silent peer counts as lost
constexpr tag debug_level_selector = "debg"_tag;     // taken by TCP/IP, which has none

struct endpoint_addresses {
    platform::socket_address local, peer;
};
endpoint_addresses get_endpoint_addresses(protocol_endpoint endpoint);       // zero for one that is gone
void set_advertised_name(protocol_endpoint listener, const char *game_name); // under which a search for hosts finds it

enum protocol_send_flags : uint32_t {
    send_everything = 0x1,      // waits for room, as long as the endpoint's time-out
    send_without_waiting = 0x2, // as TCP/IP does anyway
};

// The bytes taken, which may be fewer than given, or a negative error.
int32_t ProtocolSend(protocol_endpoint endpoint, const void *data, uint32_t length, uint32_t flags = 0);
int32_t ProtocolSendDatagram(protocol_endpoint endpoint, const void *data, uint32_t length, uint32_t flags = 0);

// length goes in as the room and comes back as the bytes received.
int32_t ProtocolReceive(protocol_endpoint endpoint, void *buffer, uint32_t &length);
int32_t ProtocolReceiveDatagram(protocol_endpoint endpoint, void *buffer, uint32_t &length);

} // namespace vask
