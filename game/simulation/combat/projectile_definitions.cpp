#include "simulation/combat/projectile_definitions.h"

#include "cseries/byte_swapping.h"
#include "definitions/definition_groups.h"
#include "images/collections.h"
#include "simulation/combat/artifacts.h"
#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/effects/mesh_effects.h"
#include "simulation/presentation.h"
#include "simulation/world/objects.h"

#include <algorithm>

namespace vask {

namespace {

// clang-format off
constexpr int16_t projectile_codes[] = {
    _begin_bs_array, 1,
    _4byte, _4byte, _begin_bs_array, 4, _2byte, _end_bs_array, _4byte, _4byte, _2byte, _2byte, _4byte,
    _begin_bs_array, 10, _2byte, _end_bs_array, _4byte, 4, _begin_bs_array, 4, _4byte, _end_bs_array,
    _begin_bs_array, 8, _2byte, _end_bs_array, _4byte, _4byte, 4, _begin_bs_array, 8, _2byte, _end_bs_array,
    _4byte, _4byte, _4byte, _2byte, _2byte, _4byte, _2byte, 114,
    _end_bs_array,
};
// clang-format on

// clang-format off
constexpr int16_t projectile_group_codes[] = {
    _begin_bs_array, 1,
    _4byte, _2byte, 2, _4byte, _4byte, _4byte, 12,
    _begin_bs_array, maximum_projectile_group_elements,
    _4byte, _4byte, _begin_bs_array, 4, _2byte, _end_bs_array, 4, _2byte, 10,
    _end_bs_array,
    _end_bs_array,
};
// clang-format on

constexpr projectile_definition default_projectile = {
    .flags = 0,
    .collection_tag = no_tag,
    .flight_sequence = NONE,
    .debris_sequence = NONE,
    .bounce_sequence = NONE,
    .splash_type = 0,
    .detonation_tag = no_tag,
    .contrail_tag = no_tag,
    .ticks_between_contrails = 0,
    .maximum_contrails = 32767,
    .object_tag = no_tag,
    .inertia = {256, 0},
    .random_initial_velocity = 0,
    .volume = 0,
    .tracking_priority = 0,
    .promotion_fraction = 0,
    .detonation_frequency = 65535,
    .media_detonation_frequency = 65535,
    .detonation_velocity = 0,
    .projectile_class = NONE,
    .lightning_tag = no_tag,
    .unused_56 = 0,
    .flight_sound_tag = no_tag,
    .rebound_sound_tag = no_tag,
    .unused_sound_tags = {no_tag, no_tag},
    .animation_rate = {256, 0},
    .lifespan = {0, 0},
    .initial_contrail_frequency = 65535,
    .final_contrail_frequency = 0,
    .contrail_frequency_delta = 0,
    .guided_turning_speed = 546,
    .promotion_projectile_tag = no_tag,
    .promotion_group_tag = no_tag,
    .unused_100 = 0,
    .damage = {NONE, 0, 0, 0, 0, 0, 0, 0},
    .artifact_tag = no_tag,
    .detonation_target_tag = no_tag,
    .object_group_tag = no_tag,
    .delay = {0, 0},
    .local_projectile_group_tag = no_tag,
    .nearby_target_radius = 0,
    .unused_142 = {},
    .local_projectile_group = 0,
    .object_group = 0,
    .detonation_target_group = 0,
    .lightning = 0,
    .artifact = 0,
    .detonation_group = 0,
    .contrail_projectile = 0,
    .promotion_group = 0,
    .promotion_projectile = 0,
    .flight_sound = 0,
    .rebound_sound = 0,
    .unused_246 = {},
    .collection = 0,
    .color_table = 0,
    .object_definition = 0,
};

projectile_group_definition make_default_group()
{
    projectile_group_definition group{};
    group.mesh_effect_tag = group.sound_tag = group.local_projectile_group_tag = no_tag;
    for (projectile_group_element &element : group.elements)
        element = {no_tag, 0, {1, 0}, {128, 0}, 0, 65535, {}, 0};
    return group;
}

void list_projectile_dependencies(const projectile_definition &definition, dependency_report report)
{
    report(".256"_tag, definition.collection_tag, &definition.collection);
    report("obje"_tag, definition.object_tag, &definition.object_definition);
    report("prgr"_tag, definition.detonation_tag, &definition.detonation_group);
    report("prgr"_tag, definition.promotion_group_tag, &definition.promotion_group);
    report("proj"_tag, definition.contrail_tag, &definition.contrail_projectile);
    report("proj"_tag, definition.promotion_projectile_tag, &definition.promotion_projectile);
}

void list_projectile_group_dependencies(const projectile_group_definition &definition, dependency_report report)
{
    for (int16_t i = 0; i < definition.element_count; ++i)
        report("proj"_tag, definition.elements[i].projectile_tag, &definition.elements[i].projectile);
}

void forget_run_time_indexes(projectile_definition &it)
{
    it.local_projectile_group = it.object_group = it.detonation_target_group = it.lightning = it.artifact =
        it.detonation_group = NONE;
    it.contrail_projectile = it.promotion_group = it.promotion_projectile = it.flight_sound = it.rebound_sound = NONE;
    it.collection = it.color_table = it.object_definition = NONE;
}

// A projectile without pictures flies unseen.
bool resolve_pictures(projectile_definition &it)
{
    it.collection = it.collection_tag == no_tag ? NONE : load_collection(it.collection_tag);
    if (it.collection == NONE) {
        it.flight_sequence = it.debris_sequence = it.bounce_sequence = NONE;
        return it.collection_tag == no_tag;
    }
    bool is_sound = true;
    for (int16_t sequence : {it.flight_sequence, it.debris_sequence, it.bounce_sequence})
        is_sound &= sequence == NONE || check_collection_sequence(it.collection, sequence);
    if (!(it.flags & projectile_uses_owner_colors))
        it.color_table = add_collection_shading_table(it.collection, {}, shading_table_tinted);
    return is_sound;
}

bool postprocess_projectile_definition(int16_t, projectile_definition &it)
{
    forget_run_time_indexes(it);
    it.object_definition = load_definition(object_definitions, it.object_tag);
    if (!object_definitions.is_usable(it.object_definition))
        return false;

    bool is_sound = resolve_pictures(it);
    if (it.flags & projectile_is_lightning)
        is_sound &= resolve_reference(it.lightning_tag, load_lightning_definition, it.lightning) && it.lightning != NONE;
    if (!(it.flags & projectile_is_melee_attack))
        it.damage.flags |= damage_is_from_missile;

    is_sound &= resolve_reference(it.contrail_tag, load_projectile_definition, it.contrail_projectile);
    is_sound &= resolve_reference(it.detonation_tag, load_projectile_group_definition, it.detonation_group);
    is_sound &= resolve_late_reference(it.artifact_tag, load_artifact_definition, it.artifact);
    is_sound &= resolve_reference(it.promotion_projectile_tag, load_projectile_definition, it.promotion_projectile);
    is_sound &= resolve_reference(it.promotion_group_tag, load_projectile_group_definition, it.promotion_group);
    is_sound &= resolve_late_reference(it.detonation_target_tag, load_projectile_group_definition, it.detonation_target_group);
    is_sound &= resolve_late_reference(it.object_group_tag, load_projectile_group_definition, it.object_group);
    is_sound &= resolve_late_reference(
        it.local_projectile_group_tag, load_local_projectile_group_definition, it.local_projectile_group);
    return is_sound && resolve_reference(it.flight_sound_tag, load_sound_definition, it.flight_sound) &&
        resolve_reference(it.rebound_sound_tag, load_sound_definition, it.rebound_sound);
}

bool postprocess_projectile_group_definition(int16_t, projectile_group_definition &it)
{
    it.local_projectile_group = it.mesh_effect = it.sound = NONE;
    for (projectile_group_element &element : it.elements)
        element.projectile = NONE;
    it.element_count = std::clamp<int16_t>(it.element_count, 0, maximum_projectile_group_elements);

    const bool has_mesh_effect = resolve_late_reference(it.mesh_effect_tag, load_mesh_effect_definition, it.mesh_effect);
    const bool has_cloud = resolve_late_reference(
        it.local_projectile_group_tag, load_local_projectile_group_definition, it.local_projectile_group);
    return has_mesh_effect && has_cloud &&
        std::all_of(it.elements, it.elements + it.element_count,
            [](projectile_group_element &element) {
                return resolve_reference(element.projectile_tag, load_projectile_definition, element.projectile) &&
                    element.projectile != NONE;
            }) &&
        resolve_reference(it.sound_tag, load_sound_definition, it.sound);
}

} // namespace

definition_group_of<projectile_definition> projectile_definitions{{.name = "projectile",
    .group_tag = "proj"_tag,
    .version = 1,
    .maximum = 172,
    .codes = projectile_codes,
    .get_default = get_default_projectile_definition,
    .list_dependencies = list_projectile_dependencies,
    .postprocess = postprocess_projectile_definition}};

definition_group_of<projectile_group_definition> projectile_group_definitions{{.name = "projectile group",
    .group_tag = "prgr"_tag,
    .version = 1,
    .maximum = 100,
    .codes = projectile_group_codes,
    .get_default = get_default_projectile_group_definition,
    .list_dependencies = list_projectile_group_dependencies,
    .postprocess = postprocess_projectile_group_definition}};

void initialize_projectile_definitions()
{
    allocate_definition_group(projectile_definitions);
    allocate_definition_group(projectile_group_definitions);
}

void initialize_projectile_definitions_for_new_map()
{
    initialize_definition_group(projectile_definitions);
    initialize_definition_group(projectile_group_definitions);
}

void dispose_projectile_definitions()
{
    dispose_definition_group(projectile_definitions);
    dispose_definition_group(projectile_group_definitions);
}

projectile_definition *get_projectile_definition(int32_t index)
{
    return projectile_definitions.is_usable(index) ? projectile_definitions.get_for_change(index) : nullptr;
}

projectile_group_definition *get_projectile_group_definition(int32_t index)
{
    return projectile_group_definitions.is_usable(index) ? projectile_group_definitions.get_for_change(index) : nullptr;
}

int16_t load_projectile_definition(tag subgroup) { return load_definition(projectile_definitions, subgroup); }
int16_t load_projectile_group_definition(tag subgroup) { return load_definition(projectile_group_definitions, subgroup); }

void preload_projectile_sequences()
{
    for (int16_t index = 0; index < projectile_definitions.count; ++index)
        if (const projectile_definition *it = get_projectile_definition(index); it && it->flight_sequence != NONE)
            if (!preload_sequence_bitmaps(it->collection, it->flight_sequence))
                return;
}

const projectile_definition &get_default_projectile_definition() { return default_projectile; }

const projectile_group_definition &get_default_projectile_group_definition()
{
    static const projectile_group_definition group = make_default_group();
    return group;
}

const projectile_group_element &get_default_projectile_group_element()
{
    static constexpr projectile_group_element definition = {
        .projectile_tag = no_tag, .count = {1, 0}, .position = {0, 256}, .appearing_fraction = 65535};
    return definition;
}

} // namespace vask
