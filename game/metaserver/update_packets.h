// The packets between the game and an update server, on their control connection. The files take another way.
//
// Today's programs don't call build_update_versions_packet, build_update_name_packet and
// build_update_number_packet.
#pragma once

#include "networking/transport/network_queues.h"

#include <cstdint>
#include <string_view>

namespace vask {

enum update_packet_kind : uint16_t {
    // From the game. The first five are pairs of numbers; 202 and 204 are never sent.
    update_versions_request = 200,  // 1, 1
    update_installer_request = 201, // 1, language
    update_program_request = 203,   // 1, language
    update_plugin_request = 205,
    update_size_request = 206,

    update_versions = 300, // the update's kind, the newest program's number, the highest load order of a plug-in
    update_file_name = 301,
    update_file_is_sent = 302,
    update_size = 303,
};

struct update_packet { // big-endian on the wire
    uint16_t kind;
    uint16_t length; // with these four bytes
    union {
        uint8_t body[508];
        uint32_t numbers[3]; // of the server's kinds
    };
};
static_assert(sizeof(update_packet) == 512);

update_packet build_update_pair_packet(update_packet_kind kind, uint16_t first, uint16_t second);
update_packet build_update_plugin_request(uint32_t load_order, uint16_t language);
update_packet build_update_empty_packet();

update_packet build_update_versions_packet(uint32_t kind, uint32_t newest_number, uint32_t highest_load_order);
update_packet build_update_name_packet(uint32_t first, uint32_t second, std::string_view name); // cut to fit
update_packet build_update_number_packet(update_packet_kind kind, uint32_t number);

// False, and nothing is turned: the kind is unknown.
bool byte_swap_update_packet(update_packet &packet, bool to_network);

// Takes one packet as it came. A length that is too short for its kind breaks the stream too.
packet_reading read_update_packet(network_queue &queue, update_packet &packet);

const char *get_update_packet_name(const update_packet &packet); // null: it does not end inside the packet

} // namespace vask
