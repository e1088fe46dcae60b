// From drawn pictures to sprite collections: one palette, one set of player colours, one scale.
#pragma once

#include "images/collection_format.h"
#include "starter_game/art/solids.h"

namespace starter_game {

constexpr int32_t world_units_per_pixel = 7;

enum hue_change_number { primary_hue, secondary_hue };

// The palette, the two hue changes, and shadow 0, a soft one for whatever is as wide as a person.
vask::collection_contents make_sprite_collection();
int16_t add_soft_shadow(vask::collection_contents &contents, int32_t width, int32_t darkness); // in texels, 8 to a cell

// A bitmap of its own and the instance that places it.
int16_t add_picture(vask::collection_contents &contents, const char *name, const picture &drawn);

// For the sides of buildings: rows that can be read at any place. Sizes must be powers of two.
int16_t add_texture(vask::collection_contents &contents, const char *name, const picture &drawn);

// The common part of every header; the sizes are pixels.
vask::sequence_header make_sequence_header(
    int32_t views, int32_t frames, int32_t ticks_per_frame, int32_t radius, int32_t height);

} // namespace starter_game
