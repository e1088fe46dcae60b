// The course of a finished game: a rising line for each team.
//
// Today's programs don't call postgame_graph_get_mode.
#pragma once

#include "bitmap_dialogs/dialogs.h"

namespace vask {

enum postgame_graph_mode : uint16_t {
    graph_of_score, // only of a stampede
    graph_of_kills,
    graph_of_damage,
    graph_of_victims = 4, // whom the local team has killed
};

int32_t postgame_graph_handler(const control_event &event);
bool postgame_graph_mode_is_valid(uint16_t mode);
void postgame_graph_set_mode(dialog *owner, uint16_t item, uint16_t mode); // another than a valid one is refused
uint16_t postgame_graph_get_mode(dialog *owner, uint16_t item);

std::vector<int64_t> get_postgame_graph_totals(int16_t team_index, uint16_t mode); // after each sample

} // namespace vask
