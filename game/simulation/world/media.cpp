#include "simulation/world/media.h"

#include "images/collections.h"
#include "simulation/combat/projectile_definitions.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/collection_references.h"
#include "simulation/world/mesh_file.h"

#include <algorithm>

namespace vask {

namespace {

constexpr int16_t media_definition_codes[] = {_begin_bs_array, 1, _4byte, _4byte, 16, _begin_bs_array, 16, _4byte,
    _end_bs_array, _begin_bs_array, 6, _2byte, _end_bs_array, _4byte, _begin_bs_array, 9, _2byte, _end_bs_array, 134,
    _end_bs_array};

constexpr int16_t media_tint_entry = 3;

bool postprocess_media_definition(int16_t, media_definition &definition)
{
    definition.effect_definition = NONE;
    std::ranges::fill(definition.splash_groups, NONE);

    definition.collection_reference = load_collection_reference(definition.collection_reference_tag);
    set_shading_tint(media_tint_entry, {tint_flat, definition.tint_fraction, definition.tint_color});
    const collection_reference_definition *reference =
        collection_reference_definitions.get_usable(definition.collection_reference);
    if (!reference)
        return false;
    add_collection_shading_table(reference->collection, reference->hue_values[0], shading_table_tinted);

    bool succeeded = true;
    for (int splash = 0; splash < maximum_media_splashes; ++splash)
        succeeded &= resolve_reference(
            definition.splash_tags[splash], load_projectile_group_definition, definition.splash_groups[splash]);
    succeeded &=
        resolve_late_reference(definition.effect_tag, load_local_projectile_group_definition, definition.effect_definition);
    return succeeded;
}

} // namespace

definition_group_of<media_definition> media_definitions{{.name = "media",
    .group_tag = "medi"_tag,
    .version = 1,
    .maximum = 2,
    .codes = media_definition_codes,
    .get_default = get_default_media_definition,
    .postprocess = postprocess_media_definition}};

const media_definition &get_default_media_definition()
{
    static const media_definition definition = [] {
        media_definition definition{};
        std::ranges::fill(definition.splash_tags, no_tag);
        definition.effect_tag = no_tag;
        definition.effects_per_cell = 1;
        definition.ticks_between_effects = 30;
        return definition;
    }();
    return definition;
}

void initialize_media() { allocate_definition_group(media_definitions); }

void initialize_media_for_new_map() { initialize_definition_group(media_definitions); }

void dispose_media() { dispose_definition_group(media_definitions); }

const media_definition *get_map_media()
{
    const mesh_header *map = get_mesh_header();
    return map ? media_definitions.get_usable(map->media) : nullptr;
}

int16_t get_media_projectile_group(int16_t splash)
{
    const media_definition *media = get_map_media();
    return media && splash >= 0 && splash < maximum_media_splashes ? media->splash_groups[splash] : NONE;
}

} // namespace vask
