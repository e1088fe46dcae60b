// Clouds of particles for the eye alone: sparks, smoke, dust, splashes, auras.
//
// They move when a frame is drawn, draw local_random only, and are never read by the simulation.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

struct marker_data;
struct marker_palette_entry;
struct view_data;
struct visible_cell_rows;

struct new_local_projectile_group_request {
    int16_t definition = NONE; // NONE: nothing is made
    uint16_t flags = 0;        // local_projectile_group_flags
    world_point3d center{};
    int16_t central_object = NONE; // followed
    uint16_t central_object_identifier = 0;
    int16_t target_object = NONE;
    uint16_t target_object_identifier = 0;
    uint16_t opacity = 65535; // of 65535
    angle facing = 0;
    int16_t owner_color_table = NONE;
};

enum local_projectile_group_flags : uint16_t {
    local_projectile_group_is_not_drawn = 0x1,
    local_projectile_group_is_shared = 0x2, // shown by mirror groups elsewhere
};

void initialize_local_projectiles();
void initialize_local_projectiles_for_new_map();
void dispose_local_projectiles();

int16_t load_local_projectile_group_definition(tag subgroup);
int16_t new_local_projectile_group(const new_local_projectile_group_request &request);
void stop_local_projectile_group(int16_t group); // its ending still plays
void delete_local_projectile_group(int16_t group);
void set_local_projectile_group_target_number(int16_t group, int16_t number);
void set_local_projectile_group_opacity(int16_t group, uint16_t opacity);
void set_local_projectile_group_central_object(int16_t group, int16_t object, uint16_t identifier);
void set_local_projectile_group_centre(int16_t group, const world_point3d &point);
void add_local_projectile_to_group(int16_t group, const world_point3d &point); // it no longer tops itself up
int16_t find_local_projectile_groups(const uint16_t *identifiers, int16_t *indices, int16_t count);

void prepare_local_projectile_group_marker_palette_entry(marker_palette_entry *entry);
int16_t new_local_projectile_group_at_marker(marker_data *marker);

void render_local_projectiles(const view_data &view, const visible_cell_rows &rows);
void advance_persistent_local_projectile_groups(int16_t ticks); // while a saved game is restored

} // namespace vask
