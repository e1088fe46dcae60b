// The map's weather: it changes between two states, such as dry and rainy.
//
// The states and the density at a point are part of the simulation. The drops are the renderer's.
#pragma once

#include "cseries/data_arrays.h"
#include "cseries/world_math.h"
#include "definitions/definition_groups.h"

#include <cstddef>

namespace vask {

enum particle_system_flags : uint32_t {
    particle_states_last = 0x1,        // until they are switched
    particles_spare_projectiles = 0x2, // put out no fire
    particles_fade_with_distance = 0x4,
};

struct word_range {
    uint16_t lower, delta;
};
struct particle_system_state_definition {
    word_range duration;   // ticks that the next state lasts
    word_range intensity;  // of 65535
    word_range transition; // ticks
};

struct particle_system_definition {
    uint32_t flags;
    tag collection_reference_tag;
    int32_t minimum_distance; // from the eye
    int32_t fading_distance, greatest_distance;
    int16_t sequence;
    int16_t maximum_particles;
    int16_t unused_24;
    int16_t scale;                               // 8.8
    fixed_vector3d velocity, velocity_range;     // world units a tick
    int16_t density_at_low_x, density_at_high_x; // 8.8 factors at the map's edges
    int16_t density_at_low_y, density_at_high_y;
    particle_system_state_definition states[2];
    tag ambient_sound_tag; // 0 too means none
    tag splash_tag;        // local projectile group; 0 too means none
    int16_t grid_width;    // in cells: a power of two up to 64
    int16_t respawn_height, floor_height;
    int16_t splashes_per_cell; // tries
    int16_t ticks_between_splashes;
    int16_t unused_102;
    uint8_t unused_104[14];
    // Run time.
    int16_t collection_reference;
    int16_t collection;
    int16_t color_table;
    int16_t ambient_sound;
    int16_t splash_definition;
};
static_assert(sizeof(particle_system_definition) == 128 && offsetof(particle_system_definition, states) == 60 &&
    offsetof(particle_system_definition, ambient_sound_tag) == 84 &&
    offsetof(particle_system_definition, collection_reference) == 118);

extern definition_group_of<particle_system_definition> particle_system_definitions;
const particle_system_definition &get_default_particle_system_definition();

void initialize_particle_systems();
bool initialize_particle_systems_for_new_map(tag subgroup); // false: no weather
void dispose_particle_systems();
const particle_system_definition *get_particle_system(); // null: no weather

void update_particle_system_state();                      // once a tick
void switch_particle_system_state();                      // begins now
void set_particle_number_multiplier(uint16_t multiplier); // 256 is 1.0
uint16_t get_particle_density(const world_point3d &point);
uint16_t get_precipitation_chance(const world_point3d &point); // 0 where it puts no fire out

} // namespace vask
