#include "networking/transport/transport_packets.h"

namespace vask {

namespace {

const void *get_payload(const network_packet_header *status, uint16_t offset, uint16_t &size)
{
    size = uint16_t(status->length - offset);
    return reinterpret_cast<const uint8_t *>(status) + offset;
}

} // namespace

const void *get_player_joined_status_payload(const network_packet_header *status, uint16_t &size)
{
    return get_payload(status, sizeof(player_joined_status), size);
}

const void *get_player_data_status_payload(const network_packet_header *status, uint16_t &size)
{
    return get_payload(status, sizeof(player_data_status), size);
}

const void *get_game_data_status_payload(const network_packet_header *status, uint16_t &size)
{
    return get_payload(status, sizeof(game_data_status), size);
}

} // namespace vask
