#include "simulation/map_actions/parameters.h"

#include "cseries/errors.h"
#include "simulation/map_actions/effort.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/trace.h"

#include <algorithm>
#include <bitset>
#include <cstring>
#include <functional>

namespace vask {

namespace {

constexpr int32_t header_size = sizeof(parameter_header);

struct {
    alignas(4) uint8_t bytes[parameter_buffer_size];
    int32_t used;
    uint8_t moving_block[parameter_buffer_size];
    uint8_t rescued_values[parameter_buffer_size];
} buffer;

uint8_t *get_block(const map_action &it) { return buffer.bytes + it.parameter_offset; }
parameter_header *get_header_at(const map_action &it, int32_t offset)
{
    return reinterpret_cast<parameter_header *>(get_block(it) + offset);
}

int32_t get_parameter_offset(const map_action &it, int32_t number)
{
    spend_script_effort(number);
    int32_t offset = 0;
    for (; number > 0; --number)
        offset += get_header_at(it, offset)->size();
    return offset;
}

map_action_parameter_reference make_reference(const parameter_header &header, int16_t action, int32_t number)
{
    return {header.name, static_cast<int16_t>(header.type), header.count, action, static_cast<int16_t>(number)};
}

// The block becomes the last one, and grows or shrinks at its end. The caller has asked for room.
void resize_map_action_parameter_block(map_action &it, int32_t size)
{
    const int32_t old_size = it.parameter_bytes;
    const uint32_t old_end = it.parameter_offset + it.parameter_bytes;
    const int32_t start = buffer.used - old_size;
    if (old_size) {
        spend_script_effort(map_actions.high_water_count + (buffer.used - it.parameter_offset) / header_size);
        if (static_cast<int32_t>(old_end) < buffer.used) {
            std::memcpy(buffer.moving_block, get_block(it), old_size);
            std::memmove(get_block(it), buffer.bytes + old_end, buffer.used - old_end);
            std::memcpy(buffer.bytes + start, buffer.moving_block, old_size);
        }
        for (int16_t index = 0; index < map_actions.high_water_count; ++index)
            if (uint32_t &offset = map_actions[index].parameter_offset; offset > it.parameter_offset)
                offset = std::max(offset, old_end) - old_size; // an action without parameters may point anywhere
    }
    it.parameter_offset = static_cast<uint32_t>(start);
    it.parameter_bytes = static_cast<uint16_t>(size);
    buffer.used = start + size;
}

bool has_room(int16_t action, int32_t growth)
{
    if (buffer.used + growth < parameter_buffer_size)
        return true;
    const int32_t size = map_actions[action].parameter_bytes;
    trace_map_action(action, "adjust parameters #%d==>#%d failed", size, size + growth);
    return false;
}

bool is_possible(int32_t type, int32_t count)
{
    return type >= 0 && type < number_of_parameter_types && count >= 0 && count <= UINT16_MAX;
}

// Values that lie in the buffer would move away under the setter.
const void *rescue_values(const void *values, int32_t type, int32_t count)
{
    const std::less<const void *> is_before;
    if (is_before(values, buffer.bytes) || !is_before(values, std::end(buffer.bytes)))
        return values;
    return std::memcpy(buffer.rescued_values, values, map_action_parameter_size(type, count, false));
}

// Everything from the first value given to the parameter's end is written, the padding too.
void write_values(parameter_header &header, int32_t first, const void *values)
{
    uint8_t *place = header.values() + map_action_parameter_size(header.type, first, false);
    uint8_t *end = header.values() + map_action_parameter_size(header.type, header.count, true);
    if (values)
        place = std::copy_n(
            static_cast<const uint8_t *>(values), map_action_parameter_size(header.type, header.count - first, false), place);
    std::fill(place, end, uint8_t{0});
}

// Gives a parameter that size with its header, or deletes it with 0. What follows it moves along.
void resize_map_action_parameter(map_action &it, int32_t number, int32_t size)
{
    const int32_t offset = get_parameter_offset(it, number);
    const int32_t old_size = get_header_at(it, offset)->size();
    const int32_t following = it.parameter_bytes - offset - old_size;
    if (size > old_size)
        resize_map_action_parameter_block(it, offset + size + following);
    std::memmove(get_block(it) + offset + size, get_block(it) + offset + old_size, following);
    if (size < old_size)
        resize_map_action_parameter_block(it, offset + size + following);
    if (!size)
        --it.parameter_count;
}

// Keeps the first values, and puts the given ones behind them.
bool replace_last_values(map_action_parameter_reference &reference, int32_t kept, int32_t count, const void *values)
{
    parameter_header *header = get_map_action_parameter_header(reference.action, reference.number);
    if (!header || count < 0 || count > UINT16_MAX || kept + count > UINT16_MAX)
        return false;
    const int32_t size = header_size + map_action_parameter_size(header->type, kept + count, true);
    if (!has_room(reference.action, size - header->size()))
        return false;
    values = rescue_values(values, header->type, count);
    resize_map_action_parameter(map_actions[reference.action], reference.number, size);
    header = get_map_action_parameter_header(reference.action, reference.number);
    header->count = reference.count = static_cast<uint16_t>(kept + count);
    write_values(*header, kept, values);
    return true;
}

int32_t measure_parameters(const map_action &it, tag name, int16_t type)
{
    spend_script_effort(it.parameter_count);
    int32_t size = 0;
    for (int32_t offset = 0; offset < it.parameter_bytes; offset += get_header_at(it, offset)->size())
        if (const parameter_header &header = *get_header_at(it, offset); header.name == name && header.type == type)
            size += header.size();
    return size;
}

// The others close up. The block keeps its size; the bytes that they take are returned.
int32_t squeeze_out_parameters(map_action &it, tag name, int16_t type)
{
    int32_t kept = 0;
    for (int32_t offset = 0; offset < it.parameter_bytes;) {
        const parameter_header header = *get_header_at(it, offset);
        if (header.name == name && header.type == type) {
            --it.parameter_count;
        } else {
            if (kept != offset)
                std::memmove(get_block(it) + kept, get_block(it) + offset, header.size());
            kept += header.size();
        }
        offset += header.size();
    }
    return kept;
}

// The block ends with this parameter. One that keeps its size stays where it is, so that a state
// which is written at every check moves nothing.
void write_last_parameter(map_action &it, int32_t offset, const parameter_header &header, const void *values)
{
    if (offset + header.size() != it.parameter_bytes)
        resize_map_action_parameter_block(it, offset + header.size());
    ++it.parameter_count;
    write_values(*get_header_at(it, offset) = header, 0, values);
}

void follow_link(map_action_parameter_search &search, parameter_header &link)
{
    if (search.has_overflowed)
        return;
    spend_script_effort(search.count + link.count);
    std::bitset<maximum_map_actions> is_linked;
    for (const auto &entry : std::span(search.entries, search.count))
        is_linked[entry.action] = true;
    for (uint16_t identifier : std::span{reinterpret_cast<const uint16_t *>(link.values()), link.count}) {
        const int16_t linked = find_map_action(identifier);
        if (linked == NONE || is_linked[linked])
            continue;
        if (search.count == std::ssize(search.entries)) {
            spend_script_effort(map_actions[linked].parameter_bytes); // for its name
            log_once(nullptr, NONE, "the map action '%.64s' is one of too many that are linked: its parameters aren't found",
                get_map_action_name(linked).c_str());
            search.has_overflowed = true;
            return;
        }
        is_linked[linked] = true;
        search.entries[search.count++] = {linked, 0};
    }
}

bool matches(const map_action_parameter_search &search, const parameter_header &header)
{
    return (search.name == no_tag || search.name == header.name) && (search.type == NONE || search.type == header.type) &&
        (header.count > 0 || search.flags & search_finds_empty) && (header.count != 1 || !(search.flags & search_skips_single));
}

// Goes on from match to match until one is the last that is wanted. False: none was.
template <class visitor> bool continue_search(map_action_parameter_search &search, visitor &&is_last)
{
    for (; search.current < search.count; ++search.current) {
        auto &entry = search.entries[search.current];
        const map_action *it = map_actions.get(entry.action);
        if (!it || entry.next_number >= it->parameter_count)
            continue;
        spend_script_effort(it->parameter_count - entry.next_number);
        for (int32_t offset = get_parameter_offset(*it, entry.next_number); entry.next_number < it->parameter_count;) {
            parameter_header &header = *get_header_at(*it, offset);
            const int16_t number = entry.next_number++;
            if (header.name == "link"_tag && header.type == parameter_action && !(search.flags & search_own_only))
                follow_link(search, header);
            else if (matches(search, header) && is_last(header, entry.action, number))
                return true;
            offset += header.size();
        }
    }
    return false;
}

template <class value> bool get_one_value(int16_t action, tag name, int16_t type, value &result, int32_t index)
{
    map_action_parameter_reference found;
    if (!find_map_action_parameter(found, action, 0, name, type) || index < 0 || index >= found.count ||
        map_action_parameter_size(found.type, 1, false) != sizeof(value))
        return false;
    result = get_values<value>(found)[index];
    return true;
}

} // namespace

// Searching.

void start_map_action_parameter_search(
    map_action_parameter_search &search, int16_t action, uint32_t flags, tag name, int16_t type)
{
    search.flags = flags;
    search.name = name;
    search.type = type;
    search.current = 0;
    search.count = 1;
    search.has_overflowed = false;
    search.entries[0] = {action, 0};
    if (map_action_parameter_listener)
        map_action_parameter_listener(action, name, type);
}

bool next_map_action_parameter(map_action_parameter_search &search, map_action_parameter_reference &reference)
{
    return continue_search(search, [&](const parameter_header &header, int16_t action, int16_t number) {
        reference = make_reference(header, action, number);
        return true;
    });
}

bool find_map_action_parameter(
    map_action_parameter_reference &reference, int16_t action, uint32_t flags, tag name, int16_t type)
{
    map_action_parameter_search search;
    start_map_action_parameter_search(search, action, flags, name, type);
    return next_map_action_parameter(search, reference);
}

bool get_map_action_parameter(map_action_parameter_reference &reference, int16_t action, int32_t number)
{
    const parameter_header *header = get_map_action_parameter_header(action, number);
    if (header)
        reference = make_reference(*header, action, number);
    return header;
}

parameter_header *get_map_action_parameter_header(int16_t action, int32_t number)
{
    const map_action *it = map_actions.get(action);
    return it && number >= 0 && number < it->parameter_count ? get_header_at(*it, get_parameter_offset(*it, number)) : nullptr;
}

// Reading.

void *get_map_action_parameter_data(const map_action_parameter_reference &reference)
{
    parameter_header *header = get_map_action_parameter_header(reference.action, reference.number);
    spend_script_effort(reference.count);
    return header ? header->values() : nullptr;
}

std::string get_map_action_parameter_text(const map_action_parameter_reference &reference)
{
    const std::span<const char> text = get_values<char>(reference);
    return {text.begin(), std::find(text.begin(), text.end(), 0)};
}

int16_t get_map_action_parameter_values(int16_t action, tag name, int16_t type, void *values, int16_t maximum)
{
    if (!is_possible(type, maximum))
        return 0;
    map_action_parameter_search search;
    start_map_action_parameter_search(search, action, 0, name, type);
    int32_t count = 0;
    continue_search(search, [&](parameter_header &found, int16_t, int16_t) {
        const int32_t taken = std::min<int32_t>(found.count, maximum - count);
        std::copy_n(found.values(), map_action_parameter_size(type, taken, false),
            static_cast<uint8_t *>(values) + map_action_parameter_size(type, count, false));
        count += taken;
        return count == maximum;
    });
    spend_script_effort(count * looks_for_a_listed_thing);
    return static_cast<int16_t>(count);
}

bool get_map_action_parameter_byte(int16_t action, tag name, int16_t type, uint8_t &value, int32_t index)
{
    return get_one_value(action, name, type, value, index);
}

bool get_map_action_parameter_word(int16_t action, tag name, int16_t type, uint16_t &value, int32_t index)
{
    return get_one_value(action, name, type, value, index);
}

bool get_map_action_parameter_long(int16_t action, tag name, int16_t type, int32_t &value, int32_t index)
{
    return get_one_value(action, name, type, value, index);
}

bool get_map_action_parameter_point2d(int16_t action, tag name, world_point2d &value, int32_t index)
{
    return get_one_value(action, name, parameter_point2d, value, index);
}

bool get_map_action_parameter_point3d(int16_t action, tag name, world_point3d &value, int32_t index)
{
    return get_one_value(action, name, parameter_point3d, value, index);
}

bool get_map_action_parameter_rectangle(int16_t action, tag name, world_rectangle2d &value, int32_t index)
{
    return get_one_value(action, name, parameter_rectangle, value, index);
}

bool get_map_action_private_data(int16_t action, tag name, int32_t size, void *data)
{
    map_action_parameter_reference found;
    if (!find_map_action_parameter(found, action, search_own_only, name, parameter_string) || found.count != size)
        return false;
    spend_script_effort(size / 8 * looks_for_a_listed_thing); // a state lists units, in about so many bytes each
    std::memcpy(data, get_map_action_parameter_data(found), size);
    return true;
}

// Changing.

bool new_map_action_parameter(map_action_parameter_reference &reference, int16_t action, tag name, int16_t type)
{
    return add_map_action_parameter(action, name, type, 0, nullptr) &&
        get_map_action_parameter(reference, action, map_actions[action].parameter_count - 1);
}

bool add_map_action_parameter(int16_t action, tag name, int16_t type, int32_t count, const void *values)
{
    map_action *it = map_actions.get(action);
    const parameter_header header{static_cast<uint16_t>(type), static_cast<uint16_t>(count), name};
    if (!it || !is_possible(type, count) || !has_room(action, header.size()))
        return false;
    write_last_parameter(*it, it->parameter_bytes, header, rescue_values(values, type, count));
    return true;
}

bool set_map_action_parameter(int16_t action, tag name, int16_t type, int32_t count, const void *values)
{
    map_action *it = map_actions.get(action);
    const parameter_header header{static_cast<uint16_t>(type), static_cast<uint16_t>(count), name};
    if (!it || !is_possible(type, count) || !has_room(action, header.size() - measure_parameters(*it, name, type)))
        return false;
    values = rescue_values(values, type, count);
    write_last_parameter(*it, squeeze_out_parameters(*it, name, type), header, values);
    return true;
}

bool set_map_action_parameter_values(map_action_parameter_reference &reference, int32_t count, const void *values)
{
    return replace_last_values(reference, 0, count, values);
}

bool append_map_action_parameter_values(map_action_parameter_reference &reference, int32_t count, const void *values)
{
    const parameter_header *header = get_map_action_parameter_header(reference.action, reference.number);
    return header && replace_last_values(reference, header->count, count, values);
}

bool copy_map_action_parameter_values(const map_action_parameter_reference &source, map_action_parameter_reference &destination)
{
    return source.type == destination.type &&
        set_map_action_parameter_values(destination, source.count, get_map_action_parameter_data(source));
}

void set_map_action_parameter_type(map_action_parameter_reference &reference, int16_t type)
{
    if (type == reference.type || !is_possible(type, 0) || !set_map_action_parameter_values(reference, 0, nullptr))
        return;
    get_map_action_parameter_header(reference.action, reference.number)->type = static_cast<uint16_t>(type);
    reference.type = type;
}

void set_map_action_parameter_tag(map_action_parameter_reference &reference, tag name)
{
    if (parameter_header *header = get_map_action_parameter_header(reference.action, reference.number))
        header->name = reference.name = name;
}

void delete_map_action_parameter(const map_action_parameter_reference &reference)
{
    if (get_map_action_parameter_header(reference.action, reference.number))
        resize_map_action_parameter(map_actions[reference.action], reference.number, 0);
}

void delete_map_action_parameters(int16_t action, tag name, int16_t type)
{
    if (map_action *it = map_actions.get(action); it && measure_parameters(*it, name, type))
        resize_map_action_parameter_block(*it, squeeze_out_parameters(*it, name, type));
}

// Whole blocks.

std::span<const uint8_t> get_map_action_parameter_area() { return {buffer.bytes, static_cast<size_t>(buffer.used)}; }

void set_map_action_parameter_area(std::span<const uint8_t> area)
{
    std::copy(area.begin(), area.end(), buffer.bytes);
    buffer.used = static_cast<int32_t>(area.size());
}

bool copy_map_action_parameter_block(int16_t source, int16_t destination)
{
    const map_action &from = map_actions[source];
    map_action &to = map_actions[destination];
    if (!has_room(destination, from.parameter_bytes - to.parameter_bytes))
        return false;
    resize_map_action_parameter_block(to, from.parameter_bytes);
    std::memcpy(get_block(to), get_block(from), from.parameter_bytes);
    to.parameter_count = from.parameter_count;
    return true;
}

void delete_map_action_parameter_block(int16_t action)
{
    if (map_action *it = map_actions.get(action)) {
        resize_map_action_parameter_block(*it, 0);
        it->parameter_count = 0;
    }
}

} // namespace vask
