#include "multiplayer/buddy_lists.h"

#include "cseries/system_services.h"
#include "metaserver/metaserver_client.h"

namespace vask {

namespace {

constexpr uint32_t request_period = 60000; // ms

int32_t handle_asking_list(const control_event &event, void (*request)())
{
    const uint32_t now = machine_tick_count();
    if (event.message == control_initialize)
        list_control_set_user_value(event.owner, event.item->id, std::make_shared<uint32_t>(now - request_period));
    if (event.message == control_idle) {
        uint32_t &last_request = *list_control_get_user_value<uint32_t>(event.owner, event.item->id);
        if (now - last_request >= request_period) {
            last_request = now;
            request();
        }
    }
    return event.message == control_wants_idle || player_list_handler(event);
}

} // namespace

int32_t buddy_list_handler(const control_event &event) { return handle_asking_list(event, request_buddy_list); }
int32_t order_list_handler(const control_event &event) { return handle_asking_list(event, request_order_list); }

uint8_t player_list_get_selected_buddy_state(dialog *owner, uint16_t item)
{
    const player_list_row *row = player_list_get_selected(owner, item);
    return row ? get_buddy_status(row->id) : uint8_t{no_buddy};
}

} // namespace vask
