#include "simulation/map_actions/editing.h"

#include "cseries/text.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/tag_parameters.h"
#include "simulation/match/game_data.h"
#include "simulation/world/markers.h"
#include "simulation/world/mesh.h"
#include "tag_files/tag_files.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace vask {

namespace {

constexpr int16_t highest_editor_level = 5;
constexpr size_t maximum_listed_tags = 1000;
constexpr double degrees_in_circle = 360;

constexpr const char *deactivation_kind_names[number_of_deactivation_kinds] = {
    "on trigger", "on execution", "on successful execution", "never", "on failed execution"};

struct editing_columns {
    const char *name;
    int16_t kind;
    int32_t default_value = 0;
    int16_t marker_type = NONE;
};
constexpr editing_columns columns[number_of_parameter_types] = {
    {"flag", 0},
    {"string", 1},
    {"monster_identifier", 4, 0, marker_unit},
    {"action_identifier", 2, NONE},
    {"angle", 5},
    {"integer", 0},
    {"world_distance", 0},
    {"field name", 0, "null"_tag},
    {"fixed", 0},
    {"projectile", 2, NONE},
    {"string list", 2, NONE},
    {"sound", 2, NONE},
    {"projectile", 3, NONE},
    {"world_point2d", 3},
    {"world_rectangle2d", NONE},
    {"object_identifier", 4, 0, marker_projectile},
    {"model_identifier", 6, 0, marker_model},
    {"sound_source_identifier", 4, 0, marker_sound_source},
    {"world_point3d", 8},
    {"local_projectile_group_identifier", 4, 0, marker_local_projectile_group},
    {"model_animation_identifier", 7, 0, marker_model_animation},
};

constexpr struct {
    uint32_t flag;
    bool map_action_edit_record::*field;
} edited_flags[] = {
    {map_action_activates_only_once, &map_action_edit_record::activates_only_once},
    {map_action_is_initially_active, &map_action_edit_record::is_initially_active},
    {map_action_has_no_first_delay, &map_action_edit_record::has_no_first_delay},
    {map_action_has_no_check_delay, &map_action_edit_record::has_no_check_delay},
};

bool get_parameter_with_value(map_action_parameter_reference &parameter, int16_t action, int16_t number, int32_t index)
{
    return get_map_action_parameter(parameter, action, number) && index >= 0 && index < parameter.count;
}

bool get_marker_parameter(map_action_parameter_reference &parameter, int16_t action, int16_t number)
{
    return get_map_action_parameter(parameter, action, number) && columns[parameter.type].marker_type != NONE;
}

marker_data *get_marker(const map_action_parameter_reference &parameter, int32_t index)
{
    return find_marker(columns[parameter.type].marker_type, get_values<uint16_t>(parameter)[index]);
}

// Whatever the locale. A text that is no number is 0.
int32_t parse_number(const char *text, double numerator, double denominator = 1)
{
    text += std::strspn(text, " \t+");
    double value = 0;
    std::from_chars(text, text + std::strlen(text), value);
    return std::isnan(value) ? 0
                             : static_cast<int32_t>(std::clamp<double>(value * numerator / denominator, INT32_MIN, INT32_MAX));
}

std::string describe_seconds(int64_t ticks) { return fill_text("%3.2f", {static_cast<double>(ticks) / ticks_per_second}); }

// A little more, so that the text gives the same value when it is read back and cut.
std::string describe_distances(const world_distance *values, int32_t count)
{
    std::string text;
    for (int32_t i = 0; i < count; ++i)
        text += fill_text(i ? ",%3.3f" : "%3.3f", {static_cast<double>(values[i]) / world_one + 0.0005});
    return text;
}

std::string describe_marker(const map_action_parameter_reference &parameter, int32_t index)
{
    const marker_data *marker = get_marker(parameter, index);
    const marker_palette_entry *entry = marker ? get_marker_palette_entry(marker->type, marker->palette_index) : nullptr;
    const tag_identifier definition =
        entry ? find_tag(get_marker_type_group(marker->type), entry->definition_tag) : no_tag_identifier;
    const char *name = definition == no_tag_identifier ? "<unknown type>" : get_tag_name(definition);
    if (parameter.type != parameter_monster)
        return fill_text("#%d %s", {index + 1, name});
    const int16_t difficulty = marker ? marker->minimum_difficulty : int16_t{0};
    return fill_text("#%d %s %s",
        {index + 1, name,
            difficulty == 3       ? "(MAJOR DAMAGE)"
                : difficulty == 4 ? "(TOTAL CARNAGE)"
                                  : ""});
}

std::string describe_tag(const map_action_parameter_reference &parameter, int32_t index)
{
    const tag subgroup = get_stored_parameter_tag(parameter, index);
    if (subgroup == no_tag)
        return empty_choices[0];
    const tag_identifier found = find_tag(get_parameter_tag_group(parameter.type), subgroup);
    return found == no_tag_identifier ? "<invalid>" : get_tag_name(found);
}

std::string describe_action(uint16_t identifier)
{
    const int16_t action = find_map_action(identifier);
    return action == NONE ? "<deleted action>" : get_map_action_name(action);
}

std::string describe_value(const map_action_parameter_reference &parameter, int32_t index)
{
    const uint8_t *value = get_values<uint8_t>(parameter).data() + map_action_parameter_size(parameter.type, index, false);
    const auto word = [=] { return *reinterpret_cast<const uint16_t *>(value); };
    const auto longs = [=] { return reinterpret_cast<const int32_t *>(value); };
    switch (parameter.type) {
    case parameter_flag: return *value ? "true" : "false";
    case parameter_string: return get_map_action_parameter_text(parameter);
    case parameter_action: return describe_action(word());
    case parameter_angle: return fill_text("%3.2f", {word() * degrees_in_circle / full_circle});
    case parameter_integer: return std::to_string(*longs());
    case parameter_distance: return describe_distances(longs(), 1);
    case parameter_field_name: return tag_to_string(static_cast<tag>(*longs()));
    case parameter_fixed: return fill_text("%3.5f", {static_cast<double>(*longs()) / fixed_one + 0.000005});
    case parameter_point2d: return fill_text("#%d (%s)", {index + 1, describe_distances(longs(), 2)});
    case parameter_point3d: return fill_text("#%d (%s)", {index + 1, describe_distances(longs(), 3)});
    case parameter_rectangle: return fill_text("(%s)", {describe_distances(longs(), 4)});
    default:
        return columns[parameter.type].marker_type == NONE ? describe_tag(parameter, index) : describe_marker(parameter, index);
    }
}

} // namespace

