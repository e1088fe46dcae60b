// How procedures read their parameters and keep their states.
//
// All readers follow links and give the first value of the first parameter of that name and type,
// unless they say otherwise. Distances and points are cut to a size far beyond any map, so that sums
// of them can't overflow, whatever a script says.
#pragma once

#include "simulation/map_actions/action_types.h"
#include "simulation/map_actions/effort.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/map_actions/trace.h"

#include <algorithm>
#include <optional>
#include <type_traits>

namespace vask {

constexpr world_distance farthest_script_distance = 1 << 22;
constexpr bool is_script_distance(world_distance it)
{
    return it >= -farthest_script_distance && it <= farthest_script_distance;
}
constexpr bool is_script_point(const world_point2d &it) { return is_script_distance(it.x) && is_script_distance(it.y); }
constexpr world_distance limit_distance(world_distance it)
{
    return std::clamp(it, -farthest_script_distance, farthest_script_distance);
}
constexpr world_point2d limit_point(const world_point2d &it) { return {limit_distance(it.x), limit_distance(it.y)}; }

// A list that needs no allocation. What does not fit is left out.
template <class value, int16_t capacity> struct value_list {
    int16_t count = 0;
    value values[capacity];

    value *begin() { return values; }
    value *end() { return values + count; }
    const value *begin() const { return values; }
    const value *end() const { return values + count; }
    const value &operator[](int32_t index) const { return values[index]; }
    bool is_empty() const { return count == 0; }
    bool is_sound() const { return count >= 0 && count <= capacity; } // as part of a state
    bool contains(const value &it) const { return std::find(begin(), end(), it) != end(); }
    void add(const value &it)
    {
        if (count < capacity)
            values[count++] = it;
    }
    template <class test> void keep_if(test &&is_kept) // asks once for each, in their order
    {
        count = static_cast<int16_t>(std::remove_if(begin(), end(), [&](value &it) { return !is_kept(it); }) - begin());
    }
};

constexpr int16_t maximum_listed_things = 400;
using identifier_list = value_list<uint16_t, maximum_listed_things>;

// Presence: also without a value, and whatever the value.
bool has_parameter(int16_t action, tag name, int16_t type = NONE);
inline bool has_flag(int16_t action, tag name) { return has_parameter(action, name, parameter_flag); }

std::optional<bool> read_flag_value(int16_t action, tag name);
std::optional<int32_t> read_integer(int16_t action, tag name, int32_t index = 0);
std::optional<fixed> read_fixed(int16_t action, tag name, int32_t index = 0);
std::optional<int32_t> read_seconds_as_ticks(int16_t action, tag name);
std::optional<world_distance> read_distance(int16_t action, tag name, int32_t index = 0);
std::optional<angle> read_angle(int16_t action, tag name, int32_t index = 0);
std::optional<tag> read_field_name(int16_t action, tag name, int32_t index = 0);
std::optional<world_point2d> read_point(int16_t action, tag name, int32_t index = 0);
std::optional<uint16_t> read_identifier(int16_t action, tag name, int16_t type, int32_t index = 0);
int16_t read_action(int16_t action, tag name, int32_t index = 0); // NONE: missing, or it names none
int32_t count_values(int16_t action, tag name, int16_t type);

// The values of the first parameter where they lie: dead after any setter or trigger.
template <class value> std::span<const value> peek_values(int16_t action, tag name, int16_t type, uint32_t flags = 0)
{
    map_action_parameter_reference found;
    return find_map_action_parameter(found, action, flags, name, type) ? get_values<value>(found) : std::span<value>{};
}

identifier_list read_identifiers(int16_t action, tag name, int16_t type, int16_t maximum = maximum_listed_things); // of all
identifier_list read_action_list(int16_t action, tag name, uint32_t flags = 0); // of the first parameter only

inline bool activate_listed(int16_t action, tag name)
{
    return for_each_map_action_in_parameter(activate_map_action, action, name);
}
inline bool deactivate_listed(int16_t action, tag name)
{
    return for_each_map_action_in_parameter(deactivate_map_action, action, name);
}
inline bool is_of_type(int16_t action, tag type) { return map_actions.get(action) && map_actions[action].type == type; }

// What a procedure keeps between its runs lies in parameters of the action itself. A map, or an action
// that edits others, can put anything there: it is outside input like the rest.
std::optional<int32_t> read_own_integer(int16_t action, tag name);
int16_t read_own_action(int16_t action, tag name);
inline void write_integer(int16_t action, tag name, int32_t value)
{
    set_map_action_parameter(action, name, parameter_integer, 1, &value);
}
inline void write_action(int16_t action, tag name, uint16_t identifier)
{
    set_map_action_parameter(action, name, parameter_action, 1, &identifier);
}
inline void write_identifiers(int16_t action, tag name, int16_t type, const identifier_list &list)
{
    set_map_action_parameter(action, name, type, list.count, list.values);
}

// A state record has a name, no padding (all of its bytes are part of the world), and says whether it can be worked with.
template <class record> bool read_state(int16_t action, record &state)
{
    return get_map_action_private_data(action, record::name, sizeof(state), &state) && state.is_sound();
}
template <class record> bool write_state(int16_t action, const record &state)
{
    static_assert(std::has_unique_object_representations_v<record>);
    return set_map_action_parameter(action, record::name, parameter_string, sizeof(state), &state);
}

// The action's "___>", "___<" and "___=", where it has them.
bool number_passes_tests(int16_t action, const char *what, int32_t number, const char *gap_in_trace = "");

// The two ways of drawing a number below a range. Both always draw; a range below 1 gives 0.
int32_t draw_modulo(int32_t range);
int32_t draw_scaled(int32_t range);

// Says why a procedure does nothing, and gives its result.
uint32_t give_up(int16_t action, const char *reason, uint32_t result = 0);

} // namespace vask
