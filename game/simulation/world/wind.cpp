#include "simulation/world/wind.h"

#include "cseries/errors.h"

#include <cstdlib>

namespace vask {

namespace {

constexpr int16_t wind_definition_codes[] = {_begin_bs_array, 1, _begin_bs_array, 10, _4byte, _end_bs_array, 88, _end_bs_array};

wind_definition *wind = nullptr; // null: the map has none

void draw_countdown()
{
    wind->ticks_to_adjustment = wrap_add(wind->adjustment_ticks, game_random_below(wind->adjustment_ticks_range));
}

fixed draw_target(fixed base, fixed range)
{
    return static_cast<fixed>(static_cast<uint32_t>((base >> 8) + game_random_below(range >> 8)) << 8);
}

void draw_target_velocity()
{
    wind->target_velocity.i = draw_target(wind->velocity.i, wind->velocity_range.i);
    wind->target_velocity.j = draw_target(wind->velocity.j, wind->velocity_range.j);
    wind->target_velocity.k = draw_target(wind->velocity.k, wind->velocity_range.k);
}

void approach(fixed &current, fixed target, fixed maximum)
{
    int64_t missing = int64_t{target} - current;
    current = std::abs(missing) <= maximum ? target : wrap_add(current, missing < 0 ? wrap_negate(maximum) : maximum);
}

} // namespace

definition_group_of<wind_definition> wind_definitions{{.name = "wind",
    .group_tag = "wind"_tag,
    .version = 1,
    .maximum = 1,
    .codes = wind_definition_codes,
    .get_default = get_default_wind_definition}};

const wind_definition &get_default_wind_definition()
{
    static constexpr wind_definition definition = {
        .adjustment_ticks = 60,
        .adjustment_ticks_range = 150,
        .maximum_adjustment = fixed_one / 8,
        .velocity = {-10 * fixed_one, -10 * fixed_one, 0},
        .velocity_range = {20 * fixed_one, 20 * fixed_one, 0},
    };
    return definition;
}

void initialize_wind()
{
    allocate_definition_group(wind_definitions);
    wind = nullptr;
}

bool initialize_wind_for_new_map(tag wind_tag)
{
    dispose_wind();
    if (wind_tag == no_tag || wind_tag == 0)
        return false;
    initialize_definition_group(wind_definitions);
    int16_t index = load_definition(wind_definitions, wind_tag);
    if (!wind_definitions.is_usable(index))
        return report_error(error_data_missing, __FILE__, __LINE__, "wind definition missing.");
    wind = wind_definitions.get_for_change(index);
    draw_countdown();
    draw_target_velocity();
    wind->current_velocity = wind->target_velocity;
    return true;
}

void dispose_wind()
{
    wind = nullptr;
    dispose_definition_group(wind_definitions);
}

void update_wind()
{
    if (!wind)
        return;
    wind->ticks_to_adjustment = wrap_subtract(wind->ticks_to_adjustment, 1);
    if (wind->ticks_to_adjustment < 1) {
        draw_countdown();
        draw_target_velocity();
    }
    approach(wind->current_velocity.i, wind->target_velocity.i, wind->maximum_adjustment);
    approach(wind->current_velocity.j, wind->target_velocity.j, wind->maximum_adjustment);
    approach(wind->current_velocity.k, wind->target_velocity.k, wind->maximum_adjustment);
}

const fixed_vector3d *get_wind_velocity() { return wind ? &wind->current_velocity : nullptr; }

} // namespace vask
