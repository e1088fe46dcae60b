// What flies, flashes and smokes on the field of soldiers.h. All of it has the soldiers' first picture.
#pragma once

#include "simulation/effects/lightning.h"
#include "simulation/effects/local_projectile_definitions.h"
#include "simulation/effects/mesh_effects.h"
#include "tests/support/soldiers.h"

inline vask::projectile_definition make_thing(uint32_t flags = 0)
{
    using namespace vask;
    projectile_definition thing = get_default_projectile_definition();
    thing.flags = flags;
    thing.collection_tag = "sold"_tag;
    thing.flight_sequence = 0;
    thing.object_tag = "thng"_tag;
    return thing;
}

inline vask::projectile_group_definition make_group(vask::tag projectile, int16_t count)
{
    vask::projectile_group_definition group = vask::get_default_projectile_group_definition();
    group.element_count = 1;
    group.elements[0].projectile_tag = projectile;
    group.elements[0].count = {count, 0};
    return group;
}

inline vask::local_projectile_group_definition make_cloud(uint32_t flags)
{
    using namespace vask;
    local_projectile_group_definition cloud = get_default_local_projectile_group_definition();
    cloud.flags = flags;
    cloud.collection_reference_tag = "sold"_tag;
    cloud.flight_sequence = cloud.stain_sequence = 0;
    return cloud;
}

inline vask::mesh_effect_definition make_wave()
{
    using namespace vask;
    mesh_effect_definition wave = get_default_mesh_effect_definition();
    wave.flags = mesh_effect_has_shockwave;
    wave.collection_reference_tag = "sold"_tag;
    wave.sequence = 0;
    return wave;
}

inline vask::lightning_definition make_bolt(uint32_t flags = 0)
{
    using namespace vask;
    lightning_definition bolt = get_default_lightning_definition();
    bolt.flags = flags;
    bolt.collection_reference_tag = "sold"_tag;
    bolt.main_sequence = bolt.fork_sequence = bolt.stain_sequence = 0;
    return bolt;
}
