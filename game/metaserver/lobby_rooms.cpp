#include "metaserver/lobby_rooms.h"

#include "cseries/codes.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace vask {

namespace {

struct {
    std::vector<std::optional<lobby_room>> slots;
    bool has_changed = false;
    uint16_t current_word = 0;
    bool current_is_ranked = false;
} rooms;

bool is_in_table(int32_t index) { return index >= 0 && index < get_room_table_size(); }

} // namespace

void clear_room_table() { rooms.slots.assign(room_table_size, std::nullopt); }
void dispose_room_table() { rooms = {}; }
int32_t get_room_table_size() { return static_cast<int32_t>(rooms.slots.size()); }

void set_room(int32_t index, const lobby_room &room)
{
    if (is_in_table(index))
        rooms.slots[index] = room;
    rooms.has_changed = true;
}

void remove_room(int32_t index)
{
    if (is_in_table(index))
        rooms.slots[index].reset();
}

const lobby_room *get_room_info(int32_t index)
{
    return is_in_table(index) && rooms.slots[index] ? &*rooms.slots[index] : nullptr;
}

int32_t count_rooms()
{
    return static_cast<int32_t>(std::ranges::count_if(rooms.slots, [](const auto &slot) { return slot.has_value(); }));
}

uint16_t next_room(int32_t index, int32_t direction)
{
    const int32_t base = index == NONE ? 0 : index;
    for (int32_t step = 1; step <= room_table_size; ++step)
        if (const int32_t candidate = (base + (direction > 0 ? step : -step) + room_table_size) % room_table_size;
            room_exists(candidate))
            return static_cast<uint16_t>(candidate);
    return no_room;
}

bool room_list_changed() { return std::exchange(rooms.has_changed, false); }

void set_current_room(uint16_t word) { rooms.current_word = word; }
uint16_t get_current_room() { return rooms.current_word; }

bool get_current_room_kind_1() { return rooms.current_is_ranked; }
void set_current_room_kind_1(bool is_ranked) { rooms.current_is_ranked = is_ranked; }

} // namespace vask
