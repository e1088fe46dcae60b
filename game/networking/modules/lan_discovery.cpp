#include "networking/modules/lan_discovery.h"

#include "cseries/byte_swapping.h"
#include "cseries/system_services.h"
#include "cseries/text.h"
#include "networking/modules/tcp_configs.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <vector>

namespace vask {

using platform::transfer_status;

namespace {

constexpr uint32_t probe_period = 500;
constexpr uint32_t host_lifetime = 2000;
constexpr int replies_per_idle = 10;
constexpr int datagrams_per_idle = 256; // a flood must not hold the dialog

using lan_game_probe = std::array<uint8_t, 512>;

constexpr lan_game_probe probe = [] {
    lan_game_probe bytes = {};
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = uint8_t(0xFA + i % 4);
    return bytes;
}();

constexpr uint32_t reply_magic = 0xAFBFCFDF;

struct lan_game_reply {
    uint32_t magic;
    tag game_id;
    uint32_t version;
    uint32_t address; // the receiver believes the datagram's sender instead
    uint16_t port;
    uint16_t reserved;
    char game_name[32];
    uint32_t extra_length;
};
static_assert(sizeof(lan_game_reply) == 56 && offsetof(lan_game_reply, game_name) == 20);

constexpr int16_t reply_codes[] = {
    _begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, _2byte, _2byte, 32, _4byte, _end_bs_array};
const registered_byte_swap_definition reply_definition("lan_game_reply", sizeof(lan_game_reply), reply_codes);

struct lan_host_entry {
    platform::socket_address place;
    enumeration_event news; // 0: none
    uint32_t answer_time;
    char name[32];
};

bool is_advertising = true;

} // namespace

struct lan_enumeration {
    platform::socket_handle socket;
    enumeration_procedure procedure;
    void *context;
    uint32_t probe_time;
    std::vector<lan_host_entry> hosts;
};

namespace {

std::shared_ptr<lan_enumeration> &get_enumeration(module_config &config)
{
    return static_cast<tcp_config &>(config).enumeration;
}

void note_reply(lan_enumeration &enumeration, platform::socket_address sender, lan_game_reply &reply)
{
    // A game on this machine answers once on each of its networks.
    if (platform::is_own_address(sender.address))
        sender.address = platform::loopback_address;
    reply.game_name[sizeof(reply.game_name) - 1] = '\0';
    auto host = std::ranges::find(enumeration.hosts, sender, &lan_host_entry::place);
    if (host == enumeration.hosts.end())
        host = enumeration.hosts.insert(host, {sender, enumeration_host_found});
    else if (!host->news && std::strcmp(host->name, reply.game_name) != 0)
        host->news = enumeration_host_renamed;
    host->answer_time = machine_tick_count();
    copy_text(host->name, reply.game_name);
}

void receive_replies(lan_enumeration &enumeration, tag game_id)
{
    int replies = 0;
    for (int i = 0; i < datagrams_per_idle; ++i) {
        lan_game_reply reply = {};
        const platform::transfer received = platform::receive_datagram(enumeration.socket, &reply, sizeof(reply));
        if (received.status != transfer_status::done)
            return;
        byte_swap_data(reply_definition, &reply);
        if (received.size >= sizeof(reply) && reply.magic == reply_magic && reply.game_id == game_id &&
            replies++ < replies_per_idle)
            note_reply(enumeration, received.sender, reply);
    }
}

// The procedure may end the enumeration, which empties the list.
void report_hosts(lan_enumeration &enumeration)
{
    for (size_t i = 0; i < enumeration.hosts.size();) {
        const lan_host_entry host = enumeration.hosts[i];
        const enumeration_item item = {host.place.address, host.name};
        if (!host.news && machine_tick_count() - host.answer_time > host_lifetime) {
            enumeration.hosts.erase(enumeration.hosts.begin() + ptrdiff_t(i));
            enumeration.procedure(enumeration.context, enumeration_host_lost, &item);
        } else if (std::exchange(enumeration.hosts[i++].news, {})) {
            enumeration.procedure(enumeration.context, host.news, &item);
        }
    }
}

} // namespace

bool answer_lan_probe(const platform::socket_handle &socket, const lan_advertisement &advertisement)
{
    lan_game_probe received;
    if (platform::peek_datagram(socket, received.data(), received.size()).size != probe.size() || received != probe)
        return false;
    const platform::socket_address sender = platform::receive_datagram(socket, received.data(), received.size()).sender;
    if (is_advertising) {
        lan_game_reply reply = {
            reply_magic, advertisement.game_id, tcp_module_version, advertisement.place.address, advertisement.place.port};
        copy_text(reply.game_name, advertisement.game_name);
        byte_swap_data(reply_definition, &reply);
        platform::send_datagram(socket, sender, &reply, sizeof(reply));
    }
    return true;
}

void tcp_start_advertising() { is_advertising = true; }
void tcp_stop_advertising() { is_advertising = false; }

int32_t tcp_start_enumeration(module_config &config, enumeration_procedure procedure, void *context)
{
    if (get_enumeration(config))
        return protocol_already_enumerating;
    platform::socket_handle socket = platform::open_datagram_socket();
    if (!socket)
        return protocol_enumeration_failed;
    const uint32_t long_ago = machine_tick_count() - probe_period - 1;
    get_enumeration(config) =
        std::make_shared<lan_enumeration>(lan_enumeration{std::move(socket), procedure, context, long_ago});
    procedure(context, enumeration_list_reset, nullptr);
    return protocol_no_error;
}

int32_t tcp_idle_enumeration(module_config &any_config)
{
    const auto &config = static_cast<tcp_config &>(any_config);
    const std::shared_ptr<lan_enumeration> enumeration = config.enumeration;
    if (!enumeration)
        return protocol_not_enumerating;
    const uint16_t port = config.place.port;
    receive_replies(*enumeration, config.game_id);
    report_hosts(*enumeration);
    if (enumeration->socket && machine_tick_count() - enumeration->probe_time > probe_period) {
        platform::broadcast_datagram(enumeration->socket, port, probe.data(), probe.size());
        enumeration->probe_time = machine_tick_count();
    }
    return protocol_no_error;
}

int32_t tcp_bind_enumeration_item(module_config &any_config, uint32_t host_id)
{
    auto &config = static_cast<tcp_config &>(any_config);
    if (!config.enumeration)
        return protocol_not_enumerating;
    for (const lan_host_entry &host : config.enumeration->hosts)
        if (host.place.address == host_id) {
            config.place = host.place;
            config.address_text[0] = '\0';
            return protocol_no_error;
        }
    return protocol_invalid_config;
}

int32_t tcp_end_enumeration(module_config &config)
{
    const std::shared_ptr<lan_enumeration> enumeration = std::move(get_enumeration(config));
    if (!enumeration)
        return protocol_not_enumerating;
    *enumeration = {};
    return protocol_no_error;
}

} // namespace vask
