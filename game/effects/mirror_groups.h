// One cloud of local projectiles shown at many places, as the flames of burning cells are.
#pragma once

#include "cseries/codes.h"
#include "cseries/world_math.h"

namespace vask {

struct view_data;
struct visible_cell_rows;

struct new_mirror_group_request {
    int16_t group = NONE; // local projectile group
    world_point3d position{};
    int32_t hold_ticks = NONE; // NONE: until it is ended
    uint16_t fade_in_ticks = 0, fade_out_ticks = 0;
};

void initialize_mirror_groups();
void initialize_mirror_groups_for_new_map();
void dispose_mirror_groups();
void update_mirror_groups(); // once a tick

int16_t new_mirror_group(const new_mirror_group_request &request);
void end_mirror_group(int16_t index);
void delete_mirror_groups_of(int16_t local_projectile_group);
void stain_under_mirror_groups(int16_t local_projectile_group, const world_point3d &offset);
uint16_t get_mirror_group_fade_out(int16_t index); // 256 while it isn't fading out, then down to 0

void render_mirror_groups(const view_data &view, const visible_cell_rows &rows);

} // namespace vask
