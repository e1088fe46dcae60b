#include "metaserver/update_packets.h"

#include "cseries/byte_swapping.h"
#include "cseries/errors.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace vask {

namespace {

constexpr uint16_t header_size = offsetof(update_packet, body), name_offset = 12;

// clang-format off
constexpr int16_t pair_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _2byte, _2byte, _end_bs_array};
constexpr int16_t plugin_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _2byte, _2byte, _end_bs_array};
constexpr int16_t empty_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _end_bs_array};
constexpr int16_t versions_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _4byte, _end_bs_array};
constexpr int16_t name_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _4byte, _end_bs_array};
constexpr int16_t number_codes[] = {_begin_bs_array, 1, _2byte, _2byte, _4byte, _end_bs_array};
// clang-format on

constexpr struct packet_layout {
    uint16_t first_kind, last_kind;
    uint16_t size;
    const int16_t *codes;
} layouts[] = {
    {update_versions_request, update_plugin_request - 1, 8, pair_codes},
    {update_plugin_request, update_plugin_request, 12, plugin_codes},
    {update_size_request, update_size_request, header_size, empty_codes},
    {update_versions, update_versions, 16, versions_codes},
    {update_file_name, update_file_name, name_offset, name_codes},
    {update_file_is_sent, update_size, 8, number_codes},
};

const packet_layout *find_layout(uint16_t kind)
{
    const auto *found =
        std::ranges::find_if(layouts, [=](const packet_layout &it) { return kind >= it.first_kind && kind <= it.last_kind; });
    return found == std::end(layouts) ? nullptr : found;
}

void append_to_update_packet(update_packet &packet, const void *data, size_t size)
{
    std::memcpy(packet.body + (packet.length - header_size), data, size);
    packet.length = static_cast<uint16_t>(packet.length + size);
}

update_packet start_update_packet(update_packet_kind kind, auto... numbers)
{
    update_packet packet = {kind, header_size};
    (append_to_update_packet(packet, &numbers, sizeof(numbers)), ...);
    return packet;
}

} // namespace

update_packet build_update_pair_packet(update_packet_kind kind, uint16_t first, uint16_t second)
{
    return start_update_packet(kind, first, second);
}

update_packet build_update_plugin_request(uint32_t load_order, uint16_t language)
{
    return start_update_packet(update_plugin_request, load_order, language, language);
}

update_packet build_update_empty_packet() { return start_update_packet(update_size_request); }

update_packet build_update_versions_packet(uint32_t kind, uint32_t newest_number, uint32_t highest_load_order)
{
    return start_update_packet(update_versions, kind, newest_number, highest_load_order);
}

update_packet build_update_name_packet(uint32_t first, uint32_t second, std::string_view name)
{
    update_packet packet = start_update_packet(update_file_name, first, second);
    append_to_update_packet(packet, name.data(), std::min(name.size(), sizeof(packet) - name_offset - 1));
    append_to_update_packet(packet, "", 1);
    return packet;
}

update_packet build_update_number_packet(update_packet_kind kind, uint32_t number) { return start_update_packet(kind, number); }

bool byte_swap_update_packet(update_packet &packet, bool to_network)
{
    const packet_layout *layout = find_layout(to_network ? packet.kind : swap_bytes(packet.kind));
    if (layout)
        byte_swap_data("update server packet", &packet, layout->size, 1, layout->codes);
    return layout;
}

packet_reading read_update_packet(network_queue &queue, update_packet &packet)
{
    if (!peek_network_queue_data(queue, &packet, header_size))
        return packet_reading::incomplete;
    const packet_layout *layout = find_layout(read_big_endian_16(&packet.kind));
    const uint16_t length = read_big_endian_16(&packet.length);
    if (length > sizeof(packet))
        log_once(nullptr, 0, "the update's server sent a packet of %d bytes: that is too long", length);
    if (length < (layout ? layout->size : header_size) || length > sizeof(packet))
        return packet_reading::broken;
    return dequeue_network_queue_data(queue, &packet, length) ? packet_reading::taken : packet_reading::incomplete;
}

const char *get_update_packet_name(const update_packet &packet)
{
    const char *name = reinterpret_cast<const char *>(&packet) + name_offset;
    return packet.length > name_offset && std::memchr(name, 0, packet.length - name_offset) ? name : nullptr;
}

} // namespace vask
