// Writes a map's script in C++, for the maps that we build ourselves and for tests.
//
//     map_script script;
//     const action_label ambush = script.new_label(); // named before it is written
//     script.add("geom"_tag, "they reach the ford").starts_active().stops(deactivates_on_success)
//         .units("subj"_tag, heroes).point("cent"_tag, ford).distance("radi"_tag, 4 * world_one)
//         .field_name("insi"_tag, "near"_tag).actions("acos"_tag, {ambush});
//     script.add(ambush, "atta"_tag).delay(60).units("subj"_tag, robbers).flag("_all"_tag);
//     script.write_to(mesh);
//
// Actions are checked in the order in which they were added. A new one is inactive, has no delay, and
// stops after its first check. The writer touches nothing of the running game.
//
// The table in action_types.cpp says what each type of action does, and which parameters it reads.
#pragma once

#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/parameters.h"

#include <deque>
#include <string>
#include <vector>

namespace vask {

struct mesh_file;
struct script_contents;

struct action_label {
    uint16_t identifier;
};

// Stays where it is for as long as its script: keep a reference to add more later. Stands for its own label.
class script_action {
public:
    operator action_label() const { return {record.identifier}; }

    // When it runs.
    script_action &starts_active() { return set(map_action_is_initially_active); }
    script_action &only_once() { return set(map_action_activates_only_once); }
    script_action &no_first_delay() { return set(map_action_has_no_first_delay); }
    script_action &no_check_delay() { return set(map_action_has_no_check_delay); }
    script_action &stops(deactivation_kind kind);
    script_action &delay(int32_t ticks, int32_t random_ticks = 0);

    // Each of these adds one parameter.
    template <class value> using list = const std::vector<value> &;
    script_action &link(list<action_label> lenders) { return actions("link"_tag, lenders); }
    script_action &actions(tag name, list<action_label> values) { return add(name, parameter_action, values); }
    script_action &flag(tag name, bool value = true) { return parameter(name, parameter_flag, 1, &value); }
    script_action &string(tag name, const char *text);

    script_action &integer(tag name, int32_t value) { return integers(name, {value}); }
    script_action &integers(tag name, list<int32_t> values) { return add(name, parameter_integer, values); }
    script_action &distance(tag name, world_distance value) { return distances(name, {value}); }
    script_action &distances(tag name, list<world_distance> values) { return add(name, parameter_distance, values); }
    script_action &real(tag name, double value) { return reals(name, {value}); } // stored as 16.16
    script_action &reals(tag name, list<double> values);
    script_action &facing(tag name, angle value) { return facings(name, {value}); }
    script_action &facings(tag name, list<angle> values) { return add(name, parameter_angle, values); }
    script_action &field_name(tag name, tag value) { return field_names(name, {value}); }
    script_action &field_names(tag name, list<tag> values) { return add(name, parameter_field_name, values); }

    script_action &point(tag name, const world_point2d &value) { return parameter(name, parameter_point2d, 1, &value); }
    script_action &points(tag name, list<world_point2d> values) { return add(name, parameter_point2d, values); }
    script_action &point3d(tag name, const world_point3d &value) { return parameter(name, parameter_point3d, 1, &value); }
    script_action &area(tag name, const world_rectangle2d &value) { return parameter(name, parameter_rectangle, 1, &value); }

    // By the identifiers of their markers.
    script_action &units(tag name, list<uint16_t> values) { return add(name, parameter_monster, values); }
    script_action &objects(tag name, list<uint16_t> values) { return add(name, parameter_object, values); }
    script_action &models(tag name, list<uint16_t> values) { return add(name, parameter_model, values); }
    script_action &model_animations(tag name, list<uint16_t> values) { return add(name, parameter_model_animation, values); }
    script_action &sound_sources(tag name, list<uint16_t> values) { return add(name, parameter_sound_source, values); }
    script_action &local_projectile_groups(tag name, list<uint16_t> values)
    {
        return add(name, parameter_local_projectile_group, values);
    }

    // By their subgroup tags.
    script_action &sound(tag name, tag value) { return parameter(name, parameter_sound, 1, &value); }
    script_action &projectile(tag name, tag value) { return parameter(name, parameter_projectile, 1, &value); }
    script_action &projectile_group(tag name, tag value) { return parameter(name, parameter_projectile_group, 1, &value); }
    script_action &string_list(tag name, tag value) { return parameter(name, parameter_string_list, 1, &value); }

    script_action &parameter(tag name, parameter_type type, size_t count, const void *values);

private:
    friend class map_script;
    map_action record{};
    std::string name;
    std::vector<uint8_t> parameters;

    script_action &set(uint32_t flag);
    template <class value> script_action &add(tag name, parameter_type type, list<value> values)
    {
        return parameter(name, type, values.size(), values.data());
    }
};

class map_script {
public:
    action_label new_label() { return {next_identifier++}; }

    // An action of type no_tag only holds parameters, for others to link.
    script_action &add(tag type, const char *name = nullptr) { return add(new_label(), type, name); }
    script_action &add(action_label label, tag type, const char *name = nullptr);

    int32_t count() const { return static_cast<int32_t>(actions.size()); }
    std::vector<uint8_t> encode() const;
    bool is_complete() const;                     // each label stands for one action, and all of it fits a map
    std::vector<std::string> find_faults() const; // parameters that no action reads
    bool write_to(mesh_file &mesh) const;         // false, and reported: it is not complete, or has faults

private:
    static constexpr uint16_t first_identifier = 0x8000;
    uint16_t next_identifier = first_identifier;
    std::deque<script_action> actions;

    script_contents collect() const;
};

} // namespace vask