// Actions.

tag get_map_action_type(int16_t action) { return map_actions.get(action) ? map_actions[action].type : no_tag; }

void set_map_action_type(int16_t action, tag type)
{
    if (map_action *it = map_actions.get(action))
        it->type = type;
}

uint16_t get_map_action_identifier(int16_t action)
{
    return map_actions.get(action) ? map_actions[action].identifier : no_map_action_identifier;
}

void set_map_action_delay(int16_t action, int32_t ticks, int32_t random_ticks)
{
    if (map_action *it = map_actions.get(action)) {
        it->delay = ticks;
        it->random_delay = random_ticks;
    }
}

int16_t get_map_action_editor_level(int16_t action)
{
    return static_cast<int16_t>(map_actions.get(action) ? map_actions[action].editor_level : NONE);
}

void set_map_action_editor_level(int16_t action, int16_t level)
{
    if (map_action *it = map_actions.get(action))
        it->editor_level = static_cast<uint16_t>(std::clamp<int16_t>(level, 0, highest_editor_level));
}

void step_map_action_editor_level(int16_t action, bool down)
{
    set_map_action_editor_level(action, static_cast<int16_t>(get_map_action_editor_level(action) + (down ? -1 : 1)));
}

int16_t move_map_action(int16_t action, bool up)
{
    const auto other = static_cast<int16_t>(action + (up ? -1 : 1));
    if (!map_actions.get(action) || other < 0 || other >= map_actions.high_water_count)
        return NONE;
    std::swap(map_actions[action], map_actions[other]);
    map_actions.first_free_hint = 0; // the other one may have been a free slot
    recount_data_array(map_actions);
    return other;
}

void delete_map_action_and_compact(int16_t action)
{
    delete_map_action(action);
    compact_data_array(map_actions);
}

void get_map_action_for_editing(int16_t action, map_action_edit_record &record)
{
    const map_action *it = map_actions.get(action);
    if (!it)
        return;
    record.deactivation_kind = static_cast<int16_t>(it->deactivation_kind);
    for (const auto &[flag, field] : edited_flags)
        record.*field = it->flags & flag;
    record.name = get_map_action_name(action);
    record.type = tag_to_string(it->type);
    record.delay = describe_seconds(it->delay);
    record.latest_delay = describe_seconds(int64_t{it->delay} + it->random_delay);
}

