// Waves that roll through the ground, and the camera that shakes with them.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstddef>

namespace vask {

enum mesh_effect_flags : uint32_t {
    mesh_effect_is_inverted = 0x1,   // lowers the ground
    mesh_effect_has_shockwave = 0x2, // a ring is drawn
};

struct mesh_effect_definition { // distances in world units
    uint32_t flags;
    int16_t amplitude; // of the crest, at the epicentre
    int16_t cutoff_radius;
    int16_t dissipation;          // 8.8, steepness of the crest
    int16_t velocity;             // a tick
    int16_t epicentre_offset;     // of the wave at its start
    int16_t camera_shake;         // kind; NONE
    tag collection_reference_tag; // of the ring
    int16_t sequence;
    int16_t point_count;
    int16_t thickness;
    int16_t height_offset;
    // Run time.
    int16_t collection_reference;
    int16_t collection;
    int16_t color_table;
    int16_t unused_34;
};
static_assert(sizeof(mesh_effect_definition) == 36 && offsetof(mesh_effect_definition, collection_reference_tag) == 16);

extern definition_group_of<mesh_effect_definition> mesh_effect_definitions;
const mesh_effect_definition &get_default_mesh_effect_definition();

struct mesh_effect {
    uint16_t identifier;
    int16_t definition;
    int16_t cell_x, cell_y; // epicentre
    int32_t ground_height;
    int32_t age;               // ticks
    int16_t frame, frame_tick; // of the ring
};
extern data_array_of<mesh_effect> mesh_effects;

struct new_mesh_effect_request {
    int16_t definition = NONE;
    world_point2d epicentre{};
};

void initialize_mesh_effects();
void initialize_mesh_effects_for_new_map();
void dispose_mesh_effects();
void update_mesh_effects(); // once a tick

int16_t load_mesh_effect_definition(tag subgroup);
int16_t new_mesh_effect(const new_mesh_effect_request &request); // NONE: none
int32_t get_mesh_effect_radius(const mesh_effect &effect);

} // namespace vask
