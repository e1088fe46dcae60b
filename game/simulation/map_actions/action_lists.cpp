// The action by which a script branches: it starts and stops others, all, one, or each by its chance.

#include "simulation/map_actions/procedure_parameters.h"

namespace vask {

namespace {

constexpr int16_t maximum_choices = 32;

struct choice_list {
    identifier_list actions;
    std::span<const fixed> chances; // one for each action, or none

    choice_list(int16_t action, tag name, tag chances_name)
        : actions(read_identifiers(action, name, parameter_action, maximum_choices)),
          chances(peek_values<fixed>(action, chances_name, parameter_fixed)) // starting and stopping moves no parameters
    {
        if (std::ssize(chances) != actions.count)
            chances = {};
    }
};

bool roll(int16_t action, fixed chance, const char *deed)
{
    const auto threshold = static_cast<int16_t>(chance >> 8);
    const int32_t rolled = game_random() >> 8;
    if (rolled < threshold)
        trace_map_action(action, "%d<%d, %s", rolled, threshold, deed);
    return rolled < threshold;
}

bool apply_to_list(
    int16_t action, const choice_list &list, map_action_operation operation, const char *deed_to_all, const char *deed)
{
    if (list.actions.is_empty())
        return false;
    if (list.chances.empty()) {
        trace_map_action(action, "%s", deed_to_all);
        for_each_listed_map_action(operation, list.actions);
        return true;
    }
    bool has_acted = false;
    for (int16_t i = 0; i < list.actions.count; ++i)
        if (roll(action, list.chances[i], deed)) {
            operation(find_map_action(list.actions[i]));
            has_acted = true;
        }
    return has_acted;
}

bool activate_one(int16_t action, const choice_list &list, bool starts_at_random)
{
    if (list.actions.is_empty())
        return false;
    const int32_t start = starts_at_random ? draw_modulo(list.actions.count) : 0;
    for (int32_t step = 0; step < list.actions.count; ++step) {
        const int32_t i = (start + step) % list.actions.count;
        const int16_t chosen = find_map_action(list.actions[i]);
        if (chosen == NONE || is_used_up(map_actions[chosen]))
            continue;
        if (list.chances.empty())
            trace_map_action(action, "Activating single action");
        else if (!roll(action, list.chances[i], "Activating single action"))
            continue;
        activate_map_action(chosen);
        return true;
    }
    return false;
}

} // namespace

uint32_t run_action_list(int16_t action)
{
    const choice_list started(action, "acti"_tag, "acch"_tag), stopped(action, "deac"_tag, "dech"_tag);
    const bool is_random = has_flag(action, "rand"_tag);
    const bool has_started = is_random || has_flag(action, "only"_tag)
        ? activate_one(action, started, is_random)
        : apply_to_list(action, started, activate_map_action, "Activating all actions", "Activating action");
    const bool has_stopped =
        apply_to_list(action, stopped, deactivate_map_action, "Deactivating all actions", "Deactivating action");
    return succeeds_if(has_started || has_stopped);
}

} // namespace vask
