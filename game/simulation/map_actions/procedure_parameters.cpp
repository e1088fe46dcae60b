#include "simulation/map_actions/procedure_parameters.h"

#include "simulation/match/game_data.h"

#include <functional>

namespace vask {

namespace {

std::optional<int32_t> read_long(int16_t action, tag name, int16_t type, int32_t index)
{
    int32_t value;
    return get_map_action_parameter_long(action, name, type, value, index) ? std::optional{value} : std::nullopt;
}

} // namespace

bool has_parameter(int16_t action, tag name, int16_t type)
{
    map_action_parameter_reference found;
    return find_map_action_parameter(found, action, search_finds_empty, name, type);
}

std::optional<bool> read_flag_value(int16_t action, tag name)
{
    uint8_t value;
    return get_map_action_parameter_byte(action, name, parameter_flag, value) ? std::optional{value != 0} : std::nullopt;
}

std::optional<int32_t> read_integer(int16_t action, tag name, int32_t index)
{
    return read_long(action, name, parameter_integer, index);
}
std::optional<fixed> read_fixed(int16_t action, tag name, int32_t index)
{
    return read_long(action, name, parameter_fixed, index);
}
std::optional<tag> read_field_name(int16_t action, tag name, int32_t index)
{
    return read_long(action, name, parameter_field_name, index);
}
std::optional<angle> read_angle(int16_t action, tag name, int32_t index)
{
    return read_identifier(action, name, parameter_angle, index);
}

std::optional<int32_t> read_seconds_as_ticks(int16_t action, tag name)
{
    const std::optional<fixed> seconds = read_fixed(action, name);
    return seconds ? std::optional{static_cast<int32_t>(int64_t{*seconds} * ticks_per_second / fixed_one)} : std::nullopt;
}

std::optional<world_distance> read_distance(int16_t action, tag name, int32_t index)
{
    const std::optional<int32_t> value = read_long(action, name, parameter_distance, index);
    return value ? std::optional{limit_distance(*value)} : std::nullopt;
}

std::optional<world_point2d> read_point(int16_t action, tag name, int32_t index)
{
    world_point2d point;
    return get_map_action_parameter_point2d(action, name, point, index) ? std::optional{limit_point(point)} : std::nullopt;
}

std::optional<uint16_t> read_identifier(int16_t action, tag name, int16_t type, int32_t index)
{
    uint16_t value;
    return get_map_action_parameter_word(action, name, type, value, index) ? std::optional{value} : std::nullopt;
}

int16_t read_action(int16_t action, tag name, int32_t index)
{
    return find_map_action(read_identifier(action, name, parameter_action, index).value_or(0));
}

int32_t count_values(int16_t action, tag name, int16_t type)
{
    map_action_parameter_reference found;
    return find_map_action_parameter(found, action, 0, name, type) ? found.count : 0;
}

identifier_list read_identifiers(int16_t action, tag name, int16_t type, int16_t maximum)
{
    identifier_list list;
    list.count = get_map_action_parameter_values(action, name, type, list.values, maximum);
    return list;
}

identifier_list read_action_list(int16_t action, tag name, uint32_t flags)
{
    identifier_list list;
    for (uint16_t identifier : peek_values<uint16_t>(action, name, parameter_action, flags))
        list.add(identifier);
    return list;
}

std::optional<int32_t> read_own_integer(int16_t action, tag name)
{
    const std::span<const int32_t> values = peek_values<int32_t>(action, name, parameter_integer, search_own_only);
    return values.empty() ? std::nullopt : std::optional{values[0]};
}

int16_t read_own_action(int16_t action, tag name)
{
    const std::span<const uint16_t> values = peek_values<uint16_t>(action, name, parameter_action, search_own_only);
    return values.empty() ? int16_t{NONE} : find_map_action(values[0]);
}

bool number_passes_tests(int16_t action, const char *what, int32_t number, const char *gap_in_trace)
{
    const auto test = [&](tag name, const char *sign, auto holds) {
        const std::optional<int32_t> value = read_integer(action, name);
        if (value && holds(number, *value))
            trace_map_action(action, "%s: %d%s%s%s%d", what, number, gap_in_trace, sign, gap_in_trace, *value);
        return !value || holds(number, *value);
    };
    return test("___>"_tag, ">", std::greater{}) && test("___<"_tag, "<", std::less{}) &&
        test("___="_tag, "==", std::equal_to{});
}

int32_t draw_modulo(int32_t range) { return game_random() % std::max(range, 1); }
int32_t draw_scaled(int32_t range) { return static_cast<int32_t>(int64_t{game_random()} * std::max(range, 0) >> 16); }

uint32_t give_up(int16_t action, const char *reason, uint32_t result)
{
    trace_map_action_error(action, "%s", reason);
    return result;
}

} // namespace vask
