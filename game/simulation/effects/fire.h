// Burning ground: it hurts, spreads, drives units away, and burns out. A cell burns once a map.
#pragma once

#include "cseries/data_arrays.h"

#include <cstdint>

namespace vask {

struct monster;

struct fire_cell {
    uint16_t identifier;
    int16_t x, y;
    uint16_t spread_strength;       // 65535: lit by a projectile; each generation is weaker
    int16_t flames;                 // mirror group
    int16_t owner_unit_type, owner; // credited with the damage
    uint16_t owner_identifier;
};
extern data_array_of<fire_cell> fire_cells; // without records on maps that can't burn

void initialize_fire();
void initialize_fire_for_new_map();
void dispose_fire();
void update_fire(); // once a tick

void try_ignite_cell(int16_t owner_unit_type, int16_t owner, uint16_t owner_identifier, int16_t cell_x, int16_t cell_y);
void extinguish_fire_cell(int16_t cell_x, int16_t cell_y);
bool fire_at_cell(int16_t cell_x, int16_t cell_y); // burns now
bool stops_before_fire(const monster &it);         // it fears the flames ahead, and is out of their reach
bool is_kept_by_fire(const monster &it);           // from carrying out its order: it may fight meanwhile

int16_t load_fire_ambient_sound(); // NONE: burning ground is silent

} // namespace vask
