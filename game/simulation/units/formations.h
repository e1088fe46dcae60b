// How a group that moves in formation stands at its goal.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

namespace vask {

enum formation_type : int16_t {
    formation_short_line,
    formation_long_line,
    formation_loose_line,
    formation_staggered_line,
    formation_box,
    formation_mob,
    formation_shallow_encirclement,
    formation_deep_encirclement,
    formation_vanguard,
    formation_circle,
    number_of_formation_types,
};

struct formation_definition { // the 'form' tag; also sent as a command
    int16_t short_line_units, short_line_separation;
    int16_t long_line_units, long_line_separation;
    int16_t loose_line_units, loose_line_separation;
    int16_t staggered_line_units, staggered_line_separation;
    int16_t box_separation;
    int16_t mob_separation, mob_x_bias;
    int16_t minimum_encirclement_radius, encirclement_separation;
    uint16_t shallow_encirclement_arc, deep_encirclement_arc;
    int16_t vanguard_front_separation, vanguard_separation, vanguard_row_separation;
    int16_t circle_separation;
    int16_t unused;
};
static_assert(sizeof(formation_definition) == 40);
extern const int16_t formation_definition_codes[];

void initialize_formations();
void initialize_formations_for_new_map(tag subgroup);
void dispose_formations();
void send_player_formation(); // at a map's first tick
const formation_definition &get_default_formation_definition();
constexpr int16_t get_default_formation() { return formation_short_line; }

void initialize_player_formations();
void initialize_player_formations_for_new_map();
void dispose_player_formations();
void set_player_formation_definition(int16_t player, const formation_definition &definition);

const char *get_formation_name(int16_t type);
bool formation_type_valid(int16_t type);
bool formation_fits_in_one_row(int16_t player, int16_t type, int16_t count);
uint16_t new_formation_identifier();

void layout_formation(int16_t player, int16_t type, const world_point2d &center, world_point2d *points, angle *facings,
    angle facing, int16_t count);

} // namespace vask
