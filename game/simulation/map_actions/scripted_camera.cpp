// The action that takes the camera out of the player's hands, and shakes it.

#include "simulation/map_actions/procedure_units.h"
#include "simulation/match/game_data.h"
#include "simulation/presentation.h"

namespace vask {

namespace {

bool read_flight(int16_t action, camera_flight &flight)
{
    flight = {.linear_step = read_distance(action, "line"_tag).value_or(32),
        .angular_step = static_cast<angle>(wrap_multiply(read_integer(action, "angu"_tag).value_or(8), 64)),
        .longest_ticks = read_seconds_as_ticks(action, "time"_tag).value_or(INT32_MAX),
        .keeps_control = has_flag(action, "drco"_tag)};
    if (count_values(action, "subj"_tag, parameter_monster)) {
        const monster_list units = read_units(action);
        if (units.count != 1)
            return give_up(action, "only works with 1 monster in subject list");
        flight.looks_at_point = true;
        flight.point = get_position(monsters[units[0]]);
        return true;
    }
    const std::optional<world_point2d> destination = read_point(action, "dest"_tag);
    const std::optional<angle> facing = read_angle(action, "faci"_tag);
    if (!destination || !facing)
        return give_up(action, destination ? "missing facing" : "missing destination");
    flight.point = *destination;
    flight.facing = *facing;
    return true;
}

// A film's camera is its viewer's. The script goes on all the same, so the answer must not differ.
bool steer_camera(int16_t action)
{
    const std::optional<int32_t> number = read_integer(action, "mode"_tag);
    if (!number)
        trace_map_action_error(action, "missing camera mode");
    const auto mode = static_cast<uint16_t>(number && *number >= 0 && *number < 16 ? 1 << *number : 0);
    camera_flight flight;
    const bool is_possible = number && (mode != camera_is_scripted || read_flight(action, flight));
    if (game_is_replay())
        return is_possible;
    if (is_possible && mode == camera_is_scripted)
        start_scripted_camera_motion(flight);
    else
        set_camera_mode(is_possible ? mode : uint16_t{0});
    return is_possible;
}

} // namespace

uint32_t run_camera(int16_t action)
{
    if (!steer_camera(action))
        return 0;
    if (has_flag(action, "shak"_tag)) {
        shake_observer(shake_swells, read_distance(action, "inte"_tag).value_or(NONE),
            read_seconds_as_ticks(action, "dura"_tag).value_or(NONE));
        trace_map_action(action, "shaking camera");
    }
    return result_succeeded;
}

} // namespace vask
