#include "simulation/effects/local_projectile_definitions.h"

#include "images/collections.h"
#include "simulation/effects/local_projectiles.h"
#include "simulation/world/collection_references.h"

namespace vask {

namespace {

constexpr int16_t physics_codes[] = {_begin_bs_array, 1, _2byte, 62, _end_bs_array};
constexpr int16_t linear_codes[] = {_begin_bs_array, 1, _begin_bs_array, 13, _4byte, _end_bs_array, 8, _end_bs_array};
constexpr int16_t cylindrical_codes[] = {
    _begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, _4byte, _4byte, _4byte, 36, _end_bs_array};
constexpr int16_t spherical_spring_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _4byte, 48, _end_bs_array};
constexpr int16_t point_attractor_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _4byte, _4byte, _2byte, 42, _end_bs_array};
constexpr int16_t converging_codes[] = {_begin_bs_array, 1, _4byte, _2byte, _2byte, _2byte, _2byte, 48, _end_bs_array};

const registered_byte_swap_definition parameter_byte_orders[number_of_local_physics_kinds] = {
    {"linear physics", sizeof(linear_physics_parameters), linear_codes},
    {"cylindrical physics", sizeof(cylindrical_physics_parameters), cylindrical_codes},
    {"spherical spring physics", sizeof(spherical_spring_physics_parameters), spherical_spring_codes},
    {"point attractor physics", sizeof(point_attractor_physics_parameters), point_attractor_codes},
    {"converging physics", sizeof(converging_physics_parameters), converging_codes},
};

constexpr int16_t group_codes[] = {_begin_bs_array, 1, _4byte, _4byte, _4byte, _begin_bs_array, 8, _2byte, _end_bs_array,
    _begin_bs_array, 4, _4byte, _end_bs_array, _begin_bs_array, 6, _2byte, _end_bs_array, _4byte, _4byte, _begin_bs_array, 8,
    _2byte, _end_bs_array, 48, _end_bs_array};

bool postprocess_physics(int16_t, local_physics_definition &definition)
{
    byte_swap_local_physics_parameters(definition);
    return true;
}

void list_group_dependencies(const local_projectile_group_definition &definition, dependency_report report)
{
    report("core"_tag, definition.collection_reference_tag, &definition.collection_reference);
}

bool postprocess_group(int16_t, local_projectile_group_definition &it)
{
    it.physics = NONE;
    if (!load_pictures(it))
        return false;
    it.physics = load_optional_definition(local_physics_definitions, it.physics_tag);
    return check_collection_sequence(it.collection, it.flight_sequence);
}

} // namespace

definition_group_of<local_physics_definition> local_physics_definitions{{.name = "local physics",
    .group_tag = "phys"_tag,
    .version = 1,
    .maximum = 128,
    .codes = physics_codes,
    .get_default = get_default_local_physics_definition,
    .postprocess = postprocess_physics}};

definition_group_of<local_projectile_group_definition> local_projectile_group_definitions{{.name = "local proj group",
    .group_tag = "lpgr"_tag,
    .version = 1,
    .maximum = 64,
    .codes = group_codes,
    .get_default = get_default_local_projectile_group_definition,
    .list_dependencies = list_group_dependencies,
    .postprocess = postprocess_group}};

// clang-format off
const local_projectile_group_definition &get_default_local_projectile_group_definition()
{
    static constexpr local_projectile_group_definition definition = {
        .collection_reference_tag = no_tag, .physics_tag = no_tag, .flight_sequence = NONE, .stain_sequence = NONE,
        .scale = {256, 0}, .animation_rate = {256, 0}, .target_number = {1, 0}, .radius = {0, 512}, .duration = {0, 256},
        .startup_scales = {{256, 256}, {256, 256}}, .ending_scales = {{256, 256}, {256, 0}},
    };
    return definition;
}
// clang-format on

void byte_swap_local_physics_parameters(local_physics_definition &definition)
{
    if (definition.kind >= 0 && definition.kind < number_of_local_physics_kinds)
        byte_swap_data(parameter_byte_orders[definition.kind], &definition.linear);
}

int16_t load_local_projectile_group_definition(tag subgroup)
{
    return load_usable_definition(local_projectile_group_definitions, subgroup);
}

const local_physics_definition &get_default_local_physics_definition()
{
    static constexpr local_physics_definition definition{};
    return definition;
}

} // namespace vask
