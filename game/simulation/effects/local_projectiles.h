// Clouds of particles for the eye alone: sparks, smoke, dust, splashes, auras.
//
// They move when a frame is drawn, draw local_random only, and are never read by the simulation. A
// group ends by itself: who keeps its index keeps its identifier too, or asks for its central object.
//
// Today's programs don't call set_local_projectile_group_central_object and
// set_local_projectile_group_centre.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"

namespace vask {

struct local_projectile_group_definition;
struct marker_data;
struct marker_palette_entry;

enum local_projectile_group_flags : uint16_t {
    local_projectile_group_is_not_drawn = 0x1, // such a group lasts as long as the map
    local_projectile_group_is_shared = 0x2,    // stains the ground under the mirror groups that show it
};

enum local_projectile_group_state : uint16_t { group_starts_up, group_runs, group_ends };

struct local_projectile_group {
    uint16_t identifier;
    uint16_t flags;
    int16_t definition;
    int16_t target_number; // NONE: only what others add
    int16_t count;
    int16_t first_projectile;
    world_point3d center;
    int32_t duration_left;
    int16_t startup_ticks, ending_ticks;
    int16_t central_object; // followed
    uint16_t central_object_identifier;
    int16_t target_radius, target_lowest, target_highest; // radius NONE: no target object
    world_point3d target_location;
    uint16_t opacity; // of 65535
    angle facing;
    int16_t owner_color_table;
    uint16_t state;
    int32_t state_ticks;

    // What the last advance left for drawing.
    bool is_hidden;
    uint16_t shown_opacity;
    int16_t width_scale, height_scale; // 8.8; NONE: the projectiles' own
};

// What its physics keep of a projectile; each kind uses its part.
struct local_projectile_motion {
    fixed_vector3d velocity;
    angle azimuth, elevation;
    int16_t angular_velocity;
    int32_t radius, amplitude;
    int32_t period, time; // of a swing, or of a projectile's whole way
};

struct local_projectile {
    uint16_t identifier;
    int16_t group;
    int16_t next; // of its group
    angle facing;
    int16_t scale; // 8.8
    int16_t frame, frame_tick, ticks_per_frame;
    int16_t color_table;
    int32_t age, expiration; // ticks
    world_point3d offset;    // from the group's centre
    local_projectile_motion motion;
};

inline world_point3d offset_point(const world_point3d &point, const world_point3d &offset)
{
    return {wrap_add(point.x, offset.x), wrap_add(point.y, offset.y), wrap_add(point.z, offset.z)};
}

extern data_array_of<local_projectile> local_projectiles;
extern data_array_of<local_projectile_group> local_projectile_groups;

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

void initialize_local_projectiles();
void initialize_local_projectiles_for_new_map();
void dispose_local_projectiles();

int16_t load_local_projectile_group_definition(tag subgroup);
int16_t new_local_projectile_group(const new_local_projectile_group_request &request);
int16_t new_local_projectile_group_around(int16_t definition, int16_t object); // and it follows the object
void stop_local_projectile_group(int16_t group);                               // its ending still plays
void stop_local_projectile_group_around(
    int16_t object, int16_t &group); // unless it has already made way for another; the index becomes NONE
void delete_local_projectile_group(int16_t group);
void set_local_projectile_group_target_number(int16_t group, int16_t number);
void set_local_projectile_group_opacity(int16_t group, uint16_t opacity);
void set_local_projectile_group_central_object(int16_t group, int16_t object, uint16_t object_identifier);
void set_local_projectile_group_centre(int16_t group, const world_point3d &point); // neither moves a group that is not drawn
void add_local_projectile_to_group(int16_t group, const world_point3d &point);     // it no longer tops itself up
int16_t find_local_projectile_groups(const uint16_t *identifiers, int16_t *indices, int16_t count);

constexpr uint32_t marker_starts_no_group = 0x1; // it waits for a map action
void prepare_local_projectile_group_marker_palette_entry(marker_palette_entry *entry);
int16_t new_local_projectile_group_at_marker(marker_data *marker);

void advance_local_projectile_groups(int32_t elapsed_ticks);    // once a frame
void advance_persistent_local_projectile_groups(int16_t ticks); // while a saved game is restored

// How their physics move them. The index-th of count new ones starts; without physics it stands on a circle.
void start_local_projectile_motion(local_projectile &it, const local_projectile_group &group,
    const local_projectile_group_definition &definition, int32_t index, int32_t count);
void advance_local_projectile_motion(local_projectile &it, const local_projectile_group &group,
    const local_projectile_group_definition &definition, int32_t ticks);

} // namespace vask
