// Who stands on the maps, and when.
#pragma once

#include "simulation/units/unit_markers.h"
#include "starter_game/maps/map_maker.h"
#include "starter_game/units/army.h"

namespace starter_game {

enum campaign_team : int16_t { own_team, enemy_team, neutral_team };

constexpr vask::tag own(figure_kind kind) { return unit_tags[kind][own_team]; }
constexpr vask::tag enemy(figure_kind kind) { return unit_tags[kind][enemy_team]; }

constexpr marker_options comes_later = {.flags = vask::unit_marker_waits};
constexpr marker_options on_hard_levels = {.is_for_hard_levels = true};
constexpr marker_options comes_later_on_hard_levels = {.flags = vask::unit_marker_waits, .is_for_hard_levels = true};
constexpr marker_options veterans_come_later = {
    .flags = vask::unit_marker_waits, .palette_flags = vask::unit_palette_prefers_veteran};
constexpr marker_options takes_no_orders = {.palette_flags = vask::unit_palette_cannot_be_commanded};
// They count to the first player's team, whatever their marker says.
constexpr marker_options nobodys = {.palette_flags = vask::unit_palette_is_neutral | vask::unit_palette_cannot_be_commanded};

} // namespace starter_game