void set_map_action_from_editing(int16_t action, const map_action_edit_record &record)
{
    map_action *it = map_actions.get(action);
    if (!it)
        return;
    it->deactivation_kind =
        static_cast<uint16_t>(std::clamp<int32_t>(record.deactivation_kind, 0, number_of_deactivation_kinds));
    for (const auto &[flag, field] : edited_flags)
        it->flags = record.*field ? it->flags | flag : it->flags & ~flag;
    set_map_action_name(action, record.name.c_str());
    it->type = string_to_tag(record.type.c_str());
    it->delay = parse_number(record.delay.c_str(), ticks_per_second);
    it->random_delay = wrap_subtract(parse_number(record.latest_delay.c_str(), ticks_per_second), it->delay);
}

void list_deactivation_kinds(const text_callback &callback) { std::ranges::for_each(deactivation_kind_names, callback); }

// Parameters.

int16_t count_map_action_parameters(int16_t action, const std::function<void(const map_action_parameter_reference &)> &callback)
{
    int16_t count = 0;
    for (map_action_parameter_reference parameter; get_map_action_parameter(parameter, action, count); ++count)
        if (callback)
            callback(parameter);
    return count;
}

int16_t new_empty_map_action_parameter(int16_t action)
{
    map_action_parameter_reference parameter;
    return new_map_action_parameter(parameter, action, "null"_tag, parameter_flag) ? parameter.number : int16_t{NONE};
}

void delete_map_action_parameter_by_number(int16_t action, int16_t number)
{
    delete_map_action_parameter({.action = action, .number = number});
}

int16_t get_map_action_parameter_kind(int16_t action, int16_t number)
{
    const parameter_header *header = get_map_action_parameter_header(action, number);
    return header ? columns[header->type].kind : int16_t{NONE};
}

void list_map_action_parameter_types(const text_callback &callback)
{
    std::ranges::for_each(columns, callback, &editing_columns::name);
}

bool get_map_action_parameter_tag_and_type(int16_t action, int16_t number, parameter_edit_record &record)
{
    const parameter_header *header = get_map_action_parameter_header(action, number);
    if (header)
        record = {static_cast<int16_t>(header->type), tag_to_string(header->name)};
    return header;
}

void set_map_action_parameter_tag_and_type(int16_t action, int16_t number, const parameter_edit_record &record)
{
    map_action_parameter_reference parameter;
    if (!get_map_action_parameter(parameter, action, number))
        return;
    set_map_action_parameter_type(parameter, record.type);
    set_map_action_parameter_tag(parameter, string_to_tag(record.name.c_str()));
}

// Values.

int32_t append_map_action_parameter_value(int16_t action, int16_t number, const void *value)
{
    map_action_parameter_reference parameter;
    if (!get_map_action_parameter(parameter, action, number))
        return NONE;
    if (!value && parameter.type == parameter_action)
        value = &map_actions[action].identifier;
    else if (!value && columns[parameter.type].default_value)
        value = &columns[parameter.type].default_value;
    return append_map_action_parameter_values(parameter, 1, value) ? parameter.count - 1 : NONE;
}

void remove_map_action_parameter_value(int16_t action, int16_t number, int32_t index)
{
    map_action_parameter_reference parameter;
    if (!get_parameter_with_value(parameter, action, number, index))
        return;
    uint8_t *values = get_values<uint8_t>(parameter).data();
    const int32_t size = map_action_parameter_size(parameter.type, 1, false);
    std::copy(values + (index + 1) * size, values + parameter.count * size, values + index * size);
    set_map_action_parameter_values(parameter, parameter.count - 1, values);
}

void set_map_action_parameter_value(int16_t action, int16_t number, int32_t index, const identifier_edit_record &record)
{
    map_action_parameter_reference parameter;
    if (!get_map_action_parameter(parameter, action, number) ||
        map_action_parameter_size(parameter.type, 1, false) != sizeof(record.identifier))
        return;
    if (index == NONE || record.appends)
        append_map_action_parameter_values(parameter, 1, &record.identifier);
    else if (index >= 0 && index < parameter.count)
        get_values<uint16_t>(parameter)[index] = record.identifier;
}

// Markers and places.

marker_data *get_map_action_parameter_marker(int16_t action, int16_t number, int32_t index)
{
    map_action_parameter_reference parameter;
    return get_marker_parameter(parameter, action, number) && index >= 0 && index < parameter.count
        ? get_marker(parameter, index)
        : nullptr;
}

void for_each_map_action_parameter_marker(int16_t action, int16_t number, const std::function<void(int16_t instance)> &callback)
{
    map_action_parameter_reference parameter;
    for (int32_t index = 0; get_marker_parameter(parameter, action, number) && index < parameter.count; ++index)
        if (const marker_data *marker = get_marker(parameter, index))
            callback(marker->instance);
}

