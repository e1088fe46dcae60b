// Map actions: the script of a map.
//
// An action has a type, which names the procedure that carries it out, times at which it is checked,
// and parameters. Actions name each other, and the map's units and things, by identifiers.
//
//     parameters.h     finding, reading and changing an action's parameters
//     scheduler.h      when actions run, and what their outcomes set off
//     effort.h         how much they may do in one tick
//     action_types.h   the types and their procedures; their table, in the source, describes all parameters
//     script_format.h  a script as the map's tag holds it
//     script_check.h   what is wrong with a script
//     editing.h        actions and parameters as an editor shows them
//
// Scripts come with strangers' maps. Every operation here takes an index that names no action, NONE
// included, and does nothing with it.
//
// Today's programs don't call pack_map_actions.
#pragma once

#include "cseries/data_arrays.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vask {

enum map_action_flags : uint32_t {
    map_action_is_initially_active = 0x01,
    map_action_activates_only_once = 0x02,
    map_action_has_no_first_delay = 0x04,
    map_action_has_no_check_delay = 0x08,
    // Run time.
    map_action_is_active = 0x10,
    map_action_has_succeeded = 0x20, // until it is executed again
    map_action_was_activated = 0x40,
    map_action_is_not_yet_executed = 0x80, // since it was activated
};

enum deactivation_kind : uint16_t { // after which check an action stops; any other value counts as the first
    deactivates_on_trigger,
    deactivates_on_execution,
    deactivates_on_success,
    deactivates_never,
    deactivates_on_failure,
    number_of_deactivation_kinds,
};

struct map_action {
    uint16_t identifier; // mostly 0x8000 and up: never compare it by sign
    uint16_t deactivation_kind;
    tag type;
    uint32_t flags;
    int32_t delay, random_delay; // ticks before each check
    uint16_t parameter_count;
    uint16_t parameter_bytes;
    uint32_t parameter_offset;
    uint16_t editor_level;
    uint8_t reserved[30];
    int32_t next_check_time; // run time
};
static_assert(sizeof(map_action) == 64 && offsetof(map_action, parameter_offset) == 24);

constexpr bool is_used_up(const map_action &it)
{
    return it.flags & map_action_activates_only_once && it.flags & map_action_was_activated;
}

constexpr int16_t maximum_map_actions = 1024;
constexpr uint16_t no_map_action_identifier = 0xFFFF;
extern data_array_of<map_action> map_actions;

// An action that is triggered may delete any other, and a new one may take its slot. Whoever goes on
// after a trigger asks whether its own still exists.
struct map_action_handle {
    int16_t index;
    uint16_t identifier;

    map_action_handle(int16_t action = NONE)
        : index(action), identifier(map_actions.get(action) ? map_actions[action].identifier : uint16_t{0})
    {
    }
    bool exists() const { return map_actions.get(index, identifier); }
    bool operator==(const map_action_handle &) const = default;
};

void initialize_map_actions();
void initialize_map_actions_for_new_map();
void dispose_map_actions(); // harmless without a map

// From and to the map's tag. A damaged script is refused whole.
bool load_map_actions(int32_t count, std::span<const uint8_t> data);
std::vector<uint8_t> pack_map_actions(int32_t *count); // closes the gaps between the records: indexes change

int16_t find_map_action(uint16_t identifier);           // NONE
map_action *get_map_action_record(uint16_t identifier); // null
int16_t add_map_action(int16_t template_action);        // a copy, or with NONE an empty one; NONE: no room
int16_t new_map_action(int16_t template_action);        // the same, but an empty one has a name
void delete_map_action(int16_t action);

std::string get_map_action_name(int16_t action);
void set_map_action_name(int16_t action, const char *name);

uint32_t checksum_map_actions(uint32_t crc);

} // namespace vask
