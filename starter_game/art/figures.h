// The people of the starter game, as sprite collections.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/solids.h"

namespace starter_game {

enum figure_kind {
    swordsman,
    bowman,
    bomb_thrower,
    healer,
    number_of_soldier_kinds, // which both armies have
    guide_figure = number_of_soldier_kinds,
    porter_figure,
    runner_figure,
    villager_figure,
    powder_carrier_figure,
    looter_figure,
    captain_figure,
    number_of_figure_kinds,
};

// The same in every figure's collection.
enum figure_sequence : int16_t {
    figure_idles,
    figure_walks,
    figure_attacks, // its key frame: the blow lands, the arrow flies
    figure_flinches,
    figure_blocks,
    figure_dies,
    figure_lies_dead,
    figure_celebrates,
    figure_taunts,
    figure_picks_up, // its key frame: the hand is on the ground
    figure_portrait, // one view, for the status bar
    number_of_figure_sequences,
};

// World units a tick, which their steps fit.
constexpr int16_t walking_speeds[number_of_figure_kinds] = {
    21, // swordsman
    24, // bowman
    17, // bomb_thrower
    22, // healer
    19, // guide_figure
    19, // porter_figure
    30, // runner_figure
    14, // villager_figure
    16, // powder_carrier_figure
    26, // looter_figure
    21, // captain_figure
};

constexpr int16_t figure_views = 8;

figure_kind get_manner(figure_kind kind); // the soldier whose blows and voice it has

vask::collection_contents make_figure_collection(figure_kind kind);
picture draw_figure(figure_kind kind, figure_sequence sequence, int32_t frame, double angle, double scale);

} // namespace starter_game
