#include "simulation/world/unit_definitions.h"

#include "cseries/errors.h"
#include "simulation/units/monster_definitions.h"
#include "simulation/world/collection_references.h"

namespace vask {

namespace {

constexpr int16_t unit_definition_codes[] = {_begin_bs_array, 1, _4byte, _4byte, 120, _end_bs_array};

void list_unit_dependencies(const unit_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
    report("mons"_tag, definition.monster_tag, &definition.monster);
}

bool postprocess_unit_definition(int16_t index, unit_definition &definition)
{
    definition.player = NONE;
    definition.unit_tag = get_definition_subgroup(unit_definitions, index);
    definition.monster = load_monster_definition(definition.monster_tag);
    definition.collection_reference = load_collection_reference(definition.collection_reference_tag);

    const monster_definition *monster = get_monster_definition(definition.monster);
    const collection_reference_definition *reference =
        collection_reference_definitions.get_usable(definition.collection_reference);
    if (!monster || !reference)
        return false;
    return monster->collection_tag == reference->collection_tag ||
        report_error(error_data_mismatch, __FILE__, __LINE__,
            "%s unit definition has mismatched collection reference (%s) and monster (%s).",
            get_definition_tag_name(unit_definitions, index), tag_to_string(reference->collection_tag),
            tag_to_string(monster->collection_tag));
}

} // namespace

definition_group_of<unit_definition> unit_definitions{{.name = "unit",
    .group_tag = "unit"_tag,
    .version = 1,
    .maximum = 512,
    .codes = unit_definition_codes,
    .get_default = get_default_unit_definition,
    .list_dependencies = list_unit_dependencies,
    .postprocess = postprocess_unit_definition}};

const unit_definition &get_default_unit_definition()
{
    static constexpr unit_definition definition = {.monster_tag = no_tag, .collection_reference_tag = no_tag};
    return definition;
}

int16_t new_unit_definition_variant(tag unit_tag, const rgb_color *primary, const rgb_color *secondary)
{
    int16_t original = load_definition(unit_definitions, unit_tag);
    if (!unit_definitions.is_usable(original))
        return NONE;
    int16_t index = copy_definition(unit_definitions, original);
    if (index == NONE)
        return NONE;
    unit_definition &variant = *unit_definitions.get_for_change(index);
    int16_t reference = new_team_colored_collection_reference(variant.collection_reference_tag, primary, secondary, true);
    if (reference != NONE)
        variant.collection_reference = reference;
    variant.unit_tag = unit_tag;
    return index;
}

} // namespace vask
