// The action that edits others. Its own parameters are its program: a list of actions whose name says
// what is done to each, and after it, where that needs one, a parameter for each of them.

#include "simulation/map_actions/procedure_parameters.h"

namespace vask {

namespace {

using operand = const map_action_parameter_reference &;

void insert_parameter(int16_t action, operand it)
{
    add_map_action_parameter(action, it.name, it.type, it.count, get_map_action_parameter_data(it));
}

void replace_parameter(int16_t action, operand it)
{
    set_map_action_parameter(action, it.name, it.type, it.count, get_map_action_parameter_data(it));
}

void delete_parameter(int16_t action, operand it) { delete_map_action_parameters(action, it.name, it.type); }

void append_to_parameter(int16_t action, operand it)
{
    map_action_parameter_reference existing;
    if (find_map_action_parameter(existing, action, search_all_own, it.name, it.type))
        append_map_action_parameter_values(existing, it.count, get_map_action_parameter_data(it));
    else
        insert_parameter(action, it);
}

struct munger {
    tag name;
    map_action_operation plain;
    void (*with_parameter)(int16_t action, operand it);
};
constexpr munger mungers[] = {
    {"pins"_tag, nullptr, insert_parameter},
    {"prep"_tag, nullptr, replace_parameter},
    {"pdel"_tag, nullptr, delete_parameter},
    {"papp"_tag, nullptr, append_to_parameter},
    {"adea"_tag, deactivate_map_action},
    {"aact"_tag, activate_map_action},
    {"adel"_tag, delete_map_action},
    {"asuc"_tag, map_action_succeeded},
};

} // namespace

// It may edit or delete itself, so it counts its parameters and holds on to none.
uint32_t run_munger(int16_t action)
{
    trace_map_action(action, "Munging...");
    map_action_parameter_reference list, argument;
    for (int32_t next = 0; !script_is_exhausted() && get_map_action_parameter(list, action, next++);) {
        if (list.type != parameter_action)
            continue;
        const munger *it = std::ranges::find(mungers, list.name, &munger::name);
        identifier_list targets;
        for (uint16_t identifier : get_values<uint16_t>(list))
            targets.add(identifier);
        for (uint16_t identifier : targets) {
            const int16_t target = find_map_action(identifier);
            if (target == NONE)
                continue;
            if (it == std::end(mungers))
                trace_map_action_error(action, "bad munger field name %s", tag_to_string(list.name));
            else if (it->plain)
                it->plain(target);
            else if (get_map_action_parameter(argument, action, next++))
                it->with_parameter(target, argument);
        }
    }
    return 0;
}

} // namespace vask
