#include "simulation/world/collection_references.h"

#include "cseries/errors.h"
#include "cseries/world_math.h"
#include "images/collections.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t collection_reference_codes[] = {
    _begin_bs_array, 1, _4byte, _begin_bs_array, 166, _2byte, _end_bs_array, 36, 2, 10, _end_bs_array};

struct {
    rgb_color color;
    uint16_t fraction;
} global_tint;

void list_collection_reference_dependencies(const collection_reference_definition &definition, dependency_report report)
{
    report(collection_group, definition.collection_tag, &definition.collection);
}

bool postprocess_collection_reference(int16_t index, collection_reference_definition &definition)
{
    definition.collection = NONE;
    std::ranges::fill(definition.shading_tables, NONE);

    const char *name = get_definition_tag_name(collection_reference_definitions, index);
    if (definition.permutation_count < 1)
        return report_error(error_data_corrupted, __FILE__, __LINE__, "collection reference %s has no permutations.", name);
    if (definition.permutation_count > maximum_color_permutations)
        return report_error(
            error_data_corrupted, __FILE__, __LINE__, "collection reference %s has too many permutations.", name);
    definition.collection = load_collection(definition.collection_tag);
    if (definition.collection == NONE)
        return false;

    const bool uses_global_tint = definition.tint_color.flags & color_uses_global_tint;
    const rgb_color &tint = uses_global_tint ? global_tint.color : definition.tint_color;
    const uint16_t fraction = uses_global_tint ? global_tint.fraction : definition.tint_fraction;
    bool succeeded = true;
    for (int16_t n = 0; n < definition.permutation_count; ++n) {
        definition.shading_tables[n] =
            add_collection_shading_table(definition.collection, definition.hue_values[n], shading_table_tinted, fraction, tint);
        succeeded &= definition.shading_tables[n] != NONE;
    }
    return succeeded;
}

} // namespace

definition_group_of<collection_reference_definition> collection_reference_definitions{{.name = "collection reference",
    .group_tag = "core"_tag,
    .version = 1,
    .maximum = 320,
    .codes = collection_reference_codes,
    .get_default = get_default_collection_reference,
    .list_dependencies = list_collection_reference_dependencies,
    .postprocess = postprocess_collection_reference}};

const collection_reference_definition &get_default_collection_reference()
{
    static constexpr collection_reference_definition definition = {.collection_tag = no_tag};
    return definition;
}

void initialize_collection_references() { allocate_definition_group(collection_reference_definitions); }

void initialize_collection_references_for_new_map() { initialize_definition_group(collection_reference_definitions); }

void dispose_collection_references() { dispose_definition_group(collection_reference_definitions); }

int16_t load_collection_reference(tag subgroup) { return load_usable_definition(collection_reference_definitions, subgroup); }

void set_global_tint(const rgb_color &color, uint16_t fraction) { global_tint = {color, fraction}; }

const rgb_color &get_global_tint_colour() { return global_tint.color; }

uint16_t get_global_tint_fraction() { return global_tint.fraction; }

int16_t find_collection_reference_permutation(int16_t reference, int16_t shading_table)
{
    const collection_reference_definition *definition = collection_reference_definitions.get_usable(reference);
    for (int16_t n = 0; definition && n < definition->permutation_count; ++n)
        if (definition->shading_tables[n] == shading_table)
            return n;
    return 0;
}

int16_t new_team_colored_collection_reference(
    tag reference, const rgb_color *primary, const rgb_color *secondary, bool apply_map_tint)
{
    int16_t original = load_collection_reference(reference);
    if (original == NONE || !primary || !secondary)
        return NONE;
    int16_t index = copy_definition(collection_reference_definitions, original);
    if (index == NONE)
        return NONE;

    collection_reference_definition &copy = *collection_reference_definitions.get_for_change(index);
    int32_t permutation = game_random() % copy.permutation_count;
    int16_t shading_table = add_player_color_shading_table(copy.collection, copy.hue_values[permutation], *primary, *secondary,
        shading_table_tinted, apply_map_tint ? get_global_tint_fraction() : uint16_t{0}, get_global_tint_colour());
    if (shading_table != NONE) {
        const auto worn = get_player_hue_values(copy.collection, copy.hue_values[permutation], *primary, *secondary);
        std::copy_n(worn.begin(), std::min(worn.size(), std::size(copy.hue_values[0])), copy.hue_values[0]);
        copy.permutation_count = 1;
        copy.shading_tables[0] = shading_table;
    }
    return index;
}

} // namespace vask
