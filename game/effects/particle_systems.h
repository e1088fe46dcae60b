// The map's weather. Its state and density are part of the simulation; the drops are not.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

namespace vask {

struct view_data;
struct visible_cell_rows;

void initialize_particle_systems();
bool initialize_particle_systems_for_new_map(tag subgroup); // false: no weather
void dispose_particle_systems();
void update_particle_system_state(); // once a tick
void update_particles(int16_t ticks); // once a pass

uint16_t get_particle_density(const world_point3d &point);
uint16_t get_precipitation_chance(const world_point3d &point); // 0 where it puts no fire out
bool get_particle_system_ambient_sound(int16_t *sound, int16_t *volume);
void set_particle_number_multiplier(uint16_t multiplier); // 256 is 1.0
void switch_particle_system_state();

void update_particle_ground_effects(const view_data &view, const visible_cell_rows &rows);
void render_particles(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
