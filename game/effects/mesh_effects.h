// Waves that roll through the ground, and the camera that shakes with them.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

namespace vask {

struct view_data;
struct visible_cell_rows;

struct new_mesh_effect_request {
    int16_t definition = NONE;
    world_point2d epicentre{};
};

void initialize_mesh_effects();
void initialize_mesh_effects_for_new_map();
void dispose_mesh_effects();
void update_mesh_effects(); // once a tick

int16_t load_mesh_effect_definition(tag subgroup);
int16_t new_mesh_effect(const new_mesh_effect_request &request);
void render_mesh_effects(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
