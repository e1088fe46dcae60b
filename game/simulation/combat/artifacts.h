// Things that change the unit that carries them: 'arti' tags.
#pragma once

#include "cseries/codes.h"
#include "definitions/definition_groups.h"
#include "simulation/units/monster_definitions.h"

#include <cstddef>

namespace vask {

enum artifact_flags : uint32_t {
    artifact_overrides_attack = 0x1,
    artifact_vanishes_after_last_charge = 0x2,
};

struct artifact_definition {
    uint32_t flags;
    tag monster_restriction_tag;
    int16_t specialization;
    int16_t initial_charges;
    int16_t initial_charges_range;
    uint16_t unused_14;
    tag collection_tag;
    int16_t sequences[4]; // the first is shown in the interface
    tag projectile_tags[4];
    uint32_t unused_44[2];
    int16_t bonus_effect_modifiers[16]; // 8.8, in the order of an object definition's
    monster_attack attack;
    tag special_ability_tag;
    uint32_t unused_152;
    int16_t collection;           // run time
    int16_t special_ability_list; // run time
    uint8_t unused_160[8];
};
static_assert(sizeof(artifact_definition) == 168 && offsetof(artifact_definition, attack) == 84);

extern definition_group_of<artifact_definition> artifact_definitions;
const artifact_definition &get_default_artifact_definition();

void initialize_artifacts();
void initialize_artifacts_for_new_map();
void dispose_artifacts();
artifact_definition *get_artifact_definition(int32_t index);
int16_t load_artifact_definition(tag subgroup);

} // namespace vask
