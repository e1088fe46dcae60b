// The map's media: water, lava, swamp.
//
// Where it lies says the mesh; the definition says how it looks, what splashes when something falls
// in, and what rises from its surface.
#pragma once

#include "definitions/definition_groups.h"
#include "images/colors.h"

#include <cstddef>

namespace vask {

enum media_flags : uint32_t {
    media_does_not_reflect = 0x1,
};

enum media_splash : int16_t {
    splash_small,
    splash_medium,
    splash_large,
    splash_bloody,
    splash_floating,
    splash_steam,
    splash_disturbance,
    maximum_media_splashes = 16,
};

struct media_definition {
    uint32_t flags;
    tag collection_reference_tag;
    uint8_t unused_8[16];
    tag splash_tags[maximum_media_splashes]; // projectile groups
    uint16_t tint_fraction;
    rgb_color tint_color;
    uint16_t effect_density; // chance of a try, of 65536
    tag effect_tag;          // local projectile group; 0 too means none
    int16_t wobble_magnitude[3];
    int16_t wobble_phase[3];
    int16_t effects_per_cell; // tries
    int16_t ticks_between_effects;
    uint16_t reflection_transparency;
    uint8_t unused_122[96];
    int16_t unused_218;
    int16_t effect_definition;                     // run time
    int16_t collection_reference;                  // run time
    int16_t splash_groups[maximum_media_splashes]; // run time
};
static_assert(sizeof(media_definition) == 256 && offsetof(media_definition, effect_tag) == 100 &&
    offsetof(media_definition, effect_definition) == 220);

extern definition_group_of<media_definition> media_definitions;
const media_definition &get_default_media_definition();

void initialize_media();
void initialize_media_for_new_map();
void dispose_media();
const media_definition *get_map_media();            // of the running map; null: none
int16_t get_media_projectile_group(int16_t splash); // of the running map; NONE

} // namespace vask
