// Projectiles in flight, groups of them, and the loose objects that they become.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "simulation/combat/damage.h"
#include "simulation/combat/projectile_definitions.h"

namespace vask {

struct marker_data;
struct marker_palette_entry;

enum projectile_flags : uint16_t {
    projectile_detonation_pending = 0x1,
    projectile_is_harmless = 0x2,
    projectile_has_stone_look = 0x4,
    projectile_has_electric_look = 0x8,
    projectile_has_target_point = 0x10,
};

struct projectile {
    uint16_t identifier;
    uint16_t flags;
    int16_t definition; // NONE: an expiring object
    int16_t object;
    int16_t target_monster;
    int16_t owner_unit_type;
    int16_t owner;
    uint16_t damage_scale; // 8.8
    int16_t contrail_ticks;
    int16_t contrails_made;
    int16_t lifespan_left;
    uint16_t contrail_frequency;
    uint16_t precipitation_chance;
    int16_t delay_left;
    world_point2d last_stain_point;
    int16_t lightning;
    uint16_t lightning_identifier;
    world_point3d target_point;
    int16_t delayed_group;
    int32_t guided_speed;
    int32_t closest_distance;
};

extern data_array_of<projectile> projectiles;

struct new_projectile_request {
    int16_t definition = NONE;
    uint16_t flags = 0;
    world_point3d origin{};
    world_vector3d velocity{};
    uint16_t height_above_ground = 0;
    angle facing = 0;
    uint16_t spin = 0; // the word behind an object's facing
    uint16_t damage_scale = 256;
    int16_t owner = NONE;
    int16_t parent_projectile = NONE;
    int16_t source_object = NONE;
    int16_t target_monster = NONE;
    world_point3d target_point{};
};

enum projectile_group_request_flags : uint32_t {
    group_velocity_given = 0x1,
    group_position_given = 0x2,
    group_has_stone_look = 0x4,
    group_has_electric_look = 0x8,
    group_is_harmless = 0x10, // and without effects
    group_detonates_explosives = 0x20,
    group_starts_at_random = 0x80,
    group_has_no_blood = 0x100,
};

struct projectile_group_request {
    uint32_t flags = 0;
    int16_t group = NONE;
    int16_t source_object = NONE; // its colours and frames pass on
    int16_t origin_object = NONE;
    int16_t owner = NONE;
    world_point3d point{};
    int32_t speed = 0;
    world_vector3d velocity{};
};

void initialize_projectiles();
void initialize_projectiles_for_new_map();
void dispose_projectiles();
void update_projectiles(); // once a tick

int16_t new_projectile(const new_projectile_request &request); // NONE also when it has already done its work
void new_projectile_group(const projectile_group_request &request);
int16_t new_projectile_group_element(const projectile_group_request &request, int16_t position_lower, int16_t position_delta,
    int16_t definition, uint32_t element_flags, bool has_no_blood);

void detonate_projectile(
    const world_point3d *point, int32_t fragment_speed, int16_t projectile, int16_t target_object, bool keep);
void promote_projectile(int16_t projectile);
void end_projectile(int16_t projectile); // it stays as a loose object
void reveal_projectile_owner(int16_t projectile);

enum expiring_mode : int16_t { object_appears, object_fades };
int16_t new_expiring_object(int16_t mode, int16_t object, int16_t delay, int16_t lifetime);
int16_t new_expiring_copy(int16_t object, int16_t mode, int16_t delay, int16_t lifetime); // of the object, in its place
void damage_loose_object(const damage_definition &definition, damage_context &context, int16_t object);
int16_t make_loose_object_projectile(int16_t object, int16_t owner_unit_type);
int16_t choose_nearby_target(const world_point3d &point, int16_t radius);
void monster_removed_by_projectiles(int16_t monster, bool is_death);

void prepare_projectile_marker_palette_entry(marker_palette_entry *entry);
int16_t new_projectile_from_marker(marker_data *marker);

} // namespace vask
