// The textures that keep their place on the card for a whole map: the ground, the glyphs, the two bars.
//
// The tiles of each lie side by side in one texture, so that going from one to the next changes no state.
#pragma once

#include "hardware/back_end.h"

namespace vask {

struct interface_tile_layout {
    int16_t ground_tile_count; // used again in turn
    platform::gpu_format ground_format;
    platform::gpu_format glyph_format; // alpha or 4-4-4-4
    bool has_bars;
};

// Opens the card's frame too. The bytes of texture memory that they take; 0: failed.
uint32_t initialize_interface_tiles(const interface_tile_layout &layout);
void dispose_interface_tiles();

struct interface_tile {
    platform::gpu_texture texture;
    texture_area area;
};

// A tile holds the shadows of the frame that it was filled in.
void forget_ground_tiles();
interface_tile get_ground_tile(uint16_t identifier);

struct font_character;
interface_tile get_glyph_tile(const font_character &character, const rectangle &part);

void draw_bars(); // uploads them first, when the card doesn't have them

} // namespace vask
