#include "simulation/map_actions/scheduler.h"

#include "simulation/combat/attack_ai.h"
#include "simulation/map_actions/action_types.h"
#include "simulation/map_actions/effort.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/map_actions/trace.h"
#include "simulation/match/game_data.h"
#include "simulation/world/spatial_groups.h"

#include <algorithm>
#include <bitset>

namespace vask {

namespace {

constexpr int16_t maximum_trigger_depth = 4;
constexpr size_t maximum_listed_actions = 30;

struct {
    bool has_activated_initial_actions;
    int16_t trigger_depth;
    map_action_handle being_triggered[maximum_trigger_depth];
    std::bitset<maximum_map_actions> is_changing; // its activation or deactivation is under way
} scheduler;

struct list_rule {
    tag name;
    map_action_operation operation;
};

// In the order of the action's parameters.
void apply_lists(int16_t action, std::initializer_list<list_rule> rules)
{
    const map_action_handle self(action);
    map_action_parameter_search search;
    start_map_action_parameter_search(search, action, search_own_only, no_tag, parameter_action);
    for (map_action_parameter_reference list;
         self.exists() && !script_is_exhausted() && next_map_action_parameter(search, list);)
        if (const list_rule *rule = std::ranges::find(rules, list.name, &list_rule::name); rule != rules.end())
            for_each_listed_map_action(rule->operation, get_values<uint16_t>(list));
}

bool apply_lists_of_change(int16_t action, tag activated, tag deactivated)
{
    if (scheduler.is_changing[action] || !take_script_step())
        return false;
    scheduler.is_changing[action] = true;
    apply_lists(action, {{activated, activate_map_action}, {deactivated, deactivate_map_action}});
    scheduler.is_changing[action] = false;
    return true;
}

// The list that is activated instead; no_tag: nothing refuses the trigger.
tag find_refusal(int16_t action)
{
    map_action_parameter_search search;
    start_map_action_parameter_search(search, action, search_own_only, no_tag, parameter_action);
    for (map_action_parameter_reference list; next_map_action_parameter(search, list);) {
        if (list.name == "inhi"_tag && test_listed_map_actions_succeeded(get_values<uint16_t>(list), false)) {
            trace_map_action(action, "inhibited");
            return "acin"_tag;
        }
        if (list.name == "prer"_tag && !test_listed_map_actions_succeeded(get_values<uint16_t>(list), false)) {
            trace_map_action(action, "missing prerequisites");
            return "acmp"_tag;
        }
    }
    return no_tag;
}

uint32_t run_trigger(const map_action_handle &action)
{
    if (const tag refusal = find_refusal(action.index); refusal != no_tag) {
        apply_lists(action.index, {{refusal, activate_map_action}});
        return 0;
    }
    apply_lists(action.index,
        {{"acoe"_tag, activate_map_action}, {"acot"_tag, activate_map_action},
            {"trsi"_tag, [](int16_t listed) { trigger_map_action(listed); }}});
    return result_executed | (action.exists() ? execute_map_action(action.index) : 0);
}

bool is_done(uint16_t kind, uint32_t result)
{
    const bool is_executed = result & result_executed, has_succeeded = result & result_succeeded;
    switch (kind) {
    case deactivates_on_execution: return is_executed;
    case deactivates_on_success: return is_executed && has_succeeded;
    case deactivates_never: return false;
    case deactivates_on_failure: return is_executed && !has_succeeded;
    default: return true;
    }
}

void check_action(int16_t action)
{
    const map_action_handle self(action);
    trace_check(action);
    const uint32_t result = trigger_map_action(action);
    if (!self.exists())
        return;
    if (result & result_succeeded)
        map_action_succeeded(action);
    else if (result & result_executed)
        map_action_did_not_succeed(action);
    if (result & result_deactivates || is_done(map_actions[action].deactivation_kind, result))
        deactivate_map_action(action);
    else
        schedule_map_action(action, false);
}

void check_due_actions()
{
    for (int16_t action = 0; action < map_actions.high_water_count; ++action) // actions may be added on the way
        if (const map_action *it = map_actions.get(action))
            if (it->flags & map_action_is_active && it->next_check_time <= game_data->game_time)
                check_action(action);
    trace_check(NONE);
}

void send_next_team_to_attack()
{
    if (teams.high_water_count > 0)
        request_attack_by_all_units(static_cast<int16_t>(game_data->game_time / ticks_between_passes % teams.high_water_count));
}

} // namespace

void initialize_scheduler_for_new_map()
{
    scheduler = {};
    renew_script_effort();
}

void update_map_actions()
{
    renew_script_effort();
    if (game_data->game_time % ticks_between_passes)
        return;
    if (!scheduler.has_activated_initial_actions) {
        trace_unread_parameters();
        activate_initial_map_actions();
    }
    scheduler.has_activated_initial_actions = true;

    update_spatial_groups();
    clear_attack_requests();
    if (game_data->type == game_type_demo)
        send_next_team_to_attack();
    else
        check_due_actions();
    update_attack_ai();
}

void activate_initial_map_actions()
{
    for (int16_t action = 0; action < map_actions.high_water_count; ++action)
        if (const map_action *it = map_actions.get(action); it && it->flags & map_action_is_initially_active)
            activate_map_action(action);
}

uint32_t trigger_map_action(int16_t action)
{
    const map_action_handle self(action);
    if (!self.exists() || !take_script_step())
        return 0;
    if (scheduler.trigger_depth == maximum_trigger_depth) {
        trace_map_action(action, "recursion limit is #%d", maximum_trigger_depth);
        return 0;
    }
    if (std::count(scheduler.being_triggered, scheduler.being_triggered + scheduler.trigger_depth, self)) {
        trace_map_action(action, "no trigger recursion");
        return 0;
    }
    scheduler.being_triggered[scheduler.trigger_depth++] = self;
    const uint32_t result = run_trigger(self);
    --scheduler.trigger_depth;
    return result;
}

uint32_t execute_map_action(int16_t action)
{
    const map_action_handle self(action);
    if (!self.exists())
        return 0;
    const tag type = map_actions[action].type;
    const map_action_procedure procedure = find_map_action_proc(type);
    if (!procedure) {
        if (type == no_tag)
            trace_map_action(action, "can't execute NULL actions");
        else
            trace_map_action(action, "couldn't locate action tag '%s'.", tag_to_string(type));
        return 0;
    }
    const uint32_t result = procedure(action);
    if (self.exists())
        map_actions[action].flags &= ~(map_action_has_succeeded | map_action_is_not_yet_executed);
    return result;
}

void activate_map_action(int16_t action)
{
    map_action *it = map_actions.get(action);
    if (!it || it->flags & map_action_is_active || is_used_up(*it) || !apply_lists_of_change(action, "acoa"_tag, "deoa"_tag))
        return;
    trace_activation(action);
    it->flags |= map_action_is_active | map_action_was_activated | map_action_is_not_yet_executed;
    schedule_map_action(action, true);
}

void deactivate_map_action(int16_t action)
{
    map_action *it = map_actions.get(action);
    if (!it || !(it->flags & map_action_is_active) || !apply_lists_of_change(action, "acod"_tag, "deod"_tag))
        return;
    trace_map_action(action, "deactivated");
    it->flags &= ~map_action_is_active;
}

void schedule_map_action(int16_t action, bool on_activation)
{
    map_action *it = map_actions.get(action);
    if (!it)
        return;
    it->next_check_time = game_data->game_time;
    if (it->flags & (on_activation ? map_action_has_no_first_delay : map_action_has_no_check_delay))
        return;
    const int32_t random_part = it->random_delay > 0 ? wrap_multiply(game_random(), it->random_delay) >> 16 : 0;
    it->next_check_time = wrap_add(it->next_check_time, wrap_add(it->delay, random_part));
}

void map_action_succeeded(int16_t action)
{
    map_action *it = map_actions.get(action);
    if (!it)
        return;
    trace_map_action(action, "succeeded");
    it->flags |= map_action_has_succeeded;
    apply_lists(action, {{"acos"_tag, activate_map_action}, {"deos"_tag, deactivate_map_action}});
    if (it->deactivation_kind == deactivates_on_success)
        deactivate_map_action(action);
}

void map_action_did_not_succeed(int16_t action)
{
    if (map_action *it = map_actions.get(action))
        it->flags &= ~map_action_has_succeeded;
    apply_lists(action, {{"acof"_tag, activate_map_action}});
}

void map_action_failed(int16_t action)
{
    if (map_actions.get(action))
        trace_map_action(action, "had an error");
    apply_lists(action, {{"acer"_tag, activate_map_action}, {"deer"_tag, deactivate_map_action}});
}

void for_each_listed_map_action(map_action_operation operation, std::span<const uint16_t> identifiers)
{
    uint16_t copy[maximum_listed_actions]; // the operation may move the list
    const size_t count = std::min(identifiers.size(), maximum_listed_actions);
    std::copy_n(identifiers.begin(), count, copy);
    for (size_t i = 0; i < count && !script_is_exhausted(); ++i)
        operation(find_map_action(copy[i]));
}

bool for_each_map_action_in_parameter(map_action_operation operation, int16_t action, tag name)
{
    map_action_parameter_reference list;
    if (!find_map_action_parameter(list, action, 0, name, parameter_action))
        return false;
    for_each_listed_map_action(operation, get_values<uint16_t>(list));
    return true;
}

bool test_listed_map_actions_succeeded(std::span<const uint16_t> identifiers, bool requires_all)
{
    for (uint16_t identifier : identifiers)
        if (const map_action *it = get_map_action_record(identifier))
            if (static_cast<bool>(it->flags & map_action_has_succeeded) != requires_all)
                return !requires_all;
    return requires_all;
}

} // namespace vask
