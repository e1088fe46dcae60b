#include "simulation/combat/artifacts.h"

#include "cseries/byte_swapping.h"
#include "definitions/string_definitions.h"
#include "images/collections.h"
#include "simulation/combat/projectile_definitions.h"

#include <algorithm>

namespace vask {

namespace {

// clang-format off
constexpr int16_t artifact_codes[] = {
    _begin_bs_array, 1,
    _4byte, _4byte, _2byte, _2byte, _2byte, 2, _4byte, _begin_bs_array, 4, _2byte, _end_bs_array,
    _begin_bs_array, 4, _4byte, _end_bs_array, _4byte, _4byte, _begin_bs_array, 16, _2byte, _end_bs_array,
    64, _4byte, 4, 4, 8,
    _end_bs_array,
};
// clang-format on

bool postprocess_artifact_definition(int16_t, artifact_definition &it)
{
    it.special_ability_list = it.attack.projectile = NONE;
    it.collection = load_collection(it.collection_tag);
    if (it.collection == NONE || !check_collection_sequence(it.collection, it.sequences[0]))
        return false;

    byte_swap_monster_attacks(&it.attack, 1);
    return resolve_reference(it.attack.projectile_tag, load_projectile_definition, it.attack.projectile) &&
        resolve_late_reference(it.special_ability_tag, load_string_list, it.special_ability_list);
}

} // namespace

definition_group_of<artifact_definition> artifact_definitions{{.name = "artifact",
    .group_tag = "arti"_tag,
    .version = 1,
    .maximum = 16,
    .codes = artifact_codes,
    .get_default = get_default_artifact_definition,
    .postprocess = postprocess_artifact_definition}};

void initialize_artifacts() { allocate_definition_group(artifact_definitions); }
void initialize_artifacts_for_new_map() { initialize_definition_group(artifact_definitions); }
void dispose_artifacts() { dispose_definition_group(artifact_definitions); }

artifact_definition *get_artifact_definition(int32_t index)
{
    return artifact_definitions.is_usable(index) ? artifact_definitions.get_for_change(index) : nullptr;
}

int16_t load_artifact_definition(tag subgroup) { return load_definition(artifact_definitions, subgroup); }

const artifact_definition &get_default_artifact_definition()
{
    static const artifact_definition definition = [] {
        artifact_definition it{};
        it.monster_restriction_tag = it.collection_tag = it.special_ability_tag = no_tag;
        it.specialization = NONE;
        std::ranges::fill(it.sequences, NONE);
        std::ranges::fill(it.projectile_tags, no_tag);
        std::ranges::fill(it.bonus_effect_modifiers, 256); // damage as it comes
        it.attack = get_default_monster_attack();
        return it;
    }();
    return definition;
}

} // namespace vask
