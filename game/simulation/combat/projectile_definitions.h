// What flies, falls, bounces, burns and explodes: 'proj' tags, and 'prgr' tags, the recipes that
// start several of them at once. Stored as they stand here; indexes marked "run time" are filled at load.
//
// Today's programs don't call preload_projectile_sequences.
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"
#include "simulation/combat/damage.h"

#include <cstddef>
#include <cstdint>

namespace vask {

enum projectile_definition_flags : uint32_t {
    projectile_uses_owner_colors = 0x1,
    projectile_is_guided = 0x2,
    projectile_is_bloody = 0x4, // not drawn with reduced gore
    projectile_detonates_when_animation_loops = 0x8,
    projectile_detonates_when_transfer_loops = 0x10,
    projectile_detonates_at_rest = 0x20,
    projectile_is_affected_by_wind = 0x40,
    projectile_animates_at_rest = 0x80,
    projectile_becomes_dormant_at_rest = 0x100,
    projectile_can_animate_backwards = 0x200,
    projectile_contrail_resets_after_bouncing = 0x400,
    projectile_can_be_mirrored = 0x800,
    projectile_is_promoted_at_end_of_lifespan = 0x1000,
    projectile_is_melee_attack = 0x2000,
    projectile_cannot_be_accelerated = 0x4000,
    projectile_bloodies_landscape = 0x8000,
    projectile_is_on_fire = 0x10000,
    projectile_remains_after_detonation = 0x20000,
    projectile_passes_through_target = 0x40000,
    projectile_cannot_be_mirrored_vertically = 0x80000,
    projectile_floats = 0x100000,
    projectile_is_media_surface_effect = 0x200000,
    projectile_is_only_destroyed_by_lifespan = 0x800000,
    projectile_is_lightning = 0x1000000,
    projectile_chooses_nearby_target = 0x2000000,
    projectile_continually_detonates = 0x4000000,
    projectile_makes_owner_visible = 0x8000000,
    projectile_can_set_landscape_on_fire = 0x10000000,
    projectile_is_centered_on_target = 0x20000000,
    projectile_marks_target_as_chosen = 0x40000000,
    projectile_detonates_immediately = 0x80000000,
};

enum projectile_class : int16_t {
    projectile_unknown,
    projectile_head,
    projectile_arm,
    projectile_leg,
    projectile_torso,
    projectile_bloody_chunk,
    projectile_lethal_object,
    projectile_nonlethal_object,
    projectile_explosive_object,
    projectile_potentially_explosive_object,
    projectile_item,
};

struct short_range {
    int16_t lower, delta;
}; // lower + random below delta

struct projectile_definition {
    uint32_t flags;
    tag collection_tag;
    int16_t flight_sequence;
    int16_t debris_sequence;
    int16_t bounce_sequence;
    int16_t splash_type; // NONE, small, medium, large
    tag detonation_tag;
    tag contrail_tag;
    int16_t ticks_between_contrails;
    int16_t maximum_contrails;
    tag object_tag;
    short_range inertia; // 8.8
    int16_t random_initial_velocity;
    int16_t volume; // NONE, unwieldy, small, large
    int16_t tracking_priority;
    uint16_t promotion_fraction;
    uint16_t detonation_frequency;
    uint16_t media_detonation_frequency;
    int16_t detonation_velocity;
    int16_t projectile_class;
    tag lightning_tag;
    uint32_t unused_56;
    tag flight_sound_tag;
    tag rebound_sound_tag;
    tag unused_sound_tags[2];
    short_range animation_rate; // 8.8
    short_range lifespan;
    uint16_t initial_contrail_frequency;
    uint16_t final_contrail_frequency;
    uint16_t contrail_frequency_delta;
    uint16_t guided_turning_speed;
    tag promotion_projectile_tag;
    tag promotion_group_tag;
    uint32_t unused_100;
    damage_definition damage;
    tag artifact_tag;
    tag detonation_target_tag;
    tag object_group_tag;
    short_range delay;
    tag local_projectile_group_tag;
    int16_t nearby_target_radius;
    uint8_t unused_142[82];
    // Run time.
    int16_t local_projectile_group;
    int16_t object_group;
    int16_t detonation_target_group;
    int16_t lightning;
    int16_t artifact;
    int16_t detonation_group;
    int16_t contrail_projectile;
    int16_t promotion_group;
    int16_t promotion_projectile;
    int16_t flight_sound;
    int16_t rebound_sound;
    uint8_t unused_246[4];
    int16_t collection;
    int16_t color_table;
    int16_t object_definition;
};
static_assert(sizeof(projectile_definition) == 256);
static_assert(offsetof(projectile_definition, damage) == 104 && offsetof(projectile_definition, local_projectile_group) == 224);
static_assert(offsetof(projectile_definition, object_definition) == 254);

enum projectile_group_element_flags : uint32_t {
    projectile_group_element_is_central = 0x1,
    projectile_group_element_is_on_ground = 0x2,
};

struct projectile_group_element {
    tag projectile_tag;
    uint32_t flags;
    short_range count;
    short_range position; // 8.8 of the origin's height
    uint32_t unused_16;
    uint16_t appearing_fraction;
    uint8_t unused_22[8];
    int16_t projectile; // run time
};
static_assert(sizeof(projectile_group_element) == 32);

constexpr int32_t maximum_projectile_group_elements = 15;

struct projectile_group_definition {
    uint32_t flags;
    int16_t element_count;
    uint16_t unused_6;
    tag mesh_effect_tag;
    tag sound_tag;
    tag local_projectile_group_tag;
    uint8_t unused_20[6];
    // Run time.
    int16_t local_projectile_group;
    int16_t mesh_effect;
    int16_t sound;
    projectile_group_element elements[maximum_projectile_group_elements];
};
static_assert(sizeof(projectile_group_definition) == 512 && offsetof(projectile_group_definition, elements) == 32);

constexpr bool is_explosive(const projectile_definition &it)
{
    return it.projectile_class == projectile_explosive_object || it.projectile_class == projectile_potentially_explosive_object;
}

extern definition_group_of<projectile_definition> projectile_definitions;
extern definition_group_of<projectile_group_definition> projectile_group_definitions;

// Both groups are loaded for each map.
void initialize_projectile_definitions();
void initialize_projectile_definitions_for_new_map();
void dispose_projectile_definitions();
projectile_definition *get_projectile_definition(int32_t index); // null when there is no usable one
projectile_group_definition *get_projectile_group_definition(int32_t index);
int16_t load_projectile_definition(tag subgroup);
int16_t load_projectile_group_definition(tag subgroup);
void preload_projectile_sequences(); // what all loaded kinds show in flight
const projectile_definition &get_default_projectile_definition();
const projectile_group_definition &get_default_projectile_group_definition();
const projectile_group_element &get_default_projectile_group_element();

} // namespace vask
