// The weather's drops, their splashes and their drawing: only for the eye.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "render/render_list.h"

namespace vask {

struct view_data;
struct visible_cell_rows;

struct particle {
    uint16_t identifier;
    int16_t frame;
    uint16_t x, y; // in the grid, which is laid over the map again and again
    int32_t height;
    fixed_vector3d velocity;
    int16_t next; // in the same grid cell
};
extern data_array_of<particle> particles;

void initialize_particles();          // at start-up
void update_particles(int16_t ticks); // once a pass
void update_particle_ground_effects(const view_data &view, const visible_cell_rows &rows);
void render_particles(const view_data &view, const visible_cell_rows &rows, render_list &list); // a scene collector
bool get_particle_system_ambient_sound(int16_t *sound, int16_t *volume);

} // namespace vask
