// Scenery: trees, rocks, fences, flags: each an object that may block, animate, break and burst.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"
#include "simulation/world/objects.h"

#include <cstddef>

namespace vask {

struct damage_context;
struct damage_definition;
struct marker_data;
struct marker_palette_entry;

enum scenery_flags : uint32_t {
    scenery_is_solid = 0x1,
    scenery_has_random_facing = 0x2,
    scenery_is_large = 0x4,
    scenery_is_netgame_flag = 0x8,
    scenery_respects_visibility = 0x10,
    scenery_adjusts_model_permutation = 0x20,
    scenery_animates = 0x40,
    scenery_marks_terrain_impassable = 0x80,
    scenery_affects_model_animation_frame = 0x100,
    scenery_destruction_starts_model_animation = 0x200,
};

struct scenery_definition {
    uint32_t flags;
    tag collection_reference_tag;
    tag object_tag;
    tag projectile_tag;   // no_tag: none
    int16_t scoring_type; // of a flag; NONE
    int16_t flag_number;
    uint32_t unused_20;
    tag damaged_group_tag, destroyed_group_tag; // projectile groups
    tag unused_tags[2];
    int16_t undamaged_sequence;
    int16_t ruined_sequence; // NONE: it is gone when destroyed
    int16_t unused_44[4];
    int16_t model_permutation_delta;
    uint8_t unused_54[58];
    int16_t damaged_group, destroyed_group; // run time
    uint32_t unused_116;
    int16_t collection_reference; // run time
    int16_t unused_122;
    int16_t object_definition; // run time
    int16_t projectile;        // run time
};
static_assert(sizeof(scenery_definition) == 128 && offsetof(scenery_definition, damaged_group) == 112 &&
    offsetof(scenery_definition, projectile) == 126);

extern definition_group_of<scenery_definition> scenery_definitions;
const scenery_definition &get_default_scenery_definition();

struct animated_scenery {
    uint16_t identifier;
    uint16_t is_backward;
    int16_t object;
    int8_t collection, sequence;
    uint8_t frame, frame_tick, ticks_per_frame;
    uint8_t unused;
    uint32_t age; // ticks
};
static_assert(sizeof(animated_scenery) == 16);

extern data_array_of<animated_scenery> animated_sceneries;

void initialize_scenery();
void initialize_scenery_for_new_map();
void dispose_scenery();

void prepare_scenery_palette_entry(marker_palette_entry *entry);
int16_t new_scenery_from_marker(marker_data *marker);
int16_t new_scenery_object(int16_t definition, const object_location &location);
void damage_scenery(const damage_definition &damage, damage_context &context, int16_t object);
void mark_scenery_terrain(const world_point2d &point, int32_t radius, bool place); // place false: frees it

void update_animated_scenery(); // once a tick
void get_animated_scenery_frame(uint16_t index, int16_t *sequence, int16_t *frame);

} // namespace vask
