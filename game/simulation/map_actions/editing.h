// Map actions and their parameters as an editor lists, shows and changes them.
//
// A parameter is named by its action and its number there, a value by its index in the parameter.
// Whatever names nothing is left alone, and answers NONE.
//
// Today's programs call only get_map_action_for_editing and set_map_action_from_editing.
#pragma once

#include "simulation/map_actions/parameters.h"

#include <functional>
#include <string>

namespace vask {

struct marker_data;

using text_callback = std::function<void(const char *text)>;

// Actions.
tag get_map_action_type(int16_t action);
void set_map_action_type(int16_t action, tag type);
uint16_t get_map_action_identifier(int16_t action);
void set_map_action_delay(int16_t action, int32_t ticks, int32_t random_ticks);
int16_t get_map_action_editor_level(int16_t action); // how far it is indented, 0 to 5
void set_map_action_editor_level(int16_t action, int16_t level);
void step_map_action_editor_level(int16_t action, bool down);
int16_t move_map_action(int16_t action, bool up); // where it is now
void delete_map_action_and_compact(int16_t action);

struct map_action_edit_record {
    int16_t deactivation_kind;
    bool activates_only_once, is_initially_active, has_no_first_delay, has_no_check_delay;
    std::string name, type;          // the type's four characters
    std::string delay, latest_delay; // seconds
};
void get_map_action_for_editing(int16_t action, map_action_edit_record &record);
void set_map_action_from_editing(int16_t action, const map_action_edit_record &record);
void list_deactivation_kinds(const text_callback &callback);

// Parameters.
int16_t count_map_action_parameters(
    int16_t action, const std::function<void(const map_action_parameter_reference &)> &callback = {});
int16_t new_empty_map_action_parameter(int16_t action); // its number
void delete_map_action_parameter_by_number(int16_t action, int16_t number);
int16_t get_map_action_parameter_kind(int16_t action, int16_t number); // which of the editor's ways to change a value fits
void list_map_action_parameter_types(const text_callback &callback);

struct parameter_edit_record {
    int16_t type;
    std::string name;
};
bool get_map_action_parameter_tag_and_type(int16_t action, int16_t number, parameter_edit_record &record);
void set_map_action_parameter_tag_and_type(int16_t action, int16_t number, const parameter_edit_record &record);

// Values. Those that add one answer its index.
int32_t append_map_action_parameter_value(int16_t action, int16_t number, const void *value); // null: the type's default
void remove_map_action_parameter_value(int16_t action, int16_t number, int32_t index);
struct identifier_edit_record {
    uint16_t identifier;
    bool appends;
};
void set_map_action_parameter_value(int16_t action, int16_t number, int32_t index, const identifier_edit_record &record);

// Values that name markers, or places.
marker_data *get_map_action_parameter_marker(int16_t action, int16_t number, int32_t index); // null
void for_each_map_action_parameter_marker(
    int16_t action, int16_t number, const std::function<void(int16_t instance)> &callback);
int32_t toggle_map_action_parameter_marker(int16_t action, int16_t number, int16_t instance, bool removes);
int32_t add_map_action_parameter_marker(int16_t action, int16_t number, uint16_t identifier);
void for_each_map_action_parameter_point(
    int16_t action, int16_t number, const std::function<void(int32_t index, const world_point3d &point)> &callback);

// Values as text.
void describe_map_action_parameter(
    int16_t action, int16_t number, const std::function<void(int32_t index, const char *text)> &callback);
std::string describe_map_action_parameter_value(int16_t action, int16_t number, int32_t index);
void parse_map_action_parameter_value(int16_t action, int16_t number, int32_t index, const char *text);

// A list of actions or tags to choose from begins with these two, which choose nothing.
constexpr const char *empty_choices[] = {"<none>", "-"};
void set_map_action_parameter_value_from_list(int16_t action, int16_t number, int32_t index, int32_t choice);
int32_t list_tags_of_group(tag group, tag selected, const text_callback &callback); // the selected one's position

} // namespace vask
