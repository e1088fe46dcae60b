#include "simulation/map_actions/map_actions.h"

#include "cseries/checksums.h"
#include "simulation/combat/attack_ai.h"
#include "simulation/map_actions/action_types.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/map_actions/scheduler.h"
#include "simulation/map_actions/script_format.h"
#include "simulation/map_actions/tag_parameters.h"
#include "simulation/world/spatial_groups.h"

#include <algorithm>
#include <cstring>

namespace vask {

data_array_of<map_action> map_actions{"map action", maximum_map_actions};

namespace {

// Orders carry the identifier of their action, and the two above this one stand for the attack AI and the player.
constexpr uint16_t highest_identifier = 0xFFFD, lowest_new_identifier = 0x8000;

// Where each identifier was last found. Records move, so the place is only a guess; NONE is certain.
int16_t known_places[UINT16_MAX + 1];

int16_t search_for_map_action(uint16_t identifier)
{
    for (int16_t index = 0; index < map_actions.high_water_count; ++index)
        if (map_actions[index].identifier == identifier)
            return index;
    return NONE;
}

void assign_unused_identifier(int16_t action)
{
    uint16_t &next = map_actions.next_identifier;
    map_actions[action].identifier = no_map_action_identifier;
    while (next > highest_identifier || find_map_action(next) != NONE)
        next = next >= highest_identifier ? lowest_new_identifier : static_cast<uint16_t>(next + 1);
    known_places[next] = action;
    map_actions[action].identifier = next++;
}

void insert_records(std::span<const map_action> records)
{
    std::ranges::fill(known_places, int16_t{0});
    for (size_t i = 0; i < records.size(); ++i)
        new_datum(map_actions);
    for (int16_t index = 0; index < std::ssize(records); ++index)
        if (records[index].identifier)
            map_actions[index] = records[index];
        else
            delete_datum(map_actions, index);
    for (int16_t index = 0; index < map_actions.high_water_count; ++index)
        if (const map_action *it = map_actions.get(index))
            if (it->identifier > highest_identifier || find_map_action(it->identifier) != index)
                assign_unused_identifier(index);
}

} // namespace

void initialize_map_actions()
{
    initialize_spatial_groups();
    check_map_action_types();
    allocate_data_array(map_actions);
}

void initialize_map_actions_for_new_map()
{
    reset_spatial_groups();
    initialize_attack_ai_for_new_map();
    initialize_data_array(map_actions);
    set_map_action_parameter_area({});
    forget_stored_parameter_tags();
    initialize_scheduler_for_new_map();
}

void dispose_map_actions()
{
    if (map_actions.high_water_count < 0)
        return;
    dispose_spatial_groups();
    dispose_data_array(map_actions);
    set_map_action_parameter_area({});
}

bool load_map_actions(int32_t count, std::span<const uint8_t> data)
{
    script_contents script;
    if (map_actions.high_water_count < 0 || !decode_script(count, data, script))
        return false;
    initialize_data_array(map_actions);
    insert_records(script.actions);
    set_map_action_parameter_area(script.parameters);
    forget_stored_parameter_tags();
    return true;
}

std::vector<uint8_t> pack_map_actions(int32_t *count)
{
    compact_data_array(map_actions);
    const std::span<const uint8_t> area = get_map_action_parameter_area();
    script_contents script{.parameters = {area.begin(), area.end()}};
    for (int16_t index = 0; index < map_actions.high_water_count; ++index)
        script.actions.push_back(map_actions[index]);
    restore_parameter_tags(script.parameters);
    *count = static_cast<int32_t>(script.actions.size());
    return encode_script(std::move(script));
}

int16_t find_map_action(uint16_t identifier)
{
    if (!identifier)
        return NONE;
    int16_t &place = known_places[identifier];
    if (place != NONE && !map_actions.get(place, identifier))
        place = search_for_map_action(identifier);
    return place;
}

map_action *get_map_action_record(uint16_t identifier) { return map_actions.get(find_map_action(identifier)); }

int16_t add_map_action(int16_t template_action)
{
    const map_action *original = map_actions.get(template_action);
    const uint16_t next_identifier = map_actions.next_identifier;
    const int16_t index = new_datum(map_actions);
    if (index == NONE)
        return NONE;
    map_action &it = map_actions[index];
    it = original ? *original : map_action{.type = no_tag};
    it.parameter_count = it.parameter_bytes = 0;
    it.parameter_offset = static_cast<uint32_t>(get_map_action_parameter_area().size());
    map_actions.next_identifier = next_identifier;
    assign_unused_identifier(index);
    if (original && !copy_map_action_parameter_block(template_action, index)) {
        delete_datum(map_actions, index);
        return NONE;
    }
    return index;
}

int16_t new_map_action(int16_t template_action)
{
    const int16_t index = add_map_action(template_action);
    if (template_action == NONE)
        set_map_action_name(index, "new action");
    return index;
}

void delete_map_action(int16_t action)
{
    delete_map_action_parameter_block(action);
    delete_datum(map_actions, action);
}

// Traces ask for it, on one machine alone. A search would count as the script's effort there.
std::string get_map_action_name(int16_t action)
{
    const parameter_header *header = get_map_action_parameter_header(action, 0);
    for (int32_t left = header ? map_actions[action].parameter_count : 0; left > 0; --left, header = header->next())
        if (header->name == "name"_tag && header->type == parameter_string && header->count) {
            const auto *text = reinterpret_cast<const char *>(header + 1);
            return {text, std::find(text, text + header->count, 0)};
        }
    return "<unnamed action>";
}

void set_map_action_name(int16_t action, const char *name)
{
    set_map_action_parameter(action, "name"_tag, parameter_string, static_cast<int32_t>(std::strlen(name) + 1), name);
}

// Which number a sound has depends on the machine.
uint32_t checksum_map_actions(uint32_t crc)
{
    for (int16_t index = 0; index < map_actions.high_water_count; ++index) {
        const map_action *it = map_actions.get(index);
        if (!it)
            continue;
        crc = calculate_buffer_crc(sizeof(*it), crc, it);
        const parameter_header *header = get_map_action_parameter_header(index, 0);
        for (int32_t left = it->parameter_count; left > 0; --left, header = header->next()) {
            const int32_t size = header->type == parameter_sound ? int32_t{sizeof(*header)} : header->size();
            crc = calculate_buffer_crc(static_cast<uint32_t>(size), crc, header);
        }
    }
    return crc;
}

} // namespace vask
