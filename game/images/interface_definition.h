// The look of the game's interface: one collection for its pictures and colours, and its fonts.
//
// Today's programs don't call get_interface_brightest_shading.
#pragma once

#include "cseries/codes.h"
#include "images/bitmaps.h"

#include <cstdint>

namespace vask {

enum interface_font : int16_t {
    system_font,
    high_resolution_font, // also what hardware draws text from
    low_resolution_font,
    narration_header_font,
    narration_body_font,
    narration_caption_font,
    number_of_interface_fonts = 8,
};

// Pixels in the first row of the collection's first bitmap.
enum interface_color : int16_t {
    backdrop_color,  // behind the key help's white letters
    selection_color, // and orders
    own_unit_color,
    enemy_color,
    ally_color, // and the version on the menu
    other_object_color,
    first_health_color = 12, // 22 steps from empty to full
    first_missing_health_color = 34,
    message_color = 56,
};

constexpr int16_t cursor_sequence = 3; // one view a cursor

struct interface_definition { // an 'inte' tag
    tag collection = no_tag;
    tag fonts[number_of_interface_fonts] = {no_tag, no_tag, no_tag, no_tag, no_tag, no_tag, no_tag, no_tag};
    uint8_t unused[200] = {};
    int16_t font_indexes[number_of_interface_fonts] = {}; // these are made when it is loaded
    int16_t collection_index = NONE;
    int16_t shading_table = NONE;
};
static_assert(sizeof(interface_definition) == 256);
extern const int16_t interface_codes[];

const interface_definition &get_default_interface_definition(); // every tag is no_tag

void initialize_interface();                              // at start-up
bool initialize_interface_for_new_map(tag interface_tag); // false, and reported, when it can't be used
void dispose_interface();                                 // at a map's end

// Without an interface these answer NONE, null and white.
int16_t get_interface_collection();
int16_t get_interface_shading_table();
const void *get_interface_brightest_shading();
bitmap *get_interface_bitmap(int16_t index);
int16_t get_interface_font(int16_t font); // a font index, loaded on first use
int16_t get_interface_palette_index(int16_t color);
void get_interface_color(int16_t color, rgb_color &result);

} // namespace vask
