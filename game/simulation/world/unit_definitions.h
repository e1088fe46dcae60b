// Units as maps name them: what a unit is like and how it is coloured.
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"
#include "images/colors.h"

#include <cstddef>
#include <cstdint>

namespace vask {

struct unit_definition {
    tag monster_tag;
    tag collection_reference_tag; // of the monster's own collection
    uint8_t unused_8[110];

    // Run time.
    int16_t player; // that this variant was made for; NONE
    tag unit_tag;   // for a variant the one that it was made from
    int16_t monster;
    int16_t collection_reference;
};
static_assert(sizeof(unit_definition) == 128 && offsetof(unit_definition, unit_tag) == 120);

extern definition_group_of<unit_definition> unit_definitions;
const unit_definition &get_default_unit_definition();

// The same unit for one player, in its colours when given. NONE when there is no such unit.
int16_t new_unit_definition_variant(tag unit_tag, const rgb_color *primary, const rgb_color *secondary);

} // namespace vask
