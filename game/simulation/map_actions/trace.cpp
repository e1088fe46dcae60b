#include "simulation/map_actions/trace.h"

#include "cseries/errors.h"
#include "cseries/text.h"
#include "simulation/map_actions/map_actions.h"
#include "simulation/map_actions/parameters.h"
#include "simulation/map_actions/script_check.h"
#include "simulation/match/game_data.h"

#include <cstdarg>
#include <map>
#include <set>
#include <utility>

namespace vask {

namespace {

constexpr size_t most_lines = 10'000; // of a map: a hostile script could fill the disk

bool is_debugging;
size_t line_count;

struct utterances {
    int32_t time;
    std::set<std::string> now, before; // then, and the time before that
};
struct speaker {
    utterances at_checks, between; // as when its men arrive
};
std::map<uint16_t, speaker> speakers; // by the identifiers of the actions
uint16_t checked_action = no_map_action_identifier;

utterances &get_utterances(uint16_t identifier)
{
    speaker &action = speakers[identifier];
    utterances &it = identifier == checked_action ? action.at_checks : action.between;
    if (it.time != game_data->game_time)
        it.before = std::exchange(it.now, {});
    it.time = game_data->game_time;
    return it;
}

bool is_news(uint16_t identifier, const char *text)
{
    utterances &it = get_utterances(identifier);
    return it.now.insert(text).second && !it.before.contains(text);
}

void write_trace(int16_t action, const char *kind, const char *format, va_list arguments)
{
    char text[256];
    bounded_vsprintf(text, sizeof(text), format, arguments);
    const map_action *it = map_actions.get(action);
    if (line_count == most_lines || !is_news(it ? it->identifier : no_map_action_identifier, text))
        return;
    log_message(nullptr, 0, "%6d #%d %s %.64s: %s%s", game_data->game_time, action, tag_to_string(it ? it->type : no_tag),
        get_map_action_name(action).c_str(), kind, text);
    if (++line_count == most_lines)
        log_message(nullptr, 0, "that is enough of this map's script");
}

} // namespace

void set_map_action_debugging(int16_t mode)
{
    if (mode == debugging_on || mode == debugging_off)
        is_debugging = mode == debugging_on;
    else if (mode == debugging_toggled)
        is_debugging = !is_debugging;
    trace_map_action(NONE, "map action debugging on");
}

void trace_map_action(int16_t action, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    if (is_debugging)
        write_trace(action, "", format, arguments);
    va_end(arguments);
}

void trace_map_action_error(int16_t action, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    if (is_debugging)
        write_trace(action, "error: ", format, arguments);
    va_end(arguments);
}

void trace_check(int16_t action)
{
    const map_action *it = map_actions.get(action);
    checked_action = it ? it->identifier : no_map_action_identifier;
    if (is_debugging && it)
        get_utterances(checked_action); // also when it says nothing, so that its next success is news again
}

void trace_activation(int16_t action)
{
    if (!is_debugging)
        return;
    speakers.erase(map_actions[action].identifier);
    trace_map_action(action, "activated");
}

void trace_unread_parameters()
{
    line_count = 0;
    speakers.clear();
    if (!is_debugging || map_actions.high_water_count <= 0)
        return;
    const std::span actions(&map_actions[0], static_cast<size_t>(map_actions.high_water_count));
    for (const script_fault &it : find_unread_parameters(actions, get_map_action_parameter_area()))
        trace_map_action_error(it.action, "%s", it.text.c_str());
}

} // namespace vask