int32_t toggle_map_action_parameter_marker(int16_t action, int16_t number, int16_t instance, bool removes)
{
    map_action_parameter_reference parameter;
    if (!get_marker_parameter(parameter, action, number))
        return NONE;
    for (int32_t index = 0; index < parameter.count; ++index)
        if (const marker_data *marker = get_marker(parameter, index); marker && marker->instance == instance) {
            if (removes)
                remove_map_action_parameter_value(action, number, index);
            return index;
        }
    const marker_data *marker = removes ? nullptr : find_marker_by_instance(columns[parameter.type].marker_type, instance);
    return marker ? append_map_action_parameter_value(action, number, &marker->identifier) : NONE;
}

int32_t add_map_action_parameter_marker(int16_t action, int16_t number, uint16_t identifier)
{
    map_action_parameter_reference parameter;
    if (!get_marker_parameter(parameter, action, number) || !find_marker(columns[parameter.type].marker_type, identifier))
        return NONE;
    return append_map_action_parameter_value(action, number, &identifier);
}

void for_each_map_action_parameter_point(
    int16_t action, int16_t number, const std::function<void(int32_t index, const world_point3d &point)> &callback)
{
    map_action_parameter_reference parameter;
    for (int32_t index = 0; get_parameter_with_value(parameter, action, number, index) && parameter.type == parameter_point2d;
         ++index) {
        const world_point2d point = clamp_to_mesh(get_values<world_point2d>(parameter)[index], world_one + 1);
        callback(index, {point.x, point.y, get_mesh_height(point, surface_ground)});
    }
}

// Text.

void describe_map_action_parameter(
    int16_t action, int16_t number, const std::function<void(int32_t index, const char *text)> &callback)
{
    map_action_parameter_reference parameter;
    for (int32_t index = 0; get_parameter_with_value(parameter, action, number, index); ++index) {
        callback(index, describe_value(parameter, index).c_str());
        if (parameter.type == parameter_string)
            return;
    }
}

std::string describe_map_action_parameter_value(int16_t action, int16_t number, int32_t index)
{
    map_action_parameter_reference parameter;
    return get_parameter_with_value(parameter, action, number, index) ? describe_value(parameter, index) : "<error>";
}

void parse_map_action_parameter_value(int16_t action, int16_t number, int32_t index, const char *text)
{
    map_action_parameter_reference parameter;
    if (!get_parameter_with_value(parameter, action, number, index))
        return;
    switch (parameter.type) {
    case parameter_flag:
        if (*text && std::strchr("0Ff1Tt", *text))
            get_values<uint8_t>(parameter)[index] = std::strchr("1Tt", *text) != nullptr;
        break;
    case parameter_angle:
        get_values<angle>(parameter)[index] = static_cast<angle>(parse_number(text, full_circle, degrees_in_circle));
        break;
    case parameter_integer: get_values<int32_t>(parameter)[index] = parse_number(text, 1); break;
    case parameter_distance: get_values<int32_t>(parameter)[index] = parse_number(text, world_one); break;
    case parameter_fixed: get_values<int32_t>(parameter)[index] = parse_number(text, fixed_one); break;
    case parameter_field_name: get_values<tag>(parameter)[index] = string_to_tag(text); break;
    }
}

void set_map_action_parameter_value_from_list(int16_t action, int16_t number, int32_t index, int32_t choice)
{
    map_action_parameter_reference parameter;
    if (!get_parameter_with_value(parameter, action, number, index))
        return;
    const int32_t position = choice - int32_t{std::size(empty_choices)};
    if (parameter.type == parameter_action)
        get_values<uint16_t>(parameter)[index] =
            map_actions.get(position) ? map_actions[position].identifier : no_map_action_identifier;
    else if (const tag group = get_parameter_tag_group(parameter.type); group != no_tag)
        get_values<tag>(parameter)[index] = position < 0 ? no_tag : get_tag_subgroup(get_nth_tag_of_group(group, position));
}

int32_t list_tags_of_group(tag group, tag selected, const text_callback &callback)
{
    const std::vector<tag_identifier> tags = list_tags_of_group(group);
    int32_t position = NONE;
    for (size_t i = 0; i < std::min(tags.size(), maximum_listed_tags); ++i) {
        if (get_tag_subgroup(tags[i]) == selected)
            position = static_cast<int32_t>(i);
        callback(get_tag_name(tags[i]));
    }
    return position;
}

} // namespace vask
