// The parameters of map actions: named lists of typed values.
//
// All of a map's parameters lie in one buffer, each action's in one block. Every change may move all
// blocks, so a pointer to values is dead after any setter, and after any trigger. Values handed to a
// setter may themselves lie in the buffer.
//
// A parameter "link" names actions that lend theirs: a search goes through the action's own
// parameters first, then through those of the linked actions, breadth first.
//
// Today's programs don't call get_map_action_parameter_text, get_map_action_parameter_rectangle,
// new_map_action_parameter, set_map_action_parameter_values, copy_map_action_parameter_values,
// set_map_action_parameter_type and set_map_action_parameter_tag.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

#include <cstdint>
#include <span>
#include <string>

namespace vask {

enum parameter_type : int16_t {
    parameter_flag,
    parameter_string,  // with its final zero; also a procedure's private state
    parameter_monster, // this and the other things of a map: the identifier of their marker
    parameter_action,
    parameter_angle,
    parameter_integer,
    parameter_distance,
    parameter_field_name, // a four-character code
    parameter_fixed,
    parameter_projectile_group, // these four are tags until the map is loaded, see tag_parameters.h
    parameter_string_list,
    parameter_sound,
    parameter_projectile,
    parameter_point2d,
    parameter_rectangle,
    parameter_object,
    parameter_model,
    parameter_sound_source,
    parameter_point3d,
    parameter_local_projectile_group,
    parameter_model_animation,
    number_of_parameter_types,
};

constexpr int32_t parameter_buffer_size = 65536; // never quite full

constexpr int32_t map_action_parameter_size(int32_t type, int32_t count, bool is_padded)
{
    constexpr uint8_t value_sizes[number_of_parameter_types] = {
        1, 1, 2, 2, 2, 4, 4, 4, 4, 4, 4, 4, 4, 8, 16, 2, 2, 2, 12, 2, 2};
    const int32_t size = value_sizes[type] * count;
    return is_padded ? (size + 3) & ~3 : size;
}

struct parameter_header { // the values follow, padded to four bytes
    uint16_t type;
    uint16_t count;
    tag name;

    int32_t size() const { return int32_t{sizeof(*this)} + map_action_parameter_size(type, count, true); }
    uint8_t *values() { return reinterpret_cast<uint8_t *>(this + 1); }
    const parameter_header *next() const
    {
        return reinterpret_cast<const parameter_header *>(reinterpret_cast<const uint8_t *>(this) + size());
    }
};
static_assert(sizeof(parameter_header) == 8);

// Good until its action's parameters change; a setter that is given one keeps it up to date.
struct map_action_parameter_reference {
    tag name;
    int16_t type;
    uint16_t count;
    int16_t action;
    int16_t number; // among the action's parameters
};

// Searching. A name of no_tag and a type of NONE match all.
enum parameter_search_flags : uint32_t {
    search_own_only = 0x1, // links are parameters like any other
    search_finds_empty = 0x2,
    search_skips_single = 0x4,
    search_all_own = search_own_only | search_finds_empty,
};

struct map_action_parameter_search {
    uint32_t flags;
    tag name;
    int16_t type;
    int16_t current, count;
    bool has_overflowed;
    struct {
        int16_t action, next_number;
    } entries[64];
};

// Hears of each search that begins, so that tests can hold the table of types against it.
inline void (*map_action_parameter_listener)(int16_t action, tag name, int16_t type);

void start_map_action_parameter_search(
    map_action_parameter_search &search, int16_t action, uint32_t flags, tag name, int16_t type);
bool next_map_action_parameter(map_action_parameter_search &search, map_action_parameter_reference &reference);
bool find_map_action_parameter(
    map_action_parameter_reference &reference, int16_t action, uint32_t flags, tag name, int16_t type);
bool get_map_action_parameter(map_action_parameter_reference &reference, int16_t action, int32_t number);
parameter_header *get_map_action_parameter_header(int16_t action, int32_t number); // null: no such parameter

// Reading.
void *get_map_action_parameter_data(const map_action_parameter_reference &reference);
template <class value> std::span<value> get_values(const map_action_parameter_reference &reference)
{
    return {static_cast<value *>(get_map_action_parameter_data(reference)), reference.count};
}
std::string get_map_action_parameter_text(const map_action_parameter_reference &reference);

// Those of all matching parameters, one after the other; their number.
int16_t get_map_action_parameter_values(int16_t action, tag name, int16_t type, void *values, int16_t maximum);

// One value of the first matching parameter; false when there is none, or it has another size.
bool get_map_action_parameter_byte(int16_t action, tag name, int16_t type, uint8_t &value, int32_t index = 0);
bool get_map_action_parameter_word(int16_t action, tag name, int16_t type, uint16_t &value, int32_t index = 0);
bool get_map_action_parameter_long(int16_t action, tag name, int16_t type, int32_t &value, int32_t index = 0);
bool get_map_action_parameter_point2d(int16_t action, tag name, world_point2d &value, int32_t index = 0);
bool get_map_action_parameter_point3d(int16_t action, tag name, world_point3d &value, int32_t index = 0);
bool get_map_action_parameter_rectangle(int16_t action, tag name, world_rectangle2d &value, int32_t index = 0);
bool get_map_action_private_data(int16_t action, tag name, int32_t size, void *data); // its own string of just that size

// Changing. Without values they are zero. False: no room, and nothing has changed; shrinking always works.
bool new_map_action_parameter(
    map_action_parameter_reference &reference, int16_t action, tag name, int16_t type);                   // empty, the last
bool add_map_action_parameter(int16_t action, tag name, int16_t type, int32_t count, const void *values); // the last
bool set_map_action_parameter(
    int16_t action, tag name, int16_t type, int32_t count, const void *values); // the last and only one
bool set_map_action_parameter_values(map_action_parameter_reference &reference, int32_t count, const void *values);
bool append_map_action_parameter_values(map_action_parameter_reference &reference, int32_t count, const void *values);
bool copy_map_action_parameter_values(
    const map_action_parameter_reference &source, map_action_parameter_reference &destination);
void set_map_action_parameter_type(map_action_parameter_reference &reference, int16_t type); // another type empties it
void set_map_action_parameter_tag(map_action_parameter_reference &reference, tag name);
void delete_map_action_parameter(const map_action_parameter_reference &reference);
void delete_map_action_parameters(int16_t action, tag name, int16_t type); // all of its own

// For the records' module.
std::span<const uint8_t> get_map_action_parameter_area(); // what is in use
void set_map_action_parameter_area(std::span<const uint8_t> area);
bool copy_map_action_parameter_block(int16_t source, int16_t destination);
void delete_map_action_parameter_block(int16_t action);

} // namespace vask
