// Collection references: a sprite collection in up to five colourings.
//
// Loading one makes a shading table of the collection for each colouring, tinted as the map asks.
//
// Today's programs don't call get_collection_reference_collection_tag.
#pragma once

#include "definitions/definition_groups.h"
#include "images/colors.h"

#include <cstddef>

namespace vask {

constexpr int16_t maximum_color_permutations = 5;
constexpr uint16_t color_uses_global_tint = 0x0002; // in the tint colour's flags

struct collection_reference_definition {
    tag collection_tag;
    int16_t permutation_count;                           // 1 to 5
    uint16_t tint_fraction;                              // of 256
    rgb_color hue_values[maximum_color_permutations][8]; // one a hue change of the collection
    rgb_color tint_color;
    uint8_t unused_336[36];
    int16_t collection;                                 // run time
    int16_t shading_tables[maximum_color_permutations]; // run time
};
static_assert(sizeof(collection_reference_definition) == 384 && offsetof(collection_reference_definition, tint_color) == 328 &&
    offsetof(collection_reference_definition, collection) == 372);

extern definition_group_of<collection_reference_definition> collection_reference_definitions;
const collection_reference_definition &get_default_collection_reference();

void initialize_collection_references();
void initialize_collection_references_for_new_map();
void dispose_collection_references();
int16_t load_collection_reference(tag subgroup); // NONE when it can't be used
inline tag get_collection_reference_collection_tag(const collection_reference_definition &it) { return it.collection_tag; }

// The tint that the map's header gives, for the references that ask for it.
void set_global_tint(const rgb_color &color, uint16_t fraction);
const rgb_color &get_global_tint_colour();
uint16_t get_global_tint_fraction();

int16_t find_collection_reference_permutation(int16_t reference, int16_t shading_table); // 0 when none has it
int16_t new_team_colored_collection_reference(
    tag reference, const rgb_color *primary, const rgb_color *secondary, bool apply_map_tint);

// For a definition that shows a reference's pictures in its first colours.
template <class definition> bool load_pictures(definition &it)
{
    it.collection_reference = it.collection = it.color_table = NONE;
    const int16_t index = load_collection_reference(it.collection_reference_tag);
    if (index == NONE)
        return false;
    const collection_reference_definition &reference = *collection_reference_definitions.get(index);
    it.collection_reference = index;
    it.collection = reference.collection;
    it.color_table = reference.shading_tables[0];
    return true;
}

} // namespace vask
